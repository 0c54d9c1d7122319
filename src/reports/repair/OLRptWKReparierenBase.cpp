#include "reports/repair/OLRptWKReparierenBase.h"

#include "base/Abort.h"
#include "data/backup/DataFiles.h"
#include "data/competition/DatenVerz.h"
#include "data/schema/FieldNames.h"
#include "engine/support/text/Locales.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBEngine.h"
#include "platform/files/Files.h"
#include "reports/window/LogForm.h"
#include "reports/window/WithoutLabels.h"

namespace {

constexpr QChar Bold{1};
constexpr QSize StartSize{120, 30};
constexpr int LocaleWidth = 260;
constexpr int ProgressWidth = 360;
constexpr int RecordsPerStatus = 200;

} // namespace

TOLRptWKReparierenBaseForm::TOLRptWKReparierenBaseForm(QWidget* owner, const char* name)
    : TBaseReportForm(owner, name) {
    setWindowTitle("Wettkampf reparieren");
    IsWorkReport = true;
    HideLabels(*this);
    for (QWidget* item : {miRefresh, miExport, miAnsicht, miFormate}) item->hide();

    btn_Start =
        AddPushButton(BottomPanel, "btn_Start", "Start_Action", {}, [this] { btn_StartClick(); });
    btn_Start->setMinimumSize(StartSize);
    fld_LocaleId = AddControl<TZNCombobox>(BottomPanel, "fld_LocaleId");
    fld_LocaleId->setToolTip("Datenbank-Sortierordnung");
    fld_LocaleId->setMinimumWidth(LocaleWidth);
    BottomPanel->Items->addStretch(1);
    BottomPanel->show();
    Progressbar = Named("Progressbar", new TZNProgressbar(ReportStatusLine));
    Progressbar->setMinimumWidth(ProgressWidth);
}

// --- The window ---

void TOLRptWKReparierenBaseForm::InitForm() {
    HelpContext = 1160;
    ReportWriter.SetReportId(1160001);
    ReportWriter.SharedDefaultName = "Import";
}

void TOLRptWKReparierenBaseForm::InitStatusLine() {
    stf_Geaendert->hide();
    sep_Geaendert->hide();
    ReportStatusLine->InitLayout({Progressbar, stf_Hint});
}

void TOLRptWKReparierenBaseForm::CreateObjects() {
    ReportWriter.IsLogWindow = true;
    ReportWriter.EditErlaubt = false;
    OpenRepairWK();
    FillLocales();
    fld_ShowStatusbar->setChecked(true);
    ReportStatusLine->show();
}

void TOLRptWKReparierenBaseForm::AfterVisible() {
    btn_Start->setFocus();
}

void TOLRptWKReparierenBaseForm::FillLocales() {
    const TKarteiEngine& engine = GetDefaultEngine();
    fld_LocaleId->addItems(engine.GetLocaleNames());
    const auto indexOf = [&](int id) {
        return fld_LocaleId->findText(engine.ConvertIDToLocaleConstant(id));
    };
    // Selects the most frequent sort order, because any single table may be damaged.
    QMap<int, int> tableCounts;
    for (const QString& name : QStringList{WKCfg::Table} + WKDaten->WKDBList) {
        std::ignore = RunUnattended(
            LockWait, [&] { ++tableCounts[indexOf(WKDaten->CreateWKTable(name).LocaleID())]; });
    }
    tableCounts.remove(-1);
    const auto mostFrequent = std::max_element(tableCounts.begin(), tableCounts.end());
    const int index =
        mostFrequent != tableCounts.end() ? mostFrequent.key() : indexOf(kartei::DefaultLocaleID());
    fld_LocaleId->setCurrentIndex(std::max(index, 0));
}

void TOLRptWKReparierenBaseForm::EnableControls(bool enable) {
    if (!Creating) BottomPanel->setEnabled(enable);
    TBaseReportForm::EnableControls(enable);
}

void TOLRptWKReparierenBaseForm::CheckInput() {
    ClearDlgFehler();
    const int id = GetDefaultEngine().ConvertLocaleConstantToID(fld_LocaleId->currentText());
    if (id != 0 && !GetDefaultEngine().IsValidLocale(id)) {
        SetDlgFehler(fld_LocaleId,
                     "Diese Datenbank-Sortierordnung ist auf diesem Rechner nicht verfuegbar.");
    }
    CheckDlgFehler();
    DBLocaleId = id;
}

void TOLRptWKReparierenBaseForm::btn_StartClick() {
    CheckInput();
    const QScopedValueRollback repairing(WKRepairing, true);
    DoRefresh();
}

// Skips the base class's reading of the competition's settings, which may be damaged.
void TOLRptWKReparierenBaseForm::DoRefresh() {
    Guarded([this] { RefreshReport(); });
}

void TOLRptWKReparierenBaseForm::RefreshReport() {
    if (WKRepairing) return TBaseReportForm::RefreshReport();
    SetListTitel();
    ZoomChanged();
    ReportWriter.ClearReport();
    ShowInstruction(
        "Sie koennen versuchen, Ihre Daten selbst zu reparieren.\\\\nKlicken Sie auf Start!");
}

// --- A run ---

void TOLRptWKReparierenBaseForm::WriteAll() {
    WKRepairOK = false;
    Progressbar->setRange(0, 2 * static_cast<int>(WKDaten->WKDBList.size()) + 6);
    Progressbar->setValue(1);
    ReportWriter.EndUpdate(); // makes each line visible at once
    ReportWriter.WriteLog(Bold + WKDaten->Bez);
    ReportWriter.WriteLog(MLText("Datenbank-Sortierordnung") + ": " + fld_LocaleId->currentText(),
                          true);
    WriteTimeLine("Daten reparieren Start");
    try {
        Repair();
    } catch (const EFileError&) {
        ShowCurrentException(this);
        Abort();
    }
    WKRepairOK = true;
}

void TOLRptWKReparierenBaseForm::Repair() {
    if (HasOpenTables(WKDaten->aktWKVerz)) ShowFehlerAbort(this, NeedsExclusiveText);
    TTableRepair repair(WKDaten->aktWKVerz, Art());
    WritePhaseTitle("Aktualisiere die Struktur");
    for (const QString& name : repair.Tables()) {
        ReportWriter.WriteLog(name, true);
        StepProgress(name);
        repair.ReadTable(name);
    }
    WritePhaseTitle("Aktualisiere die Daten");
    bool isAllThere = true;
    for (const QString& name : repair.Tables()) {
        StepProgress(name);
        const TTableRepair::TTableResult& befund = repair.CopyRecords(name, [&](int count) {
            if (count % RecordsPerStatus != 0) return;
            Progressbar->SetStatusText(name + "  " + QString::number(count));
            ProcessNonInputEvents();
        });
        WriteBefund(name, befund);
        isAllThere &= !befund.IsMissing && befund.RecordsAfter >= befund.RecordsBefore;
    }
    if (const QStringList lost = repair.RepairTeamsAndRunners(); !lost.isEmpty()) {
        isAllThere = false;
        WriteNotice("Staffeln ohne Laeufer haben jetzt leere Plaetze, und Laeufer ohne Staffel "
                    "eine Staffel ohne Kategorie.");
        WriteNotice("Fehlende Kategorien und Vereine legen Sie unter ihren Nummern neu an.");
        for (const QString& line : lost) ReportWriter.WriteLog(TLogForm::Indent + line, true);
    }
    WritePhaseTitle("Temporaere Dateien aufraeumen");
    ReplaceOldTablesOrAbort(repair);
    if (repair.AreSettingsLost()) {
        ReportLostSettings();
    } else if (isAllThere) {
        WriteNotice("Kein Datensatz ging verloren.");
    }
}

void TOLRptWKReparierenBaseForm::WriteNotice(const QString& text) {
    ReportWriter.WriteLog(TLogForm::NoticeMark + MLText(text), true);
}

// Writes the number of records, and all faults of the table.
void TOLRptWKReparierenBaseForm::WriteBefund(const QString& tableName,
                                             const TTableRepair::TTableResult& befund) {
    QString text =
        MLText(befund.RecordsBefore == befund.RecordsAfter ? "%1: %2 Datensaetze"
                                                           : "%1: %2 Datensaetze, vorher %3");
    text = text.arg(tableName).arg(befund.RecordsAfter);
    ReportWriter.WriteLog(
        befund.RecordsBefore == befund.RecordsAfter ? text : text.arg(befund.RecordsBefore), true);
    if (befund.IsMissing) {
        WriteNotice(MLText("Die Tabelle %1 fehlt und wird leer angelegt.").arg(tableName));
    } else if (befund.WasDamaged) {
        WriteNotice(MLText("Die Tabelle %1 war beschaedigt.").arg(tableName));
    }
    const auto writeRecords = [this](const char* what, const QStringList& records) {
        for (const QString& record : records) {
            ReportWriter.WriteLog(TLogForm::Indent + MLText(what) + ": " + record, true);
        }
    };
    writeRecords("Nicht uebernommen", befund.LeftOut);
    writeRecords("Beschaedigt, bitte pruefen", befund.Doubtful);
    if (befund.UnreadableCount() == 0) return;
    ReportWriter.WriteLog(
        TLogForm::Indent +
            MLText("Nicht mehr lesbare Datensaetze: %1").arg(befund.UnreadableCount()),
        true);
}

void TOLRptWKReparierenBaseForm::ReplaceOldTablesOrAbort(TTableRepair& repair) {
    StepProgress({});
    const QString oldVerz = repair.ReplaceOldTablesOrAbort();
    StepProgress({});
    ReportWriter.WriteLog(
        MLText("Die alten Dateien bleiben in diesem Ordner, bis Sie ihn loeschen:"));
    ReportWriter.WriteLog(ToSystemPath(oldVerz), true);
    if (repair.DeleteTempVerz()) return;
    ShowMeldung(this, "Hinweis",
                MLText("Verzeichnis konnte nicht vollstaendig geloescht werden:") + '\n' +
                    ToSystemPath(repair.TempVerz()));
}

// Shows a message box besides the notice in the report, because the zero time may be lost, and then
// all times would be wrong.
void TOLRptWKReparierenBaseForm::ReportLostSettings() {
    WriteNotice(LostSettingsText().replace('\n', ' '));
    ShowMeldung(this, "Hinweis", LostSettingsText());
}

void TOLRptWKReparierenBaseForm::AfterRefresh() {
    WriteTimeLine("Daten reparieren Ende");
    ReportWriter.WriteLog(" ", true);
    Progressbar->SetStatusText({});
    if (WKRepairOK) {
        Progressbar->setValue(Progressbar->maximum());
        AfterRepair();
    } else {
        ReportWriter.WriteLog(TLogForm::ErrorMark + MLText("Daten reparieren abgebrochen"), true);
        ReportWriter.WriteLog(" ", true);
    }
}

// --- Log and progress ---

void TOLRptWKReparierenBaseForm::WritePhaseTitle(const QString& title) {
    ReportWriter.WriteLeer();
    ReportWriter.WriteLog(Bold + MLText(title), true);
    ReportWriter.WriteLeer();
}

void TOLRptWKReparierenBaseForm::WriteTimeLine(const QString& text) {
    const QString now =
        QLocale::system().toString(QDateTime::currentDateTime(), QLocale::ShortFormat);
    ReportWriter.WriteLog(MLText(text) + ": " + now, true);
}

void TOLRptWKReparierenBaseForm::StepProgress(const QString& status) {
    Progressbar->setValue(Progressbar->value() + 1);
    Progressbar->SetStatusText(status);
    ProcessNonInputEvents();
}
