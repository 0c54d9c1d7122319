#include "finish/cards/CardIntake.h"

#include "chips/card/MergeChips.h"
#include "data/rules/ReserveTeiln.h"
#include "data/rules/StaffelTables.h"
#include "data/rules/Strecken.h"
#include "data/rules/XtraWertung.h"
#include "data/rules/times/LegResult.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardOwner.h"
#include "finish/cards/Decision.h"
#include "finish/cards/SameCard.h"
#include "finish/cards/TakenTime.h"
#include "finish/checks/BatchCorrections.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"

// --- Texts ---

QString TStoredCard::Text() const {
    if (IsSecondCard) return "Zusatzchip";
    if (IsRepeat || IsOutdated) return "erneut gelesen";
    return WasPresent  ? "ueberschrieben"
           : IsReserve ? "eingefuegt in Reserveplatz"
                       : "neu eingetragen";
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
    if (IsTrial) {
        good(MLText("Vor dem Lauf gelesen"));
    } else {
        if (!Missing.empty()) bad(MLText("Fehlende Posten:") + ' ' + PostenText(Missing));
        if (LacksZiel) bad(MLText("Zielstempel fehlt"));
    }
    if (IsUncleared) bad(MLText("Nicht geloeschter Chip"));
    if (IsBeforeStart) bad(MLText("Zeit frueher als Startzeit"));
    if (!HasCourse && !IsReserve) {
        bad(MLText("Keine Bahn oder Kombination: die Stempel wurden nicht geprueft"));
    }
    if (IsGuessed) good(MLText("Chip-Zuordnung wurde automatisch ermittelt"));
    if (IsMoved) good(MLText("Chip wurde mehrfach verwendet innerhalb der Staffel"));
    if (Xtra == xtCounts) good(MLText("Dieser Xtra-Laeufer wird fuer die Staffel gewertet."));
    if (Xtra == xtDoesNotCount) {
        bad(MLText("Dieser Xtra-Laeufer wird NICHT fuer die Staffel gewertet."));
    }
    return lines;
}

// --- Steps. The tables stand on the runner ---

namespace {

bool IsXtra(const TCardTables& db) {
    return db.TeilnSt.FieldByName(TeilnSt::Xtra).AsBoolean();
}

// Of a checked card, before anything is changed.
TStoredCard Describe(TCardTables& db, const TChipSatz& card) {
    TStoredCard stored;
    stored.IdNr = card.IdNr;
    stored.ChipNr = card.ChipNr;
    stored.LeseZeit = card.LeseZeit;
    stored.NCKen = db.Ziel().ncKen;
    if (card.IsFehlstempel) stored.Missing = card.GetFehlendePosten();
    stored.IsUncleared = IsOfFormerDays(db.WK, card);
    stored.IsTrial = WasOnlyTried(db, card);
    // Last week's run on a tried card would tell of a wrong clock.
    if (!stored.IsTrial) stored.IsPCRight = IsPCRight(db.WK, card);
    // A race without any courses lacks none.
    stored.HasCourse = !card.Sollposten.isEmpty() || db.HasNoCourses();
    stored.LacksZiel = UsesZielStempel(card.ChipOptions) && card.Ziel >= Zeit::Keine;
    stored.IsBeforeStart = card.Start < Zeit::Keine && card.Ziel <= card.Start;
    if (card.ZielStempel.CodeZeit < Zeit::Keine && card.HasZielStempel()) {
        stored.ZielStempel = card.GetRealZeit(card.ZielStempel);
    }
    stored.IsReserve = db.IsReserve();
    stored.WasPresent = IsChipRead(card.IdNr, db.Chip);
    return stored;
}

// His other number stays known: the card that has it may come too.
void TakeChipNr(TCardTables& db, const TChipSatz& card) {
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

TStoredCard::TXtra CountXtra(TCardTables& db) {
    const TXtraStand stand = CountBestRunner(db.Teiln, db.TeilnSt, db.Chip, db.Kat);
    return stand == TXtraStand::Zaehlt        ? TStoredCard::xtCounts
           : stand == TXtraStand::ZaehltNicht ? TStoredCard::xtDoesNotCount
                                              : TStoredCard::xtNone;
}

// decided is what people have said of his run before it. A finish that was typed stays, and one
// that was taken gives way to that of the card.
TStoredCard Store(TCardTables& db, TChipSatz card, bool isRepeat, TDecision decided) {
    card.CheckDazeZielStempel();
    db.Check(card);
    const bool isTrial = WasOnlyTried(db, card);
    if (isTrial) card.Ziel = Zeit::Keine;
    const bool givesZiel =
        !isRepeat && UsesZielStempel(card.ChipOptions) && card.Ziel < Zeit::Keine;
    if (givesZiel && decided.Ziel && TakenTime(db, *decided.Ziel)) decided.Ziel.reset();
    const bool hasStarted = !isRepeat && !isTrial && decided.NCKen == Wertung::NichtAngetreten;
    if (hasStarted) decided.NCKen = SaidNCKen(db.TeilnSt);
    if (decided.Ziel) card.Ziel = *decided.Ziel;
    const TLegResult result = ResultOf(card, decided, isTrial);

    TStoredCard stored = Describe(db, card);
    stored.NCKen = result.NCKen.value();

    const QVariant formerChipNr = db.TeilnSt.FieldByName(TeilnSt::ChipNr).Value();
    if (!isRepeat) TakeChipNr(db, card);
    UpdateXtraChip(formerChipNr, db.Teiln, db.TeilnSt, db.Kat, nullptr, false);
    if (IsXtra(db)) db.TeilnSt.SetValues({&db.TeilnSt.FieldByName(TeilnSt::Start)}, {card.Start});
    WriteRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);
    card.WriteToDB(db.Chip, false);

    UpdateOtherRecord(TLaeufer(db.TeilnSt), db.TeilnSt, &db.Chip);
    stored.Xtra = CountXtra(db);
    stored.IdNr = db.IdNr();
    return stored;
}

// He may have gone back for a control.
bool IsSameOuting(const TChipSatz& former, const TChipSatz& card) {
    return HasGoneBack(former, card) || IsSameRun(former, card);
}

TStoredCard ReplaceCard(TCardTables& db, int idNr, TChipSatz card,
                        const std::optional<TChipSatz>& former,
                        std::optional<int> saidOfCard = {}) {
    db.GoTo(idNr);
    const bool hadRun = former && IsRun(db, *former);
    // What was said of the punches goes when another run takes their place.
    const std::optional<int> said = SaidNCKen(db.TeilnSt);
    const bool isOfFormer = former && said && IsOfCard(*said) && !IsSameOuting(*former, card);
    if (isOfFormer || (!said && saidOfCard)) SetSaidNCKen(db.TeilnSt, saidOfCard);
    TDecision decided = DecisionOf(db, former ? &*former : nullptr);
    if (!decided.NCKen) decided.NCKen = saidOfCard; // it isn't his result yet
    const bool hasGoneBack = hadRun && HasGoneBack(*former, card);
    TStoredCard stored = Store(db, std::move(card), false, db.IsReserve() ? TDecision() : decided);
    // Then the card says so itself, and a control that is credited counts.
    const bool saysSo = !stored.IsTrial && !stored.Missing.empty();
    if (decided.NCKen == Wertung::Fehlstempel && !stored.IsReserve && saysSo)
        SetSaidNCKen(db.TeilnSt, {});
    stored.WasPresent = hadRun;
    stored.HasOldZiel = hasGoneBack && db.Ziel().Wert < TRaceDay(db.WK).ZeitAt(former->LeseZeit);
    return stored;
}

// Its owner hasn't run with it yet, but the race was on.
bool IsOfBorrower(TCardTables& db, const TChipSatz& former, const TChipSatz& card) {
    TChipSatz run = former;
    run.Sollposten.clear(); // nobody knows which course it was
    return !db.IsReserve() && !HasFewControls(run) && !IsSameRun(former, card) &&
           !HasGoneBack(former, card) && !WasReadBeforeRace(db, former);
}

} // namespace

// Of controls that had failed, and were credited before he went back for another one or the finish.
static void KeepCredited(TCardTables& db, const TChipSatz& former, TChipSatz& card) {
    for (const TTeilnStempel& punch : former.Stempel) {
        if (punch.CodeZeit != Zeit::Gewertet) continue;
        db.Check(card);
        CreditControl(card, punch.CodeNr);
    }
}

TStoredCard StoreReading(TCardTables& db, int idNr, const TChipSatz& card, bool onlyIfNewer) {
    std::optional<TChipSatz> former = db.LoadCard(idNr);
    if (former && onlyIfNewer && former->LeseZeit >= card.LeseZeit && IsSameRun(*former, card)) {
        TStoredCard stored = Describe(db, *former);
        stored.IsOutdated = true;
        return stored;
    }
    if (!former || (!IsRepeat(*former, card) && !HasStrayPunches(*former, card))) {
        if (former && IsOfBorrower(db, *former, card))
            StoreCard(db, CreateReserveRunner(db), *former);
        TChipSatz read = card;
        db.GoTo(idNr);
        if (former && IsSameOuting(*former, card)) KeepCredited(db, *former, read);
        return ReplaceCard(db, idNr, std::move(read), former);
    }
    const TDecision decided = DecisionOf(db, &*former);
    former->LeseZeit = card.LeseZeit;
    // He may have gone back for it, whatever has been corrected.
    if (former->ZielStempel.CodeZeit >= Zeit::Keine) former->ZielStempel = card.ZielStempel;
    TStoredCard stored = Store(db, *former, true, decided);
    stored.IsRepeat = true;
    return stored;
}

int CreateReserveRunner(TCardTables& db) {
    CreateReserveTeiln(db.Teiln, db.TeilnSt);
    return db.IdNr();
}

TStoredCard StoreCard(TCardTables& db, int idNr, TChipSatz card, std::optional<int> said) {
    return ReplaceCard(db, idNr, std::move(card), db.LoadCard(idNr), said);
}

TStoredCard MergeCard(TCardTables& db, int idNr, TChipSatz second) {
    std::optional<TChipSatz> main = db.LoadCard(idNr);
    if (!main) throw EError(MLText("Dieser Laeufer hat keinen gelesenen Chip.").toStdString());
    const TWKZeit former = db.Ziel();
    const TDecision decided = DecisionOf(db, &*main);
    if (IsOfFormerDays(db.WK, second)) {
        throw EError(MLText("Alle Stempel sind von einem frueheren Tag").toStdString());
    }
    second.CheckDazeZielStempel();
    second.Check({main->Sollposten, main->Start, main->Ziel});
    const bool takesZiel = !main->HasZielStempel() && second.HasZielStempel();
    if (takesZiel) main->ZielStempel = second.ZielStempel;

    const int chipTeam = CheckMergeChipTeam(db.Teiln, db.TeilnSt);
    const bool takesPunches = DoMergeChips(db.WK, true, chipTeam, *main, second);
    db.Refresh();
    if (chipTeam < 0 && FindReserveHolder(db, second) < 0) {
        StoreCard(db, CreateReserveRunner(db), second);
    }

    db.GoTo(idNr);
    db.Check(*main);
    TStoredCard stored = Describe(db, *main);
    stored.ChipNr = second.ChipNr;
    stored.LeseZeit = second.LeseZeit;
    stored.IsSecondCard = true;
    stored.NCKen = former.ncKen;
    if (takesPunches || takesZiel) {
        stored.NCKen = ResultOf(*main, decided, stored.IsTrial).NCKen.value();
    }
    TLegResult result{.NCKen = stored.NCKen};
    if (takesZiel && UsesZielStempel(main->ChipOptions)) result.Ziel = main->Ziel;
    WriteRunnerResult(db.Teiln, db.TeilnSt, db.Kat, result);
    UpdateXtraChip(db.TeilnSt.FieldByName(TeilnSt::ChipNr).Value(), db.Teiln, db.TeilnSt, db.Kat,
                   &db.Chip, false);
    stored.Xtra = CountXtra(db);
    return stored;
}

void ReleaseReserve(TCardTables& db, int idNr) {
    db.GoTo(idNr);
    DeleteChip(idNr, db.Chip);
    if (IsReserveTeam(db.Teiln)) {
        TStaffelTables staffeln(db.WK);
        if (staffeln.Teiln.Locate(Teiln::IdNr, db.Teiln.Fields(0).Value())) {
            staffeln.DeleteStaffel();
        }
        db.Refresh();
    } else {
        db.TeilnSt.SetValues({&db.TeilnSt.FieldByName(TeilnSt::ChipNr)}, {QVariant()});
    }
}

TStoredCard TakeCard(TCardTables& db, const TChipSatz& card, const TIntakeOptions& options) {
    db.Refresh();
    TCardTables::TTransaction transaction(db);
    TChipSatz read = card;
    read.IdNr = -1;
    read.CheckDazeZielStempel();
    const TCardOwner owner = FindCardOwner(db, read, options.ByDazetag);
    const int holder = FindReserveHolder(db, read);

    TStoredCard stored;
    if (owner.IsSecondCard) {
        read.IdNr = holder;
        stored = MergeCard(db, owner.IdNr, read);
    } else if (owner.IdNr >= 0) {
        if (holder >= 0) ReleaseReserve(db, holder); // its number has been entered meanwhile
        stored = StoreReading(db, owner.IdNr, read, options.OnlyIfNewer);
        stored.IsMoved = owner.IsMoved;
    } else {
        const int idNr = holder >= 0 ? holder : CreateReserveRunner(db);
        stored = StoreReading(db, idNr, read, options.OnlyIfNewer);
        stored.OtherIdNr = owner.OtherIdNr;
    }
    stored.Laeufer = TLaeufer(db.TeilnSt);
    transaction.Commit();
    return stored;
}
