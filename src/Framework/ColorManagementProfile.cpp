/*
 * Defines the destructor of the profile class outside its header.
 */
#include "OrvFramework/ColorManagementProfile.h"

ORVColorManagementProfile::~ORVColorManagementProfile() = default;
