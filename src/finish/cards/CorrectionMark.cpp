#include "finish/cards/CorrectionMark.h"

#include "data/rules/Strecken.h"
#include "data/rules/names/StaffelTexte.h"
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
    auto last = steps.end();
    for (auto step = first; step != steps.end(); ++step) {
        if (isSame(*step)) last = step;
    }
    if (last != steps.end() || ncKen != Wertung::OK || steps.empty()) return last;
    const TStep& absence = steps.back(); // "OK" in its place only says that he has started
    const bool isTakenBack =
        absence.NewNCKen == Wertung::NichtAngetreten && HasSamePunches(card, absence);
    return isTakenBack ? std::prev(last) : last;
}

} // namespace

std::optional<TDecision> TakeCorrectionBack(TCardTables& db, TChipSatz& card,
                                            std::optional<int> ncKen) {
    auto& [steps, mark] = HistoryOf(db, card);
    const auto found = FindStep(steps, card, ncKen);
    if (found == steps.end()) return {};
    card.Stempel = found->Card.Stempel;
    card.ZielStempel = found->Card.ZielStempel;
    card.ManuellZeit = mark = found->Card.ManuellZeit;
    const TDecision decided = found->Decided;
    steps.erase(found, steps.end());
    return decided;
}

void MarkCorrected(TCardTables& db, TChipSatz& card, std::optional<int> ncKen) {
    const TChipSatz former = db.LoadCard(card.IdNr).value();
    auto& [steps, mark] = HistoryOf(db, former);
    steps.push_back({former, db.Ziel().ncKen, DecisionOf(db, &former), ncKen});
    card.ManuellZeit = mark = QDateTime::currentDateTime();
}

int TakeAbsenceBack(TCardTables& db) {
    std::optional<TChipSatz> card = db.LoadCard(db.IdNr());
    if (!card) return Wertung::OK;
    TDecision decided = DecisionOf(db, &*card);
    const std::optional<TDecision> before = TakeCorrectionBack(db, *card, Wertung::OK);
    decided.NCKen = before ? before->NCKen : std::nullopt;
    if (before) {
        card->WriteToDB(db.Chip, false);
        UpdateOtherRecord(TLaeufer(db.TeilnSt), db.TeilnSt, &db.Chip);
    }
    return ResultOf(*card, decided, WasOnlyTried(db, *card)).NCKen.value();
}
