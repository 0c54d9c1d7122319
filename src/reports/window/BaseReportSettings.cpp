// What a report window remembers, and what follows from a change of it.
#include "data/competition/QVWKDaten.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/grid/GridLayout.h"
#include "framework/grid/ZNDXWKZeitEdit.h"
#include "platform/IniFile.h"
#include "reports/window/BaseReport.h"

static const QString SettingsSection = "Settings";

// --- Display formats and sort order ---

void TBaseReportForm::ReadSettings() {
    const TQVAppCfg& cfg = AppCfg();
    const IniFile ini(ReportIniDateiName);
    if (!gb_ZeitFormat->isHidden()) {
        const int format = ini.ReadInteger(SettingsSection, "TimeFormat", SSMMSS);
        const bool absolut = ini.ReadBool(SettingsSection, "TimeAbs", true);
        fld_ZeitAbs->SetWKZeitAbs(cfg.UseReportStdFormat ? cfg.ReportStdZeitAbs : absolut);
        fld_ZeitFormat->SetWKZeitFormat(cfg.UseReportStdFormat
                                            ? cfg.ReportStdZeitFormat
                                            : TWKZeitFormat(std::clamp(format, 0, int(SSMMSSHH))));
    }
    if (!gb_NameLayout->isHidden()) {
        fld_NameLayout->SetNameLayout(cfg.UseReportStdFormat
                                          ? cfg.ReportStdNameLayout
                                          : ini.ReadInteger(SettingsSection, "NameLayout", 0));
    }
    if (fld_RptSubIndex->count() > 0) {
        const int index = ini.ReadInteger(objectName(), "SubIndex", 0);
        const bool exists = index >= 0 && index < fld_RptSubIndex->count();
        fld_RptSubIndex->setCurrentIndex(exists ? index : 0);
    }
}

void TBaseReportForm::WriteSettings() {
    IniFile ini(ReportIniDateiName);
    if (!gb_ZeitFormat->isHidden()) {
        ini.WriteBool(SettingsSection, "TimeAbs", fld_ZeitAbs->WKZeitAbs());
        ini.WriteInteger(SettingsSection, "TimeFormat", fld_ZeitFormat->WKZeitFormat());
    }
    if (!gb_NameLayout->isHidden()) {
        ini.WriteInteger(SettingsSection, "NameLayout", fld_NameLayout->NameLayout());
    }
    if (fld_RptSubIndex->count() > 0) {
        ini.WriteInteger(objectName(), "SubIndex", fld_RptSubIndex->currentIndex());
    }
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
        qWarning() << error.what(); // the table's own order
    }
}

// --- Times ---

void TBaseReportForm::ApplyZeitFormat() {
    SetZeitColumnFormat(GetZeitColumn());
}

void TBaseReportForm::SetZeitColumnFormat(TZNGridColumn* column) {
    auto* zeit = column ? dynamic_cast<TZNDXWKZeitEditProperties*>(&column->Properties()) : nullptr;
    if (!zeit) return;
    const TGridUpdate update(column->View());
    zeit->NegativErlaubt = !fld_ZeitAbs->WKZeitAbs();
    zeit->SetWKZeitFormat(fld_ZeitFormat->WKZeitFormat());
    zeit->SetWKZeitAbs(fld_ZeitAbs->WKZeitAbs());
    zeit->SetWKNullzeit(AktWK() ? AktWK()->GetAktNullzeit(FormEtappe) : Zeit::Keine);
}

void TBaseReportForm::fld_EtappeChange() {
    if (Creating) return;
    const TWaitCursor wait;
    FormEtappe = fld_Etappe->IntValue();
    strEt = QString::number(FormEtappe);
    EtappeChanged();
    ApplyZeitFormat();
}

// --- Zoom and layouts ---

void TBaseReportForm::fld_ZoomFaktorChange() {
    constexpr int tooSmall = 10; // also the beginning of what is being typed
    const int zoom = fld_ZoomFaktor->IntValue();
    if (Creating || zoom <= tooSmall || zoom == ReportWriter.ZoomFaktor) return;
    ReportWriter.ZoomFaktor = zoom;
    ZoomChanged();
}

void TBaseReportForm::InsertNewLayouts(bool on, int reportIdOff, int labelIdOff, int reportIdOn,
                                       int labelIdOn, bool refresh) {
    SaveLayoutGeneral();
    if (reportIdOff != reportIdOn) {
        ReportWriter.SetReportId(on ? reportIdOn : reportIdOff);
        if (!ReadReportLayout()) reportLayouts_.ReadDefault();
    }
    if (labelIdOff != labelIdOn) {
        LabelLayout.SetReportId(on ? labelIdOn : labelIdOff);
        if (!ReadLabelLayout()) labelLayouts_.ReadDefault();
        LabelLayout.DefListe.clear();
        DefineLabelFields();
    }
    TakeNewLayouts();
    fld_ZoomFaktor->SetValue(ReportWriter.ZoomFaktor);
    if (!refresh) return;
    ZoomChanged();
    DoRefresh();
}

// --- The layout of the selection ---

void TBaseReportForm::StoreOrgGridLayout() {
    if (AuswahlVisible) ::StoreOrgGridLayout(*ReportAuswahlGrid, ReportIniDateiName);
}

void TBaseReportForm::ReadGridLayout() {
    if (AuswahlVisible) {
        ::ReadGridLayout(*ReportAuswahlGrid, ReportIniDateiName, objectName(), NewGridRelDate,
                         OldGridRelDate);
        spAuswahl->ReadFromIni(ReportIniDateiName);
    }
    if (SettingsVisible) spReportLeft->ReadFromIni(ReportIniDateiName);
}

void TBaseReportForm::SaveGridLayout() {
    if (AuswahlVisible) {
        WriteGridLayout(*ReportAuswahlGrid, ReportIniDateiName, objectName(), OldGridRelDate);
        spAuswahl->WriteToIni(ReportIniDateiName);
        IniFile ini(ReportIniDateiName);
        ini.WriteString(objectName(), "Selections", GetSelections());
        ini.WriteString(objectName(), "SelectionsOf", SelectionsOwner());
        ini.Save();
    }
    if (SettingsVisible) spReportLeft->WriteToIni(ReportIniDateiName);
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
