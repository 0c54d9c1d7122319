/*
 * Checks the edit field for file names inside a small dialog, once as a target to be written and
 * once as a source to be read. Try enters a name, clicks OK and returns either the visible error
 * or the name that was saved, so a table of cases can compare both in the same way. Further tests
 * cover the folder that is used for bare names, the chooser behind the button, and the removal of
 * time stamps.
 */
#include "framework/controls/forms/FehlerHintPanel.h"
#include "framework/controls/look/ZNStyle.h"
#include "framework/dialogs/ZNDateiEdit.h"
#include "framework/dialogs/ZNFileDlg.h"
#include "platform/files/Files.h"
#include "support/framework/Windows.h"

namespace {

class TDateiForm : public TBaseDlgForm {
public:
    TDateiForm(QWidget* owner, bool isSource)
        : TBaseDlgForm(owner, "DateiForm"), source_(isSource) {
        Items->addWidget(Edit);
        Edit->Extensions = QStringList{".html", ".txt"};
    }
    // Is created by its initialiser before the body of the constructor runs, which already adds it
    // to the layout.
    TZNDateiEdit* const Edit = new TZNDateiEdit;
    QString Saved;

    // Returns the saved name, or the text of the error mark.
    QString Try(const QString& name) {
        Edit->setText(name);
        Click(btn_OK);
        for (auto* hint : findChildren<QWidget*>("FehlerHintPanel")) {
            if (hint->isVisible()) return dynamic_cast<TZNFehlerHintPanel*>(hint)->LastFehlertext;
        }
        return Saved;
    }

private:
    void ValidateData() override {
        // The check for targets also completes the text in the edit, so SaveData, which reads it
        // back, gets the full name.
        source_ ? Edit->CheckSourceFile(*this) : Edit->CheckAndCompleteTargetFile(*this);
    }
    void SaveData() override { Saved = Edit->Dateiname(); }
    const bool source_;
};

class DateiEdit : public testing::Test {
protected:
    DateiEdit() { InstallZNStyle(); }
    QTemporaryDir temp;
    const QString root = temp.path() + '/';
};

TEST_F(DateiEdit, NamesAreCheckedAndCompleted) {
    ReplaceFile(root + "alt.txt", "x");
    // ".htm" is not among the extensions, so "a.htm" becomes "a.htm.html", while "a.TXT" matches
    // ".txt" in spite of its case. "ALT.txt" finds the file alt.txt but keeps the typed spelling.
    const struct {
        bool IsSource;
        QString Typed, Result;
    } cases[] = {
        {false, "", "Eingabe fehlt"},
        {false, "\"\"", "Eingabe fehlt"},
        {false, root, "Geben Sie bitte einen Dateinamen an!"},
        {false, root + "fehlt/a", "Ordner nicht gefunden"},
        {false, "a.html", "Ordner nicht gefunden"},
        {false, " \"" + root + "a.htm\" ", root + "a.htm.html"},
        {false, QString(root + "a.TXT").replace('/', '\\'), root + "a.TXT"},
        {true, root + "neu.txt", "Datei nicht gefunden"},
        {true, root + "ALT.txt", root + "ALT.txt"},
    };
    for (const auto& test : cases) {
        const TFormPtr form(CreateForm<TDateiForm>(nullptr, test.IsSource));
        form->show();
        Settle();
        EXPECT_EQ(form->Try(test.Typed), test.Result) << test.Typed.toStdString();
    }
}

TEST_F(DateiEdit, ANameWithoutAPathKeepsTheFolderShownBefore) {
    ASSERT_TRUE(QDir(root).mkdir("neu"));
    const TFormPtr form(CreateForm<TDateiForm>(nullptr, false));
    form->Edit->SetDateinameOrDocuments(root + "alt.txt");
    form->show();
    Settle();
    EXPECT_EQ(form->Try("Liste"), root + "Liste.html");
    // The input is refused for lack of a file name, yet its folder counts as shown from now on, so
    // the bare "Liste" below ends up in "neu".
    EXPECT_EQ(form->Try(root + "neu/"), "Geben Sie bitte einen Dateinamen an!");
    Press(form->Edit, "Ctrl+A", "Liste", "Enter");
    EXPECT_EQ(form->Saved, root + "neu/Liste.html");
}

TEST_F(DateiEdit, TheChooserStartsWithTheNameAndReplacesIt) {
    const TFormPtr form(CreateForm<TDateiForm>(nullptr, false));
    form->Edit->setText('"' + root + "alt.txt\"");
    form->show();
    Settle();
    // Must be set up before the click on the button, which opens the chooser.
    InNextDialog([](TZNForm* dialog) {
        EXPECT_EQ(static_cast<TZNFileForm*>(dialog)->fld_Dateiname->text(), "alt.txt");
        Press(dialog, "Ctrl+A", "neu.txt", "Enter");
    });
    Click(form->Edit->RightButton());
    EXPECT_EQ(form->Edit->Dateiname(), root + "neu.txt");
}

// If the user chooses an earlier output as the target, its name must not get a second time stamp.
TEST_F(DateiEdit, TheTimeStampOfOutputsIsRemoved) {
    EXPECT_EQ(WithoutTimeStamp("20240131_093005007_Liste.pdf"), "Liste.pdf");
}

} // namespace
