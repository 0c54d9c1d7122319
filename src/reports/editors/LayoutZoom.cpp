#include "reports/editors/LayoutZoom.h"

#include "reports/model/Rounded.h"

#include <algorithm>

namespace {

constexpr double MMPerInch = 25.4;
// Limits sizes in millimetres, since a damaged file may contain any number.
constexpr int FarAway = 1'000'000;

double LayoutZoom = 1;
int pixPerMM = 4;

} // namespace

int PixPerMM() {
    return pixPerMM;
}

void ChangeZoom(int dpi, double faktor) {
    LayoutZoom *= faktor;
    pixPerMM = std::max(1, Rounded(dpi / MMPerInch * LayoutZoom));
}

void ResetZoom(int dpi) {
    LayoutZoom = 1;
    ChangeZoom(dpi, 1);
}

int MMToPix(int mm) {
    return std::clamp(mm, -FarAway, FarAway) * pixPerMM;
}

int PixToMM(int pixels) {
    return pixels / pixPerMM + (pixels % pixPerMM > Rounded(pixPerMM / 2.0) ? 1 : 0);
}

int PixToMMRoundedUp(int pixels) {
    return pixels / pixPerMM + (pixels % pixPerMM > 0 ? 1 : 0);
}
