#include "PictureFile.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <fstream>
#include <string>
#include <vector>

#include "Host.h"

namespace {

std::string BigEndian(std::uint32_t value) {
  return {static_cast<char>(value >> 24), static_cast<char>(value >> 16), static_cast<char>(value >> 8),
          static_cast<char>(value)};
}

std::uint32_t Crc32(const std::string& bytes) {
  static const auto kTable = [] {
    std::array<std::uint32_t, 256> table{};
    for (std::uint32_t i = 0; i < 256; ++i) {
      table[i] = i;
      for (int bit = 0; bit < 8; ++bit) table[i] = table[i] >> 1 ^ (table[i] & 1 ? 0xEDB88320u : 0);
    }
    return table;
  }();
  std::uint32_t crc = ~0u;
  for (const unsigned char byte : bytes) crc = kTable[(crc ^ byte) & 255] ^ crc >> 8;
  return ~crc;
}

std::uint32_t Adler32(const std::string& bytes) {
  std::uint32_t a = 1, b = 0;
  for (const unsigned char byte : bytes) {
    a = (a + byte) % 65521;
    b = (b + a) % 65521;
  }
  return b << 16 | a;
}

// A zlib stream whose blocks are stored, not compressed.
std::string Store(const std::string& bytes) {
  constexpr std::size_t kLongestBlock = 65535;
  std::string stream = "\x78\x01";
  for (std::size_t start = 0; start < bytes.size(); start += kLongestBlock) {
    const std::size_t length = std::min(kLongestBlock, bytes.size() - start);
    stream += static_cast<char>(start + length == bytes.size());  // the last one is marked
    for (const std::size_t number : {length, ~length}) {
      stream += static_cast<char>(number);
      stream += static_cast<char>(number >> 8);
    }
    stream.append(bytes, start, length);
  }
  return stream + BigEndian(Adler32(bytes));
}

std::string Chunk(const std::string& type, const std::string& data) {
  return BigEndian(static_cast<std::uint32_t>(data.size())) + type + data + BigEndian(Crc32(type + data));
}

std::string Rows(const ORVImage& image) {
  const std::vector<std::uint8_t> bytes = ToBytes(image);
  std::string rows;
  for (auto row = bytes.begin(); row != bytes.end(); row += 3 * image.GetWidth()) {
    rows += '\0';  // no filter
    rows.append(row, row + 3 * image.GetWidth());
  }
  return rows;
}

}  // namespace

void WritePicture(const std::filesystem::path& path, const ORVImage& image) {
  using namespace std::string_literals;
  const std::string header =
      BigEndian(image.GetWidth()) + BigEndian(image.GetHeight()) + "\x08\x02\0\0\0"s;  // 8-bit RGB
  std::ofstream file(path, std::ios::binary);
  file.exceptions(std::ios::failbit | std::ios::badbit);
  file << "\x89PNG\r\n\x1A\n" << Chunk("IHDR", header) << Chunk("IDAT", Store(Rows(image))) << Chunk("IEND", "");
}
