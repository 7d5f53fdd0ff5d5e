#pragma once

#include <optional>

#include "Emendo/LightingV3.h"
#include "pix/Power.h"
#include "shared/Codes.h"
#include "shared/FloatTable.h"
#include "shared/MaskSampling.h"

// The exposure that the user sets, globally and with masks, as a change of tone-mapped luminance. Values are codes,
// 32767 is full scale.

namespace Orv::LightingV3 {

using Pix::F16;

// A gain that rolls off: it is a plain factor up to the knee, and beyond it a curve that ends at `lastInput` with
// `lastOutput`.
struct RollOff {
  F16 gain, clipping, knee, lastInput, lastOutput;

  // With a weight of 1 the curve ends at full scale, with 0 where the gain takes it.
  RollOff(const F16& factor, const F16& weight, float kneeRatio)
      : gain(factor),
        clipping(kWhite<> / factor),
        knee(Min(clipping, kWhite<>) * kneeRatio),
        lastInput(Min(1.f, 1.f - (1.f - weight) * kPerCode) * kWhite<>),
        lastOutput(Min(1.f, (1.f - weight) * factor + weight) * kWhite<>) {}

  // Beyond the knee the result lies on the line from the knee to a point. That point slides from where the plain gain
  // would clip to the end of the curve.
  F16 Apply(const F16& code) const {
    const F16 start = knee * gain;
    const F16 way = Select(lastInput == knee, F16(0.f), (code - knee) / (lastInput - knee));
    const F16 x = way * (lastInput - clipping) + clipping, y = (lastOutput - kWhite<>)*way + kWhite<>;
    const F16 slope = Select(x == knee, F16(0.f), (y - start) / (x - knee));
    return Select(code < knee, code * gain, Min(kWhite<>, start + (code - knee) * slope));
  }

  // The code that `Apply` takes to this one.
  F16 Remove(const F16& code) const {
    const F16 start = knee * gain, width = lastInput - knee, height = code - start;
    // The root of a x^2 + b x + c: `Apply` solved for its code, without fractions.
    const F16 a = lastOutput - kWhite<>;
    const F16 b = (kWhite<> - start) * width - 2.f * knee * a - (lastInput - clipping) * height;
    const F16 c = -knee * ((kWhite<> - start) * width - a * knee) -
                  height * ((clipping - knee) * width - (lastInput - clipping) * knee);
    const auto isBelowKnee = code < start, isLinear = a == 0.f;
    F16 root = -c / b;
    if (!All(isBelowKnee | isLinear)) root = Select(isLinear, root, SolveQuadratic(a, b, c));
    return Select(isBelowKnee, code / gain, Min(kWhite<>, root));
  }

 private:
  // Close roots would be lost in single precision.
  static F16 SolveQuadratic(const F16& a, const F16& b, const F16& c) {
    using Double = Pix::Batch<double, F16::kVectors, F16::kLanes>;
    const Double a2 = Pix::Convert<double>(a), b2 = Pix::Convert<double>(b), c2 = Pix::Convert<double>(c);
    return Pix::Convert<float>((Sqrt(b2 * b2 - 4. * c2 * a2) - b2) / (2. * a2));
  }
};

// Contrast is not part of a photographic exposure.
struct ContrastTables {
  FloatTable apply, remove;

  static std::optional<ContrastTables> Of(const ApplyData_Pix& data) {
    if (data.photographicExposure) return {};
    return ContrastTables{FloatTable(data.contrastLUT), FloatTable(data.inverseContrastLUT)};
  }
};

// Brightens or darkens codes by the global exposure and the masks', on the linear side of the tone curve.
class Exposure {
 public:
  // `exposure` is in the unit of the masks' amounts. Masks without an amount are not read, and without any exposure the
  // tables aren't either.
  Exposure(float exposure, const std::vector<MaskWithParams<float>>& masks, const ApplyData_Pix& data)
      : exposure_(exposure), masks_(SampleMasks(masks)), gainScale_(data.gainScale) {
    std::erase_if(masks_, [](const SampledMask<float>& mask) { return mask.params == 0; });
    if (exposure != 0 || !masks_.empty())
      tables_.emplace(FloatTable(data.inverseBodyTCLUT), FloatTable(data.bodyTCLUT), ContrastTables::Of(data));
  }

  Exposure WithoutMasks() const {
    Exposure global = *this;
    global.masks_.clear();
    return global;
  }
  // Whether the masks add nothing to these pixels.
  template <class At>
  bool IsGlobal(const At& at) const {
    return All(AddLocal(exposure_, masks_, at) == exposure_);
  }

  // The code of a pixel after the exposure ...
  template <class At>
  F16 Apply(const F16& code, const At& at) const {
    return Change(code, at, [](const RollOff& curve, const F16& linear) { return curve.Apply(linear); });
  }
  // ... and back.
  template <class At>
  F16 Remove(const F16& code, const At& at) const {
    return Change(code, at, [](const RollOff& curve, const F16& linear) { return curve.Remove(linear); });
  }

 private:
  struct Tables {
    FloatTable toLinear, fromLinear;
    std::optional<ContrastTables> contrast;
  };

  template <class At>
  F16 GetGain(const At& at) const {
    const F16 sum = Clamp(AddLocal(exposure_, masks_, at), -4.f, 4.f);
    if (!tables_->contrast) return Pow(F16(2.f), sum) * gainScale_;  // in stops
    const F16 a = Abs(sum);
    const F16 gain = ((((0.0004f * a + 0.0036f) * a + 0.0109f) * a + 0.0196f) * a + 0.2302f) * a + 1.f;
    return Select(sum < 0.f, 1.f / gain, gain) * gainScale_;
  }

  template <class At, class F>
  F16 Change(const F16& code, const At& at, F rollOff) const {
    if (!tables_) return code;
    // The scale drops out of the gain, but for its last bits. It has a say in the weight alone.
    const F16 scaledGain = GetGain(at), gain = scaledGain / gainScale_;
    const auto isUnchanged = gain == 1.f;  // the tables would lose some codes
    if (All(isUnchanged)) return code;

    const auto& [toLinear, fromLinear, contrast] = *tables_;
    const F16 linear = toLinear(code);
    F16 changed;
    if (contrast) {
      const F16 weight = Select(gain >= 1.f, F16(1.f), 0.f);
      changed = contrast->remove(rollOff(RollOff(gain, weight, 0.8f), contrast->apply(linear)));
    } else {
      const F16 weight = Clamp(((gainScale_ >= 1 ? scaledGain : gain) - 0.0625f) / 0.1875f, 0.f, 1.f);
      changed = rollOff(RollOff(gain, weight, 0.25f), linear);
    }
    return Select(isUnchanged, code, fromLinear(changed));
  }

  float exposure_;
  std::vector<SampledMask<float>> masks_;
  float gainScale_;
  std::optional<Tables> tables_;  // none where nothing changes
};

}  // namespace Orv::LightingV3
