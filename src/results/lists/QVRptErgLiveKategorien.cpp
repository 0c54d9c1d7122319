#include "results/lists/QVRptErgLiveKategorien.h"

#include "framework/config/QVAppCfg.h"

#include <set>

static std::set<int> NummernInUse;

TQVRptErgLiveKategorienForm::TQVRptErgLiveKategorienForm(QWidget* owner, int reportCode)
    : TQVRptErgKategorienForm(owner, "QVRptErgLiveKategorienForm", reportCode) {
    SetListInfo({.Help = 5530});
    while (!NummernInUse.insert(nummer_).second) ++nummer_;
    gb_AutoAktionen->hide();
    DefaultIntervall = 30 * Zeit::Sekunde;
    DefaultScroll = true;
}

TQVRptErgLiveKategorienForm::~TQVRptErgLiveKategorienForm() {
    NummernInUse.erase(nummer_);
    PostMsg<TLiveErgGoneMsg>(MainForm());
}

void TQVRptErgLiveKategorienForm::InitForm() {
    TQVRptErgKategorienForm::InitForm();
    ReportIniDateiName = AddIniSuffix(GetReportIniDateiName(), '_' + QString::number(nummer_));
}

void TQVRptErgLiveKategorienForm::AfterVisible() {
    const int intervall = fld_AutoIntervall->Wert();
    if (intervall <= 0 || intervall > Zeit::Max) fld_AutoIntervall->SetWert(DefaultIntervall);
    EnterAutoReportMode();
    ScheduleAutoReport();
}

// Frees the window's number for the next window, which may open before this object is deleted.
void TQVRptErgLiveKategorienForm::BeforeClose() {
    TQVRptErgKategorienForm::BeforeClose();
    NummernInUse.erase(std::exchange(nummer_, 0));
}

// Returns a long selection too. The base class returns an empty text for it, which means "all".
QString TQVRptErgLiveKategorienForm::GetSelections() {
    if (tvReportAuswahl->SelectedCount() >= tvReportAuswahl->RecordCount()) return {};
    QString list;
    for (const TGridRecord row : tvReportAuswahl->SelectedRecords()) {
        list += tvReportAuswahl->Value(row, AuswahlKey).toString() + ';';
    }
    return list;
}
