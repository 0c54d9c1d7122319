#include "finish/cards/CardIntake.h"

#include "chips/card/MergeChips.h"
#include "data/rules/ReserveTeiln.h"
#include "data/rules/StaffelTables.h"
#include "data/rules/Strecken.h"
#include "data/rules/times/LegResult.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardOwner.h"
#include "finish/cards/ManualDecision.h"
#include "finish/cards/MeasuredTime.h"
#include "finish/cards/SameCard.h"
#include "finish/checks/BatchCorrections.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"

// --- Texts ---

QString TStoredCard::Text() const {
    if (IsSecondCard) return "Zusatzchip";
    if (IsRepeat || IsOutdated) return "erneut gelesen";
    return HadRun ? "ueberschrieben" : IsReserve ? "eingefuegt in Reserveplatz" : "neu eingetragen";
}

QString PostenText(const TTeilnStempelList& controls) {
    QStringList texts;
    for (const TTeilnStempel& control : controls) {
        texts += QString("%1(%2)").arg(control.PNr).arg(control.CodeNr);
    }
    return texts.join(' ');
}

QStringList TStoredCard::Remarks() const {
    QStringList lines;
    const auto good = [&](const QString& text) { lines += "     +++++ " + text; };
    const auto bad = [&](const QString& text) { lines += "     ----- " + text; };
    if (IsTrialReading) {
        good(MLText("Vor dem Lauf gelesen"));
    } else {
        if (!Missing.empty()) bad(MLText("Fehlende Posten:") + ' ' + PostenText(Missing));
        if (LacksZielStempel) bad(MLText("Zielstempel fehlt"));
    }
    if (IsUncleared) bad(MLText("Nicht geloeschter Chip"));
    if (IsZielBeforeStart) bad(MLText("Zeit frueher als Startzeit"));
    if (!HasCourse && !IsReserve) {
        bad(MLText("Keine Bahn oder Kombination: die Stempel wurden nicht geprueft"));
    }
    if (IsRunnerGuessed) good(MLText("Chip-Zuordnung wurde automatisch ermittelt"));
    if (IsReusedInTeam) good(MLText("Chip wurde mehrfach verwendet innerhalb der Staffel"));
    if (Xtra == TXtraStatus::Counts)
        good(MLText("Dieser Xtra-Laeufer wird fuer die Staffel gewertet."));
    if (Xtra == TXtraStatus::DoesNotCount) {
        bad(MLText("Dieser Xtra-Laeufer wird NICHT fuer die Staffel gewertet."));
    }
    return lines;
}

// --- Steps. The runner must be the current record ---

namespace {

bool IsXtraRunner(const TCardTables& db) {
    return db.TeilnSt.FieldByName(TeilnSt::Xtra).AsBoolean();
}

// Describes the card for protocols. Call db.Check(card) first, and store the card afterwards.
TStoredCard DescribeCard(TCardTables& db, const TChipSatz& card) {
    TStoredCard stored;
    stored.IdNr = card.IdNr;
    stored.ChipNr = card.ChipNr;
    stored.LeseZeit = card.LeseZeit;
    stored.NCKen = db.Ziel().ncKen;
    if (card.IsFehlstempel) stored.Missing = card.GetMissingPosten();
    stored.IsUncleared = HasOnlyOldPunches(db.WK, card);
    stored.IsTrialReading = IsTrialReading(db, card);
    // Last week's punches in a trial reading would make the PC clock look wrong.
    if (!stored.IsTrialReading) stored.IsPCClockRight = IsPCClockRight(db.WK, card);
    // If the competition has no courses at all, no card is reported as lacking one.
    stored.HasCourse = !card.Sollposten.isEmpty() || db.HasNoCourses();
    stored.LacksZielStempel = UsesZielStempel(card.ChipOptions) && card.Ziel >= Zeit::Keine;
    stored.IsZielBeforeStart = card.Start < Zeit::Keine && card.Ziel <= card.Start;
    if (card.ZielStempel.CodeZeit < Zeit::Keine && card.HasZielStempelOfRun()) {
        stored.ZielStempel = card.GetZeitByWeekday(card.ZielStempel);
    }
    stored.IsReserve = db.IsReserve();
    stored.HadRun = IsChipRead(card.IdNr, db.Chip);
    return stored;
}

// If the card is the runner's additional one, swaps his two card numbers.
void AssignChipNr(TCardTables& db, const TChipSatz& card) {
    const auto number = [&](const char* name) { return db.TeilnSt.FieldByName(name).AsInteger(); };
    const int chipNr = number(TeilnSt::ChipNr), chipNrBck = number(TeilnSt::ChipNrBck);
    const bool isDazetag =
        card.ChipVersion == ChipTyp::Daze && chipNr > 0 && number(TeilnSt::Num2) == card.ChipNr;
    if (chipNr == card.ChipNr || isDazetag) return;
    db.TeilnSt.Edit();
    db.TeilnSt.FieldByName(TeilnSt::ChipNr).SetValue(card.ChipNr);
    if (chipNrBck == card.ChipNr)
        db.TeilnSt.FieldByName(TeilnSt::ChipNrBck).SetValue(IntToVar(chipNr));
    db.TeilnSt.Post();
}

// Stores the card and the runner's result. `decision` is what people had set before. The card's
// finish punch replaces a measured finish, but not a typed one.
TStoredCard StoreCardAndResult(TCardTables& db, TChipSatz card, bool isRepeat,
                               TManualDecision decision) {
    card.CheckDazeZielStempel();
    db.Check(card);
    const bool isTrial = IsTrialReading(db, card);
    if (isTrial) card.Ziel = Zeit::Keine;
    const bool givesZiel =
        !isRepeat && UsesZielStempel(card.ChipOptions) && card.Ziel < Zeit::Keine;
    if (givesZiel && decision.Ziel && FindMeasuredTime(db, *decision.Ziel)) decision.Ziel.reset();
    const bool hasStarted = !isRepeat && !isTrial && decision.NCKen == Wertung::NichtAngetreten;
    if (hasStarted) decision.NCKen = ManualNCKen(db.TeilnSt);
    if (decision.Ziel) card.Ziel = *decision.Ziel;
    const TLegResult result = ResultFromCard(card, decision, isTrial);

    TStoredCard stored = DescribeCard(db, card);
    stored.NCKen = result.NCKen.value();

    const QVariant formerChipNr = db.TeilnSt.FieldByName(TeilnSt::ChipNr).Value();
    if (!isRepeat) AssignChipNr(db, card);
    UpdateXtraChip(formerChipNr, db.Teiln, db.TeilnSt, db.Kat, nullptr, false);
    if (IsXtraRunner(db))
        db.TeilnSt.StoreValues({&db.TeilnSt.FieldByName(TeilnSt::Start)}, {card.Start});
    StoreRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);
    card.WriteToDB(db.Chip, false);

    UpdateDuplicateRecord(TPersonKey(db.TeilnSt), db.TeilnSt, &db.Chip);
    stored.Xtra = PromoteBestRunner(db.Teiln, db.TeilnSt, db.Chip, db.Kat);
    stored.IdNr = db.IdNr();
    return stored;
}

bool IsSameOrContinuedRun(const TChipSatz& former, const TChipSatz& card) {
    return IsContinuedRun(former, card) || IsSameRun(former, card);
}

TStoredCard ReplaceCard(TCardTables& db, int idNr, TChipSatz card,
                        const std::optional<TChipSatz>& former,
                        std::optional<int> manualNCKenOfCard = {}) {
    db.LocateOrThrow(idNr);
    const bool hadRun = former && IsRealRun(db, *former);
    // An "OK" or "Fehlst" that people have set for the former run doesn't apply to this card.
    const std::optional<int> manualNCKen = ManualNCKen(db.TeilnSt);
    const bool isOfFormer = former && manualNCKen && IsOKOrFehlstempel(*manualNCKen) &&
                            !IsSameOrContinuedRun(*former, card);
    if (isOfFormer || (!manualNCKen && manualNCKenOfCard))
        StoreManualNCKen(db.TeilnSt, manualNCKenOfCard);
    TManualDecision decision = ManualDecisionOf(db, former ? &*former : nullptr);
    if (!decision.NCKen) decision.NCKen = manualNCKenOfCard;
    const bool hasGoneBack = hadRun && IsContinuedRun(*former, card);
    TStoredCard stored = StoreCardAndResult(db, std::move(card), false,
                                            db.IsReserve() ? TManualDecision() : decision);
    // If the card lacks a control, the runner is a mispunch anyway. So removes the "Fehlst" that
    // people have set: it would stay even after somebody credits the control.
    const bool saysSo = !stored.IsTrialReading && !stored.Missing.empty();
    if (decision.NCKen == Wertung::Fehlstempel && !stored.IsReserve && saysSo)
        StoreManualNCKen(db.TeilnSt, {});
    stored.HadRun = hadRun;
    stored.HasOldZiel = hasGoneBack && db.Ziel().Wert < TRaceDay(db.WK).ZeitAt(former->LeseZeit);
    return stored;
}

// Returns whether `former` is the run of somebody who had borrowed the runner's card. Such a run
// was read during the race, has enough controls, and isn't the run on `card`.
bool IsFormerRunOfBorrower(TCardTables& db, const TChipSatz& former, const TChipSatz& card) {
    TChipSatz run = former;
    run.Sollposten.clear(); // the borrower's course isn't known
    return !db.IsReserve() && !HasTooFewPunchesForRun(run) && !IsSameRun(former, card) &&
           !IsContinuedRun(former, card) && !CountsAsReadBeforeRace(db, former);
}

} // namespace

// Both cards must be readings of the same run.
static void CopyCreditedControls(TCardTables& db, const TChipSatz& former, TChipSatz& card) {
    for (const TTeilnStempel& punch : former.Stempel) {
        if (punch.CodeZeit != Zeit::Credited) continue;
        db.Check(card);
        CreditControl(card, punch.CodeNr);
    }
}

TStoredCard StoreReading(TCardTables& db, int idNr, const TChipSatz& card, bool onlyIfNewer) {
    std::optional<TChipSatz> former = db.LocateAndLoadCard(idNr);
    if (former && onlyIfNewer && former->LeseZeit >= card.LeseZeit && IsSameRun(*former, card)) {
        TStoredCard stored = DescribeCard(db, *former);
        stored.IsOutdated = true;
        return stored;
    }
    if (!former || (!IsRepeat(*former, card) && !AddsOnlyStrayPunches(*former, card))) {
        if (former && IsFormerRunOfBorrower(db, *former, card))
            StoreCard(db, CreateReserveRunner(db), *former);
        TChipSatz read = card;
        db.LocateOrThrow(idNr);
        if (former && IsSameOrContinuedRun(*former, card)) CopyCreditedControls(db, *former, read);
        return ReplaceCard(db, idNr, std::move(read), former);
    }
    const TManualDecision decision = ManualDecisionOf(db, &*former);
    former->LeseZeit = card.LeseZeit;
    // Adds a new finish punch even to a corrected card: the runner may have gone back for it.
    if (former->ZielStempel.CodeZeit >= Zeit::Keine) former->ZielStempel = card.ZielStempel;
    TStoredCard stored = StoreCardAndResult(db, *former, true, decision);
    stored.IsRepeat = true;
    return stored;
}

int CreateReserveRunner(TCardTables& db) {
    CreateReserveTeiln(db.Teiln, db.TeilnSt);
    return db.IdNr();
}

TStoredCard StoreCard(TCardTables& db, int idNr, TChipSatz card, std::optional<int> manualNCKen) {
    return ReplaceCard(db, idNr, std::move(card), db.LocateAndLoadCard(idNr), manualNCKen);
}

TStoredCard MergeSecondCard(TCardTables& db, int idNr, TChipSatz second) {
    std::optional<TChipSatz> main = db.LocateAndLoadCard(idNr);
    if (!main) throw EError(MLText("Dieser Laeufer hat keinen gelesenen Chip.").toStdString());
    const TWKZeit former = db.Ziel();
    const TManualDecision decision = ManualDecisionOf(db, &*main);
    if (HasOnlyOldPunches(db.WK, second)) {
        throw EError(MLText("Alle Stempel sind von einem frueheren Tag").toStdString());
    }
    second.CheckDazeZielStempel();
    second.Check({main->Sollposten, main->Start, main->Ziel});
    const bool takesZiel = !main->HasZielStempelOfRun() && second.HasZielStempelOfRun();
    if (takesZiel) main->ZielStempel = second.ZielStempel;

    const int chipTeam = CheckMergeChipTeam(db.Teiln, db.TeilnSt);
    const bool takesPunches = DoMergeChips(db.WK, true, chipTeam, *main, second);
    db.Refresh();
    if (chipTeam < 0 && FindReserveRunnerForCard(db, second) < 0) {
        StoreCard(db, CreateReserveRunner(db), second);
    }

    db.LocateOrThrow(idNr);
    db.Check(*main);
    TStoredCard stored = DescribeCard(db, *main);
    stored.ChipNr = second.ChipNr;
    stored.LeseZeit = second.LeseZeit;
    stored.IsSecondCard = true;
    stored.NCKen = former.ncKen;
    if (takesPunches || takesZiel) {
        stored.NCKen = ResultFromCard(*main, decision, stored.IsTrialReading).NCKen.value();
    }
    TLegResult result{.NCKen = stored.NCKen};
    if (takesZiel && UsesZielStempel(main->ChipOptions)) result.Ziel = main->Ziel;
    StoreRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);
    UpdateXtraChip(db.TeilnSt.FieldByName(TeilnSt::ChipNr).Value(), db.Teiln, db.TeilnSt, db.Kat,
                   &db.Chip, false);
    stored.Xtra = PromoteBestRunner(db.Teiln, db.TeilnSt, db.Chip, db.Kat);
    return stored;
}

void DeleteCardAndReserveTeam(TCardTables& db, int idNr) {
    db.LocateOrThrow(idNr);
    DeleteChipOfLaeufer(idNr, db.Chip);
    if (IsReserveTeam(db.Teiln)) {
        TStaffelTables staffeln(db.WK);
        if (staffeln.Teiln.Locate(Teiln::IdNr, db.Teiln.Fields(0).Value())) {
            staffeln.DeleteStaffel();
        }
        db.Refresh();
    } else {
        db.TeilnSt.StoreValues({&db.TeilnSt.FieldByName(TeilnSt::ChipNr)}, {QVariant()});
    }
}

TStoredCard ProcessReadCard(TCardTables& db, const TChipSatz& card,
                            const TReadCardOptions& options) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    TChipSatz read = card;
    read.IdNr = -1;
    read.CheckDazeZielStempel();
    const TCardOwner owner = FindCardOwner(db, read, options.IsDazetag);
    const int holder = FindReserveRunnerForCard(db, read);

    TStoredCard stored;
    if (owner.IsSecondCard) {
        read.IdNr = holder;
        stored = MergeSecondCard(db, owner.IdNr, read);
    } else if (owner.IdNr >= 0) {
        if (holder >= 0)
            DeleteCardAndReserveTeam(db, holder); // the card's runner has been entered since
        stored = StoreReading(db, owner.IdNr, read, options.OnlyIfNewer);
        stored.IsReusedInTeam = owner.IsReusedInTeam;
    } else {
        const int idNr = holder >= 0 ? holder : CreateReserveRunner(db);
        stored = StoreReading(db, idNr, read, options.OnlyIfNewer);
        stored.OtherRunnerIdNr = owner.OtherRunnerIdNr;
    }
    stored.Laeufer = TPersonKey(db.TeilnSt);
    transaction.Commit();
    return stored;
}
