#include "data/competition/QVWKDaten.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "platform/files/IniFile.h"
#include "reports/window/WithoutLabels.h"

// --- Display formats and sort order ---

std::optional<TFensterForm::TFormate> TBaseReportForm::GetSharedFormate() const {
    const TQVAppCfg& cfg = AppCfg();
    if (!cfg.UseReportStdFormat) return {};
    return TFormate{cfg.ReportStdZeitFormat, cfg.ReportStdZeitAbs, cfg.ReportStdNameLayout};
}

void TBaseReportForm::ReadSettings() {
    TFensterForm::ReadSettings();
    if (fld_RptSubIndex->count() == 0) return;
    const int index = IniFile(ReportIniDateiName).ReadInteger(objectName(), "SubIndex", 0);
    const bool exists = index >= 0 && index < fld_RptSubIndex->count();
    fld_RptSubIndex->setCurrentIndex(exists ? index : 0);
}

void TBaseReportForm::WriteSettings() {
    TFensterForm::WriteSettings();
    if (fld_RptSubIndex->count() == 0) return;
    IniFile ini(ReportIniDateiName);
    ini.WriteInteger(objectName(), "SubIndex", fld_RptSubIndex->currentIndex());
    ini.Save();
}

void TBaseReportForm::InitSubIndexes(const std::vector<TSubIndex>& indexes) {
    fld_RptSubIndex->clear();
    indexNames_.clear();
    for (const auto& [caption, indexName] : indexes) {
        fld_RptSubIndex->addItem(MLText(caption));
        indexNames_.push_back(indexName);
    }
    gb_RptSubIndex->setVisible(!indexes.empty());
}

void TBaseReportForm::SetSubIndex(TKarteiTable& table) {
    const int index = fld_RptSubIndex->currentIndex();
    if (index < 0 || index >= std::ssize(indexNames_)) return;
    try {
        table.SetIndexName(indexNames_[index]);
    } catch (const EDatabaseError& error) {
        qWarning() << error.what(); // uses the table's default order
    }
}

void TBaseReportForm::ApplyZeitFormat() {
    SetZeitColumnFormat(GetZeitColumn());
}

// --- Zoom and layouts ---

void TBaseReportForm::fld_ZoomFaktorChange() {
    constexpr int tooSmall = 10; // the user may still be typing
    const int zoom = fld_ZoomFaktor->IntValue();
    if (Creating || zoom <= tooSmall || zoom == ReportWriter.ZoomFaktor) return;
    ReportWriter.ZoomFaktor = zoom;
    ZoomChanged();
}

void TBaseReportForm::SaveLayoutGeneral() {
    ReportWriter.SaveGeneralSettings();
    if (HasLabels(*this)) LabelLayout.SaveGeneralSettings();
}

void TBaseReportForm::InsertNewLayouts(bool toVariant, int reportIdOff, int labelIdOff,
                                       int reportIdOn, int labelIdOn, bool refresh) {
    SaveLayoutGeneral();
    if (reportIdOff != reportIdOn) {
        ReportWriter.SetReportId(toVariant ? reportIdOn : reportIdOff);
        if (!ReadReportLayout()) reportLayouts_.ReplaceUnreadableLayoutsOrAbort();
    }
    if (labelIdOff != labelIdOn) {
        LabelLayout.SetReportId(toVariant ? labelIdOn : labelIdOff);
        if (!ReadLabelLayout()) labelLayouts_.ReplaceUnreadableLayoutsOrAbort();
        LabelLayout.DefListe.clear();
        DefineLabelFields();
    }
    InsertNewShippedLayouts();
    fld_ZoomFaktor->SetValue(ReportWriter.ZoomFaktor);
    if (!refresh) return;
    ZoomChanged();
    DoRefresh();
}

// --- The layout of the selection ---

void TBaseReportForm::SaveGridLayout() {
    TFensterForm::SaveGridLayout();
    if (!AuswahlVisible) return;
    IniFile ini(ReportIniDateiName);
    ini.WriteString(objectName(), "Selections", GetSelections());
    ini.WriteString(objectName(), "SelectionsOf", CurrentWKIdentity());
    ini.Save();
}

void TBaseReportForm::RestoreOrgGridLayout() {
    tvReportAuswahl->RestoreFromIni(ReportIniDateiName, false);
}

void TBaseReportForm::OptimizeAuswahlGrid() {
    const TWaitCursor wait;
    tvReportAuswahl->ApplyBestFit();
}

void TBaseReportForm::miRestoreAuswahlGridClick() {
    if (SettingsVisible) spReportLeft->SetOpenedSize(spReportLeft->MinOpenedSize());
    if (!AuswahlVisible) return;
    RestoreOrgGridLayout();
    spAuswahl->SetOpenedSize(spAuswahl->MinOpenedSize());
}
