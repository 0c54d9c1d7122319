#include "imports/KatMatch.h"
#include "support/data/Competition.h"

TEST(ClassMatch, GoesByActionAndIdentification) {
    const Competition wk = Competition::With("H21 3 legs, D21 3 legs, Seniorinnen 3 legs");
    wk.Add("Kat", {{"KatNr", 4}, {"KatKurz", "IMP5 Seniori"}});
    wk.Add("Kat", {{"KatNr", 7}, {"KatKurz", "IMP6 H21"}});
    wk.Add("Kat", {{"KatNr", 8}, {"KatKurz", "IMP6"}});
    wk.Add("Kat", {{"KatNr", 10}, {"KatKurz", "Lange Namen"}});
    TKarteiTable katDB = wk.Table("Kat");
    katDB.Open();
    const struct {
        int Action;
        const char* Ident;
        const char* Line;
        const char* Result; // the class found and its short name, or the reason
    } cases[]{
        {iaNeu, "KatNr", ";9;H35", "new H35"},
        {iaNeu, "KatKurz", ";9;h21", "new IMP9 h21"},
        {iaNeu, "KatNr", ";1;H35", "Kategoriennummer schon vorhanden"},
        {iaNeu, "KatNr", ";9;", "new IMP9"},
        {iaNeu, "KatNr", ";abc;H35", "Kategoriennummer fehlt"},
        {iaNeu, "KatNr", ";0;H35", "Kategoriennummer fehlt"},
        {iaUpdate, "KatNr", ";1;H35", "1 H35"},
        {iaUpdate, "KatNr", ";1;h21", "1 h21"},
        {iaUpdate, "KatNr", ";1;D21", "1 IMP1 D21"},
        {iaUpdate, "KatNr", ";9;H21", "Kategorie unbekannt"},
        {iaUpdate, "KatKurz", ";9;d21", "2 d21"},
        {iaUpdate, "KatKurz", ";1;D21", "Kategoriennummer schon vorhanden"},
        {iaUpdate, "KatKurz", ";1;H35", "Kategorie unbekannt"},
        {iaUpdate, "KatKurz", ";10;Lange Namen gibt es", "10 Lange Namen"},
        {iaAddUpdate, "KatNr", ";2;D35", "2 D35"},
        {iaAddUpdate, "KatNr", ";9;D21", "new IMP9 D21"},
        {iaAddUpdate, "KatKurz", ";9;H35", "new H35"},
        {iaAddUpdate, "KatKurz", ";1;H35", "Kategoriennummer schon vorhanden"},
        {iaAddUpdate, "KatNr", ";9;Seniorinnen", "new IMP9 Seniori"},
        {iaAddUpdate, "KatNr", ";5;Seniorinnen", "new IMP5"},
        {iaAddUpdate, "KatNr", ";6;H21", "Kurzbezeichnung schon vorhanden"},
        {iaAddAlle, "KatNr", ";9;H35", "Kategorie wurde nicht importiert"},
    };
    for (const auto& [action, ident, line, expected] : cases) {
        TImportHandler settings({});
        settings.ImportAction = action;
        settings.ImportIdentField = ident;
        QString result;
        const QString reason = TryImport("failed", [&] {
            TKatKey kat(TImportLine(line), katDB);
            const bool isFound = MatchKat(katDB, settings, kat).has_value();
            result = (isFound ? katDB.FieldByName("KatNr").AsString() : "new") + ' ' + kat.KatKurz;
        });
        EXPECT_EQ(result + reason, expected) << action << ' ' << ident << ' ' << line;
    }
}
