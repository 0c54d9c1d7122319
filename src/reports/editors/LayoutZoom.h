// Millimetres and pixels of the layout editors. There is one zoom for all of them; who changes it
// lays out again what he shows.
#pragma once

int PixPerMM(); // at least 1

void ChangeZoom(int dpi, double faktor); // multiplies the zoom
void ResetZoom(int dpi);

int MMToPix(int mm);
// The nearest; a half goes down, and what is below 0 goes toward it.
int PixToMM(int pixels);
int PixToMMRoundedUp(int pixels); // the first whole millimetre at that place or behind it
