/*
 * Drives the file chooser and the folder chooser with keys and clicks, against a small folder tree
 * that SetUp builds in a temporary folder for each test. The dialogs are modal, so a test first
 * hands its actions to InNextDialog and then calls SelectFile or SelectVerz, which return once
 * those actions have ended the dialog. Choose wraps this order for the file chooser, and Type
 * builds on it to enter one name and keep the text of the error mark in `marked`. The folder tests
 * create their form themselves. Lists and trees may fill late, so the tests poll with Eventually
 * before they read or click an entry.
 */
#include "framework/config/QVAppCfg.h"
#include "framework/controls/look/ZNStyle.h"
#include "framework/dialogs/ZNFileDlg.h"
#include "framework/dialogs/ZNFileList.h"
#include "framework/dialogs/ZNFolderShortcuts.h"
#include "framework/dialogs/ZNVerzTree.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "support/framework/Eventually.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

class Choosers : public testing::Test {
protected:
    QWidget owner;
    TMLTranslator translator{&owner};
    QTemporaryDir temp;
    // Must stay below temp, because members are initialised in the order of their declaration. The
    // trailing slash lets tests append names directly and matches the form in which the dialogs
    // report folders.
    const QString root = temp.path() + '/';

    void SetUp() override {
        InstallZNStyle();
        // WidthOfTheTreeIsRemembered writes a splitter width into the file of 10310. Without this
        // removal such leftovers would decide the layout of later tests.
        for (const int window : {10310, 10360}) QFile::remove(GetFormIniDateiName(window));
        // mkpath also creates the parents, so "Lauf 2024/Listen" yields the folder "Lauf 2024"
        // that the files below need.
        for (const char* verz : {"Lauf 2023", "Lauf 2024/Listen", "Zeit"}) QDir(root).mkpath(verz);
        // The names probe the filter of the list: a four-digit number, a two-digit one, letters in
        // its place, an extension in capitals, a time stamp in front, another extension and none
        // at all. ListLeavesNumberedCopiesOut counts these entries, so a new file here changes its
        // expected numbers.
        for (const char* file :
             {"Lauf.znb", "Lauf_0003.znb", "Lauf_03.znb", "Lauf_abcd.znb", "Klein.ZNB",
              "20240301_101500_Lauf.znb", "notiz.txt", "ohne_0001"}) {
            ReplaceFile(root + "Lauf 2024/" + file, "x");
        }
        owner.setGeometry(50, 50, 700, 500);
        owner.show();
    }

    // Runs `use` in the dialog and returns the chosen file, or "" after Cancel.
    using TUse = std::function<void(TZNFileForm* form)>;
    // `start` is a folder or a whole file name. `showAll` set to false leaves numbered copies out
    // of the list and takes the time stamp off a selected name.
    QString Choose(const QString& start, const QStringList& extensions, bool showAll,
                   const TUse& use) {
        const TFormPtr form(CreateForm<TZNFileForm>(&owner));
        // Has to be registered before SelectFile, which does not come back until the dialog has
        // ended.
        InNextDialog([&](TZNForm*) {
            use(form.get());
            // If `use` has neither accepted nor cancelled, the dialog is still open and SelectFile
            // would wait for ever.
            if (form->ModalResult() == mrNone) form->Close();
        });
        // SelectFile takes the start from this variable and writes the choice back into it. After
        // a cancel it must still hold the start value, which is checked below.
        QString file = start;
        if (form->SelectFile(file, extensions, showAll)) return file;
        EXPECT_EQ(file, start);
        return {};
    }
    // Types a name and returns the chosen file or the error mark's text.
    QString Type(const QString& start, const QStringList& extensions, const QString& name) {
        return Choose(start, extensions, true, [&](TZNFileForm* form) {
            form->fld_Dateiname->setText(name);
            Press(form, "Enter");
            // Forgets the text of an earlier call, so that `marked` is empty when this name was
            // accepted without a mark.
            marked = {};
            // Looks panels up by object name and skips hidden ones, since a panel that exists need
            // not be showing an error.
            for (auto* hint : form->findChildren<QWidget*>("FehlerHintPanel")) {
                if (hint->isVisible()) {
                    marked = dynamic_cast<TZNFehlerHintPanel*>(hint)->LastFehlertext;
                }
            }
        });
    }
    // Text of the error mark from the latest Type call, so read it before calling Type again.
    QString marked;

    // Reads the rows below the root index of the view, which is the folder on display. Subfolders
    // are among the names, for example "Listen" in "Lauf 2024".
    static std::vector<QString> Files(TZNFileForm* form) {
        const QAbstractItemView* list = form->fld_DateiSelect;
        std::vector<QString> names;
        for (int row = 0; row < list->model()->rowCount(list->rootIndex()); ++row) {
            names.push_back(list->model()->index(row, 0, list->rootIndex()).data().toString());
        }
        return names;
    }
    static void Select(TZNFileForm* form, const QString& file) {
        QAbstractItemView* list = form->fld_DateiSelect;
        // Waits until the folder has been read, so it works only in folders with at least two
        // entries. A failing ASSERT leaves just this helper, and the caller goes on.
        ASSERT_TRUE(Eventually([&] { return Files(form).size() > 1; }));
        const std::vector<QString> files = Files(form);
        const auto row = std::find(files.begin(), files.end(), file) - files.begin();
        list->setCurrentIndex(list->model()->index(static_cast<int>(row), 0, list->rootIndex()));
    }
};

} // namespace

// --- Files ---

TEST_F(Choosers, TypedNamesAreCompleted) {
    const QString folder = root + "Lauf 2024/";
    EXPECT_EQ(Type(folder, {".znb"}, "Neu"), folder + "Neu.znb");
    EXPECT_EQ(Type(folder, {".znb"}, "Neu.ZNB"), folder + "Neu.ZNB");
    // The ".5" is not taken for a file type, so the extension is still added, whereas "Neu.txt"
    // below counts as a type that is not allowed.
    EXPECT_EQ(Type(folder, {".znb"}, "Neu 1.5"), folder + "Neu 1.5.znb");
    // Blanks and quotes around the name are dropped before it is completed.
    EXPECT_EQ(Type(folder, {".znb"}, "  \"Neu\" "), folder + "Neu.znb");
    // With ".*" there is no extension to add, so the name stays as typed.
    EXPECT_EQ(Type(folder, {".*"}, "Neu"), folder + "Neu");
    // Extensions are compared without regard to case, any of the allowed ones will do, and the
    // typed spelling is kept.
    EXPECT_EQ(Type(folder, {".csv", ".xml"}, "Neu.XML"), folder + "Neu.XML");

    EXPECT_EQ(Type(folder, {".csv", ".xml"}, "Neu.txt"), "");
    EXPECT_EQ(marked, "Dieser Dateityp ist hier nicht erlaubt. Erlaubt: .csv, .xml");
    // A lone blank counts as no input and not as a name to complete.
    EXPECT_EQ(Type(folder, {".csv"}, " "), "");
    EXPECT_EQ(marked, "Eingabe fehlt");
}

TEST_F(Choosers, WholePathsCanBeTyped) {
    const QString folder = root + "Lauf 2024/";
    EXPECT_EQ(Type(root, {".znb"}, "Lauf 2024\\Neu"), folder + "Neu.znb");
    // The result carries the spelling of the folder on disk, "Lauf 2024", and not the typed "lauf
    // 2024".
    EXPECT_EQ(Type(root, {".znb"}, "lauf 2024/Neu.znb"), folder + "Neu.znb");
    EXPECT_EQ(Type(root, {".znb"}, '"' + folder + "Neu\""), folder + "Neu.znb");
    // Relative paths start from the folder on display, and ".." is resolved in the result.
    EXPECT_EQ(Type(folder, {".znb"}, "../Zeit/Neu"), root + "Zeit/Neu.znb");
    EXPECT_EQ(Type(root, {".znb"}, "Fehlt/Neu"), "");
    EXPECT_EQ(marked, "Ordner nicht gefunden");
    // A name that turns out to be a folder is opened instead of chosen, with or without the slash
    // at its end. The dialog stays open with an empty name field, and Choose then closes it.
    for (const auto& [name, extension] : {std::pair("Lauf 2024/", ".znb"), {"Lauf 2024", ".*"}}) {
        Choose(root, {extension}, true, [&](TZNFileForm* form) {
            form->fld_Dateiname->setText(name);
            Press(form, "Enter");
            EXPECT_EQ(form->ModalResult(), mrNone);
            EXPECT_EQ(form->fld_AktVerz->Path(), folder);
            EXPECT_EQ(form->fld_Dateiname->text(), "");
        });
    }
}

TEST_F(Choosers, NameOfADeepFolderCanBeRead) {
    // Thirteen nested levels indent the last name so far that the tree has to scroll sideways to
    // show it.
    const QString folder = root + QString("Saison/").repeated(12) + "Staffel/";
    ASSERT_TRUE(QDir().mkpath(folder));
    Choose(folder, {".znb"}, true, [&](TZNFileForm* form) {
        const TZNVerzTree& tree = *form->fld_Verz;
        EXPECT_TRUE(Eventually([&] {
            QRect name = tree.visualRect(tree.currentIndex());
            const int needed = tree.sizeHintForIndex(tree.currentIndex()).width();
            // A rectangle narrower than the size hint means that the name is cut off.
            if (name.width() < needed) return false;
            // The row may be wider than its text. Only the part that the text needs has to lie
            // inside the viewport.
            name.setWidth(needed);
            return tree.viewport()->rect().contains(name);
        }));
    });
}

TEST_F(Choosers, StartsInTheFolderOfTheName) {
    const QString folder = root + "Lauf 2024/";
    // Joins folder and name with '|', so that one comparison covers both. An empty name leaves the
    // bar at the end, as in folder + "|".
    const auto start = [&](const QString& name) {
        QString found;
        Choose(name, {".znb"}, true, [&](TZNFileForm* form) {
            found = form->fld_AktVerz->Path() + '|' + form->fld_Dateiname->text();
            EXPECT_EQ(form->fld_Verz->Verz(), form->fld_AktVerz->Path());
        });
        return found;
    };
    EXPECT_EQ(start(folder + "Lauf.znb"), folder + "|Lauf.znb");
    EXPECT_EQ(start(QString(folder + "Neu.znb").replace('/', '\\')), folder + "|Neu.znb");
    EXPECT_EQ(start(root + "Lauf 2024"), folder + "|");
    // Three starts have shown three windows, the choosers themselves, so none of them brought up a
    // message. The check of front() below relies on these three no longer being in the list.
    EXPECT_THAT(ShownBoxes(), testing::SizeIs(3));

    AnswerNextBox("Enter");
    // Neither "Fehlt" nor "Ganz" exists, so the dialog goes up to the nearest folder that does,
    // here root, and keeps the typed file name.
    EXPECT_EQ(start(root + "Fehlt/Ganz/Neu.znb"), root + "|Neu.znb");
    EXPECT_EQ(ShownBoxes().front(),
              "Ordner nicht gefunden:\n" + ToSystemPath(root + "Fehlt/Ganz/"));
}

TEST_F(Choosers, ListLeavesNumberedCopiesOut) {
    const QString folder = root + "Lauf 2024/";
    Choose(folder, {".znb"}, false, [&](TZNFileForm* form) {
        // The result is not checked here, because the comparison below prints the actual list if
        // the wait runs out. Waiting for "Listen" in front also covers the sorting.
        Eventually([&] { return Files(form).size() == 6 && Files(form).front() == "Listen"; });
        // Of the eight files, Lauf_0003.znb is left out as a numbered copy, and notiz.txt and
        // ohne_0001 for lack of the extension. The other five and the folder make six.
        EXPECT_THAT(Files(form), ElementsAre("Listen", "20240301_101500_Lauf.znb", "Klein.ZNB",
                                             "Lauf.znb", "Lauf_03.znb", "Lauf_abcd.znb"));
        Select(form, "20240301_101500_Lauf.znb");
        EXPECT_EQ(form->fld_Dateiname->text(), "Lauf.znb");
    });
    Choose(folder, {".znb", ".txt"}, true, [&](TZNFileForm* form) {
        // Six .znb files including the numbered copy, notiz.txt and the folder "Listen" make
        // eight.
        EXPECT_TRUE(Eventually([&] { return Files(form).size() == 8; }));
        Select(form, "20240301_101500_Lauf.znb");
        EXPECT_EQ(form->fld_Dateiname->text(), "20240301_101500_Lauf.znb");
    });
    // Four digits at the end do not suffice: a name without an extension is no copy, and neither
    // is one that ends in a year like 2025.
    EXPECT_FALSE(IsNumberedCopy("ohne_0001"));
    EXPECT_FALSE(IsNumberedCopy("Herbst_2025.pdf"));
}

TEST_F(Choosers, EnterInTheListOpensFoldersAndChoosesFiles) {
    const QString chosen = Choose(root, {".znb"}, true, [&](TZNFileForm* form) {
        Select(form, "Lauf 2024");
        // Selecting a row by code does not move the focus, and the key press is meant for the
        // list. The second Enter relies on the list still having the focus after the folder was
        // opened.
        form->fld_DateiSelect->setFocus();
        Press(form, "Enter");
        EXPECT_EQ(form->fld_AktVerz->Path(), root + "Lauf 2024/");
        Select(form, "Klein.ZNB");
        Press(form, "Enter");
    });
    EXPECT_EQ(chosen, root + "Lauf 2024/Klein.ZNB");
}

TEST_F(Choosers, WidthOfTheTreeIsRemembered) {
    // Opens a new dialog, moves the splitter if `change` is positive and returns the width of the
    // left part. width(0) therefore measures what the dialog restored by itself.
    const auto width = [&](int change) {
        int width = 0;
        Choose(root, {".znb"}, true, [&](TZNFileForm* form) {
            if (change > 0) form->VerzSplitter->setSizes({change, form->width() - change});
            // The layout has to take effect before the width is read.
            Settle();
            width = form->WorkPanel->width();
        });
        return width;
    };
    const int changed = width(300);
    EXPECT_NEAR(width(0), changed, 3);
    IniFile ini(GetFormIniDateiName(10310));
    // A stored width of 900 is too much for the dialog. The next opening must limit it to about
    // 380 instead of squeezing out the file list.
    ini.WriteInteger("Form", "Splitter", 900);
    ini.Save();
    EXPECT_NEAR(width(0), 380, 10);
}

// --- Folders ---

TEST_F(Choosers, FoldersCanBeChosenCreatedAndRenamed) {
    // One form serves all the calls of this test, and `verz` carries the result of one call into
    // the next as its start.
    const TFormPtr form(CreateForm<TZNVerzForm>(&owner));
    QString verz = root + "Zeit";
    InNextDialog([&](TZNForm*) { Press(form.get(), "Esc"); });
    EXPECT_FALSE(form->SelectVerz(verz));
    EXPECT_EQ(verz, root + "Zeit");

    InNextDialog([&](TZNForm*) {
        Click(form->btn_NeuVerz);
        // The folder is created at once under a default name, and naming it is only a rename
        // afterwards. Esc therefore leaves "Neuer Ordner" on the disk.
        EXPECT_TRUE(QFileInfo(root + "Zeit/Neuer Ordner").isDir());
        Press(form.get(), "Esc"); // ends only the renaming
        EXPECT_TRUE(form->isVisible());
        // "Neuer Ordner" is now the current folder, so the second new folder is created inside it,
        // as the path below shows.
        Click(form->btn_NeuVerz);
        // This Enter ends the renaming only. It takes another one, below, to accept the dialog.
        Press(form.get(), "Ziel", "Enter");
        EXPECT_TRUE(form->isVisible());
        EXPECT_EQ(form->fld_AktVerz->Path(), root + "Zeit/Neuer Ordner/Ziel/");
        Press(form.get(), "Enter");
    });
    EXPECT_TRUE(form->SelectVerz(verz));
    EXPECT_EQ(verz, root + "Zeit/Neuer Ordner/Ziel/");

    // OK also accepts the name that is being typed.
    verz = root + "Lauf 2023";
    InNextDialog([&](TZNForm*) {
        form->miRenameVerz->Click();
        Press(form.get(), "Lauf 2025");
        Click(form->btn_OK);
    });
    EXPECT_TRUE(form->SelectVerz(verz));
    EXPECT_EQ(verz, root + "Lauf 2025/");
    EXPECT_FALSE(QFileInfo::exists(root + "Lauf 2023"));

    // Another folder already has this name.
    InNextDialog([&](TZNForm*) {
        form->miRenameVerz->Click();
        // Must come before the key presses, since the message about the existing name appears
        // while Enter is being handled.
        AnswerNextBox("Enter");
        Press(form.get(), "Zeit", "Enter");
        EXPECT_EQ(form->fld_AktVerz->Path(), root + "Lauf 2025/");
        form->Close();
    });
    EXPECT_FALSE(form->SelectVerz(verz));
}

TEST_F(Choosers, ClicksInThePathBarOpenItsFolders) {
    const TFormPtr form(CreateForm<TZNVerzForm>(&owner));
    QString verz = root + "Lauf 2024/Listen/";
    InNextDialog([&](TZNForm*) {
        TZNPathBar* bar = form->fld_AktVerz;
        // Clicks the part before the last one.
        const int last = bar->fontMetrics().horizontalAdvance("Listen");
        // Starts at the right edge and moves left by half the width of "Listen", so no step can
        // jump over a part of that width. If "Listen" takes 40 pixels, the clicks are 20 apart.
        // Clicks on free space or on "Listen" leave the path equal to `verz`, and the first one
        // that changes it ends the loop.
        int x = bar->width() - 1;
        while (x > 0 && bar->Path() == verz) {
            // The bar can also be edited as text, so each attempt starts from the state without
            // focus.
            bar->clearFocus();
            ClickAt(bar, QPoint(x, 10));
            x -= last / 2;
        }
        EXPECT_EQ(bar->Path(), root + "Lauf 2024/");
        EXPECT_EQ(form->fld_Verz->Verz(), bar->Path());

        bar->setFocus();
        bar->selectAll();
        // Typed text replaces the selected path. It is relative to the open folder "Lauf 2024", so
        // "..\\Zeit" leads to its sibling.
        Press(form.get(), "..\\Zeit", "Enter");
        EXPECT_TRUE(form->isVisible());
        EXPECT_EQ(form->fld_Verz->Verz(), root + "Zeit/");
        bar->setFocus();
        bar->selectAll();
        Press(form.get(), "Fehlt", "Enter");
        // A folder that can't be found keeps the focus in the bar and marks it, and Enter does not
        // close the dialog.
        EXPECT_TRUE(bar->hasFocus());
        EXPECT_TRUE(IsEditFormatFehler(bar));
        Press(form.get(), "Esc");
    });
    EXPECT_FALSE(form->SelectVerz(verz));
}

TEST_F(Choosers, PlacesOpenTheirFolders) {
    const QString documents = QDir::homePath() + "/Documents/";
    // A fresh home folder need not contain it, and the click on "Dokumente" expects to arrive
    // there.
    QDir().mkpath(documents);
    Choose(root, {".znb"}, true, [&](TZNFileForm* form) {
        const auto click = [&](const char* place) {
            QListWidget* const places = form->fld_Places;
            const auto found = places->findItems(place, Qt::MatchExactly);
            ASSERT_EQ(found.size(), 1) << place;
            // Item rectangles are in coordinates of the viewport, so the click has to go there and
            // not to the list.
            ClickAt(places->viewport(), places->visualItemRect(found.front()).center());
        };
        click("Dokumente");
        EXPECT_EQ(form->fld_AktVerz->Path(), documents);
        click("Persoenlicher Ordner");
        EXPECT_EQ(form->fld_AktVerz->Path(), QDir::homePath() + '/');
        click("/");
        EXPECT_EQ(form->fld_Verz->Verz(), "/");
    });
}

TEST_F(Choosers, RightClickSelectsTheFolderAndOpensTheMenu) {
    const TFormPtr form(CreateForm<TZNVerzForm>(&owner));
    QString verz = root + "Lauf 2024";
    InNextDialog([&](TZNForm*) {
        TZNVerzTree* tree = form->fld_Verz;
        const auto folder = [&](const char* name) {
            // Searches the siblings of the current folder, beginning with the first row. The index
            // is looked up anew at each use, because rows may still be added.
            return tree->model()->match(tree->currentIndex().siblingAtRow(0), Qt::DisplayRole,
                                        name);
        };
        // Stops the test here if "Zeit" never appears, since first() below must not be called on
        // an empty result.
        ASSERT_TRUE(Eventually([&] { return !folder("Zeit").isEmpty(); }));
        QRect place; // moves while the tree loads
        EXPECT_TRUE(Eventually([&] {
            tree->scrollTo(folder("Zeit").first());
            // Keeps the place from the previous poll and compares it with the new one. The first
            // poll can't succeed, as the former rectangle is still invalid, so two equal results
            // in a row are needed.
            const QRect former = std::exchange(place, tree->visualRect(folder("Zeit").first()));
            return place.isValid() && place == former;
        }));
        ClickAt(tree->viewport(), place.center(), Qt::RightButton);
        EXPECT_EQ(form->fld_AktVerz->Path(), root + "Zeit/");
        EXPECT_TRUE(form->smContext->isVisible());
        Click(form->miNeuVerz);
        EXPECT_FALSE(form->smContext->isVisible());
        EXPECT_TRUE(tree->IsEditing());
        // Types the name, ends the renaming with the first Enter and accepts the dialog with the
        // second.
        Press(form.get(), "Neu", "Enter", "Enter");
    });
    EXPECT_TRUE(form->SelectVerz(verz));
    EXPECT_EQ(verz, root + "Zeit/Neu/");
}

// QV_PICTURES=folder saves pictures of the dialogs.
TEST_F(Choosers, Pictures) {
    for (const int language : {2, 3}) {
        translator.SetLanguage(language);
        const QString name = QString("choosers_%1_").arg(language);
        Choose(root + "Lauf 2024/Lauf.znb", {".znb"}, true, [&](TZNFileForm* form) {
            Eventually([&] { return Files(form).size() > 5; });
            Picture(form, name + "file");
            // Enter on an empty name brings up the error mark for the second picture and leaves
            // the dialog open.
            form->fld_Dateiname->clear();
            Press(form, "Enter");
            Picture(form, name + "missing");
        });
        const TFormPtr form(CreateForm<TZNVerzForm>(&owner));
        QString verz = root + "Lauf 2024";
        InNextDialog([&](TZNForm*) {
            // Waits until the tree has scrolled to its folder, so that the picture and the right
            // click find it in view.
            Eventually([&] { return form->fld_Verz->verticalScrollBar()->value() > 0; });
            Picture(form.get(), name + "folder");
            ClickAt(form->fld_Verz->viewport(),
                    form->fld_Verz->visualRect(form->fld_Verz->currentIndex()).center(),
                    Qt::RightButton);
            Picture(form.get(), name + "menu");
            form->Close();
        });
        form->SelectVerz(verz);
    }
}
