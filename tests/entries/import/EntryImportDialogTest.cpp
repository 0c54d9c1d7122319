#include "entries/import/QVMldImport.h"
#include "support/imports/ImportRun.h"

using testing::ElementsAre;

class EntryImportDialog : public ImportTest {};

TEST_F(EntryImportDialog, StoresItsOptionsAndTheSurcharge) {
    constexpr int Code = 2010015;
    TImportHandler stored = Settings(Code, XML("<EntryList/>"));
    stored.ImportAction = iaNeu;
    stored.WriteToIni();
    const TFormPtr dialog(CreateForm<TQVMldImportForm>(&Main, IniName(Code)));
    InNextDialog([&](TZNForm*) {
        EXPECT_EQ(dialog->fld_MldLateDatum->text(), "");
        EXPECT_FALSE(dialog->fld_UseArchivClubNr->isEnabled());
        Click(dialog->fld_MldMitArchiv);
        EXPECT_TRUE(dialog->fld_UseArchivClubNr->isEnabled());
        AnswerNextBox("OK");
        Click(dialog->btn_OK);
        EXPECT_EQ(ShownBoxes().last(), "Kein Archiv ausgewaehlt");
        Click(dialog->fld_MldMitArchiv);

        Click(FindPart(dialog.get(), "rb_IdentEntryIdNr"));
        EXPECT_FALSE(FindPart(dialog.get(), "rb_ClubNeu")->isEnabled());
        Click(FindPart(dialog.get(), "rb_TeilnNeu"));
        Click(FindPart(dialog.get(), "rb_ClubNeu"));
        Click(FindPart(dialog.get(), "rb_TeilnAddUpdate"));
        Click(dialog->fld_MldLateDatum);
        Press(dialog.get(), "1.5.2024", "Tab");
        Click(dialog->fld_MldUseStgAdd);
        Click(dialog->fld_StgAdd);
        Press(dialog.get(), "Ctrl+A", "15");
        Click(dialog->btn_OK);
    });
    ASSERT_EQ(dialog->ShowModal(), mrOk);

    stored.ReadFromIni();
    EXPECT_EQ(stored.ImportAction, iaAddUpdate);
    EXPECT_EQ(stored.ImportIdentField, "EntryIdNr");
    EXPECT_FALSE(IniFile(IniName(Code)).ReadBool("Import", "ClubNew", true));
    EXPECT_THAT(stored.ImportOptions,
                ElementsAre("XML IOF-Standard", "Staffeln: Hinzufuegen und aendern",
                            "Staffeln identifizieren mit: Melde Id",
                            "Nachmeldungen, Meldungen ab (leer = alle): 01.05.2024",
                            "Nachmeldungen, Startgeld-Zuschlag addieren: 15,00%",
                            "Vereine - Aus dem Archiv einfuegen: Nein",
                            "Vereine - Club-Nr. uebernehmen: Ja", "Vereine: Vorhandene benutzen",
                            "Kategorien: Vorhandene benutzen"));
    WK.Daten().ReadWKCfg();
    EXPECT_EQ(WK.Daten().StgAdd, 15);
    EXPECT_EQ(WK.Daten().MldLateDatum.date(), QDate(2024, 5, 1));
    EXPECT_TRUE(IniFile(IniName(Code)).ReadBool("Import", "UseSurcharge", false));

    // The date of late entries is kept for the next list and on other PCs.
    QFile::remove(IniName(Code));
    stored.WriteToIni();
    for (const QDate& late : {QDate(2024, 5, 1), QDate(2024, 5, 8), QDate()}) {
        WK.Daten().MldLateDatum = late.startOfDay();
        WK.Daten().WriteWKCfg(0);
        const TFormPtr next(CreateForm<TQVMldImportForm>(&Main, IniName(Code)));
        EXPECT_EQ(next->fld_MldUseStgAdd->isChecked(), late.isValid());
    }
    // Only XML lists have entry times.
    WK.Daten().MldLateDatum = QDate(2024, 5, 1).startOfDay();
    WK.Daten().WriteWKCfg(0);
    stored.ImportTyp = TExportTyp::CSV;
    stored.WriteToIni();
    const TFormPtr next(CreateForm<TQVMldImportForm>(&Main, IniName(Code)));
    InNextDialog([&](TZNForm*) {
        EXPECT_FALSE(next->fld_MldUseStgAdd->isChecked());
        Click(next->rb_XML);
        EXPECT_TRUE(next->fld_MldUseStgAdd->isChecked());
        Click(next->fld_MldUseStgAdd);
        Click(next->rb_CSV);
        Click(next->rb_XML);
        EXPECT_FALSE(next->fld_MldUseStgAdd->isChecked());
        Click(next->btn_Cancel);
    });
    EXPECT_EQ(next->ShowModal(), mrCancel);
}

// If the dialog remembered the choice to update everything, the next list would undo changes made
// at the desk.
TEST_F(EntryImportDialog, UpdatingEverythingMustBeSelectedEachTime) {
    TImportHandler stored = Settings(2010015, XML("<EntryList/>"));
    stored.ImportAction = iaUpdate;
    stored.WriteToIni();
    const TFormPtr dialog(CreateForm<TQVMldImportForm>(&Main, IniName(2010015)));
    InNextDialog([&](TZNForm*) {
        const auto* const usual = FindPart(dialog.get(), "rb_TeilnAddUpdate");
        EXPECT_TRUE(static_cast<const TZNRadioButton*>(usual)->isChecked());
        Click(dialog->btn_Cancel);
    });
    EXPECT_EQ(dialog->ShowModal(), mrCancel);
}

TEST_F(EntryImportDialog, IdentifiesTeamsByAFieldOfTheFormat) {
    const TFormPtr dialog(CreateForm<TQVMldImportForm>(&Main, IniName(2010015)));
    const auto isByEntryId = [&] {
        return static_cast<TZNRadioButton*>(FindPart(dialog.get(), "rb_IdentEntryIdNr"))
            ->isChecked();
    };
    InNextDialog([&](TZNForm*) {
        EXPECT_TRUE(isByEntryId());
        Click(dialog->rb_CSV);
        EXPECT_FALSE(isByEntryId());
        Click(dialog->rb_XML);
        EXPECT_TRUE(isByEntryId());
        Click(dialog->btn_Cancel);
    });
    EXPECT_EQ(dialog->ShowModal(), mrCancel);
}
