/*
 * Checks that the dialog for a fixed text refuses an empty one and changes Fixedtext only when it
 * is confirmed.
 */
#include "framework/controls/edits/ZNCustomEdit.h"
#include "reports/editors/ZNLayoutTextDlg.h"
#include "support/framework/Windows.h"

TEST(LayoutTextDlg, RequiresAText) {
    QWidget owner;
    owner.show();
    const TFormPtr dialog(CreateForm<TZNLayoutTextForm>(&owner, "Neu", "Start"));
    // Shows the dialog again with other input. The handler must be set up first, because ShowModal
    // returns only after the key has closed the dialog.
    const auto enter = [&](const QString& text, const QString& key) {
        InNextDialog([=](TZNForm* form) {
            auto* edit = FindPart<TZNTextEdit>(form, "fld_FixedText");
            edit->setText(text);
            if (text.isEmpty()) {
                Press(form, "Enter");
                EXPECT_TRUE(form->IsModalLoop()); // rejected
            }
            Press(form, key);
        });
        return dialog->ShowModal();
    };
    EXPECT_EQ(dialog->fld_FixedText->text(), "Start");
    EXPECT_EQ(enter("Ziel", "Esc"), mrCancel);
    EXPECT_EQ(enter("", "Esc"), mrCancel);
    // Neither "Ziel" nor the empty text got through, as both were cancelled.
    EXPECT_EQ(dialog->Fixedtext, "Start");
    EXPECT_EQ(enter("Zeit & Ort", "Enter"), mrOk);
    EXPECT_EQ(dialog->Fixedtext, "Zeit & Ort");
}
