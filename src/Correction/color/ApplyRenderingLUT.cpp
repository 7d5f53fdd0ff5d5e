/*
 * Passes the colours of a picture through a rendering table and writes them as RGB, RGBA or four
 * channels from the table. The entry point checks sizes, layouts and types, and turns the sample
 * types into template arguments. `Render` then picks the way to read the input, and `RenderColors`
 * the way to write the output, except for pictures with alpha, which `Render` handles itself. The
 * branches there rely on the earlier checks and don't test for other layouts.
 */
#include "Emendo/ApplyRenderingLUT.h"

#include "Emendo/CheckedValue.h"
#include "color/RenderingTable.h"
#include "pix/Images.h"
#include "pix/Run.h"
#include "shared/Codes.h"
#include "shared/SampleTypeSwitch.h"

namespace {

using Orv::kWhite;
using Pix::F32;
using Color = Pix::RGB<F32>;

constexpr Orv::SampleLayout kRGB = Orv::kSampleLayoutRGB_Planar, kRGBA = Orv::kSampleLayoutRGBA_Planar,
                            kCMYK = Orv::kSampleLayoutCMYK_Planar, kInterleaved3{9}, kInterleaved4{13};

// A table together with the way from a code to a position in it.
struct Rendering {
  Orv::RenderingTable table;
  Orv::Lut3D::Sampling sampling;
  float white;

  template <int N>
  std::array<F32, N> Read(const Color& codes) const {
    if (sampling == Orv::Lut3D::kUniform) return table.Read<N>(codes, white);
    return table.ReadAt<N>(PerChannel(codes, [](const F32& code) {
      // Without the lower bound a code of -0.1 times white would make the divisor zero. The curve
      // gives dark codes more of the table: 0 goes to 0, a tenth of white already to 69.3 * 0.1 /
      // 0.2 = 34.65, and white to 63.
      const F32 v = Max(code, 0.f);
      return v * (63 * 1.1f) / (v + 0.1f * kWhite<>);  // 63 times the Naka-Rushton curve
    }));
  }
};

template <class Source, class Destination, class Function>
void Run(const Source& source, const Destination& destination, const Function& function) {
  Pix::ProcessRegion(Pix::Kernel<F32>(source, function), destination);
}

// Colours without an alpha channel.
template <class Out, class Source>
void RenderColors(const Rendering& rendering, const Source& source, ORVImage& output, const Orv::Rect& all) {
  const auto fourChannels = [rendering](const auto& at) { return rendering.Read<4>(at()); };
  const float scale = std::is_same_v<Out, float> ? 1 / rendering.white : 1;
  const auto colors = [=](const auto& at) { return scale * rendering.Read<3>(at()); };
  // The last branch stands for four interleaved channels: the caller admits no other layout, and
  // RGBA output comes with RGBA input, which doesn't pass through here.
  if (output.GetSampleLayout() == kRGB)
    Run(source, Pix::Planes<Out>(output, all), colors);
  else if (output.GetSampleLayout() == kCMYK)
    Run(source, Pix::Planes<Out, kCMYK>(output, all), fourChannels);
  else
    Run(source, Pix::Interleaved<Out, 4>(output, all), fourChannels);
}

template <class In, class Out>
void Render(const Rendering& rendering, const ORVImage& input, ORVImage& output) {
  // The input's size serves both pictures, which is why the caller insists that they are equal.
  const Orv::Rect all = Orv::Rect::FromSize(input.GetSize());
  if (input.GetSampleLayout() == kRGB) {
    RenderColors<Out>(rendering, Pix::Planes<const In>(input, all), output, all);
  } else if (input.GetSampleLayout() == kInterleaved3) {
    RenderColors<Out>(rendering, Pix::Interleaved<const In, 3>(input, all), output, all);
  } else {
    const auto source = Pix::Planes<const In, kRGBA>(input, all);
    Run(source, Pix::Planes<Out, kRGBA>(output, all), [rendering](const auto& at) {
      const auto [r, g, b, alpha] = at();
      const auto [x, y, z] = rendering.Read<3>(Color{r, g, b});
      // Alpha goes round the table and is only rescaled from the input's white to the output's;
      // with the same type on both sides the factor is 1.
      return std::array{x, y, z, alpha * (kWhite<Out> / kWhite<In>)};
    });
  }
}

}  // namespace

template <int Variant>
void ApplyRenderingLUT_throws(Orv::Lut3D::Sampling sampling, const std::vector<float>& lut, const ORVImage& input,
                              ORVImage& output) {
  PRECONDITION((input.GetWidth() == output.GetWidth() && input.GetHeight() == output.GetHeight()) &&
               "Invalid image size");
  // The curve in `Rendering::Read` is tied to the default white and not to the one of the input
  // type, so other samplings are limited to 16-bit planar RGB.
  if (sampling != Orv::Lut3D::kUniform) {
    const auto layout = kRGB;
    PRECONDITION(input.GetSampleLayout() == layout && "Invalid sample layout");
    PRECONDITION(output.GetSampleLayout() == layout && "Invalid sample layout");
    PRECONDITION(input.GetSampleType() == Orv::kSampleType16s && "Invalid sample type");
    PRECONDITION(output.GetSampleType() == Orv::kSampleType16s && "Invalid sample type");
  }

  using namespace Orv::TypeSafe;
  // Two input types and three output types make six instances of `Render`, of which a call runs
  // the one that fits both pictures.
  Orv::SwitchOnExplicitType<std::uint8_t, std::int16_t>(input.GetSampleType(), [&]<class In>(std::type_identity<In>) {
    const Orv::SampleLayout from = CheckedEnum<Orv::SampleLayout, kRGB, kRGBA, kInterleaved3>(input.GetSampleLayout());
    Orv::SwitchOnExplicitType<std::uint8_t, std::int16_t, float>(
        output.GetSampleType(), [&]<class Out>(std::type_identity<Out>) {
          const Orv::SampleLayout to =
              CheckedEnum<Orv::SampleLayout, kRGB, kRGBA, kCMYK, kInterleaved4>(output.GetSampleLayout());
          // Alpha must be on both sides or on neither: RGBA to CMYK throws, as does RGB to RGBA.
          if ((from == kRGBA) != (to == kRGBA)) throw std::runtime_error("Not Implemented Yet");
          // The white is that of the input type, since the table is read with the input's codes.
          Render<In, Out>({Orv::RenderingTable(lut), sampling, kWhite<In>}, input, output);
        });
  });
}

// Callers elsewhere can link against this variant alone; a further one needs its own line.
template EMENDO_API decltype(ApplyRenderingLUT_throws<2>) ApplyRenderingLUT_throws<2>;
