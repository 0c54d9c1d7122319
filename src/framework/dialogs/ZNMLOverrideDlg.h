// A dialog in which the user names the extra fields and his own result codes.
//
// While the dialog is open, the program's texts don't contain these names. When the dialog has
// closed, even by Cancel, call TMLTranslator::SetLanguage() to put the names back.
#pragma once

#include "framework/controls/ZNPageControl.h"
#include "framework/controls/edits/ZNEditControls.h"
#include "framework/dialogs/BaseDlg.h"

class TMLOverrideForm : public TBaseDlgForm {
public:
    explicit TMLOverrideForm(QWidget* owner);

protected:
    void InitForm() override;
    void TranslateForm() override;
    void InitData() override;
    void ValidateData() override {}
    void SaveData() override;

private:
    struct TField {
        QString Key; // the untranslated text
        TZNLabel* Label;
        TZNTextEdit* Edit;
    };
    std::vector<TField> fields_;
    TZNPageControl* Pages;
};
