// Who had said the result codes of a competition from before V120AF, for its upgrade.
#pragma once

void InstallFormerCodes(); // see GuessGesagt
