#include "finish/update/LogDateiForm.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/MomentText.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/formats/RptFontStyle.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/DBTables.h"
#include "framework/work/ConfirmVerluste.h"
#include "platform/files/Files.h"
#include "platform/system/System.h"
#include "reports/window/AuswahlSearch.h"
#include "reports/window/WithoutLabels.h"

namespace {

const QString Extension = ".DAT";
constexpr int BarMargin = 6;
constexpr int AuswahlHeight = 260;

} // namespace

TLogDateiForm::TLogDateiForm(QWidget* owner, const char* name, const TListInfo& info, TTexts texts)
    : TLogForm(owner, name, info), texts_(std::move(texts)) {
    HideLabels(*this);
    miRefresh->hide();
    spAuswahl->SetCaption("Log-Datei");
    spAuswahl->SetOpenedSize(AuswahlHeight);
    BuildFilePanel();
    BuildButtons();
    ProgressBar = Named("ProgressBar", new TZNProgressbar(ReportStatusLine));
    ProgressBar->setFixedWidth(300);
    ProgressBar->hide();
}

// --- The frame ---

void TLogDateiForm::BuildFilePanel() {
    auto* const panel = FilePanel = new TZNMenuPanel(Qt::Horizontal);
    panel->Items->setContentsMargins(BarMargin, 0, BarMargin, 0);
    panel->Items->setSpacing(BarMargin);
    AuswahlMenu->Items->addWidget(panel, 1);

    miSuchen = AddAuswahlSearch(panel, *tvReportAuswahl);

    fld_LogDateiName = AddControl<TZNDateiEdit>(panel, "fld_LogDateiName");
    fld_LogDateiName->Extensions = {Extension};
    fld_LogDateiName->setReadOnly(true);
    fld_LogDateiName->SetReadOnlyOptionsWhite();
    fld_LogDateiName->OnSelect = [this] { OpenChosenLog(); };
    panel->Items->setStretchFactor(fld_LogDateiName, 1);
}

void TLogDateiForm::BuildButtons() {
    WorkPanel->Items->removeWidget(BottomPanel);
    WorkPanel->Items->addWidget(BottomPanel); // below the selection
    BottomPanel->Items->setContentsMargins(BarMargin, BarMargin, BarMargin, BarMargin);
    BottomPanel->show();
    btn_ClearLogDatei =
        AddPushButton(BottomPanel, "btn_ClearLogDatei", "Loeschen", "Inhalt der Log-Datei loeschen",
                      [this] { btn_ClearLogDateiClick(); });
    BottomPanel->Items->addStretch(1);
    btn_Start = AddPushButton(BottomPanel, "btn_Start", "Start_Action",
                              "Einlesen der Log-Datei starten", [this] { btn_StartClick(); });
    for (TZNButton* button : {btn_ClearLogDatei, btn_Start}) button->setMinimumWidth(100);
}

void TLogDateiForm::InitStatusLine() {
    sep_Geaendert->hide();
    stf_Geaendert->hide();
    ReportStatusLine->InitLayout({stf_Hint, ProgressBar});
}

void TLogDateiForm::AfterShow() {
    spAuswahl->SetIsOpen(true);
    if (tvReportAuswahl->RowCount() > 0) tvReportAuswahl->FocusRow(tvReportAuswahl->RowCount() - 1);
}

void TLogDateiForm::EnableControls(bool enable) {
    BottomPanel->setEnabled(enable);
    TLogForm::EnableControls(enable);
}

// --- The log ---

QString TLogDateiForm::LogDateiName() const {
    return WithSlash(LogDB.DatabaseName()) + LogDB.TableName() + Extension;
}

void TLogDateiForm::LinkTables() {
    TLogForm::LinkTables();
    LinkInitialLog(LogDB);
    fld_LogDateiName->SetDateinameOrDocuments(LogDateiName());
}

void TLogDateiForm::OpenTables() {
    TLogForm::OpenTables();
    if (QFileInfo::exists(PathAsOnDisk(LogDateiName()))) OpenTable(LogDB);
}

void TLogDateiForm::CloseTables() {
    TLogForm::CloseTables();
    CloseTable(LogDB);
}

void TLogDateiForm::FillAuswahl() {
    const TWaitCursor wait;
    const auto select = qScopeGuard([this] { SelectRowsOfThisRace(); });
    TLogForm::FillAuswahl();
}

void TLogDateiForm::SelectRowsOfThisRace() {
    const TRaceDay race(*AktWK());
    std::vector<QDateTime> others;
    SelectRows([&](TGridRecord row) {
        const QDateTime taken = tvReportAuswahl->Value(row, FinishLog::ChipLesezeit).toDateTime();
        const bool isOfRace = race.IsOfRace(taken);
        if (!isOfRace) others.push_back(taken);
        return isOfRace;
    });
    if (others.empty()) return ShowStatusHint({});
    const auto [first, last] = std::ranges::minmax(others);
    ShowStatusHint(
        MLText("Von anderen Tagen und nicht markiert:") +
        QString(" %1 (%2 - %3)").arg(others.size()).arg(MomentText(first), MomentText(last)));
}

void TLogDateiForm::SetUpLesezeitColumn() {
    TZNGridView& view = *tvReportAuswahl;
    view.Column(FinishLog::ChipLesezeit).OnGetDisplayText = [&view](TGridRecord row,
                                                                    QString& text) {
        const QDateTime taken = view.Value(row, FinishLog::ChipLesezeit).toDateTime();
        text = taken.isValid() ? MomentText(taken) : QString();
    };
}

void TLogDateiForm::SwitchLog(const TKarteiTable& table) {
    AssignTableLink(table, LogDB);
    fld_LogDateiName->SetDateinameOrDocuments(LogDateiName());
    ReloadLog();
}

void TLogDateiForm::ReloadLog() {
    CloseAuswahl();
    FillAuswahl();
    AfterShow();
}

void TLogDateiForm::OpenChosenLog() {
    const QFileInfo file(fld_LogDateiName->Dateiname());
    fld_LogDateiName->SetDateinameOrDocuments(LogDateiName());
    TKarteiTable chosen(file.path(), file.baseName());
    bool fits = false;
    try {
        UpgradeLog(chosen);
        TKarteiTable reference;
        LinkReferenceLog(reference);
        chosen.Open();
        reference.Open();
        fits = SameFieldStructure(chosen, reference) && SameFieldStructure(reference, chosen);
        chosen.Close();
    } catch (const EDatabaseError& error) {
        qWarning() << error.what(); // the file isn't a table
    }
    if (!fits) ShowFehlerAbort(this, "Das ist keine passende Log-Datei!");
    SwitchLog(chosen);
}

bool TLogDateiForm::ConfirmClear() {
    const int count = tvReportAuswahl->RecordCount();
    const QString records = MLText(count == 1 ? texts_.OneRecord : texts_.Records).arg(count);
    return FrageNein(this, "Inhalt der Log-Datei loeschen",
                     VerlusteQuestionText("Wollen Sie wirklich die Log-Datei loeschen?",
                                          count == 0 ? QString() : records));
}

void TLogDateiForm::btn_ClearLogDateiClick() {
    if (!ConfirmClear()) return;
    try {
        LogDB.EmptyTable();
    } catch (const EKarteiEngineError& error) {
        ShowKarteiError(this, error, LogDB.TableName());
        ShowFehlerAbort(this, "Fuer diese Aufgabe wird exclusiver Zugriff auf die Daten "
                              "benoetigt.\\\\nBeenden Sie alle anderen Programme, die auf diesen "
                              "Wettkampf zugreifen.");
    }
    CloseAuswahl();
    FillAuswahl();
}

// --- A run ---

void TLogDateiForm::btn_StartClick() {
    ClearDlgFehler();
    if (tvReportAuswahl->SelectedCount() == 0) ShowFehlerAbort(this, texts_.NoneSelected);
    if (!ConfirmStart()) return;
    const QScopedValueRollback running(isRunning_, true);
    LogDateiOK = false;
    miRefreshClick();
    FocusGrid();
}

void TLogDateiForm::RefreshReport() {
    SetListTitel();
    ZoomChanged();
    ApplyZeitFormat();
    if (isRunning_) {
        TBaseReportForm::RefreshReport();
    } else {
        ShowInstruction(texts_.Instruction);
    }
}

void TLogDateiForm::BeforeWrite() {
    ProgressBar->setRange(0, tvReportAuswahl->SelectedCount());
    ProgressBar->setValue(0);
    ProgressBar->show();

    ReportWriter.WriteLeer();
    WriteImportBegin();
    WriteMessage(MLText("Ausgewaehlte Chips") + ": " + fld_Anz->Caption());
    WriteSettingLines();
    WriteMessage(" ");
}

void TLogDateiForm::WriteImportBegin() {
    ShowStatusHint("Log-Datei wird eingelesen...");
    WriteMessage(RptMark::Bold + MLText("Log-Datei einlesen Beginn") + ": " + GetDateTimeText());
    WriteMessage(" ");
    WriteMessage(MLText("Datei") + ": " + ToSystemPath(LogDateiName()));
}

std::vector<int> TLogDateiForm::SelectedIdNrs() const {
    std::vector<int> idNrs;
    for (const TGridRecord row : tvReportAuswahl->SelectedRecords()) {
        idNrs.push_back(tvReportAuswahl->Value(row, AuswahlKey).toInt());
    }
    std::ranges::sort(idNrs);
    return idNrs;
}

void TLogDateiForm::StepProgress(int records) {
    ProgressBar->setValue(std::min(ProgressBar->value() + records, ProgressBar->maximum()));
    ProgressBar->SetStatusText(
        QString("%1/%2").arg(ProgressBar->value()).arg(ProgressBar->maximum()));
    ScrollToNewestLine();
    ProcessMessages();
}

void TLogDateiForm::AfterWrite() {
    LogDateiOK = true;
}

void TLogDateiForm::AfterRefresh() {
    ShowStatusHint({});
    ProgressBar->SetStatusText({});
    ProgressBar->hide();
    WriteAndResetCounts();
    HandleImportEnd(LogDateiOK);
}

void TLogDateiForm::HandleImportEnd(bool isComplete) {
    const QString outcome =
        isComplete ? "Log-Datei wurde eingelesen" : "Log-Datei einlesen wurde abgebrochen";
    WriteMessage(MLText("Log-Datei einlesen Ende") + ": " + GetDateTimeText());
    if (!isComplete) WriteMessage(ErrorMark + MLText(outcome));
    WriteMessage(" ");

    const TWaitCursor usual(false);
    ShowMeldung(this, outcome, "Vergessen Sie nicht, das Protokoll ueber diese Aktion zu drucken!");
}
