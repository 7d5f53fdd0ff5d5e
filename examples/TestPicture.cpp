/*
 * Paints a landscape by formula: Scene gives the colour at a position, and MakeTestPicture
 * averages four such colours for a pixel and adds noise. Things are layered from back to front,
 * each function returning the colour behind it where it covers nothing. DistanceOf calls the same
 * functions to learn what a pixel shows, so AddHaze fits the picture without a stored depth map.
 * Randomness comes from hashing positions, not from a state, so the same size gives the same
 * picture again.
 */
#include "TestPicture.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "Host.h"

// Positions are in units of the picture's height: x from 0 to 1.5 for a picture of 3:2, y from 0 at the top to 1.
namespace {

// Values may pass 1 while a colour is built, as on the lit side of the balloon; MakeTestPicture
// clamps them at the end.
struct Colour {
  float r, g, b;
};
Colour operator+(Colour a, Colour b) { return {a.r + b.r, a.g + b.g, a.b + b.b}; }
Colour operator*(Colour a, float k) { return {a.r * k, a.g * k, a.b * k}; }
Colour Mix(Colour a, Colour b, float t) { return a * (1 - t) + b * t; }

// From 0 to 1 while x goes from a to b.
float Step(float a, float b, float x) {
  // With a above b the step falls instead: Step(0.52f, 0.3f, y) is 1 up to 0.3 and 0 from 0.52 on.
  // The two must differ, or this divides by 0.
  const float t = std::clamp((x - a) / (b - a), 0.0f, 1.0f);
  return t * t * (3 - 2 * t);
}

// Evenly spread from 0 to 1.
float Random(int x, int y) {
  // Unsigned arithmetic wraps around, so negative and large positions are fine too.
  std::uint32_t h = x * 374761393u + y * 668265263u;
  h = (h ^ (h >> 13)) * 1274126177u;
  // The largest hashes round up to 2^32 as floats, so 1 itself can occur.
  return static_cast<float>(h ^ (h >> 16)) * 0x1p-32f;
}

// Random values at whole positions, smooth between them.
float Noise(float x, float y) {
  // Rounds down, not towards 0, because the lake's ripples can push x below 0: -0.3 lies in cell
  // -1, at 0.7.
  const float left = std::floor(x), top = std::floor(y);
  const int i = static_cast<int>(left), j = static_cast<int>(top);
  // Step is flat at both ends, so no crease shows where two cells meet.
  const float u = Step(0, 1, x - left), v = Step(0, 1, y - top);
  return std::lerp(std::lerp(Random(i, j), Random(i + 1, j), u), std::lerp(Random(i, j + 1), Random(i + 1, j + 1), u),
                   v);
}

float Clouds(float x, float y, int octaves) {
  float sum = 0, weight = 0.5f;
  // The weights 1/2, 1/4, 1/8 and so on keep the sum below 1: five octaves reach 0.97 at most. A
  // factor of exactly 2 would line up the whole positions of the octaves.
  for (int i = 0; i < octaves; ++i, x *= 2.03f, y *= 2.03f, weight /= 2) sum += weight * Noise(x, y);
  return sum;
}

// Heights at which the lake, the meadow and the chart begin, from top to bottom. Lake divides by
// the difference of the first two.
constexpr float kShore = 0.60f;
constexpr float kMeadow = 0.755f;
constexpr float kChart = 0.88f;
constexpr float kSunX = 0.95f, kSunY = 0.462f;

Colour Sky(float x, float y) {
  const Colour zenith{0.20f, 0.40f, 0.72f}, middle{0.55f, 0.72f, 0.88f}, horizon{1.0f, 0.80f, 0.58f};
  Colour sky = Mix(Mix(zenith, middle, Step(0, 0.35f, y)), horizon, Step(0.2f, 0.55f, y));
  // The second step fades the clouds out towards the horizon: full down to 0.3, gone at 0.52.
  const float cloud = Step(0.46f, 0.72f, Clouds(x * 2.2f + 3, y * 7, 5)) * Step(0.52f, 0.3f, y);
  sky = Mix(sky, Mix({0.98f, 0.93f, 0.90f}, {0.95f, 0.66f, 0.55f}, Step(0.1f, 0.45f, y)), 0.85f * cloud);
  const float distance = std::hypot(x - kSunX, y - kSunY);
  sky = Mix(sky, {1.0f, 0.93f, 0.72f}, 0.8f * std::exp(-distance * 9));
  // The sun's disc comes last, over clouds and glow, with a soft rim from 0.030 to 0.034.
  return Mix(sky, {1.0f, 0.99f, 0.93f}, Step(0.034f, 0.030f, distance));
}

// The upper end of one of four ranges. The nearer, the lower.
float Crest(float x, int range) {
  // Height shrinks from 0.30 for the furthest range to 0.07 for the nearest, while its peaks move
  // closer together. The offset of 17.3 takes each range from another stretch of noise.
  const float height = (0.30f - 0.23f * range / 3.0f) * Clouds(x * (2.5f + 2 * range) + 17.3f * range, range, 6);
  return kShore - 0.02f - height;
}

// The nearer the range, the darker and greener.
Colour Mountains(float x, float y, Colour behind) {
  const Colour haze{0.80f, 0.68f, 0.66f}, forest{0.10f, 0.19f, 0.15f};
  for (int range = 0; range < 4; ++range) {
    const float nearness = range / 3.0f, crest = Crest(x, range);
    // Goes on rather than stops, as a nearer range may rise above a further one.
    if (y < crest) continue;
    const float texture = Noise(x * 150, y * 90) - 0.5f;
    behind = Mix(haze, forest, 0.25f + 0.7f * nearness) * (1 + 0.35f * nearness * texture);
    // Mist gathers towards the shore, up to half for the furthest range and none for the nearest.
    behind = Mix(behind, haze, 0.5f * Step(crest, kShore, y) * (1 - nearness));
  }
  return behind;
}

Colour Balloon(float x, float y, Colour behind) {
  const Colour stripes[] = {{0.86f, 0.13f, 0.14f}, {0.97f, 0.75f, 0.12f}, {0.12f, 0.35f, 0.72f}, {0.95f, 0.94f, 0.90f}};
  // The envelope spans -1 to 1 in both; basket and ropes hang below, at v up to 1.58.
  const float u = (x - 0.42f) / 0.115f, v = (y - 0.21f) / 0.125f;
  const float width = v < 0 ? 1 : 1 - 0.30f * v * v;  // narrower below
  const float across = u / width;
  if (across * across + v * v < 1) {
    // The angle around the balloon, which makes stripes narrower towards the sides. The test above
    // keeps the root above 0 and the quotient within -1 to 1. In the middle, turn is 0.5, which
    // gives stripe 6 and, by % 4, the blue.
    const float turn = std::asin(across / std::sqrt(1 - v * v)) / 3.1416f + 0.5f;
    const float light = 0.62f + 0.45f * Step(-1.0f, 0.8f, across) - 0.25f * Step(0, 1, v);
    return stripes[static_cast<int>(turn * 12) % 4] * light;
  }
  const bool basket = std::abs(u) < 0.14f && v > 1.38f && v < 1.58f;
  if (basket) return Colour{0.45f, 0.28f, 0.14f} * (std::fmod(v * 25, 1.0f) < 0.5f ? 1.0f : 0.7f);
  // The inner abs yields both ropes at once. They spread upwards, from 0.13 at v = 1.4 to 0.305 at
  // v = 0.9.
  const bool rope = v > 0.9f && v < 1.4f && std::abs(std::abs(u) - (0.13f + 0.35f * (1.4f - v))) < 0.010f;
  return rope ? Colour{0.2f, 0.15f, 0.12f} : behind;
}

Colour Boat(float x, float y, Colour behind) {
  const float u = (x - 0.80f) / 0.06f, v = (kShore + 0.035f - y) / 0.06f;  // from the waterline up
  if (v > 0 && v < 0.28f && std::abs(u) < 0.75f + 0.6f * v) return {0.42f, 0.16f, 0.10f};
  if (std::abs(u) < 0.025f && v > 0 && v < 2.5f) return {0.25f, 0.17f, 0.12f};
  // A triangle: 0.95 wide at v = 0.4, closing towards v = 2.4. The other sail is smaller and
  // darker.
  if (v > 0.4f && u > 0.06f && u < 0.95f * (2.4f - v) / 2) return Colour{0.99f, 0.95f, 0.88f} * (1 - 0.12f * u);
  if (v > 0.4f && u < -0.06f && u > -0.7f * (2.1f - v) / 1.7f) return Colour{0.88f, 0.82f, 0.80f};
  return behind;
}

Colour Distance(float x, float y) { return Boat(x, y, Balloon(x, y, Mountains(x, y, Sky(x, y)))); }

Colour Lake(float x, float y) {
  const float depth = (y - kShore) / (kMeadow - kShore);
  const float ripple = (Noise(x * 25, y * 260) - 0.5f) * (0.01f + 0.05f * depth);
  // Shows what lies at 1.235 - y, shifted by the ripple: y = 0.70 mirrors 0.535. Ripples grow
  // towards the viewer.
  const Colour mirrored = Distance(x + ripple * 0.3f, 2 * (kShore + 0.035f) - y - 0.035f + ripple);
  return Mix(mirrored, {0.10f, 0.22f, 0.30f}, 0.25f + 0.35f * depth);
}

Colour Meadow(float x, float y) {
  const float blades = Noise(x * 420 + 40 * Noise(x * 9, y * 9), y * 60);
  const Colour grass = Mix({0.10f, 0.20f, 0.05f}, {0.48f, 0.58f, 0.16f}, blades * (0.4f + 0.6f * Noise(x * 6, y * 14)));
  const int column = static_cast<int>(x * 70), row = static_cast<int>(y * 70);
  // Swapped arguments give a second random number for the same cell, apart from the one that
  // decides whether a flower grows.
  const float shift = 0.25f + 0.5f * Random(row, column);  // off the grid
  const float petal = std::hypot(x * 70 - column - shift, y * 70 - row - 1 + shift);
  // Four cells of five stay grass. Centres keep 0.25 from the cell's borders, so a flower of 0.24
  // never needs its neighbours' cells.
  if (Random(column, row) < 0.80f || petal > 0.24f) return grass;
  if (petal < 0.09f) return {0.98f, 0.80f, 0.15f};
  return shift < 0.5f ? Colour{0.90f, 0.16f, 0.20f} : Colour{0.97f, 0.95f, 0.98f};
}

Colour Tree(float x, float y, Colour behind) {
  const float down = (y - 0.06f) / 0.76f;  // from the top to the foot
  if (down < 0 || down > 1) return behind;
  const float side = std::abs(x - 0.13f);
  // Runs from 0 to 1 thirteen times on the way down; each time the branches widen, then jump back.
  const float branch = std::fmod(down * 13, 1.0f);
  const float reach = 0.15f * down * (0.55f + 0.45f * branch) * (0.7f + 0.6f * Noise(x * 120, y * 120));
  if (down < 0.93f && side < reach) return Mix({0.02f, 0.05f, 0.04f}, {0.13f, 0.21f, 0.10f}, Noise(x * 260, y * 180));
  return down > 0.9f && side < 0.012f ? Colour{0.16f, 0.10f, 0.07f} : behind;
}

// Greys, skin tones, strong colours, and lines that grow finer.
Colour Chart(float x, float y, float width) {
  const Colour patches[] = {{0.98f, 0.86f, 0.78f}, {0.93f, 0.74f, 0.62f}, {0.82f, 0.60f, 0.46f}, {0.65f, 0.44f, 0.31f},
                            {0.45f, 0.29f, 0.20f}, {0.27f, 0.17f, 0.13f}, {0.80f, 0.12f, 0.12f}, {0.92f, 0.50f, 0.10f},
                            {0.95f, 0.85f, 0.10f}, {0.15f, 0.60f, 0.22f}, {0.10f, 0.60f, 0.75f}, {0.12f, 0.20f, 0.65f},
                            {0.48f, 0.18f, 0.58f}, {0.85f, 0.25f, 0.55f}};
  const float along = x / width, down = (y - kChart) / (1 - kChart);
  if (down < 0.06f) return {0.08f, 0.08f, 0.08f};
  if (down < 0.36f) return Colour{1, 1, 1} * along;
  // The limit of 13 matters only at the very right edge, where along is 1.
  if (down < 0.70f) return patches[std::min(13, static_cast<int>(along * 14))];
  // The phase grows exponentially: at 1200 pixels the lines repeat about every 105 pixels on the
  // left and every 2.9 on the right.
  return Colour{1, 1, 1} * (0.5f + 0.4f * std::sin(20 * std::exp(along * 3.6f)));
}

Colour Scene(float x, float y, float width) {
  if (y >= kChart) return Chart(x, y, width);
  const float bank = kMeadow + 0.02f * Noise(x * 5, 0) + 0.008f * Noise(x * 90, 1);
  // The boat is drawn again over the lake, since its waterline lies 0.035 below the shore.
  return Tree(x, y, y < kShore ? Distance(x, y) : y < bank ? Boat(x, y, Lake(x, y)) : Meadow(x, y));
}

// How far away a pixel's thing is: 0 here, 1 at the first range of mountains.
float DistanceOf(float x, float y) {
  // Passes a red of -1 as the background: if it comes back, the thing isn't there. This needs
  // things that return their background unblended and have no negative red themselves.
  const auto covers = [x, y](Colour (*thing)(float, float, Colour)) { return thing(x, y, {-1, 0, 0}).r >= 0; };
  if (y >= kChart || covers(Tree)) return 0;
  if (covers(Boat)) return 0.6f;
  if (y >= kShore) return 0.06f / (0.06f + y - kShore);  // flat ground
  if (covers(Balloon)) return 1.2f;
  // From the nearest range to the furthest, against the order of painting, because the first hit
  // counts: 1, 1.5, 2, 2.5.
  for (int range = 3; range >= 0; --range)
    if (y >= Crest(x, range)) return 1 + 0.5f * (3 - range);
  return 6;
}

}  // namespace

void AddHaze(ORVImage& picture, const std::array<float, 3>& airLight) {
  const float scale = 1.f / picture.GetHeight();
  for (int y = 0; y < picture.GetHeight(); ++y)
    for (int x = 0; x < picture.GetWidth(); ++x) {
      // The share of its own colour that a pixel keeps: all at distance 0, 0.37 at 1, 0.002 in the
      // sky.
      const float clearness = std::exp(-DistanceOf(x * scale, y * scale));
      for (int i = 0; i < 3; ++i) {
        short& code = At<short>(picture, x, y, i);
        code = short(std::lerp(airLight[i] * 32767, float(code), clearness));
      }
    }
}

ORVImage MakeTestPicture(const Orv::Size& size) {
  ORVImage picture = MakeColour(Orv::Rect::FromSize(size));
  const float scale = 1.f / size.GetHeight();
  for (int y = 0; y < size.GetHeight(); ++y)
    for (int x = 0; x < size.GetWidth(); ++x) {
      Colour sum{};
      // Four positions inside the pixel, averaged, soften the edges.
      for (const auto& [dx, dy] : {std::pair(0.25f, 0.25f), {0.75f, 0.25f}, {0.25f, 0.75f}, {0.75f, 0.75f}})
        sum = sum + Scene((x + dx) * scale, (y + dy) * scale, size.GetWidth() * scale);
      const float samples[] = {sum.r / 4, sum.g / 4, sum.b / 4};
      for (int i = 0; i < 3; ++i) {
        // Two even random numbers less 1 make small deviations likelier than large ones, up to
        // 0.03 either way. Colours and the two rows are hashed apart, so their noise differs.
        const float noise = (Random(3 * x + i, y) + Random(3 * x + i, y + 100000) - 1) * 0.03f;
        // Clamped before the conversion, as a short holds no more than 32767.
        At<short>(picture, x, y, i) = short(std::clamp(samples[i] + noise, 0.f, 1.f) * 32767);
      }
    }
  return picture;
}
