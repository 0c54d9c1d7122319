// The user's own names for the extra fields and for the user's result codes.
//
// They hold from the next TMLTranslator::SetLanguage, which the caller does when the dialog has
// closed, whatever its result: while it is open the main window shows the plain texts.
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
        QString Key; // the native text
        TZNLabel* Label;
        TZNTextEdit* Edit;
    };
    std::vector<TField> fields_;
    TZNPageControl* Pages;
};
