// Creates an archive in the current root folder, and makes it the current archive.
#pragma once

#include "data/dialogs/NewWKVerz.h"
#include "framework/controls/edits/ZNEditControls.h"
#include "framework/dialogs/BaseDlg.h"

#include <optional>

class TOLArchivNeuForm : public TBaseDlgForm {
public:
    explicit TOLArchivNeuForm(QWidget* owner);

    TZNTextEdit* fld_aktArchivDatenVerz; // the root folder
    TZNTextEdit* fld_aktArchivVerz;
    TZNTextEdit* fld_WKBez;
    TZNDateEdit* fld_nzDatum;

protected:
    void InitForm() override;
    void InitData() override;
    void AfterShow() override;
    void ValidateData() override;
    void SaveData() override;

private:
    void CreateArchiv(const QString& verz);

    std::optional<TNewWKVerz> neuVerz_;
};
