// Converts between millimetres and pixels in the layout editors, which share one zoom.
#pragma once

int PixPerMM(); // at least 1

void ChangeZoom(int dpi, double faktor); // multiplies the zoom; update the window afterwards
void ResetZoom(int dpi);

int MMToPix(int mm);
// Rounds to the nearest millimetre (halves down), but negative values towards 0.
int PixToMM(int pixels);
int PixToMMRoundedUp(int pixels); // rounds up to a whole millimetre
