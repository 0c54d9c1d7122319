#include "finish/manual/QVZielZeitnahmeManuell.h"

#include "base/Abort.h"
#include "data/competition/QVWKDaten.h"
#include "data/race/RaceReader.h"
#include "data/rules/TableChanges.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/RaceDay.h"
#include "finish/cards/CardTables.h"
#include "finish/protocol/HandoverWarning.h"
#include "finish/tickets/TicketFields.h"
#include "framework/basics/DatasetTexts.h"
#include "framework/basics/Wertung.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/EnterKey.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBErrors.h"
#include "platform/system/System.h"

static TRaceZeit ZielWithNCKen(const TRunnerTimes& times) {
    return {times.Ziel, times.Einzelzeit.ncKen};
}

TQVZielZeitnahmeManuellForm::TQVZielZeitnahmeManuellForm(QWidget* owner)
    : TRunnerEntryForm(owner, "QVZielZeitnahmeManuellForm",
                       {.Title = "Zielzeiten eingeben",
                        .ReportId = 5210001,
                        .LabelId = TicketLabelId,
                        .Help = 5210},
                       "Zielzeit") {
    spReportLeft->SetCaption("Zielzeiten");
    fld_NcKen = AddLabeled<TZNCombobox>(BottomPanel, "fld_NcKen", "Wertung",
                                        "<+> fuehrt hierher, <0> bis <9> waehlen die Wertung");
    fld_NcKen->setFixedWidth(130);
    for (int nc = 0; nc < Wertung::Anzahl; ++nc) {
        fld_NcKen->addItem(TWKZeit().Init(Zeit::Keine, nc).RptNCText());
    }
    setTabOrder(fld_Ziel, fld_NcKen);
    Connect(fld_NcKen, &QComboBox::activated, this, [this] { isOKChosen_ = true; });
    BottomPanel->Items->addStretch(1);
    Tickets.TeilnStDB = [this]() -> TKarteiTable& { return TeilnStDB; };
    Tickets.OnPrintError = [this](const QString& text) { WriteMessage(ErrorMark + text); };
    Tickets.OnSetUp = [this] { FocusGrid(); };
}

void TQVZielZeitnahmeManuellForm::AfterVisible() {
    TRunnerEntryForm::AfterVisible();
    Tickets.Start();
}

// The + key focuses the result code, since Enter in the time edit saves the entry.
bool TQVZielZeitnahmeManuellForm::FormKeyDown(QKeyEvent* e) {
    const int key = e->key();
    if (key == Qt::Key_Plus && BottomPanel->isAncestorOf(focusWidget())) {
        if (!IsEditFormatFehler(focusWidget())) fld_NcKen->setFocus();
        return true;
    }
    if (!fld_NcKen->hasFocus() || fld_NcKen->view()->isVisible()) {
        return TRunnerEntryForm::FormKeyDown(e);
    }
    static_assert(Wertung::Anzahl <= 10, "Each result code has a digit of its own.");
    if (key >= Qt::Key_0 && key <= Qt::Key_9) {
        fld_NcKen->setCurrentIndex(key - Qt::Key_0);
        isOKChosen_ = true;
    } else if (key == Qt::Key_Return || key == Qt::Key_Enter) {
        isOKChosen_ = true;
        if (!e->isAutoRepeat()) Guarded([this] { Save(); });
    } else {
        return TRunnerEntryForm::FormKeyDown(e);
    }
    return true;
}

// --- An entry ---

TManualResult TQVZielZeitnahmeManuellForm::TypedResult() const {
    TManualResult typed;
    if (IsZielTyped()) typed.Ziel = TypedZeitWithDeducedDay(formerTimes_.Start);
    const int ncKen = fld_NcKen->currentIndex();
    if (ncKen != Wertung::OK || isOKChosen_) typed.NCKen = ncKen;
    return typed;
}

// If the runner would have run for more than half a day, asks whether the typed time is a time of
// day.
void TQVZielZeitnahmeManuellForm::ConfirmTimeOfDay(const TManualResult& typed) {
    if (!typed.Ziel || !fld_Ziel->WKZeitAbs()) return;
    const bool isLong = AktWK()->ChipOptions.WKDauerSI == WKDauerUeber24h;
    if (isLong && formerTimes_.Start >= Zeit::Keine)
        return; // in such a race, later legs always end after more than half a day
    const int start = formerTimes_.Start < Zeit::Keine ? formerTimes_.Start : 0;
    const int running = SubWKZeit(*typed.Ziel, start);
    if (running >= Zeit::Keine || running <= Zeit::Tag / 2) return;
    const QString question =
        MLText("Die Laufzeit waere:") + ' ' + TWKZeit().Init(running, SSMMSS).RptText() + '\n' +
        MLText("Ist das wirklich eine Uhrzeit?") + ' ' + Formats().ZeitText(*typed.Ziel);
    if (FrageNein(this, FormCaption, question)) return;
    FocusEdit(fld_Ziel);
    Abort();
}

void TQVZielZeitnahmeManuellForm::CheckInput() {
    CheckInputs({fld_StartNr});
    const int leg = LocateTeamAndCheckLeg();
    if (!TypedResult().NCKen) CheckZielIsTyped();
    LocateRunnerOrAbort(leg);
    formerTimes_ = ReadRunnerTimes(Runner(), Formats());
    formerLegs_ = ReadLegsOfTeam(TeilnDB, KatDB);
    formerCountingRunner_ = NameOnLeg(GetTeilnStLNr(TeilnStDB));
    ConfirmTimeOfDay(TypedResult());
    if (TypedResult().ClearsZiel(ZielWithNCKen(formerTimes_)) &&
        !FrageNein(this, FormCaption, // a stray Enter answers "No"
                   "Dieser Teilnehmer hat bereits eine gueltige Zielzeit.\\\\nSoll sie "
                   "geloescht werden?")) {
        ClearTypedValues();
        WriteMessage(ErrorMark + GetStartNrAndTeamBez(TeilnDB, ClubDB) + ", " +
                     GetNameStr(TeilnStDB, Formats().NameLayout) + ": " +
                     MLText("Nichts geaendert, die Zielzeit bleibt"));
        SystemBeep();
        Abort();
    }
}

void TQVZielZeitnahmeManuellForm::ClearTypedValues() {
    TRunnerEntryForm::ClearTypedValues();
    fld_NcKen->setCurrentIndex(Wertung::OK);
    isOKChosen_ = false;
}

QStringList TQVZielZeitnahmeManuellForm::TypedValues() const {
    QStringList texts = TRunnerEntryForm::TypedValues();
    if (TypedResult().NCKen) texts += fld_NcKen->currentText();
    return texts;
}

void TQVZielZeitnahmeManuellForm::SaveZielzeit() {
    CheckInput();
    const auto isValid = [this] {
        AktWK()->ReadWKCfgOrThrow();
        return Settings.IsCurrent();
    };
    const TManualResult typed = TypedResult();
    try {
        while (!StoreManualResult(TeilnDB, TeilnStDB, KatDB, TypedResult(), isValid))
            ApplyNewSettingsAndAbortIfTyped();
    } catch (const EKarteiEngineError& error) {
        AbortIfRecordLocked(this, TeilnDB, error, GetStartNrAndTeamBez(TeilnDB, ClubDB));
        throw;
    }
    WriteZielzeitLog(typed);
    Tickets.Add(TeilnStDB.FieldByName(TeilnSt::IdNr).AsInteger(), TPersonKey(TeilnStDB));
    PrintDueTicketSheets();
}

void TQVZielZeitnahmeManuellForm::WriteZielzeitLog(const TManualResult& typed) {
    TReportFelder zeile(ReportWriter, 1);
    const TRunnerTimes neu = WriteRunnerColumns(zeile, Runner(), Formats());
    zeile.WriteList(TeilnStDB.FieldByName(TeilnSt::IdNr).AsInteger());
    if (ZielWithNCKen(formerTimes_) != TRaceZeit()) WriteOldResult();
    if (const int ncKen = neu.Einzelzeit.ncKen; !typed.NCKen && ncKen != Wertung::OK) {
        WriteMessage(Indent + MLText("Die Wertung bleibt:") + ' ' + WertungText(ncKen));
        SystemBeep();
    }

    const int leg = GetTeilnStLNr(TeilnStDB);
    const TRaceLegs legs = ReadLegsOfTeam(TeilnDB, KatDB);
    LogAffectedRunners(legs, leg);
    const bool isOut = legs.IsOutBefore(leg);
    QString doubt;
    if (ZielWithNCKen(neu) != TRaceZeit()) doubt = StartAtHandoverWarning(legs, leg, neu.Ziel);
    if (typed.Ziel && TRaceDay(*AktWK()).IsInFuture(neu.Ziel)) doubt = MLText(FutureTimeText);
    if (doubt.isEmpty() && !isOut && neu.Einzelzeit.Wert >= Zeit::Keine && neu.Ziel < Zeit::Keine) {
        doubt = neu.Start < Zeit::Keine
                    ? MLText("Zeit frueher als Startzeit")
                    : MLText("Keine Startzeit definiert (Startlisten-Organisation)");
    }
    if (!doubt.isEmpty()) {
        WriteMessage(Indent + doubt);
        SystemBeep();
    }
    if (leg < KatDB.FieldByName(Kat::AnzL).AsInteger() &&
        TeilnDB.FieldByName(Teiln::Start(leg + 1)).AsInteger() == Zeit::Notstart) {
        WriteMessage(Indent +
                     MLText("Der nachfolgende Laeufer wurde manuell in den Notstart gesetzt."));
    }
    if (const TRaceLeg& next = legs[leg + 1];
        next.Start < Zeit::Keine && next.Ziel < Zeit::Keine && next.Ziel <= next.Start) {
        WriteMessage(Indent +
                     MLText("Der nachfolgende Laeufer hat jetzt eine Zielzeit vor seinem Start."));
        SystemBeep();
    }
    ScrollToNewestLine();
}

QString TQVZielZeitnahmeManuellForm::NameOnLeg(int leg) {
    TTableCursor runners(TeilnStDB);
    const QVariant team = TeilnDB.FieldByName(Teiln::IdNr).Value();
    const bool isFound =
        runners.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{team, leg});
    return isFound ? GetNameStr(runners, Formats().NameLayout) : QString();
}

// Lists the other runners whom the typed result affects, e.g. those who can't start any more.
void TQVZielZeitnahmeManuellForm::LogAffectedRunners(const TRaceLegs& legs, int leg) {
    const QString gewertet = NameOnLeg(leg);
    if (gewertet != formerCountingRunner_ && legs[leg].Ziel < Zeit::Keine) {
        WriteMessage(Indent + MLText("Fuer die Staffel zaehlt jetzt:") + ' ' + gewertet);
    }
    const auto isAbsent = [](const TRaceLeg& raceLeg) {
        return raceLeg.Einzel.NCKen == Wertung::NichtAngetreten;
    };
    QStringList absent, present, expected;
    int massRestart = Zeit::Keine;
    for (int later = leg + 1; later <= MaxLegs; ++later) {
        const TRaceLeg& raceLeg = legs[later];
        massRestart = std::min(massRestart, raceLeg.NotstartZeit);
        const bool isOpen = raceLeg.Einzel.NCKen == Wertung::OK && raceLeg.Ziel >= Zeit::Keine;
        QStringList* names = nullptr;
        if (isAbsent(raceLeg) != isAbsent(formerLegs_[later])) {
            names = isAbsent(raceLeg) ? &absent : &present;
        } else if (isAbsent(legs[leg]) && isOpen && massRestart < Zeit::Keine &&
                   raceLeg.NotstartZeit == massRestart) {
            names = &expected;
        }
        if (names) *names += (QString::number(later) + ' ' + NameOnLeg(later)).trimmed();
    }
    if (!absent.isEmpty()) {
        WriteMessage(Indent + MLText("Ohne ihn koennen auch nicht starten:") + ' ' +
                     absent.join(", "));
    }
    if (!present.isEmpty()) {
        WriteMessage(Indent + MLText("Mit ihm sind auch nicht mehr N Ang:") + ' ' +
                     present.join(", "));
    }
    if (!expected.isEmpty()) {
        WriteMessage(Indent + MLText("Im Notstart koennen noch starten:") + ' ' +
                     expected.join(", "));
    }
}

void TQVZielZeitnahmeManuellForm::WriteOldResult() {
    TReportFelder zeile(ReportWriter, 1);
    for (const int feld : {Feld::Name, Feld::Nachname}) {
        zeile.WriteFeld(MLText("*** alte Zielzeit:"), feld);
    }
    zeile.WriteFeld(Formats().ZeitText(formerTimes_.Ziel), Feld::Zielzeit);
    zeile.WriteFeld(formerTimes_.Einzelzeit.RptText(), Feld::Zeit);
    zeile.WriteList(TReportZeile::KeinSatz);
    SystemBeep();
}

// --- Tickets ---

void TQVZielZeitnahmeManuellForm::PrintDueTicketSheets() {
    const TOutcome outcome = Tickets.PrintDueSheets();
    if (!outcome && !outcome.Error.isEmpty()) WriteMessage(ErrorMark + outcome.Error);
}

void TQVZielZeitnahmeManuellForm::DefineLabelFields() {
    LabelLayout.InsertCommonFeldDef();
    DefineTicketFields(LabelLayout);
}

void TQVZielZeitnahmeManuellForm::WriteLabelFields(int idNr) {
    LabelPrintout->WriteFeld(WKTitel, Feld::Wettkampf);
    WriteTicketFields(*LabelPrintout, idNr, {TeilnDB, TeilnStDB, ClubDB, KatDB, &BahnTeilDB},
                      Formats());
}

void TQVZielZeitnahmeManuellForm::DoLabels() {
    Tickets.Print();
}

void TQVZielZeitnahmeManuellForm::CloseQuery(bool& canClose) {
    TRunnerEntryForm::CloseQuery(canClose);
    if (canClose) Tickets.AskAndPrintOrDiscard(canClose);
}
