#include "data/rules/names/NamedRecords.h"
#include "imports/KatMatch.h"
#include "support/data/Competition.h"

// H21 has number 1, D21 2, Seniorinnen 3.
TEST(ClassMatch, DependsOnActionIdentificationAndSource) {
    const Competition wk = Competition::With("H21 3 legs, D21 3 legs, Seniorinnen 3 legs");
    wk.Set("Kat", 2, {{"KatLang", "Damen"}});
    wk.Add("Kat", {{"KatNr", 4}, {"KatKurz", "IMP5 Seniori"}, {"KatLang", "Jugend"}});
    wk.Add("Kat", {{"KatNr", 7}, {"KatKurz", "IMP6 H21"}, {"KatLang", "Jugend"}});
    wk.Add("Kat", {{"KatNr", 8}, {"KatKurz", "IMP6"}});
    wk.Add("Kat", {{"KatNr", 10}, {"KatKurz", "Lange Namen"}});
    TKarteiTable katDB = wk.Table("Kat");
    katDB.Open();
    enum TSource { Own, Foreign };
    const struct {
        TSource Source;
        int Action;
        const char* Ident;
        const char* Line;
        const char* Result; // class found, with new number and short name; or the reason
    } cases[]{
        {Own, iaNeu, "KatNr", ";9;H35", "new 9 H35"},
        {Own, iaNeu, "KatNr", ";9;", "new 9 IMP9"},
        {Own, iaNeu, "KatNr", ";0;", "Kategoriennummer fehlt"},
        {Own, iaAddUpdate, "KatNr", ";abc;H35", "new 11 H35"},
        {Own, iaAddUpdate, "KatNr", ";;d21", "2 2 d21"},
        {Own, iaUpdate, "KatNr", ";1;H35", "1 1 H35"},
        {Own, iaUpdate, "KatNr", ";1;h21", "1 1 h21"},
        {Own, iaUpdate, "KatNr", ";1;", "1 1 H21"},
        {Own, iaUpdate, "KatNr", ";1;D21", "1 1 IMP1 D21"},
        {Own, iaUpdate, "KatNr", ";9;H21", "Kategorie unbekannt"},
        {Own, iaUpdate, "KatKurz", ";9;d21", "2 9 d21"},
        {Own, iaUpdate, "KatKurz", ";1;D21", "Kategoriennummer schon vorhanden"},
        {Own, iaUpdate, "KatKurz", ";1;H35", "Kategorie unbekannt"},
        {Own, iaAddUpdate, "KatNr", ";9;D21", "new 9 IMP9 D21"},
        {Own, iaAddUpdate, "KatKurz", ";1;H35", "new 11 H35"},
        {Own, iaAddUpdate, "KatNr", ";9;Seniorinnen", "new 9 IMP9 Seniori"},
        {Own, iaAddUpdate, "KatNr", ";5;Seniorinnen", "new 5 IMP5"},
        {Own, iaAddUpdate, "KatNr", ";6;H21", "Kurzbezeichnung schon vorhanden"},
        {Own, iaAddAlle, "KatNr", ";9;H35", "Kategorie wurde nicht importiert"},
        // A number from another source doesn't identify a class.
        {Foreign, iaAddUpdate, "KatNr", ";1;h21", "1 1 H21"},
        {Foreign, iaAddUpdate, "KatNr", ";1;D21", "2 2 D21"},
        {Foreign, iaAddUpdate, "KatNr", ";1;;Damen", "2 2 D21"},
        {Foreign, iaAddUpdate, "KatNr", ";2;D21E;Damen", "2 2 D21E"},
        {Foreign, iaAddUpdate, "KatNr", ";1;Open", "new 11 Open"},
        {Foreign, iaAddUpdate, "KatNr", ";;;H21", "1 1 H21"},
        {Foreign, iaAddUpdate, "KatNr", ";2", "2 2 D21"},
        {Foreign, iaAddUpdate, "KatNr", ";;;Jugend", "new 11 Jugend"}, // two classes have this name
        {Foreign, iaAddUpdate, "KatNr", ";;;Lange Namensliste", "new 11 Lange Namens"},
        {Foreign, iaAddUpdate, "KatKurz", ";9;D21", "2 2 D21"},
    };
    for (const auto& [source, action, ident, line, expected] : cases) {
        TImportHandler settings({});
        settings.ImportAction = action;
        settings.ImportIdentField = ident;
        QString result;
        const QString reason = CatchRejection("failed", [&] {
            TKatKey kat(TImportLine(line), katDB);
            const std::optional<int> found = TKatMatch(katDB, settings, source == Own).Locate(kat);
            result = found ? katDB.FieldByName("KatNr").AsString() : "new";
            result += ' ' + QString::number(kat.KatNr) + ' ' + kat.KatKurz;
        });
        EXPECT_EQ(result + reason, expected) << action << ' ' << ident << ' ' << line;
    }
}

// If a list has no short class names, the program makes them from the beginnings of the long names.
TEST(ClassMatch, DistinguishesLongNamesWithTheSameBeginning) {
    const Competition wk = Competition::With("H21 3 legs");
    TKarteiTable katDB = wk.Table("Kat");
    katDB.Open();
    const char* const names[]{"Herren Elite A", "Herren Elite B", "Herren Elite Langstaffel"};
    TImportHandler settings({});
    settings.ImportAction = iaAddUpdate;
    for (const char* const name : names) {
        TKatKey kat(TImportLine(QString(";;;") + name), katDB);
        EXPECT_FALSE(TKatMatch(katDB, settings, false).Locate(kat)) << name;
        wk.Add("Kat", {{"KatNr", kat.KatNr}, {"KatKurz", kat.KatKurz}, {"KatLang", kat.KatLang}});
        katDB.Refresh();
    }
    for (int i = 0; i < std::ssize(names); ++i) {
        EXPECT_EQ(LocateNamedKat(katDB, -1, {}, names[i]), i + 2) << names[i];
        EXPECT_EQ(LocateNamedKat(katDB, -1, names[i], {}), i + 2) << names[i]; // a list of entries
        EXPECT_EQ(LocateNamedKat(katDB, 2, names[i], {}), i + 2) << names[i];
    }
    EXPECT_FALSE(LocateNamedKat(katDB, -1, "Herren Elite C", {}));
}
