#include "OrvFramework/DngPropertyID.h"

namespace {

// Properties of raw files, named by their DNG tags.
struct DngIdentifiers {
  ORVPropertyID privateData = Orv::DngPropertyID::FromIFD0(Orv::DngTag{50740});
  ORVPropertyID asShotNeutral = Orv::DngPropertyID::FromIFD0(Orv::DngTag{50728});
  ORVPropertyID profileName = Orv::DngPropertyID::FromIFD0(Orv::DngTag{50936});
};

// Nothing reads them, but the host's framework sees four groups made when the library is loaded, and destroyed in
// reverse order when it is unloaded.
[[maybe_unused]] const DngIdentifiers identifiers[4];

}  // namespace
