// Converts between millimetres and pixels in the layout editors. All editors share one zoom. After
// changing it, update the editor's window.
#pragma once

int PixPerMM(); // at least 1

void ChangeZoom(int dpi, double faktor); // multiplies the zoom
void ResetZoom(int dpi);

int MMToPix(int mm);
// Rounds to the nearest millimetre, and halves down. Negative values are rounded towards 0.
int PixToMM(int pixels);
int PixToMMRoundedUp(int pixels); // rounds up to a whole millimetre
