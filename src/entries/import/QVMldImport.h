// Dialog of the entry import (QVRptMldImport.h). Also stores the competition's surcharge for late
// entries.
#pragma once

#include "framework/controls/edits/ZNDateEdit.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "imports/OLImportBaseDlg.h"

namespace MldImportKey {
constexpr auto Section = "Import";
constexpr auto ClubNew = "ClubNew";
constexpr auto ClassNew = "ClassNew";
constexpr auto TimeFormat = "TimeFormat";
constexpr auto OverwriteChipnr = "OverwriteChipnr";
constexpr auto UseArchive = "UseArchive";
constexpr auto UseArchiveClubNo = "UseArchiveClubNo";
constexpr auto UseSurcharge = "UseSurcharge";
} // namespace MldImportKey

class TQVMldImportForm : public TOLImportBaseForm {
public:
    TQVMldImportForm(QWidget* owner, const QString& iniDateiName);

    TZNCheckbox* fld_MldMitArchiv;
    TZNCheckbox* fld_UseArchivClubNr;
    TZNGroupbox* gb_Nachmeldungen;
    TZNLabel* lbl_MldLateDatum;
    TZNDateEdit* fld_MldLateDatum;
    TZNCheckbox* fld_MldUseStgAdd;
    TZNCurrencyEdit* fld_StgAdd;
    TZNCombobox* fld_StgAddUnit;

protected:
    void InitForm() override { HelpContext = 2140; }
    void ReadImportOptions() override;
    void ReadSettings() override;
    void ValidateData() override;
    void WriteImportOptions() override;

private:
    void BuildNachmeldungGroup();
    void SaveNachmeldungSettings();
    QStringList OptionTexts() const;

    TImportChoice action_;
    TImportChoice ident_;
    TImportChoice clubs_;
    TImportChoice kategorien_;
    // Whether ReadSettings() preselects the surcharge. false after a click on the checkbox.
    bool isZuschlagProposed_ = false;
};
