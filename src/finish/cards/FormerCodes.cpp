#include "finish/cards/FormerCodes.h"

#include "data/schema/FieldNames.h"
#include "data/schema/QVUpgrade.h"
#include "finish/cards/Decision.h"
#include "tables/dataset/RecordReader.h"

// Then it was a decision when the card didn't give that code. With "OK" and "Fehlst", which each
// card can give, the card had to have a mark: so it did when somebody had decided.
static bool IsSaid(const TWKZeit& stored, const TChipSatz* run) {
    if (stored.ncKen == Wertung::NichtAngetreten) return false;
    if (!run) return stored.ncKen != Wertung::OK;
    const bool isOther = stored.ncKen != ReadoutNCKen(*run, stored.Wert);
    const bool isMarked = run->ManuellZeit.isValid();
    return IsOfCard(stored.ncKen) ? isOther && isMarked : isOther || isMarked;
}

static std::map<int, QString> GuessFormer(const QString& wkVerz) {
    TQVWKDaten wk;
    wk.aktWKVerz = wkVerz;
    wk.ReadWKCfg();
    TCardTables db(wk);
    const TKarteiTable& source = db.TeilnSt;
    TOwnTable runners(source);
    std::map<int, QString> codes;
    for (TRecordReader runner(runners, QStringList{TeilnSt::IdNr}); runner.Next();) {
        const int idNr = runner.Value(0).toInt();
        const std::optional<TChipSatz> card = db.LoadCard(idNr);
        if (!db.Locate(idNr)) continue;
        const bool hasRun = card && !WasOnlyTried(db, *card);
        if (IsSaid(db.Ziel(), hasRun ? &*card : nullptr)) {
            codes[idNr] = QString::number(db.Ziel().ncKen);
        }
    }
    return codes;
}

void InstallFormerCodes() {
    GuessGesagt = GuessFormer;
}
