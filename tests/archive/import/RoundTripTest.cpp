/*
 * Exports a filled archive through its list windows, imports the files into another archive and
 * compares the stored tables. The constructor fills `source`; Export selects it for the export and
 * then selects `archiv` again, because the imports that follow must write there. CSV has to bring
 * back five whole tables, XML only the fields named in its test.
 */
#include "archive/import/ArchiveImport.h"
#include "archive/lists/OLRptArchivClubs.h"
#include "archive/lists/OLRptArchivKategorien.h"
#include "archive/lists/OLRptArchivTeilnehmer.h"
#include "support/reports/ExportList.h"

// Fills all fields, also with texts that could break the columns of a line.
class ArchiveRoundTrip : public ArchiveImportTest {
protected:
    ArchiveRoundTrip() {
        // Zero and negative numbers must come back as such, and zero must not turn into an empty
        // field.
        const int club = source.AddClub("\"Bär\"; <b>", "O'L,G",
                                        {{"Nat", "SUI"},
                                         {"ClubOrt", "a;b"},
                                         {"Region", "'R'"},
                                         {"Num1", 0},
                                         {"Num2", -2},
                                         {"Text1", "\""},
                                         {"Text2", ";"},
                                         {"AdressIdNr1", AddAddress("Eins")},
                                         {"AdressIdNr3", AddAddress("Drei")}});
        // Nearly empty records, like this one, show that unset fields stay unset.
        source.AddClub("Ohne Mitglieder");
        const int kat = source.AddKat(
            "D;\"18\"", {{"KatLang", "Damen & 'Co'"},
                         {"Startgeld", 1234.5},
                         {"Startgeld2", 0.0},
                         {"Maennlich", false},
                         {"AlterVon", 0},
                         {"AlterBis", 18},
                         {"KatTyp1", source.Add("ArKatTyp", {{"Name", "Jung; \"alt\""}})}});
        // An empty Maennlich is a third state besides true and false and must survive as empty.
        source.AddKat("Offen", {{"Maennlich", {}}, {"KatDoResult", false}, {"Startgeld2", 5.5}});
        source.AddRunner("\"Zé\"; <O'Neil>", "A&B, C",
                         {{"DBIdNr", "K;7"},
                          {"IOFIdNr", "\"9"},
                          {"ClubNr", club},
                          {"KatNr", kat},
                          {"ChipNr", 200},
                          {"ChipNrDaze", 300},
                          {"Jgg", 1925},
                          {"Maennlich", false},
                          {"Rang", 0},
                          {"RangPunkte", 1234.25},
                          {"Num1", 1},
                          {"Num2", 0},
                          {"Num3", -3},
                          {"Text1", ";"},
                          {"Text2", "\"\""},
                          {"Text3", "'"},
                          {"MietChip", true},
                          {"AdressIdNr", AddAddress("Zé")}});
        // Has no club, class or address, so the references must stay empty too.
        source.AddRunner("Zwahlen");
    }

    template <class List>
    QString Export(TExportTyp typ = TExportTyp::CSV) {
        source.Select();
        // CSV and XML are called with empty content just to get the path. The file is then
        // removed, so that a failed export can't pass as an empty one.
        const QString file = typ == TExportTyp::CSV ? CSV({}) : XML({});
        QFile::remove(file);
        auto* list = CreateForm<List>(&Main);
        list->show();
        // The list gets its message and time to settle before the export, as the export needs a
        // list that is ready.
        SendMsg(list, TAfterVisibleMsg());
        Settle();
        ExportList(*list, nullptr, typ, file);
        FreeForm(list);
        Settle();
        archiv.Select();
        return file;
    }
    // Without `fields` the columns come from the table itself, so ids and references are compared
    // and a new column is covered without a change here.
    void ExpectSame(const QString& tableName, QString fields = {}) const {
        TKarteiTable table = source.Table(tableName);
        table.Open();
        QStringList all;
        for (int i = 0; i < table.FieldCount(); ++i) all += table.Fields(i).FieldName();
        if (fields.isEmpty()) fields = all.join(';');
        EXPECT_EQ(archiv.Stored(tableName, fields), source.Stored(tableName, fields));
    }

    // Lies in a directory of its own, beside that of `archiv`.
    const Archive source{archiv.Verz + " alt"};

private:
    int AddAddress(const QString& name) const {
        Archive::TValues values{{"Name", name}};
        for (const char* field :
             {"Vorname", "Strasse", "Zus", "PLZ", "Ort", "Tel", "Mobil", "Fax", "EMail"}) {
            // Each text starts with a quote and a semicolon, for example ";Ort, and names its
            // field, so that swapped columns are noticed.
            values.emplace_back(field, QString("\";") + field);
        }
        return source.Add("ArAdress", values);
    }
};

TEST_F(ArchiveRoundTrip, CSVRestoresAllTables) {
    constexpr const char* Tables[]{"ArKat", "ArKatTyp", "ArClub", "ArTeiln", "ArAdress"};
    for (const int delimiters : {0, 1, 2}) {
        SCOPED_TRACE(delimiters);
        // Both delimiters take the same index, so three pairs are tested and not all combinations.
        AppCfg().CSVDelimiter = AppCfg().CSVStringDelimiter = delimiters;
        // Records left from the previous pass would hide a loss.
        for (const char* table : Tables) archiv.Table(table).EmptyTable();
        // Classes and clubs come before the runners who refer to them.
        ImportClasses(Export<TOLRptArchivKategorienForm>());
        ImportClubs(Export<TOLRptArchivClubsForm>());
        ImportRunners(Export<TOLRptArchivTeilnehmerForm>(), iaAddAlle);
        for (const char* table : Tables) ExpectSame(table);
    }
}

TEST_F(ArchiveRoundTrip, XMLRestoresItsFields) {
    ImportRunners(Export<TOLRptArchivTeilnehmerForm>(TExportTyp::XML3), iaNeu);
    ExpectSame("ArTeiln",
               "DBIdNr;IOFIdNr;Name;Vorname;Jgg;Maennlich;ClubNr;KatNr;ChipNr;Rang;RangPunkte");
    // Abbreviation and place arrive as one name in Ort. The club and the class without runners
    // don't appear, since the list of runners doesn't mention them.
    EXPECT_EQ(archiv.Stored("ArClub", "Ort;Nat"), "O'L,G \"Bär\"; <b> SUI");
    EXPECT_EQ(archiv.Stored("ArKat", "KatKurz;KatLang"), "D;\"18\" Damen & 'Co'");
    EXPECT_EQ(archiv.Stored("ArAdress", "Strasse;PLZ;Ort;Tel;Mobil;Fax;EMail"),
              "\";Strasse \";PLZ \";Ort \";Tel \";Mobil \";Fax \";EMail");
}
