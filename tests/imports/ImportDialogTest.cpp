#include "imports/QVImportKategorien.h"
#include "support/imports/ImportRun.h"

using testing::ElementsAre;

namespace {

constexpr int Code = 7020001;

class TSampleDialog : public TOLImportBaseForm {
public:
    TSampleDialog(QWidget* owner, bool isArchive, bool hasHeader)
        : TOLImportBaseForm(owner, "Sample", GetReportIniDateiName("7")) {
        IsArchive = isArchive;
        ImportHandler.HasCSVHeader = hasHeader;
    }

protected:
    void ReadImportOptions() override { CSVId = "0001_V12"; }
    void WriteImportOptions() override {}
};

class ImportDialog : public ImportTest {
protected:
    static void TypeFile(TOLImportBaseForm& dialog, const QString& file) {
        Click(dialog.fld_Dateiname);
        Press(&dialog, "Ctrl+A", file);
    }
};

} // namespace

TEST_F(ImportDialog, ChecksTheFirstLine) {
    SetAktWK(nullptr);
    const QString wrong = "Falsches Format der Import-Datei:\n";
    const QString separator = "\nWaehlen Sie oben das Trennzeichen, das die Datei hat!";
    const QString list = "\nGebraucht wird der CSV-Export der Liste \"Meldungen - Staffeln "
                         "einzeln\", der so beginnt: QV0001_V12";
    const QString caption =
        "\nDie erste Ueberschrift der Datei muss bleiben, wie sie exportiert wird: ";
    const struct {
        QByteArray Content;
        QString Refusal = {};
        bool IsArchive = false;
        bool HasHeader = true;
    } cases[]{
        {"QV0001_V12;Stnr"},
        {"\xEF\xBB\xBFQV0001_V12;Stnr"},
        {"\"QV0001_V12\";\"Stnr\""},
        {"QV0001_V12,Stnr,Melde Id,Bez,Block",
         wrong + "QV0001_V12,Stnr,Melde Id,Bez,B..." + separator},
        {"QV0012_V12;Stnr", wrong + "QV0012_V12;Stnr..." + list},
        {"Startliste;Stnr", wrong + "Startliste;Stnr..." + list},
        {"", wrong + "..." + list},
        {"AM0001_V12;", {}, true},
        {"QV0001_V12;", wrong + "QV0001_V12;..." + caption + "AM0001_V12", true},
        {"anything", {}, false, false},
        {"QV0001_V12;\näö\xFF", "Bitte konvertieren Sie die Import-Datei ins Format UTF8-kodiert."},
    };
    for (const auto& c : cases) {
        const TFormPtr dialog(CreateForm<TSampleDialog>(&Main, c.IsArchive, c.HasHeader));
        InNextDialog([&](TZNForm*) {
            Click(dialog->rb_CSV);
            TypeFile(*dialog.get(), '"' + CSV(c.Content) + '"');
            ShownBoxes();
            if (!c.Refusal.isEmpty()) AnswerNextBox("OK");
            Click(dialog->btn_OK);
            EXPECT_EQ(ShownBoxes().join(""), c.Refusal);
            if (!c.Refusal.isEmpty()) Click(dialog->btn_Cancel);
        });
        EXPECT_EQ(dialog->ShowModal(), c.Refusal.isEmpty() ? mrOk : mrCancel);
    }
}

// The file dialog hides files of the other format.
TEST_F(ImportDialog, TheSelectedFileDeterminesTheFormat) {
    const TFormPtr dialog(CreateForm<TSampleDialog>(&Main, false, true));
    InNextDialog([&](TZNForm*) {
        EXPECT_TRUE(dialog->rb_XML->isChecked()); // the default for the first list
        for (const QString& file : {CSV("QV0001_V12;"), XML("<EntryList/>")}) {
            InNextDialog([&](TZNForm* chooser) { Press(chooser, "Ctrl+A", file, "Enter"); });
            Click(dialog->fld_Dateiname->RightButton());
            EXPECT_EQ(dialog->fld_Dateiname->Dateiname(), file);
            EXPECT_EQ(dialog->rb_XML->isChecked(), file.endsWith(".xml"));
        }
        for (const QString& file : {CSV("QV0001_V12;"), XML("<EntryList/>")}) {
            TypeFile(*dialog.get(), file);
            EXPECT_EQ(dialog->fld_Dateiname->Dateiname(), file);
            EXPECT_EQ(dialog->rb_XML->isChecked(), file.endsWith(".xml"));
        }
        Click(dialog->btn_Cancel);
    });
    EXPECT_EQ(dialog->ShowModal(), mrCancel);
}

TEST_F(ImportDialog, AFileWithoutAKnownExtensionIsKeptWhenTheFormatChanges) {
    const TFormPtr dialog(CreateForm<TSampleDialog>(&Main, false, true));
    const QString csv = CSV("QV0001_V12;"), text = csv.chopped(3) + "txt";
    InNextDialog([&](TZNForm*) {
        TypeFile(*dialog.get(), text);
        for (QWidget* format : {dialog->rb_CSV, dialog->rb_XML}) {
            Click(format);
            EXPECT_EQ(dialog->fld_Dateiname->Dateiname(), text);
        }
        TypeFile(*dialog.get(), csv);
        Click(dialog->rb_CSV); // already selected
        EXPECT_EQ(dialog->fld_Dateiname->Dateiname(), csv);
        Click(dialog->rb_XML);
        EXPECT_NE(dialog->fld_Dateiname->Dateiname(), csv);
        Click(dialog->btn_Cancel);
    });
    EXPECT_EQ(dialog->ShowModal(), mrCancel);
}

TEST_F(ImportDialog, StoresTheChoicesAndAFileForEachFormat) {
    TImportHandler stored = Settings(Code, XML("<ClassList/>"));
    stored.WriteToIni();
    const TFormPtr dialog(CreateForm<TQVImportKategorienForm>(&Main, IniName(Code)));
    const QString csv = CSV("QV0003_V12,Katnr");
    InNextDialog([&](TZNForm*) {
        EXPECT_EQ(dialog->fld_Dateiname->Dateiname(), stored.XMLFilename);
        EXPECT_FALSE(dialog->Delimiters.fld_CSVDelimiter->isEnabled());
        Click(dialog->rb_CSV);
        EXPECT_NE(dialog->fld_Dateiname->Dateiname(), stored.XMLFilename);
        Press(dialog.get(), "Tab", "Down");
        Click(FindPart(dialog.get(), "rb_IdentKatKurz"));
        TypeFile(*dialog.get(), csv);
        Click(dialog->btn_OK);
    });
    ASSERT_EQ(dialog->ShowModal(), mrOk);
    stored.ReadFromIni();
    EXPECT_EQ(stored.ImportTyp, TExportTyp::CSV);
    EXPECT_EQ(stored.CSVFilename, csv);
    EXPECT_EQ(stored.CSVLabel, "QV0003_V12");
    EXPECT_EQ(stored.ImportAction, iaAddUpdate);
    EXPECT_EQ(stored.ImportIdentField, "KatKurz");
    EXPECT_THAT(stored.ImportOptions,
                ElementsAre("Spalten mit Trennzeichen (CSV) / Komma / \"",
                            "Kategorien: Hinzufuegen und aendern",
                            "Kategorien identifizieren mit: Kurzbezeichnung"));
    EXPECT_EQ(GetCSVDelimiter(), ',');
}
