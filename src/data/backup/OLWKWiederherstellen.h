// Restores a backup, either over the open competition or archive, or into a new folder beside it.
//
// First extracts the backup into a temporary folder, and opens it there as a test.
#pragma once

#include "data/competition/DatenVerz.h"
#include "data/competition/WKDatenAllg.h"
#include "framework/controls/ZNCheckControls.h"
#include "framework/controls/ZNSimpleControls.h"
#include "framework/dialogs/BaseDlg.h"
#include "framework/dialogs/ZNDateiEdit.h"

class TOLWKWiederherstellenForm : public TBaseDlgForm {
public:
    TZNDateiEdit* fld_Dateiname;
    TZNLabel* fld_WKBez;
    TZNLabel* fld_aktDatenVerz;
    TZNTextEdit* fld_aktWKVerz;
    TZNCheckbox* fld_CreateNewRestoreEvent;
    TZNLabel* lbl_RestoreWarnung;

protected:
    TOLWKWiederherstellenForm(QWidget* owner, const char* name);

    virtual void OpenRestoreDaten() = 0; // opens WKDaten in TempVerz; shows errors and throws
    virtual void SetWKApp() = 0;

    void InitForm() override;
    void InitData() override;
    void ValidateData() override;
    void SaveData() override;
    void FreeObjects() override;

    bool IsArchiv = false; // set by the constructor of the archive's dialog
    QString WKapp;
    QString TempVerz;
    QString RestoreVerz; // the target folder, while OK runs
    std::unique_ptr<TUrWKDaten> WKDaten;

private:
    const TDataKind& Kind() const { return IsArchiv ? ArchivKind : WettkampfKind; }
    QString VerzToOverwrite() const; // the folder to overwrite, or empty
    QString& LastFile() const;
    bool IsNew() const { return fld_CreateNewRestoreEvent->isChecked(); }

    void ShowRestoreMode();
    void ProposeWKVerz();
    void CheckRestoreFile();
    bool Extract(const QString& fileName);
    void DeleteTempVerz();
    void DeleteStaleTempVerze();
    void CheckAndSetNewVerz();
    void CloseTablesAndConfirmOverwrite();

    bool RestoreZipOK = false;
};
