/*
 * Operates three import dialogs through their widgets and checks what they store. A test first
 * writes settings to the ini, then opens the dialog through Confirm, which reads the stored
 * settings back under the same key. Two tests pass that result straight to Run, so the import
 * works with what the dialog saved; the third inspects it directly.
 */
#include "archive/import/ArchiveImport.h"
#include "archive/import/OLArchivImportClubsDlg.h"
#include "archive/import/OLArchivImportKategorienDlg.h"
#include "archive/import/OLArchivImportTeilnehmerDlg.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;

class ArchiveImportDialog : public ArchiveImportTest {
protected:
    // Runs `work` in the dialog, presses OK and returns the settings.
    template <class Form>
    TImportHandler Confirm(int code, const std::function<void(Form& dialog)>& work) {
        const TFormPtr dialog(CreateForm<Form>(&Main, IniName(code)));
        // Has to be queued before ShowModal, which blocks until the dialog closes.
        InNextDialog([&](TZNForm*) {
            work(*dialog.get());
            Click(dialog->btn_OK);
        });
        EXPECT_EQ(dialog->ShowModal(), mrOk);
        // A fresh handler shows what reached the ini, not what the dialog holds in memory.
        TImportHandler stored(IniName(code));
        stored.ReadFromIni();
        return stored;
    }
    // The name must exist in the dialog, since findChild returns null otherwise and the result is
    // dereferenced.
    static bool IsChosen(QWidget& dialog, const char* button) {
        return dialog.findChild<QRadioButton*>(button)->isChecked();
    }
};

TEST_F(ArchiveImportDialog, OfRunnersRemembersItsChoicesAndTheImportUsesThem) {
    using TDialog = TOLArchivImportTeilnehmerForm;
    archiv.AddClub("Altdorf");
    archiv.AddKat("H21");
    Settings(8100001, CSV("AM0009a;\n;;8;;Zeller\n")).WriteToIni();
    const auto buttons = {"rb_TeilnAdd", "rb_IdentChipNrDaze"};
    // The result is dropped: this pass only has to leave its choices in the ini for the next
    // dialog.
    Confirm<TDialog>(8100001, [&](TDialog& dialog) {
        EXPECT_EQ(dialog.fld_ArchivBez->text(), "Archiv");
        for (const char* button : buttons) Click(FindPart(&dialog, button));
    });
    Run<TOLRptArchivImportTeilnehmerForm>(Confirm<TDialog>(8100001, [&](TDialog& dialog) {
        for (const char* button : buttons) EXPECT_TRUE(IsChosen(dialog, button)) << button;
        EXPECT_FALSE(FindPart(&dialog, "rb_KatNeu")->isEnabled());
        // The order matters: rb_KatNeu is disabled under the remembered choice and must be enabled
        // by rb_TeilnNeu first.
        for (const char* button : {"rb_TeilnNeu", "rb_KatNeu"}) Click(FindPart(&dialog, button));
    }));
    EXPECT_THAT(ShownBoxes().join('|').toStdString(), testing::HasSubstr("1 Kategorie"));
    EXPECT_THAT(
        Protokoll(),
        IsSupersetOf({"Teilnehmers: Loeschen und neu erzeugen",
                      "Teilnehmer identifizieren mit: Chipnr Daze", "Vereine: Vorhandene benutzen",
                      "Kategorien: Loeschen und neu erzeugen", "Teilnehmers|1|0|0"}));
    EXPECT_EQ(archiv.Count("ArClub"), 1);
    EXPECT_EQ(archiv.Count("ArKat"), 0);
    // The deleting choices aren't offered again: after "Loeschen und neu erzeugen" the dialog
    // opens with updating and with existing classes.
    Confirm<TDialog>(8100001, [&](TDialog& dialog) {
        EXPECT_TRUE(IsChosen(dialog, "rb_TeilnAddUpdate"));
        EXPECT_TRUE(IsChosen(dialog, "rb_KatUse"));
    });
}

TEST_F(ArchiveImportDialog, OfClubsRequiresANumberIfTheLimitIsSwitchedOn) {
    using TDialog = TOLArchivImportClubsForm;
    // The numbers lie on both sides of the limit: 49999 is imported, 50000 itself is already
    // excluded.
    Settings(8120001, CSV("AM0010;\n;49999;;Bern\n;50000;;Biel\n")).WriteToIni();
    Run<TOLRptArchivImportClubsForm>(Confirm<TDialog>(8120001, [&](TDialog& dialog) {
        EXPECT_FALSE(dialog.fld_maxImportClubNr->isEnabled());
        Click(dialog.fld_DoMAxImportClubNr);
        Click(dialog.fld_maxImportClubNr);
        Press(&dialog, "Ctrl+A", "Del");
        // With the limit switched on but empty, OK leaves the dialog open. The later OK in Confirm
        // closes it.
        Click(dialog.btn_OK);
        EXPECT_TRUE(dialog.isVisible());
        Press(&dialog, "50000");
    }));
    EXPECT_THAT(Protokoll(), Contains("Vereine nicht importieren mit Clubnummer ab 50000"));
    EXPECT_EQ(archiv.Stored("ArClub", "Ort"), "Bern");
}

TEST_F(ArchiveImportDialog, OfClassesRefusesTheFileOfACompetition) {
    using TDialog = TOLArchivImportKategorienForm;
    Settings(8110001, CSV("QV0011_V12;\n")).WriteToIni();
    const TImportHandler stored = Confirm<TDialog>(8110001, [&](TDialog& dialog) {
        // The answer must be prepared before the click that opens the box.
        AnswerNextBox("OK");
        Click(dialog.btn_OK);
        EXPECT_TRUE(ShownBoxes().last().startsWith("Falsches Format der Import-Datei"));
        // Replaces the content of the chosen file, so that the OK in Confirm accepts it.
        CSV("AM0011_V12;\n");
    });
    EXPECT_EQ(stored.CSVLabel, "AM0011_V12");
}
