#include "finish/cards/CorrectionMark.h"

#include "data/rules/StaffelTexte.h"
#include "data/schema/FieldNames.h"

namespace {

// How it was before a correction.
struct TStep {
    TChipSatz Card;
    int NCKen;
    TDecision Decided;
    bool IsAboutCode; // the correction: a code was decided, and not only a punch changed
};

struct THistory {
    std::vector<TStep> Steps;
    QDateTime Mark; // that the last one has left
};

// Typed times have no day, and only what is shown.
bool HasSamePunches(const TChipSatz& card, const TChipSatz& other) {
    const auto isSame = [&](const TStempelRec& a, const TStempelRec& b) {
        const auto zeit = [&](const TStempelRec& punch) {
            return CutZeit(punch.CodeZeit, card.ChipOptions.WKCalcZeitFormat);
        };
        return a.CodeNr == b.CodeNr && zeit(a) == zeit(b);
    };
    return card.LeseZeit == other.LeseZeit && isSame(card.ZielStempel, other.ZielStempel) &&
           std::ranges::equal(card.Stempel, other.Stempel, isSame);
}

// What was decided since stays when only punches are put back.
auto FindStep(std::vector<TStep>& steps, const TChipSatz& card, std::optional<int> ncKen) {
    const auto isSame = [&](const TStep& step) {
        return HasSamePunches(card, step.Card) && ncKen.value_or(step.NCKen) == step.NCKen;
    };
    auto first = steps.begin();
    if (!ncKen) {
        const auto decision =
            std::find_if(steps.rbegin(), steps.rend(), std::mem_fn(&TStep::IsAboutCode));
        first = decision.base();
    }
    return std::find_if(first, steps.end(), isSame);
}

} // namespace

std::optional<TDecision> MarkCorrected(TCardTables& db, TChipSatz& card, std::optional<int> ncKen) {
    const TChipSatz former = db.LoadCard(card.IdNr).value();
    // By competition, team, leg and chip: his record may be another extra runner's by now.
    static std::map<std::tuple<QString, int, int, int>, THistory> histories;
    const int team = db.Teiln.FieldByName(Teiln::IdNr).AsInteger();
    auto& [steps, mark] =
        histories[{db.WK.aktWKVerz, team, GetTeilnStLNr(db.TeilnSt), card.ChipNr}];
    if (mark != former.ManuellZeit) steps.clear();

    std::optional<TDecision> decided;
    const auto found = FindStep(steps, card, ncKen);
    if (found != steps.end()) {
        card.Stempel = found->Card.Stempel;
        card.ZielStempel = found->Card.ZielStempel;
        card.ManuellZeit = found->Card.ManuellZeit;
        decided = found->Decided;
        steps.erase(found, steps.end());
    } else {
        steps.push_back({former, db.Ziel().ncKen, DecisionOf(db, &former), ncKen.has_value()});
        card.ManuellZeit = QDateTime::currentDateTime();
    }
    mark = card.ManuellZeit;
    card.WriteToDB(db.Chip, false);
    return decided;
}
