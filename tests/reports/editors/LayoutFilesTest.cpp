/*
 * Tests the form that copies layout files between two folders, and the check whether a file fits
 * the program. The fixture takes the user's folder as the source and a new folder Stick as the
 * target. Tests write their small layout files first and then call Show, because the form lists
 * the files when it opens or when a folder is changed. The results are read from the band
 * captions, the error marks and the files themselves.
 */
#include "Editors.h"

#include "reports/editors/files/OLExtrasReports.h"
#include "support/engine/DiskLimit.h"

namespace {

// Copies layout files from the user's folder into another one.
class LayoutFiles : public EditorTest {
protected:
    LayoutFiles() { QDir().mkpath(Ziel); }
    ~LayoutFiles() override { FreeForm(form); }

    // The layout name ends the file, so endsWith can tell which version of a file a folder holds.
    static void Write(const QString& file, const QString& name,
                      const QString& general = "Ver=V120\nAppId=1") {
        const QString text = "[General]\nTitle=Liste\n" + general + "\n[LayoutNames]\nL0=" + name;
        ReplaceFile(file, text.toLatin1());
    }
    void Show() {
        form = CreateForm<TOLExtrasReportsForm>(&Main);
        form->show();
        SendMsg(form, TAfterVisibleMsg());
        Settle();
    }
    QString Bands() const {
        return form->tvLayouts->Band(1).Caption + ' ' + form->tvLayouts->Band(2).Caption;
    }
    // Returns the first words of the visible error marks.
    QString Hints() const {
        QStringList hints;
        for (QWidget* part : form->findChildren<QWidget*>("FehlerHintPanel")) {
            // The cast relies on the object name alone, so only a TZNFehlerHintPanel may be called
            // FehlerHintPanel.
            const QString& text = static_cast<TZNFehlerHintPanel*>(part)->LastFehlertext;
            if (part->isVisible()) hints += text.section('.', 0, 0);
        }
        return hints.join(';');
    }

    const QString Quelle = Folders.User("");
    const QString Ziel = AppCfg().AppSettingsVerz + "Stick/";
    QPointer<TOLExtrasReportsForm> form;
};

} // namespace

TEST(LayoutFileCheck, ProgramAndVersion) {
    // The values are the program, then AppId and Ver of the file, then the result. A wrong program
    // outweighs a wrong version, as with AppId 3 and V110. Equal numbers aren't enough: program 2
    // refuses AppId 2 but takes 0.
    for (const auto& [program, appId, version, check] : {std::tuple(1, 1, "V120", lcOK),
                                                         {1, 1, "v120", lcWrongVersion},
                                                         {1, -1, "V120", lcWrongProgram},
                                                         {1, 3, "V110", lcWrongProgram},
                                                         {2, 2, "V120", lcWrongProgram},
                                                         {2, 0, "V120", lcOK}}) {
        EXPECT_EQ(CheckLayoutFile({.Version = version, .AppId = appId}, program), check)
            << program << ' ' << appId << ' ' << version;
    }
}

TEST_F(LayoutFiles, SelectedFilesAreCopied) {
    for (const char* name : {"a.znrpt", "b.znrpt", "c.ZNRPT", "a.znlbl"})
        Write(Quelle + name, "Neu");
    for (const char* name : {"A.znrpt", "b.znrpt", "z.znrpt"}) Write(Ziel + name, "Alt");
    Show();
    EXPECT_EQ(Bands(), "Quelle (3) Ziel (0/0)");
    Retype(form->fld_ZielVerz, Ziel);
    // The target shows the files that the source has too, then all of them. A and b match
    // regardless of case, z doesn't, and the .znlbl file isn't counted.
    EXPECT_EQ(Bands(), "Quelle (3) Ziel (2/3)");
    Click(form->btn_SelectAll);
    ClickAt(form, form->mapFromGlobal(CellPlace(*form->tvLayouts, 1)));
    EXPECT_EQ(form->stf_Hint->Caption(), "Ausgewählt:  2");
    Picture(form, "files");
    Press(form, "Ctrl+Del", "Ins");
    AnswerNextBox("Ja");
    Click(form->btn_Start);
    // The click on row 1 took b out of the selection, so only the layout in A.znrpt would be lost.
    EXPECT_TRUE(ShownBoxes().join('|').endsWith("verloren: \nListe: Alt"));
    // The source's a.znrpt has replaced A.znrpt instead of joining it, and c.ZNRPT is new, so 3 of
    // 4 files match.
    EXPECT_EQ(Bands(), "Quelle (3) Ziel (3/4)");
    EXPECT_EQ(form->stf_Hint->Caption(), "Ausgewählt:  0");
    EXPECT_TRUE(ReadWholeFile(Ziel + "A.znrpt").endsWith("Neu"));
    EXPECT_TRUE(ReadWholeFile(Ziel + "b.znrpt").endsWith("Alt"));

    Click(form->btn_SwitchVerz);
    EXPECT_EQ(Bands(), "Quelle (4) Ziel (3/3)");
    Click(form->rb_Labels);
    EXPECT_EQ(Bands(), "Quelle (0) Ziel (0/1)");

    // The dialog forgets folders that no longer exist.
    form->Close();
    Settle();
    QDir(Ziel).removeRecursively();
    AnswerNextBox("OK");
    Show();
    EXPECT_EQ(ShownBoxes(), QStringList("Ordner nicht gefunden:\n" + Ziel));
    EXPECT_EQ(form->fld_QuellVerz->Verz(), Quelle);
    EXPECT_EQ(form->fld_ZielVerz->Verz(), Quelle);
}

TEST_F(LayoutFiles, RejectsInvalidInput) {
    Write(Quelle + "a.znrpt", "Neu");
    Show();
    // The last three targets are the source folder in other spellings: without the final slash, by
    // a detour with backslashes, and in capitals.
    for (const auto& [ziel, hint] : {std::pair(QString(), "Eingabe fehlt"),
                                     {Ziel + "Nichts", "Ordner nicht gefunden"},
                                     {Quelle.chopped(1), "Die beiden Ordner"},
                                     {Ziel + "..\\Report\\", "Die beiden Ordner"},
                                     {Ziel + "../REPORT", "Die beiden Ordner"}}) {
        form->fld_ZielVerz->setText(ziel);
        Click(form->btn_SelectAll);
        Click(form->btn_Start);
        EXPECT_TRUE(Hints().startsWith(hint)) << qPrintable(ziel + ' ' + Hints());
    }

    Write(Quelle + "b.znrpt", "Neu", "Ver=V110\nAppId=1");
    form->fld_ZielVerz->setText(Ziel);
    EXPECT_EQ(Hints(), "Falsche Layout-Version");
    Write(Ziel + "a.znrpt", "Alt", "Ver=V120");
    // Two switches leave both folders in their places, but make the form read the new target file.
    // It has no AppId, which counts as a wrong program.
    Click(form->btn_SwitchVerz);
    Click(form->btn_SwitchVerz);
    EXPECT_EQ(Hints(), "Falsches Programm");
    EXPECT_FALSE(form->btn_Start->isEnabled());
    Picture(form, "files-refused");
}

TEST_F(LayoutFiles, AFullDiskKeepsTheOldFile) {
    // A name of 2000 letters can't fit into the 1000 bytes allowed below.
    Write(Quelle + "a.znrpt", QString(2000, 'x'));
    Write(Ziel + "a.znrpt", "Alt");
    Show();
    form->fld_ZielVerz->setText(Ziel);
    Click(form->btn_SelectAll);
    QString message;
    SetErrorHandler([&](std::exception_ptr error) { message = ErrorText(error); });
    {
        const TDiskLimit full(1000);
        AnswerNextBox("Ja");
        Click(form->btn_Start);
    }
    // The handler refers to the local message, so it must not outlive the test.
    SetErrorHandler({});
    EXPECT_TRUE(message.contains("a.znrpt"));
    EXPECT_TRUE(ReadWholeFile(Ziel + "a.znrpt").endsWith("Alt"));
    // The failed copy has left no partial file next to the old one.
    EXPECT_EQ(QDir(Ziel).entryList(QDir::Files).size(), 1);
}

TEST_F(LayoutFiles, SourceAndTargetColumnsKeepEqualWidths) {
    Write(Quelle + "a.znrpt", "Neu");
    Show();
    TZNGridView& view = *form->tvLayouts;
    // Computed anew at each call, because a drag moves the edges that the next one starts from.
    const auto cell = [&](const char* column) {
        return view.CellRect(view.RecordAt(0), view.Column(column));
    };
    const auto dragEdge = [&](const char* column, int way) {
        // The column header, where an edge can be dragged, is 33 pixels above the first row.
        Drag(view, cell(column).topRight() - QPoint(0, 33), {way, 0});
    };
    dragEdge("QuellTitel", -70);
    EXPECT_NEAR(cell("ZielTitel").width(), 200, 1);
    dragEdge("QuellDatum", -60);
    // Band 2 is the target, so it follows the source columns. The last drag tests the opposite
    // direction.
    EXPECT_EQ(view.Band(2).Width, 350);
    EXPECT_EQ(cell("ZielDatum").width(), cell("QuellDatum").width());
    dragEdge("ZielDatum", -50);
    EXPECT_EQ(cell("ZielDatum").width(), cell("QuellDatum").width());
}
