#include "PictureFile.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <fstream>
#include <map>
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

// The bits of a deflate stream, the lowest first.
struct BitStream {
  void Put(int value, int length) {
    for (int i = 0; i < length; ++i, ++count) {
      if (count % 8 == 0) bytes += '\0';
      bytes.back() = static_cast<char>(bytes.back() | (value >> i & 1) << count % 8);
    }
  }
  void PutCode(int code, int length) {  // codes start with their highest bit
    while (length > 0) Put(code >> --length, 1);
  }
  std::string bytes;
  std::size_t count = 0;
};

constexpr int kEnd = 256;  // the symbol after all bytes
using Lengths = std::array<int, kEnd + 1>;

// Huffman's codes: the rarer a byte is, the longer its code. If one is longer than 15 bits, all bytes count more.
Lengths FindCodeLengths(const std::string& bytes, std::size_t leastCount = 1) {
  std::array<std::size_t, kEnd + 1> counts;
  counts.fill(leastCount);
  for (const unsigned char byte : bytes) ++counts[byte];
  std::multimap<std::size_t, std::vector<int>> groups;
  for (int symbol = 0; symbol <= kEnd; ++symbol) groups.insert({counts[symbol], {symbol}});
  Lengths lengths{};
  while (groups.size() > 1) {  // the two rarest groups become one, in which all codes are a bit longer
    auto first = groups.extract(groups.begin()), second = groups.extract(groups.begin());
    first.mapped().insert(first.mapped().end(), second.mapped().begin(), second.mapped().end());
    for (const int symbol : first.mapped()) ++lengths[symbol];
    first.key() += second.key();
    groups.insert(std::move(first));
  }
  return std::ranges::max(lengths) < 16 ? lengths : FindCodeLengths(bytes, 2 * leastCount);
}

// A zlib stream of a single block, in which each byte has its code.
std::string Compress(const std::string& bytes) {
  const Lengths lengths = FindCodeLengths(bytes);
  std::array<int, kEnd + 1> codes{};
  for (int length = 1, code = 0; length < 16; ++length, code *= 2)
    for (int symbol = 0; symbol <= kEnd; ++symbol)
      if (lengths[symbol] == length) codes[symbol] = code++;

  BitStream stream{"\x78\x01", 16};
  stream.Put(0b101, 3);                                       // the last block, with codes of its own
  stream.Put(0b1111'00000'00000, 14);                         // for 257 symbols and no repetitions
  for (int i = 0; i < 19; ++i) stream.Put(i < 3 ? 0 : 4, 3);  // their lengths take 4 bits each
  for (const int length : lengths) stream.PutCode(length, 4);
  stream.PutCode(0, 4);
  for (const unsigned char byte : bytes) stream.PutCode(codes[byte], lengths[byte]);
  stream.PutCode(codes[kEnd], lengths[kEnd]);
  return stream.bytes + BigEndian(Adler32(bytes));
}

std::string Chunk(const std::string& type, const std::string& data) {
  return BigEndian(static_cast<std::uint32_t>(data.size())) + type + data + BigEndian(Crc32(type + data));
}

// Each byte less the mean of those on its left and above it. Bytes move within the tolerance, so that few differences
// are left.
std::string Rows(const ORVImage& image, int tolerance) {
  constexpr char kLessMean = 3;
  const int step = 2 * tolerance + 1;
  const std::size_t width = 3 * std::size_t(image.GetWidth());
  std::vector<std::uint8_t> bytes = ToBytes(image);
  std::string rows;
  for (std::size_t i = 0; i < bytes.size(); ++i) {
    if (i % width == 0) rows += kLessMean;
    const int left = i % width < 3 ? 0 : bytes[i - 3], above = i < width ? 0 : bytes[i - width];
    const int mean = (left + above) / 2, difference = bytes[i] - mean;
    const int moved = mean + (difference + (difference < 0 ? -tolerance : tolerance)) / step * step;
    if (moved >= 0 && moved <= 255) bytes[i] = std::uint8_t(moved);
    rows += static_cast<char>(bytes[i] - mean);
  }
  return rows;
}

}  // namespace

void WritePicture(const std::filesystem::path& path, const ORVImage& image, int tolerance) {
  using namespace std::string_literals;
  const std::string header =
      BigEndian(image.GetWidth()) + BigEndian(image.GetHeight()) + "\x08\x02\0\0\0"s;  // 8-bit RGB
  std::ofstream file(path, std::ios::binary);
  file.exceptions(std::ios::failbit | std::ios::badbit);
  file << "\x89PNG\r\n\x1A\n"
       << Chunk("IHDR", header) << Chunk("IDAT", Compress(Rows(image, tolerance))) << Chunk("IEND", "");
}
