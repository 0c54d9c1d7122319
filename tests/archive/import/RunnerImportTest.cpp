/*
 * Imports lists of runners from CSV and XML and checks the archive's tables and the protocol
 * afterwards. CSV content is built from maps of field numbers, which Text turns into lines and
 * Lines into a file; ImportRunners then runs the import with an action, an identification and
 * options. Most expectations contain record ids, so the order in which records are added matters,
 * and tests with several cases empty their tables before each one. The finder that identifies
 * runners is also tested directly, without an import.
 */
#include "archive/import/ArchiveImport.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;
namespace F = ArTeilnFeld;

namespace {

using TLine = std::map<int, QString>; // by field

// Field numbers start at 1 and must not exceed F::IOFIdNr, which sets the number of columns. With
// five columns, {3: "8"} would give ";;8;;;": field 3 goes to index 2, and a semicolon ends the
// last column.
QString Text(const TLine& line) {
    QStringList fields(F::IOFIdNr);
    for (const auto& [field, text] : line) fields[field - 1] = text;
    return fields.join(';') + ';';
}

class ArchiveRunners : public ArchiveImportTest {
protected:
    QString Lines(const std::vector<TLine>& lines) const {
        // The label takes the first column, and the empty fields give the header as many columns
        // as the lines below.
        QString content = "AM0009a" + Text({}) + '\n';
        for (const TLine& line : lines) content += Text(line) + '\n';
        return CSV(content.toUtf8());
    }
    // Leaves one club, one class and one runner. The club's address is added first and gets id 1,
    // Kim's gets id 2; the tests of addresses count on this.
    void Fill() const {
        archiv.AddClub("Altdorf", "OLG",
                       {{"AdressIdNr2", archiv.Add("ArAdress", {{"Name", "Club"}})}});
        archiv.AddKat("H21");
        archiv.AddRunner(
            "Zeller", "Kim",
            {{"DBIdNr", "1"}, {"AdressIdNr", archiv.Add("ArAdress", {{"Name", "Kim"}})}});
    }
};

// Simulates a database that refuses single addresses: saving one with the name "bad" throws,
// others pass.
class TRefusingAddresses : public TOLRptArchivImportTeilnehmerForm {
public:
    explicit TRefusingAddresses(QWidget* owner) : TOLRptArchivImportTeilnehmerForm(owner) {
        AdressDB.BeforePost = [](TDataSet& table) {
            if (table.FieldByName("Name").AsString() == "bad") throw EDatabaseError("refused");
        };
    }
};

} // namespace

// The runners get the ids 1 to 7 in the order they are added. A case expects either such an id or
// the reason of the rejection.
TEST_F(ArchiveRunners, AreFoundByTheChosenIdentification) {
    const QString longName = "Orientierungslaufmaster von Uri"; // cut at a blank when stored
    archiv.AddRunner("O'Neil \"Jr\"", {}, {{"DBIdNr", "ab'1"}, {"ChipNr", 5}, {"ChipNrDaze", 6}});
    archiv.AddRunner("Müller", "Kim", {{"DBIdNr", "X2"}, {"ChipNr", 7}, {"ChipNrDaze", 8}});
    archiv.AddRunner("Müller", "Kim", {{"DBIdNr", "X2"}, {"ChipNr", 7}, {"ChipNrDaze", 8}});
    // Differs from the two before only in case. An exact match wins: "x2" finds this runner alone,
    // "X2" is ambiguous between the other two, and "müller" fits none exactly, so all three
    // compete.
    archiv.AddRunner("MÜLLER", "KIM", {{"DBIdNr", "x2"}});
    archiv.AddRunner(longName);
    // Namesakes are told apart by the year of birth. "80" is read as 1980 and finds id 6, "2010"
    // finds id 7, and without a year the name is ambiguous.
    archiv.AddRunner("Ott", {}, {{"Jgg", 1980}});
    archiv.AddRunner("Ott", {}, {{"Jgg", 2010}});
    const struct {
        const char* Ident;
        TLine Line;
        const char* Result;
    } cases[]{
        {"ChipNr", {{F::ChipNr, "05"}}, "1"},
        {"ChipNr", {{F::ChipNr, "0"}}, "Chipnummer fehlt"},
        {"ChipNr", {{F::ChipNr, "6"}}, "Chip nicht gefunden"},
        {"ChipNr", {{F::ChipNr, "7"}}, "Chipnummer nicht eindeutig"},
        {"ChipNrDaze", {{F::ChipNrDaze, "6"}}, "1"},
        {"ChipNrDaze", {{F::ChipNr, "5"}}, "Chipnummer fehlt"},
        {"ChipNrDaze", {{F::ChipNrDaze, "8"}}, "Chipnummer nicht eindeutig"},
        {"DBIdNr", {{F::DBIdNr, "AB'1"}}, "1"},
        {"DBIdNr", {{F::DBIdNr, "x2"}}, "4"},
        {"DBIdNr", {}, "Datenbank Id fehlt"},
        {"DBIdNr", {{F::DBIdNr, "ab*"}}, "Datenbank Id nicht gefunden"},
        {"DBIdNr", {{F::DBIdNr, "X2"}}, "Datenbank Id nicht eindeutig"},
        {"Name", {{F::Name, "o'neil \"jr\""}}, "1"},
        {"Name", {{F::Name, "MÜLLER"}, {F::Vorname, "KIM"}}, "4"},
        {"Name", {{F::Name, longName}}, "5"},
        {"Name", {{F::Name, "Ott"}}, "Name nicht eindeutig"},
        {"Name", {{F::Name, "Ott"}, {F::Jgg, "80"}}, "6"},
        {"Name", {{F::Name, "Ott"}, {F::Jgg, "2010"}}, "7"},
        {"Name", {{F::Name, "Ott"}, {F::Jgg, "2012"}}, "Name nicht gefunden"},
        {"Name", {{F::Name, longName}, {F::Jgg, "2012"}}, "5"}, // no stored year of birth
        {"Name", {}, "Name fehlt"},
        {"Name", {{F::Name, "Müller"}}, "Name nicht gefunden"},
        {"Name", {{F::Name, "Muller"}, {F::Vorname, "Kim"}}, "Name nicht gefunden"},
        {"Name", {{F::Name, "x' or Name<>'"}}, "Name nicht gefunden"},
        {"Name", {{F::Name, "Müller"}, {F::Vorname, "Kim"}}, "Name nicht eindeutig"},
        {"Name", {{F::Name, "müller"}, {F::Vorname, "kim"}}, "Name nicht eindeutig"},
    };
    TKarteiTable teilnDB = archiv.Table("ArTeiln");
    teilnDB.Open();
    for (const auto& [ident, line, expected] : cases) {
        TArchivTeilnFinder finder(teilnDB, ident);
        QString found;
        const QString reason = CatchRejection("failed", [&] {
            found = QString::number(finder.Find(TImportLine(Text(line)), true).value());
        });
        // One of the two is empty: after a rejection `found` was never set, and after a hit there
        // is no reason.
        EXPECT_EQ(found + reason, expected) << ident << ' ' << Text(line).toStdString();
    }
}

// The archive knows card 7, the list brings 7, 500, an empty line and 500 again. With iaAddUpdate,
// card 7 is changed, 500 is inserted and then changed by its repetition, and the empty line is an
// error: "1|2|1". With iaUpdate, 500 is unknown both times, which gives three errors.
TEST_F(ArchiveRunners, TheImportActionDecidesAboutKnownAndRepeatedCards) {
    const auto runner = [](const char* chip, const char* name) {
        return TLine{{F::ChipNr, chip}, {F::Name, name}};
    };
    const struct {
        int Action;
        const char* Names;
        const char* Counts;
        // Null means that no doubled card may remain. After iaNeu only 500 is doubled, because the
        // old owner of card 7 was deleted; iaAddAlle keeps that runner and reports both cards.
        const char* Duplicates;
    } cases[]{
        {iaNeu, "1 A, 2 B, 3 C", "3|0|1", "     500"},
        {iaUpdate, "1 A", "0|1|3", nullptr},
        {iaAdd, "1 Alt, 2 B", "1|2|1", nullptr},
        {iaAddUpdate, "1 A, 2 C", "1|2|1", nullptr},
        {iaAddAlle, "1 Alt, 2 A, 3 B, 4 C", "3|0|1", "     7 500"},
    };
    for (const auto& [action, names, counts, duplicates] : cases) {
        SCOPED_TRACE(action);
        archiv.Table("ArTeiln").EmptyTable();
        archiv.AddRunner("Alt", {}, {{"ChipNr", 7}});
        ImportRunners(Lines({runner("7", "A"), runner("500", "B"), {}, runner("500", "C")}), action,
                      "ChipNr");
        EXPECT_EQ(archiv.Stored("ArTeiln", "IdNr;Name"), names);
        EXPECT_THAT(Protokoll(), Contains(QString("Teilnehmers|") + counts));
        EXPECT_THAT(Protokoll(),
                    Contains(duplicates ? duplicates : "Teilnehmer: doppelte Chip-Nummern|0||"));
        // With iaAdd and iaAddAlle known runners aren't changed, so the table has another heading.
        // For iaAdd the second number counts the known cards left alone, here 7 and the repeated
        // 500.
        EXPECT_EQ(Protokoll().contains("|Eingefuegt|Geaendert|Fehlers"),
                  action != iaAdd && action != iaAddAlle);
    }
}

TEST_F(ArchiveRunners, NamesakesInOneListAreTwoRunners) {
    const auto runner = [](const char* chip, const char* club) {
        // The place of the club is two columns after its number.
        return TLine{{F::ChipNr, chip}, {F::Name, "Ott"}, {F::Jgg, "1980"}, {F::ClubNr + 2, club}};
    };
    archiv.AddRunner("Ott", {}, {{"ChipNr", 7}});
    ImportRunners(Lines({runner("7", "Bern"), runner("8", "Cham"), runner("", "Thun"),
                         runner("8", "Chur"), runner("9", "Thun")}),
                  iaAddUpdate, "Name");
    // Five lines give three runners. The stored one has no year and takes the first line, the
    // repeated card 8 adds nobody although the club differs, and no runner is left without a card
    // although the first line from Thun has none.
    EXPECT_EQ(archiv.Stored("ArTeiln", "IdNr;ChipNr"), "1 7, 2 8, 3 9");
}

TEST_F(ArchiveRunners, IdsIgnoreUpperAndLowerCase) {
    // The third line changes the runner of the second, and its spelling of the id is kept. An
    // unreadable year is stored as empty, an unreadable sex as male, and "87" becomes 1987.
    ImportRunners(Lines({{{F::DBIdNr, "ab1"}, {F::Jgg, "x"}, {F::Sex, "x"}},
                         {{F::DBIdNr, "AB2"}},
                         {{F::DBIdNr, "ab2"}, {F::Jgg, "87"}, {F::Sex, "f"}}}));
    EXPECT_EQ(archiv.Stored("ArTeiln", "DBIdNr;Jgg"), "ab1 , ab2 1987");
    EXPECT_EQ(archiv.Value("ArTeiln", 1, "Maennlich"), true);
    EXPECT_EQ(archiv.Value("ArTeiln", 2, "Maennlich"), false);
}

// Lists of federations have empty columns, for example for the card.
TEST_F(ArchiveRunners, ImportWarnsIfEmptyColumnsWouldClearValues) {
    Fill();
    archiv.AddRunner("Moser", "Eva", {{"DBIdNr", "2"}, {"Jgg", 1990}, {"ChipNr", 5}});
    archiv.AddRunner("Ott", "Tim", {{"KatNr", 1}});
    // Only Moser would lose something, the card 5. Ott's class is in the list, and "Neu" isn't
    // stored yet, hence the 1 in the question.
    const QString list = Lines({{{F::Name, "Moser"}, {F::Vorname, "Eva"}, {F::Jgg, "1990"}},
                                {{F::Name, "Ott"}, {F::Vorname, "Tim"}, {F::KatKurz, "H21"}},
                                {{F::Name, "Neu"}}});
    for (const auto& [action, question] : {std::pair(iaAddUpdate, "Angaben von 1 Teilnehmer."),
                                           {iaUpdate, "Angaben von 1 Teilnehmer."},
                                           {iaAdd, "laesst alles andere, wie es ist."}}) {
        // The update before has cleared the card, and without it the next action would have
        // nothing to warn about.
        archiv.Set("ArTeiln", 2, {{"ChipNr", 5}});
        ImportRunners(list, action, "Name");
        EXPECT_TRUE(ShownBoxes().join('|').contains(question)) << question;
    }
}

TEST_F(ArchiveRunners, AClubWithOnlyANumberIsNamedInTheProtocol) {
    // The missing names are formed from the numbers: 777 becomes "IMP777" and 778 becomes
    // "IMP778".
    ImportRunners(Lines({{{F::Name, "A"}, {F::ClubNr, "777"}, {F::KatNr, "778"}}}), iaAddAlle);
    EXPECT_THAT(Protokoll(),
                IsSupersetOf({"Vereine: Bezeichnung geaendert|1||", "     777 IMP777",
                              "Kategorien: Kurzbezeichnung geaendert|1||", "     778 IMP778"}));
}

TEST_F(ArchiveRunners, MissingClubsAndClassesAreCreated) {
    Fill();
    const auto line = [](const char* nr, const char* ort, const char* katKurz) {
        return TLine{{F::Name, nr},
                     {F::ClubNr, nr},
                     {F::ClubNr + 2, ort},
                     {F::KatNr, nr},
                     {F::KatKurz, katKurz}};
    };
    // "Anders" wants number 1, which Altdorf has, and gets 90001. Bern keeps its free number 2.
    // "OLG Altdorf" is found by abbreviation and place together, and "h21" by ignoring case, so
    // both create nothing. "Vakant" gets 0, and its empty class is named after number 4. "x" is no
    // number, so "Ohne" gets the next free one, 90002.
    ImportRunners(Lines({line("1", "Anders", "Anders"), line("2", "Bern", "D21"),
                         line("3", "OLG Altdorf", "h21"), line("4", "Vakant", ""),
                         line("x", "Ohne", "Ohne")}),
                  iaAddAlle);
    EXPECT_EQ(archiv.Stored("ArClub", "ClubNr;Abk;Ort"),
              "0  Vakant, 1 OLG Altdorf, 2  Bern, 90001  Anders, 90002  Ohne");
    EXPECT_EQ(archiv.Stored("ArKat", "KatKurz"), "H21, Anders, D21, IMP4, Ohne");
    EXPECT_TRUE(archiv.Value("ArKat", 3, "Maennlich").isNull()); // unknown sex
    EXPECT_EQ(archiv.Stored("ArTeiln", "Name;ClubNr;KatNr"),
              "Zeller  , 1 90001 2, 2 2 3, 3 1 1, 4 0 4, x 90002 5");
    // Four were created and one existing record was used, for clubs as for classes.
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Vereine|4|1|0", "Kategorien|4|1|0",
                                           "Fehler und weitere Informationen"}));
    // The clubs "Anders" and "Vakant" got other numbers than in the list. "Ohne" isn't reported,
    // since it had no valid number there.
    EXPECT_THAT(Reasons(), ElementsAre("Club-Nr. geaendert", "Club-Nr. geaendert"));
    EXPECT_EQ(window->WKTitel, "Archiv");
}

TEST_F(ArchiveRunners, AddressesAreKeptChangedCreatedOrRefused) {
    Fill();
    const auto line = [](const char* id, const char* adresse, const char* jgg = "") {
        return TLine{{F::DBIdNr, id}, {F::Adresse, adresse}, {F::Jgg, jgg}};
    };
    // For runner 1 the first line changes the address, the blank one leaves it alone and "bad" is
    // refused without losing the change. Runner 2 is refused because of the year, and the address
    // "Verloren" must not remain without an owner. Runner 4 is imported although the address
    // isn't.
    ImportRunners<TRefusingAddresses>(
        Lines({line("1", "Anders"), line("1", " "), line("1", "bad"),
               line("2", "Verloren", "99999"), line("3", ""), line("4", "bad"), line("5", "Neu")}));
    EXPECT_EQ(archiv.Stored("ArTeiln", "DBIdNr;AdressIdNr"), "1 2, 3 , 4 , 5 3");
    EXPECT_EQ(archiv.Stored("ArAdress", "Name"), "Club, Anders, Neu");
    EXPECT_THAT(Reasons(),
                ElementsAre("Adresse wurde nicht importiert", "Teilnehmer wurde nicht importiert",
                            "Adresse wurde nicht importiert"));
    // Runners 3, 4 and 5 are new, the three lines for runner 1 count as changes, and runner 2 is
    // the error. Of the addresses, "Neu" is created, "Anders" is a change and "bad" was refused
    // twice.
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Teilnehmers|3|3|1", "Teilnehmer-Adressen|1|1|2"}));
}

// Addresses must go with the records they belong to and stay with those that remain. With iaNeu,
// Kim's address goes with the deleted runner, and the club's address goes only if ClubNew deletes
// the club as well. Under iaAddUpdate the same options delete nothing.
TEST_F(ArchiveRunners, AddressesAreDeletedWithTheirOwners) {
    const struct {
        int Action;
        TOptions Options;
        const char* Left; // remaining clubs, classes, addresses
    } cases[]{
        {iaNeu, KeepBoth, "Altdorf|H21|Club"},
        {iaNeu, {{"ClubNew", 1}, {"ClassNew", 1}}, "||"},
        {iaNeu, {{"ClassNew", 1}}, "Altdorf||Club"},
        {iaAddUpdate, {{"ClubNew", 1}, {"ClassNew", 1}}, "Altdorf|H21|Club, Kim"},
    };
    for (const auto& [action, options, left] : cases) {
        for (const char* table : {"ArTeiln", "ArClub", "ArKat", "ArAdress"})
            archiv.Table(table).EmptyTable();
        Fill();
        // The imported runner has just an id, so no club, class or address is created that would
        // blur the result.
        ImportRunners(Lines({{{F::DBIdNr, "2"}}}), action, {}, options);
        EXPECT_EQ(archiv.Stored("ArClub", "Ort") + '|' + archiv.Stored("ArKat", "KatKurz") + '|' +
                      archiv.Stored("ArAdress", "Name"),
                  left);
    }
}

TEST_F(ArchiveRunners, RepeatingTheImportDeletesNoFurtherRunners) {
    Fill();
    ImportRunners(Lines({{{F::DBIdNr, "2"}, {F::Name, "Moser"}}}), iaNeu);
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Teilnehmers: Geloescht|1||", "     Zeller Kim"}));
    // Stands for work done after the import. Repeating it with F5 must not delete once more, or
    // this runner would be lost.
    archiv.AddRunner("Neu");
    AnswerNextBox("Ja");
    Press(window, "F5");
    EXPECT_EQ(archiv.Stored("ArTeiln", "Name"), "Moser, Neu");
}

// Other databases have other ids, and fewer fields.
TEST_F(ArchiveRunners, AListInXMLChangesOnlyTheFieldsItContains) {
    const int bern = archiv.AddClub("Bern", "", {{"ClubNr", 5}});
    archiv.AddRunner("Zeller", "Kim",
                     {{"DBIdNr", "1"},
                      {"ClubNr", bern},
                      {"KatNr", archiv.AddKat("D21")},
                      {"Maennlich", false},
                      {"ChipNr", 900},
                      {"MietChip", true},
                      {"Jgg", 1990},
                      {"Text1", "Trainerin"}});
    const auto competitor = [](const char* id, const char* name, const char* more) {
        return QByteArray("<Competitor><Person><Id>") + id + "</Id><Name><Family>" + name +
               "</Family><Given>Kim</Given></Name></Person>" + more + "</Competitor>";
    };
    // Id 1 is Zeller here, so the entry "Moser" with the same id must become another runner.
    // Number 5 is Bern here, so Chur gets 90001 instead, while Bern is found by its name without a
    // number.
    const QString file =
        XML("<CompetitorList iofVersion='3.0'>" +
            competitor("1", "Zeller", "<ControlCard>7</ControlCard>") +
            competitor("1", "Moser", "<Organisation><Id>5</Id><Name>Chur</Name></Organisation>") +
            competitor("2", "Ott", "<Organisation><Name>Bern</Name></Organisation>") +
            competitor("3", "Rey", "<Organisation><Name>Arosa</Name></Organisation>") +
            "</CompetitorList>");
    // The card stays 900 although the file has 7; this runner's record has MietChip set. Class,
    // year and text aren't in the file and stay too.
    const QString zeller = "Zeller 5 1 900 1990 Trainerin";
    // The second run must find the runners and clubs of the first one and add nothing.
    for (int run = 0; run < 2; ++run) {
        ImportRunners(file);
        EXPECT_EQ(archiv.Stored("ArClub", "ClubNr;Ort"), "5 Bern, 90001 Chur, 90002 Arosa");
        EXPECT_EQ(archiv.Stored("ArTeiln", "Name;ClubNr;KatNr;ChipNr;Jgg;Text1"),
                  zeller + ", Moser 90001    , Ott 5    , Rey 90002    ");
        EXPECT_EQ(archiv.Value("ArTeiln", 1, "Maennlich"), false);
    }
}

// A file has to be checked to its end before iaNeu may delete. Several of these begin well and
// fail only later.
TEST_F(ArchiveRunners, UnusableFilesDeleteNothing) {
    Fill();
    const auto check = [&](const QString& file, int action, const QString& message) {
        ImportRunners(file, action, "ChipNr", {});
        EXPECT_TRUE(Protokoll().join('\n').contains(message)) << message.toStdString();
        EXPECT_EQ(archiv.Stored("ArTeiln", "Name") + archiv.Stored("ArClub", "Ort") +
                      archiv.Stored("ArKat", "KatKurz") + archiv.Stored("ArAdress", "Name"),
                  "ZellerAltdorfH21Club, Kim")
            << message.toStdString();
    };
    // A correct beginning with umlauts in UTF-8, which the checks below spoil at the end.
    const QByteArray start =
        ("AM0009a" + Text({}) + '\n' + Text({{F::Name, "ÄÖ"}}) + '\n').toUtf8();
    check(XML("<ClubList/>"), iaNeu, "Fehlerhafte oder falsche XML-Datei");
    // The first competitor is complete, and the error follows after it.
    check(XML("<CompetitorList><Competitor/><Competitor>"), iaNeu,
          "Fehlerhafte oder falsche XML-Datei");
    // The single byte E4 isn't valid UTF-8, unlike the umlauts before it.
    check(CSV(start + ";;;;\xE4\n"), iaNeu, "Bitte konvertieren Sie");
    // Without a line break at the end the file counts as cut off.
    check(CSV(start + ";;;;Zel"), iaNeu, "Die Datei endet mitten in einer Zeile");
    // A list of clubs, recognised by its label.
    check(CSV("AM0010;\n;1;;Bern\n"), iaNeu, "Falsches Format der Import-Datei");
    // The file is readable here, but its runner has no card to be identified by, so this one line
    // is rejected.
    check(CSV(start), iaAddUpdate, "Chipnummer fehlt");
}

TEST_F(ArchiveRunners, DoubletsOfTheWholeArchiveAreListed) {
    // Enough equal ids to exceed what the protocol lists: it breaks off and gives the rest as a
    // number, "+ 20".
    archiv.AddMany("ArTeiln", 120, [](int) {
        return Archive::TValues{{"DBIdNr", "a"}, {"Name", "Zeller"}};
    });
    archiv.AddRunner("Arnold", "Kim", {{"ChipNrDaze", 4}});
    ImportRunners(
        Lines({{{F::DBIdNr, "A"}, {F::ChipNrDaze, "4"}, {F::Name, "ARNOLD"}, {F::Vorname, "Kim"}}}),
        iaAddAlle);
    // Names appear once each, however many runners share them, and "ARNOLD" equals "Arnold".
    // Runners without a card don't count as doubles, hence the 0 for chip numbers.
    EXPECT_THAT(Protokoll().mid(Protokoll().indexOf("Warnungen") + 11, 8),
                ElementsAre("     a a a a a a a a a a", "     .....>>.....>>.....>>..... + 20",
                            "Teilnehmer: doppelte Namen|2||", "     ARNOLD Kim", "     Zeller",
                            "Teilnehmer: doppelte Chip-Nummern|0||",
                            "Teilnehmer: doppelte Chip-Nummern Daze|1||", "     4"));
}

TEST_F(ArchiveRunners, ReadsTheExamplesOfTheStandard) {
    // The examples aren't present everywhere, so the test is skipped without them instead of
    // failing.
    if (!QFile::exists(Example({}))) GTEST_SKIP() << "needs the examples in QV_OUTSIDE";
    ImportRunners(Example("3.0/examples/CompetitorList.xml"));
    EXPECT_EQ(archiv.Stored("ArTeiln", "Name;Jgg;ChipNr;KatNr"),
              "West 1972 12345 3, Howell 1958 54345 2, Schneider 1986 99999 3, Kennedy 1966  ");
    EXPECT_EQ(archiv.Stored("ArKat", "KatLang"), "Women Elite, Men Open");
    EXPECT_EQ(archiv.Stored("ArAdress", "Name;Ort;EMail"), "West Smalltown mary.west@example.com");

    // Replaces the runners of the first example by those in the older format, and no line may be
    // rejected.
    ImportRunners(Example("2.0.3/CompetitorList_example.xml"), iaNeu, {}, {});
    EXPECT_THAT(Reasons(), ElementsAre());
    EXPECT_TRUE(
        archiv.Stored("ArTeiln", "DBIdNr;ClubNr;ChipNr").startsWith("1005 12 123456, 1007 12 ,"));
    EXPECT_EQ(archiv.Value("ArClub", 12, "Ort"), "OLG Zürich");
    EXPECT_EQ(archiv.Value("ArClub", 12, "Nat"), "SUI");
}
