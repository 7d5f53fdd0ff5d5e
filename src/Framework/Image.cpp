#include "OrvFramework/Image.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <mutex>
#include <new>

#include "OrvFramework/PixelData.h"
#include "SampleSize.h"

unsigned ORVImageInfo::GetNbChannels() const { return Orv::GetNumPlanesForSampleLayout(layout_); }

int ORVImageInfo::GetNbInterlacingChannels() const {
  return Orv::IsInterlaced(layout_) ? Orv::GetNumChannelsForSampleLayout(layout_) : 1;
}

int ORVImageInfo::GetPixelByteSize() const { return GetNbInterlacingChannels() * Orv::SampleByteSize(type_); }

ORVBuffer ORVBuffer::View(const Orv::Rect& rect) const {
  const std::int64_t offset =
      std::int64_t{rect.GetTop()} * rowByteSize_ + std::int64_t{rect.GetLeft()} * GetPixelByteSize();
  Planes planes{};
  if (held_.Includes(rect))
    for (int i = 0; i < kMaxPlanes; ++i) planes[i] = planes_[i] ? planes_[i] + offset : nullptr;
  const Orv::Rect whole = Orv::Rect::FromSize(rect.GetSize());
  return {{rect.GetSize(), whole, GetSampleType(), GetSampleLayout()}, whole, planes, rowByteSize_, memory_};
}

bool ORVBuffer::GetClippedSubBuffer(ORVBuffer* out, const Orv::Rect& rect) const {
  Orv::Rect part = rect;
  if (!part.Clip(Orv::Rect::FromSize(GetSize()))) return false;
  if (part.GetLeft() != rect.GetLeft() || part.GetTop() != rect.GetTop()) return false;
  *out = View(part);
  return true;
}

std::unique_ptr<const Orv::PixelData> ORVBuffer::GetPixelData() const {
  return std::unique_ptr<const Orv::PixelData>(new Orv::PixelData(View(Orv::Rect::FromSize(GetSize()))));
}

std::unique_ptr<Orv::PixelData> ORVBuffer::GetPixelData() { return GetSubPixelData(Orv::Rect::FromSize(GetSize())); }

std::unique_ptr<Orv::PixelData> ORVBuffer::GetSubPixelData(const Orv::Rect& rect) {
  return std::unique_ptr<Orv::PixelData>(new Orv::PixelData(View(rect)));
}

namespace {

// Corrections make images for each tile, and to get fresh pages from the system takes longer than most corrections. So
// large blocks that images let go are kept for the next ones of their size.
class SpareMemory {
 public:
  // Null where there is none.
  void* Take(std::size_t size) {
    const std::lock_guard lock(mutex_);
    for (int i = 0; i < count_; ++i)
      if (blocks_[i].size == size) return Remove(i);
    return nullptr;
  }
  // New memory, all zeros. Where there is none, what is kept makes room.
  void* Make(std::size_t size) {
    if (void* const memory = std::calloc(size, 1)) return memory;
    const std::lock_guard lock(mutex_);
    FreeOldest(0);
    return std::calloc(size, 1);
  }
  void Give(void* memory, std::size_t size) {
    if (!memory || size < kLarge || size > kMost) return std::free(memory);
    const std::lock_guard lock(mutex_);
    blocks_[count_++] = {memory, size};
    total_ += size;
    FreeOldest(kMost);
  }
  void FreeAll() {
    const std::unique_lock lock(mutex_, std::try_to_lock);
    if (lock) FreeOldest(0);  // else the process ends, and Windows has stopped a thread that was here
  }

 private:
  void* Remove(int i) {
    void* const memory = blocks_[i].memory;
    total_ -= blocks_[i].size;
    std::copy(blocks_ + i + 1, blocks_ + count_--, blocks_ + i);
    return memory;
  }
  // Until no more than `most` bytes are left.
  void FreeOldest(std::size_t most) {
    while (total_ > most) std::free(Remove(0));
  }

  static constexpr std::size_t kLarge = 1 << 20, kMost = 256 << 20;
  struct Block {
    void* memory;
    std::size_t size;
  };
  std::mutex mutex_;
  Block blocks_[kMost / kLarge + 1];  // the oldest first
  int count_ = 0;
  std::size_t total_ = 0;
};
alignas(SpareMemory) std::byte place[sizeof(SpareMemory)];
SpareMemory& spareMemory = *new (place) SpareMemory;  // never ends: images may outlive all static objects

// A host may load the library again and again, and none finds the memory that an earlier one has kept.
const struct AtUnload {
  ~AtUnload() { spareMemory.FreeAll(); }
} atUnload;

}  // namespace

// Gives images their memory.
class ORVImageMaker {
 public:
  static bool Make(ORVImage* image, const ORVImageInfo& info, const Orv::Rect& held) {
    const int planeCount = Orv::GetNumPlanesForSampleLayout(info.GetSampleLayout());
    const int pixelByteSize = info.GetPixelByteSize();
    for (const int side : {info.GetWidth(), info.GetHeight(), held.GetWidth(), held.GetHeight()})
      if (side < 0) return false;
    if (planeCount == 0 || pixelByteSize == 0) return false;

    // Rows are long enough for the size and the valid rect, or for either if they share no row: then a tile far from
    // the origin lies in few pages.
    const Orv::Rect valid = info.GetValidRect();
    const bool shareNoRow = held.GetLeft() == 0 && held.GetTop() == 0 && valid.GetTop() >= info.GetHeight();
    const std::int64_t width = shareNoRow ? std::max(info.GetWidth(), valid.GetWidth()) : held.GetWidth();
    constexpr std::int64_t kCacheLine = 64;
    const std::int64_t rowByteSize = (width * pixelByteSize / kCacheLine + 1) * kCacheLine;
    if (rowByteSize > std::numeric_limits<int>::max()) return false;

    // Columns may go past short rows.
    const std::int64_t rows = held.GetHeight() + std::int64_t{held.GetWidth()} * pixelByteSize / rowByteSize;
    if (planeCount * rows >= std::numeric_limits<std::int64_t>::max() / rowByteSize) return false;
    // One row more leaves room to start at a cache line.
    const auto byteSize = std::size_t((planeCount * rows + 1) * rowByteSize);
    void* const spare = spareMemory.Take(byteSize);
    const std::shared_ptr<void> memory(spare ? spare : spareMemory.Make(byteSize),
                                       [byteSize](void* block) { spareMemory.Give(block, byteSize); });
    if (!memory) return false;

    const std::int64_t misalignment = reinterpret_cast<std::uintptr_t>(memory.get()) % kCacheLine;
    std::byte* const first = static_cast<std::byte*>(memory.get()) + (kCacheLine - misalignment);
    std::byte* const origin = first - held.GetTop() * rowByteSize - std::int64_t{held.GetLeft()} * pixelByteSize;
    ORVBuffer::Planes planes{};
    for (int i = 0; i < planeCount; ++i) planes[i] = origin + i * rows * rowByteSize;
    if (spare)
      for (int i = 0; i < planeCount; ++i)
        for (std::int64_t y = 0; y < valid.GetHeight(); ++y)
          std::memset(planes[i] + (valid.GetTop() + y) * rowByteSize + std::int64_t{valid.GetLeft()} * pixelByteSize, 0,
                      std::size_t(std::max(valid.GetWidth(), 0)) * pixelByteSize);
    static_cast<ORVBuffer&>(*image) = ORVBuffer(info, held, planes, static_cast<int>(rowByteSize), memory);
    return true;
  }
};

bool ORVImage_Create(ORVImage* image, const Orv::Size& size, Orv::SampleType type, Orv::SampleLayout layout,
                     const Orv::Rect* validRect, const std::string&, std::optional<std::uint64_t>) {
  const Orv::Rect whole = Orv::Rect::FromSize(size), valid = validRect ? *validRect : whole;
  return ORVImageMaker::Make(image, {size, valid, type, layout}, whole.GetBoundingRectWith(valid));
}

bool ORVImage_Create(ORVImageLocal* image, const Orv::Size& size, Orv::SampleType type, Orv::SampleLayout layout,
                     const Orv::Rect* validRect, const std::string&, std::optional<std::uint64_t>) {
  const Orv::Rect valid = validRect ? *validRect : Orv::Rect::FromSize(size);
  return ORVImageMaker::Make(image, {size, valid, type, layout}, Orv::Rect().GetBoundingRectWith(valid));
}

bool ORVImage_Create(ORVImage* image, int width, int height, Orv::SampleType type, Orv::SampleLayout layout,
                     const Orv::Rect* validRect, const std::string& name, std::optional<std::uint64_t> option) {
  return ORVImage_Create(image, Orv::Size(width, height), type, layout, validRect, name, option);
}

bool ORVImage_Create(ORVImage* image, const ORVImage* model, const std::string& name) {
  return ORVImage_Create(image, model->GetSize(), model->GetSampleType(), model->GetSampleLayout(), nullptr, name);
}
