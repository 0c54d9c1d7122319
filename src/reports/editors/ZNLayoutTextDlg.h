// The dialog for the text of a fixed text field.
#pragma once

#include "framework/dialogs/BaseDlg.h"

class TZNTextEdit;

class TZNLayoutTextForm : public TBaseDlgForm {
public:
    // `caption` must already be translated.
    TZNLayoutTextForm(QWidget* owner, const QString& caption, const QString& fixedText);

    QString Fixedtext; // the new text after OK

    TZNLabel* fld_Label;
    TZNTextEdit* fld_FixedText;

protected:
    void InitData() override;
    void ValidateData() override;
    void SaveData() override;

private:
    const QString caption_;
};
