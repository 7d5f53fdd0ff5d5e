/*
 * Keeps one dump switch for the whole process, off at first, and gives dumpers a base that
 * discards tiles, so that a subclass overrides only what it needs.
 */
#include "OrvFramework/TileDumper.h"

#include <atomic>

namespace Orv {
namespace {

std::atomic<bool> isDumpEnabled;

}  // namespace

bool DumpManager::IsDumpEnabled() { return isDumpEnabled; }
void DumpManager::SetDumpEnabled(bool enabled) { isDumpEnabled = enabled; }

TileDumper::~TileDumper() = default;
void TileDumper::DumpTile(const PixelData&, const Rect&, const std::string&, DumpMode, int) {}
void TileDumper::DumpTile(const ORVImage&, const Rect&, const std::string&, DumpMode, int) {}

}  // namespace Orv
