#include "finish/protocol/HandoverDoubt.h"

#include "data/rules/XtraLNr.h"
#include "framework/basics/WKZeit.h"
#include "framework/basics/ZNML.h"

QString HandoverDoubt(int lNr, int start, int ziel, bool isOut) {
    const bool isKnown = start < Zeit::Keine;
    const bool isRight = isKnown ? ziel >= Zeit::Keine || start < ziel : isOut;
    if (SplitLNr(lNr).Leg < 2 || isRight) return {};
    return MLText("Vorlaeufer hat keine oder implausible Zeit. Bitte diese Staffel sofort "
                  "ueberpruefen!");
}
