// "Code-Kontrolle" for the cards of teams whose starts, class or combinations have been changed
// (LegResult.h). Whoever has another result then is named beside the work.
#pragma once

void InstallCardRecheck();
