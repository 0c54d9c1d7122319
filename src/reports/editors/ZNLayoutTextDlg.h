// Asks for the text of a field that always shows the same one, in a layout of lists or labels.
#pragma once

#include "framework/dialogs/BaseDlg.h"

class TZNTextEdit;

class TZNLayoutTextForm : public TBaseDlgForm {
public:
    // The caption stands in the title as it is.
    TZNLayoutTextForm(QWidget* owner, const QString& caption, const QString& fixedText);

    QString Fixedtext; // a new one after OK

    TZNLabel* fld_Label;
    TZNTextEdit* fld_FixedText;

protected:
    void InitData() override;
    void ValidateData() override;
    void SaveData() override;

private:
    const QString caption_;
};
