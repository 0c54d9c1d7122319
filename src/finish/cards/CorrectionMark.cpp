#include "finish/cards/CorrectionMark.h"

#include "data/rules/StaffelTexte.h"
#include "data/schema/FieldNames.h"

namespace {

// How it was before a correction.
struct TStep {
    TChipSatz Card;
    int NCKen;
    TDecision Decided;
    std::optional<int> NewNCKen; // that was decided then; none when only punches were changed
};

struct THistory {
    std::vector<TStep> Steps;
    QDateTime Mark; // that the last one has left
};

// Of a stored card. By competition, team, leg and chip: his record may be another extra runner's by
// now.
THistory& HistoryOf(TCardTables& db, const TChipSatz& card) {
    static std::map<std::tuple<QString, int, int, int>, THistory> histories;
    const int team = db.Teiln.FieldByName(Teiln::IdNr).AsInteger();
    THistory& history = histories[{db.WK.aktWKVerz, team, GetTeilnStLNr(db.TeilnSt), card.ChipNr}];
    if (history.Mark != card.ManuellZeit) history.Steps.clear();
    return history;
}

// Typed times have no day, and only what is shown. A finish that counted instead of the punch has
// become the punch.
bool HasSamePunches(const TChipSatz& card, const TStep& step) {
    const auto zeit = [&](const TStempelRec& punch) {
        return CutZeit(punch.CodeZeit, card.ChipOptions.WKCalcZeitFormat);
    };
    const auto isSame = [&](const TStempelRec& a, const TStempelRec& b) {
        return a.CodeNr == b.CodeNr && zeit(a) == zeit(b);
    };
    return card.LeseZeit == step.Card.LeseZeit &&
           (isSame(card.ZielStempel, step.Card.ZielStempel) ||
            zeit(card.ZielStempel) == step.Decided.Ziel) &&
           std::ranges::equal(card.Stempel, step.Card.Stempel, isSame);
}

// What was decided since stays when only punches are put back.
auto FindStep(std::vector<TStep>& steps, const TChipSatz& card, std::optional<int> ncKen) {
    const auto isSame = [&](const TStep& step) {
        return HasSamePunches(card, step) && ncKen.value_or(step.NCKen) == step.NCKen;
    };
    auto first = steps.begin();
    if (!ncKen) {
        const auto decidesCode = [](const TStep& step) { return step.NewNCKen.has_value(); };
        first = std::find_if(steps.rbegin(), steps.rend(), decidesCode).base();
    }
    return std::find_if(first, steps.end(), isSame);
}

} // namespace

std::optional<TDecision> MarkCorrected(TCardTables& db, TChipSatz& card, std::optional<int> ncKen) {
    const TChipSatz former = db.LoadCard(card.IdNr).value();
    auto& [steps, mark] = HistoryOf(db, former);
    std::optional<TDecision> decided;
    const auto found = FindStep(steps, card, ncKen);
    if (found != steps.end()) {
        card.Stempel = found->Card.Stempel;
        card.ZielStempel = found->Card.ZielStempel;
        card.ManuellZeit = found->Card.ManuellZeit;
        decided = found->Decided;
        steps.erase(found, steps.end());
    } else {
        steps.push_back({former, db.Ziel().ncKen, DecisionOf(db, &former), ncKen});
        card.ManuellZeit = QDateTime::currentDateTime();
    }
    mark = card.ManuellZeit;
    card.WriteToDB(db.Chip, false);
    return decided;
}

std::optional<int> ZielBeforeAbsence(TCardTables& db, const TChipSatz& card) {
    const std::vector<TStep>& steps = HistoryOf(db, card).Steps;
    const bool wasSaidAbsent = !steps.empty() && steps.back().NewNCKen == Wertung::NichtAngetreten;
    return wasSaidAbsent ? steps.back().Decided.Ziel : std::nullopt;
}
