#include "online/manual/QVSpMonManuell.h"

#include "chips/punches/OnlineStempel.h"
#include "data/race/RaceReader.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/LegResult.h"
#include "data/rules/times/RaceDay.h"
#include "finish/protocol/RunnerColumns.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/EnterKey.h"
#include "online/server/SplitLines.h"
#include "reports/window/WithoutLabels.h"

static constexpr int CodeDigits = 4;
static constexpr int ClockInterval = 1000; // ms

static int CurrentWKZeit() {
    return TRaceDay(*AktWK()).ZeitAt(QDateTime::currentDateTime());
}

TQVSpMonManuellForm::TQVSpMonManuellForm(QWidget* owner)
    : TRunnerEntryForm(
          owner, "QVSpMonManuellForm",
          {.Title = "Zwischenzeiten manuell eingeben", .ReportId = 6110001, .Help = 6110}, "Zeit") {
    HideLabels(*this);
    auto* const first = new QHBoxLayout;
    BottomPanel->Items->insertLayout(0, first);
    BottomPanel->Items->addStretch(1);
    fld_CodeNr = AddLabeled<TZNIntegerEdit>(first, "fld_CodeNr", "Codenr.");
    fld_CodeNr->setFixedWidth(60);
    fld_CodeNr->MaxLength = CodeDigits;
    OnEnterKey(fld_CodeNr, [this] { FocusEdit(fld_StartNr); });
    setTabOrder(fld_StartNr->previousInFocusChain(), fld_CodeNr);
    setTabOrder(fld_CodeNr, fld_StartNr);
    setTabOrder(fld_StartNr, fld_LNr);
    setTabOrder(fld_LNr, fld_Ziel);

    gb_Settings->SetCaption("Zeiten");
    fld_AutoZeit = AddCheckbox(gb_Settings, "fld_AutoZeit", "Zeiten automatisch");
    fld_AutoZeit->OnClick = [this] { fld_AutoZeitClick(); };
    Connect(&ZielzeitTimer, &QTimer::timeout, this, [this] { fld_Ziel->SetWert(CurrentWKZeit()); });
}

void TQVSpMonManuellForm::FocusGrid() {
    FocusEdit(fld_CodeNr->IsNull() ? fld_CodeNr : fld_StartNr);
}

void TQVSpMonManuellForm::FreeObjects() {
    ZielzeitTimer.stop();
    TRunnerEntryForm::FreeObjects();
}

void TQVSpMonManuellForm::fld_AutoZeitClick() {
    const bool isAuto = fld_AutoZeit->isChecked();
    QWidget* const label =
        BottomPanel->Items->itemAt(BottomPanel->Items->indexOf(fld_Ziel) - 1)->widget();
    label->setEnabled(!isAuto);
    fld_Ziel->setEnabled(!isAuto);
    fld_Ziel->SetWert(isAuto ? CurrentWKZeit() : Zeit::Keine);
    isAuto ? ZielzeitTimer.start(ClockInterval) : ZielzeitTimer.stop();
    FocusGrid();
}

// --- An entry ---

void TQVSpMonManuellForm::SaveEntry() {
    const int zeit = fld_AutoZeit->isChecked() ? CurrentWKZeit() : TypedZeitWithDeducedDay();
    if (fld_AutoZeit->isChecked()) fld_Ziel->SetWert(zeit);
    CheckInputs({fld_CodeNr, fld_StartNr});
    const int leg = LocateTeamAndCheckLeg();
    const int codeNr = fld_CodeNr->Value().toInt();
    const std::optional<int> opTyp =
        FindFunkpostenOpTyp(SpKatDB, KatDB.FieldByName(Kat::KatNr).AsInteger(), codeNr);
    if (!opTyp) RejectInputAndAbort(fld_CodeNr, "Die Codenr. ist nicht als Funkposten definiert.");
    CheckZielIsTyped();
    LocateRunnerOrAbort(leg);

    const TManualPunch punch{*opTyp, codeNr, CutZeit(zeit, AktWK()->ChipOptions.WKCalcZeitFormat)};
    const std::optional<int> altZeit = StoreManualPunch(*AktWK(), TeilnDB, TeilnStDB, KatDB, punch);
    if (!altZeit) {
        ClearZiel(); // so that it isn't used for the next entry
        RejectInputAndAbort(fld_Ziel, "Kein Funkstempel mehr zu loeschen");
    }
    WritePunchLines(punch, *altZeit);
}

void TQVSpMonManuellForm::WritePunchLines(const TManualPunch& punch, int altZeit) {
    const TListFormats formats = Formats();
    const TRaceKat kat = ReadKatOfTeam(TeilnDB, KatDB);
    const int start = kat.StartZ1;
    const bool isRestart = kat.LastRestartLNr(GetTeilnStLNr(TeilnStDB)) > 0;

    TReportFelder zeile(ReportWriter, 1);
    WriteRunnerColumns(zeile, Runner(), formats, {.Start = start});
    zeile.WriteFeld(formats.ZeitText(punch.WKZeit), Feld::Stempel);
    zeile.WriteFeld(RunningTimeText(formats, start, isRestart, punch.WKZeit), Feld::Zeit);
    zeile.WriteFeld(punch.opTyp == OpTyp::Control ? GetZielstempelText(-1, punch.CodeNr)
                                                  : GetOpTypName(punch.opTyp),
                    Feld::Posten);
    zeile.WriteList(TeilnStDB.FieldByName(TeilnSt::IdNr).AsInteger());
    if (altZeit < Zeit::Keine) {
        WriteFormerSplitAndBeep(ReportWriter, formats.ZeitText(altZeit),
                                RunningTimeText(formats, start, isRestart, altZeit));
    }
    ScrollToNewestLine();
}
