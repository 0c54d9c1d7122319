// Dialog of the import of teams with their results (QVRptImportTeilnehmer.h).
#pragma once

#include "framework/controls/edits/ZNSettingCombos.h"
#include "imports/OLImportBaseDlg.h"

class IniFile;

class TQVImportTeilnehmerForm : public TOLImportBaseForm {
public:
    TQVImportTeilnehmerForm(QWidget* owner, const QString& iniDateiName);

    TZNGroupbox* gb_ZeitFormat;
    TZNWKZeitFormatCombo* fld_ZeitFormat;

protected:
    void InitForm() override { HelpContext = 7040; }
    void ReadImportOptions() override;
    void WriteImportOptions() override;

private:
    TImportChoice action_;
    TImportChoice ident_;
    TImportChoice clubs_;
    TImportChoice kategorien_;
};

TWKZeitFormat ReadImportZeitFormat(const IniFile& ini); // as stored by the dialog
