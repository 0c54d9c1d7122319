#include "framework/work/WorkServices.h"

static IWKDaten* aktWKDaten = nullptr;

IWKDaten* AktWKDaten() {
    return aktWKDaten;
}

void SetAktWKDaten(IWKDaten* daten) {
    aktWKDaten = daten;
}
