#include "services/upload/EventorUploads.h"

#include "framework/basics/XMLAllg.h"
#include "framework/config/QVAppCfg.h"
#include "services/eventor/EMWKDaten.h"
#include "services/link/EventGroup.h"

// --- The start list ---

TQVRptEventorUploadStlForm::TQVRptEventorUploadStlForm(QWidget* owner)
    : TUploadStlForm(owner, {ptEventor, "QVRptEventorUploadStlForm", 83060, 83060001}) {
    gb_ZeitFormat->hide();
    QHBoxLayout* const row = AddSpacedRow(FindPart<TZNGroupbox>(TopPanel, "gb_Event"));
    TimeShift.AddTo(row);
    row->addStretch();
}

void TQVRptEventorUploadStlForm::ReadSettings() {
    TUploadStlForm::ReadSettings();
    fld_ZeitAbs->SetWKZeitAbs(true);
    fld_ZeitFormat->SetWKZeitFormat(SSMMSS);
    TimeShift.Show(AppCfg().TimeShiftIso8601Hour, AppCfg().TimeShiftIso8601Min);
}

void TQVRptEventorUploadStlForm::StoreTimeShift() {
    ClearDlgFehler();
    FocusGrid();
    CheckControls();
    if (const QString fehler = TimeShift.Fehler(); !fehler.isEmpty()) {
        SetDlgFehler(TimeShift.fld_TimeShift, fehler);
    }
    CheckDlgFehler();
    TimeShift.SaveToAppCfg(AppCfg().TimeShiftIso8601Hour, AppCfg().TimeShiftIso8601Min);
}

void TQVRptEventorUploadStlForm::DoExport() {
    StoreTimeShift();
    TUploadStlForm::DoExport();
}

// Shifts all start times of the team: the first one, and those of legs with a restart.
QString TQVRptEventorUploadStlForm::WriteXMLRecord(int idNr) {
    QStringList lines = TUploadStlForm::WriteXMLRecord(idNr).split('\n');
    for (QString& line : lines) {
        ShiftXMLStartTime(line, AppCfg().TimeShiftIso8601Hour, AppCfg().TimeShiftIso8601Min);
    }
    return lines.join('\n');
}

void TQVRptEventorUploadStlForm::PostFile(const QString& fileName) {
    EMWKDatenOrAbort().EvPostStartlist(fileName);
}

// --- The results ---

TQVRptEventorUploadErgForm::TQVRptEventorUploadErgForm(QWidget* owner)
    : TUploadErgForm(owner, {ptEventor, "QVRptEventorUploadErgForm", 83070}) {
    gb_Automatik->hide();
}

void TQVRptEventorUploadErgForm::PostFile(const QString& fileName) {
    EMWKDatenOrAbort().EvPostResults(fileName);
}
