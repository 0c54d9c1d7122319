// If the starts, class or forkings of teams have changed (LegResult.h), checks their cards again,
// like the window "Code-Kontrolle". Then lists the runners with changed results in a box that
// doesn't interrupt the user.
#pragma once

void InstallCardRecheck();
