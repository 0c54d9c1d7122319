// Repeats the "Code-Kontrolle" for the cards of teams whose starts, class or combinations have
// changed (LegResult.h). Then lists the runners whose result has changed, in a box that doesn't
// interrupt the user.
#pragma once

void InstallCardRecheck();
