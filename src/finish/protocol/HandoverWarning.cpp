#include "finish/protocol/HandoverWarning.h"

#include "data/rules/XtraLNr.h"
#include "data/rules/names/StaffelTexte.h"
#include "framework/basics/ZNML.h"

QString StartAtHandoverWarning(const TRaceLegs& legs, int lNr, int ziel) {
    const int leg = SplitLNr(lNr).Leg, start = legs[leg].Start;
    const bool neverCame = legs[leg].Einzel.NCKen == Wertung::NichtAngetreten;
    if (neverCame && ziel >= Zeit::Keine) return {};
    if (legs[leg].IsRestartUncalculated) return MLText(NichtBerechnetText);
    const bool isKnown = start < Zeit::Keine;
    // A missing start needs no warning if the team is already out and this leg has no mass restart.
    const bool isMoot = legs.IsOutBefore(leg) && legs[leg].NotstartZeit >= Zeit::Keine;
    const bool isRight = isKnown ? ziel >= Zeit::Keine || start < ziel : isMoot;
    if (leg < 2 || isRight) return {};
    return MLText("Vorlaeufer hat keine oder implausible Zeit. Bitte diese Staffel sofort "
                  "ueberpruefen!");
}
