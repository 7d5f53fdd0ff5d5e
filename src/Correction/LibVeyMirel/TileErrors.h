#pragma once

#include "Emendo/VeyMirel.h"

// What the functions of the tile library return when they fail.

namespace vey::mirel {

inline constexpr vbError VB_ERROR_NO_CONVERSION{4};  // between these sample types or channels
inline constexpr vbError VB_ERROR_NO_MEMORY{5};
inline constexpr vbError VB_ERROR_RELEASE_FAILED{6};
inline constexpr vbError VB_ERROR_NOTHING_TO_FREE{32};  // the tile set is empty
inline constexpr vbError VB_ERROR_OTHER_SAMPLE_TYPE{33};
inline constexpr vbError VB_ERROR_OTHER_CHANNELS{34};
inline constexpr vbError VB_ERROR_UNKNOWN_FORMAT{35};
inline constexpr vbError VB_ERROR_NOTHING_TO_COPY{48};  // the tile set is empty
inline constexpr vbError VB_ERROR_UNKNOWN_SAMPLE_TYPE{49};
inline constexpr vbError VB_ERROR_UNKNOWN_CHANNELS{50};
inline constexpr vbError VB_ERROR_NO_GRID{64};
inline constexpr vbError VB_ERROR_NOT_FOUND{513};
inline constexpr vbError VB_ERROR_OUTSIDE_GRID{515};

}  // namespace vey::mirel
