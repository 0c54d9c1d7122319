#pragma once

#include "archive/import/ArchivImport.h"
#include "entries/import/clubs/QVImportClubs.h"
#include "framework/controls/edits/ZNNumberEdit.h"

class TOLArchivImportClubsForm : public TArchivImportDialog<TQVImportClubsForm> {
public:
    TOLArchivImportClubsForm(QWidget* owner, const QString& iniDateiName);

    TZNCheckbox* fld_DoMAxImportClubNr;
    TZNIntegerEdit* fld_maxImportClubNr;

protected:
    void InitForm() override { HelpContext = 8120; }
    void ReadImportOptions() override;
    void ValidateData() override;
    void WriteImportOptions() override;

private:
    void fld_DoMAxImportClubNrClick();
};
