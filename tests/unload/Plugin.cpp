/*
 * Exports two functions under unmangled names, so that a program can find them with dlsym after
 * loading.
 */
#include "Emendo/HazeRemoval.h"
#include "Images.h"

#define EXPORTED extern "C" [[gnu::visibility("default")]]

EXPORTED void MakePicture() { MakeColour({0, 0, 6000, 4000}); }

EXPORTED void UseThreadPool() {
  const Orv::Rect all(0, 0, 600, 400);
  Orv::HazeRemoval::EstimateLuminanceDecay_throws<2>(MakeColour(all), MakeGrey(all), {1, 1, 1});
}
