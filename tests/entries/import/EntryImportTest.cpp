#include "data/export/QVExportCSV.h"
#include "data/schema/ArchivTables.h"
#include "entries/import/QVRptMldImport.h"
#include "entries/import/runners/QVRptMldImportStrecken.h"
#include "support/imports/ImportRun.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;

namespace {

constexpr int Code = 2010015;

// Returns a CSV line with these fields. The default class is H21.
QByteArray Line(const std::map<int, QByteArray>& fields, const QByteArray& runners = {}) {
    QByteArrayList all(31);
    all[20] = "h21";
    for (const auto& [field, text] : fields) all[field - 1] = text;
    return all.join(';') + ';' + runners + "\r\n";
}

QByteArray Runner(const QByteArray& leg, const QByteArray& order, const QByteArray& name,
                  const QByteArray& chip = {}) {
    return ";" + leg + ';' + order + ';' + name + ";;;;;;;;" + chip + ";;;;";
}

QByteArray List3(const QByteArray& teams) {
    return "<EntryList iofVersion='3.0' creator='ORIS'>" + teams + "</EntryList>";
}

const QByteArray Entries3 = List3(R"(<TeamEntry><Id>45</Id><Name>OLG Zürich A;B "C"</Name>
  <Organisation><Id>4</Id><Name>OLG Zürich</Name><Country code="SUI">Schweiz</Country>
    <Address><CareOf>Büro</CareOf><Street>Weg 1</Street><City>Zürich</City></Address>
    <Contact type="EmailAddress">a@b.ch</Contact>
    <Role><Person><Name><Family>Roth</Family><Given>Eva</Given></Name></Person></Role>
  </Organisation>
  <TeamEntryPerson><Person sex="F"><Id type="IOF">77</Id><Id>5</Id><BirthDate>1987-05-02</BirthDate>
    <Name><Family>Meier</Family><Given>Anna</Given><Given>Lea</Given></Name></Person>
    <Leg>1</Leg><LegOrder>1</LegOrder><ControlCard>rent</ControlCard></TeamEntryPerson>
  <TeamEntryPerson><Person><Name><Family>Huber</Family></Name></Person>
    <Leg>2</Leg><LegOrder>1</LegOrder><ControlCard>11</ControlCard></TeamEntryPerson>
  <TeamEntryPerson><Leg>2</Leg><LegOrder>2</LegOrder></TeamEntryPerson>
  <Class><Id>1</Id></Class>
  <AssignedFee><Fee><Amount>12.5</Amount></Fee><PaidAmount>12.5</PaidAmount></AssignedFee>
</TeamEntry>)");

class EntryImport : public ImportTest {
protected:
    EntryImport() {
        WK.Add("Kat", {{"KatKurz", "H21"}, {"AnzL", 2}, {"Xtra2", true}, {"Startgeld", 20}});
        WK.Daten().ChipSystem = TChipSystem::SportIdent;
        WK.Daten().WriteWKCfg(0);
    }

    void Import(const QString& file, int action = iaAddAlle, const QString& ident = "StartNr") {
        IniFile ini(IniName(Code));
        ini.WriteBool("Import", "ClubNew", ClubNew);
        ini.WriteBool("Import", "UseArchive", !AppCfg().LastArchivVerz.isEmpty());
        ini.WriteBool("Import", "UseArchiveClubNo", UseArchiveClubNo);
        ini.WriteBool("Import", "UseSurcharge", UseSurcharge);
        ini.Save();
        TImportHandler settings = Settings(Code, file, "QV0001_V12");
        settings.ImportAction = action;
        settings.ImportIdentField = ident;
        Run<TQVRptMldImportForm>(settings);
    }
    QString Lines(const QByteArray& lines) const { return CSV("QV0001_V12;\r\n" + lines); }

    QStringList Teams() const {
        return Records("Teiln", {"EntryIdNr", "StBez", "ClubNr", "IstStartgeld", "Bezahlt"});
    }
    QStringList Runners() const {
        return Records("TeilnSt",
                       {"LNr", "Name", "Vorname", "Jgg", "Maennlich", "ChipNr", "MietChip"},
                       "StLNr");
    }
    QStringList Clubs() const { return Records("Club", {"ClubNr", "Abk", "Ort"}); }
    QStringList Everything() const {
        QStringList all;
        for (const char* table : {"Teiln", "TeilnSt", "Club", "Adress", "Chip"}) {
            all += Records(table);
        }
        return all;
    }
    QStringList Reasons() const {
        QStringList reasons;
        for (const QString& line : Protokoll()) {
            if (line.count('|') == 1) reasons += line.section('|', 1);
        }
        return reasons;
    }

    bool ClubNew = false;
    bool UseArchiveClubNo = true;
    bool UseSurcharge = false;
};

} // namespace

// --- The formats ---

TEST_F(EntryImport, ReadsIOF3) {
    AppCfg().CSVStringDelimiter = 1;
    Import(XML(Entries3));
    EXPECT_THAT(Teams(), ElementsAre("45|A;B \"C\"|4|12.5|true"));
    EXPECT_THAT(Runners(),
                ElementsAre("1|Meier|Anna Lea|1987|false||true", "2|N.N.|||true||false",
                            "201|Huber|||true|11|false", "202|N.N. - Xtra|||true||false"));
    EXPECT_EQ(Records("TeilnSt", {"DBIdNr", "IOFIdNr"})[0], "5|77");
    EXPECT_THAT(Records("Club", {"Ort", "Nat", "AdressIdNr1", "AdressIdNr2", "AdressIdNr3"}),
                ElementsAre("OLG Zürich|SUI|1|2|"));
    EXPECT_THAT(Records("Adress", {"Name", "Vorname", "Strasse", "Ort", "EMail"}),
                ElementsAre("Büro||Weg 1|Zürich|a@b.ch", "Roth|Eva|||"));
    EXPECT_THAT(Protokoll(),
                IsSupersetOf({"Anzahl Import-Zeilen: 1", "Staffeln|1|0|0", "Laeufers|3|0|0",
                              "Vereine|1|0|0", "Vereins-Adressen|2|0|0", "Kategorien||1|0"}));
}

TEST_F(EntryImport, ReadsIOF2) {
    Import(XML(R"(<EntryList><ClubEntry>
      <Club><ClubId>8</ClubId><Name>Bern</Name><CountryId value="SUI"/>
        <Address city="Bern"><CountryId value="GER"/></Address><Tele phoneNumber="031"/></Club>
      <Contact><Person><PersonName><Family>Roth</Family></PersonName></Person></Contact>
      <Entry><EntryId>1</EntryId><TeamName>Bern 1</TeamName>
        <TeamCompetitor><Person sex="F"><PersonName><Family>Ek</Family></PersonName>
          <BirthDate><Date>1990-01-01</Date></BirthDate></Person>
          <CCard><CCardId>5</CCardId><PunchingUnitType value="Daze"/></CCard>
          <TeamSequence>1</TeamSequence></TeamCompetitor>
        <Person><PersonName><Family>Al</Family></PersonName></Person>
        <CCard><CCardId>6</CCardId><PunchingUnitType value="SI"/></CCard>
        <TeamSequence>2</TeamSequence><TeamOrder>2</TeamOrder>
        <EntryClass><ClassShortName>H21</ClassShortName></EntryClass></Entry>
      <Entry><PersonId>3</PersonId><EntryClass><ClassId>1</ClassId></EntryClass></Entry>
    </ClubEntry>
    <ClubEntry><ClubId>99</ClubId><Entry><TeamName>X</TeamName></Entry></ClubEntry></EntryList>)"));
    EXPECT_THAT(Teams(), ElementsAre("1|1|8|20|false"));
    EXPECT_THAT(Runners(), ElementsAre("1|Ek||1990|false||false", "2|N.N.|||true||false",
                                       "201|N.N.|||true||false", "202|Al|||true|6|false"));
    EXPECT_THAT(Records("Club", {"Nat"}), ElementsAre("SUI"));
    EXPECT_THAT(Records("Adress", {"Name", "Ort", "Tel"}), ElementsAre("|Bern|031", "Roth||"));
    EXPECT_THAT(Protokoll(),
                IsSupersetOf({"99 |Vereinsmeldungen wurden nicht importiert", "Staffeln|1|0|1"}));
}

TEST_F(EntryImport, ReadsTheProgramsOwnExport) {
    Import(XML(Entries3));
    WK.Set("Teiln", 1, {{"StartNr", 7}, {"Text2", "'ä';\""}, {"Num3", 0}, {"AKKen", true}});
    WK.Set("TeilnSt", 1, {{"Name", "O'Neil; \"Jr\""}});
    for (const int quote : {0, 1, 2}) {
        AppCfg().CSVStringDelimiter = quote;
        QString file = WK.Daten().InitCSVLabel("0001_V12") + LoadExportCSVLabelTeiln() + "\r\n";
        {
            TKarteiTable teiln = WK.Table("Teiln"), teilnSt = WK.Table("TeilnSt"),
                         kat = WK.Table("Kat"), club = WK.Table("Club");
            for (TKarteiTable* table : {&teiln, &teilnSt, &kat, &club}) table->Open();
            file += WK.Daten().InitCSVLine() +
                    LoadExportCSVTeiln(1, {}, {teiln, teilnSt, club, kat}) + "\r\n";
        }
        const QStringList before = Everything();
        Import(CSV(file.toUtf8()), iaAddUpdate, "EntryIdNr");
        EXPECT_THAT(Protokoll(), Contains("Staffeln|0|1|0"));
        EXPECT_EQ(Everything(), before) << quote;
    }
}

TEST_F(EntryImport, ReadsTheRelayExamplesOfTheIOF) {
    const QString outside = qEnvironmentVariable("QV_OUTSIDE");
    if (outside.isEmpty()) GTEST_SKIP();
    WK.Set("Kat", 1, {{"AnzL", 3}, {"KatKurz", "Öppen Herr"}});
    WK.Add("Kat", {{"KatKurz", "H21E"}, {"AnzL", 3}});
    WK.Add("Kat", {{"KatKurz", "Open"}, {"AnzL", 3}, {"Xtra2", true}});
    QStringList read;
    for (QDirIterator file(outside + "/iof", {"*.xml"}, QDir::Files, QDirIterator::Subdirectories);
         file.hasNext();) {
        Import(file.next());
        if (Protokoll().filter(QRegularExpression("^\\*\\*\\* ")).isEmpty()) {
            read += file.fileName() + ' ' + Protokoll().filter("Laeufers|").join("");
        }
    }
    EXPECT_THAT(read, testing::UnorderedElementsAre("EntryList2.xml Laeufers|8|0|0",
                                                    "EntryList_example2.xml Laeufers|3|0|0",
                                                    "EntryList_example4.xml Laeufers|3|0|0"));
}

TEST_F(EntryImport, AClubKeepsItsUmlautHoweverTheListSpellsIt) {
    WK.Add("Club", {{"ClubNr", 5}, {"Abk", "SV"}, {"Ort", "Grünwald"}});
    for (const char* id : {"", "5", "77"}) {
        for (const char* name : {"SV Gruenwald", "SV Grünwald", "Gruenwald"}) {
            const QString list = QString("<EntryList iofVersion='3.0'><TeamEntry><Organisation>"
                                         "<Id>%1</Id><Name>%2</Name></Organisation><Class><Name>"
                                         "H21</Name></Class></TeamEntry></EntryList>")
                                     .arg(id, name);
            Import(XML(list.toUtf8()), iaNeu);
            EXPECT_THAT(Clubs(), ElementsAre("5|SV|Grünwald")) << id << name;
            EXPECT_THAT(Records("Teiln", {"ClubNr"}), ElementsAre("5"));
        }
    }
}

// The example has a club with the id 4 and a team with the id 45. In the competition, these ids
// belong to another club and team.
TEST_F(EntryImport, TheExamplesOfTheIOFChangeNoExistingTeam) {
    const QString example = qEnvironmentVariable("QV_OUTSIDE") + "/iof/3.0/examples/EntryList2.xml";
    if (!QFile::exists(example)) GTEST_SKIP();
    WK.Add("Kat", {{"KatKurz", "Open"}, {"AnzL", 3}, {"Xtra2", true}});
    WK.Add("Club", {{"ClubNr", 4}, {"Ort", "Altdorf"}});
    WK.Set("Teiln", WK.AddTeam("H21", "1", {"Adler", "Buche"}), {{"EntryIdNr", 45}, {"ClubNr", 4}});
    const auto ours = [&] { return Records("Teiln").mid(0, 1) + Records("TeilnSt").mid(0, 2); };
    const QStringList before = ours();
    for (int i = 0; i < 2; ++i) {
        Import(example, iaAddUpdate, "EntryIdNr");
        EXPECT_EQ(ours(), before);
        EXPECT_THAT(Clubs(), IsSupersetOf({"4||Altdorf"}));
    }
}

// --- Teams ---

TEST_F(EntryImport, EachActionAffectsTheRightTeams) {
    const struct {
        int Action;
        const char* Names;
        const char* Counts;
        QStringList Reasons;
    } cases[]{
        {iaNeu, "found missing empty double", "4|0|0", {}},
        {iaUpdate, "found b c chips", "0|1|3", {"unbekannt", "fehlt", "nicht eindeutig"}},
        {iaAdd, "a b c chips missing empty", "2|1|1", {"nicht eindeutig"}},
        {iaAddUpdate, "found b c chips missing empty", "2|1|1", {"nicht eindeutig"}},
        {iaAddAlle, "a b c chips found missing empty double", "4|0|0", {}},
    };
    for (const auto& [ident, field, word] :
         {std::tuple{"StartNr", 2, "Startnummer "}, std::tuple{"EntryIdNr", 3, "Melde Id "}}) {
        for (const auto& c : cases) {
            SCOPED_TRACE(ident + std::to_string(c.Action));
            WK.Table("Teiln").EmptyTable();
            WK.Add("Teiln", {{"StBez", "a"}, {ident, 1}});
            WK.Add("Teiln", {{"StBez", "b"}, {ident, 2}});
            WK.Add("Teiln", {{"StBez", "c"}, {ident, 2}});
            WK.Add("Teiln", {{"StBez", "chips"}, {ident, 1}, {"ClubNr", BckClubNr}});
            Import(Lines(Line({{field, "1"}, {4, "found"}}) + Line({{field, "9"}, {4, "missing"}}) +
                         Line({{4, "empty"}}) + Line({{field, "2"}, {4, "double"}})),
                   c.Action, ident);
            EXPECT_EQ(Records("Teiln", {"StBez"}).join(' '), c.Names);
            EXPECT_THAT(Protokoll(), Contains(QString("Staffeln|") + c.Counts));
            EXPECT_EQ(Reasons().replaceInStrings(word, ""), c.Reasons);
        }
    }
}

TEST_F(EntryImport, ShortenedNamesAreReported) {
    Import(
        XML(List3("<TeamEntry><Class><Id>1</Id></Class><Organisation><Name>Orientierungslaufgruppe "
                  "Oberammergau</Name></Organisation><TeamEntryPerson><Person><Name><Family>Moser"
                  "</Family><Given>Anna-Katharina Luise</Given></Name></Person><Leg>1</Leg>"
                  "</TeamEntryPerson></TeamEntry>")));
    EXPECT_THAT(Protokoll().last(3), ElementsAre("Texte: zu lang, gekuerzt|2||",
                                                 "     Orientierungslaufgruppe Oberammergau -> "
                                                 "Orientierungslaufgruppe Oberam",
                                                 "     Anna-Katharina Luise -> Anna-Katharina L"));
}

TEST_F(EntryImport, ImportingAFileAgainChangesNothing) {
    const QByteArray longName =
        List3("<TeamEntry><Id>1</Id><Class><Id>1</Id></Class><Organisation><Name>Klub orientačního "
              "běhu Dvůr Králové nad Labem</Name></Organisation></TeamEntry>");
    for (const QByteArray& file : {Entries3, longName}) {
        Import(XML(file), iaNeu);
        WK.Set("Teiln", Records("Teiln", {"IdNr"})[0].toInt(),
               {{"Ziel1", 4711},
                {"StartNr", 7},
                {"StBlock", 2},
                {"AKKen", true},
                {"Text1", "x"},
                {"Bezahlt", true}});
        // After the import, the desk has rented a card to the runner.
        WK.Set("TeilnSt", Records("TeilnSt", {"IdNr"}, "StLNr")[0].toInt(),
               {{"MietChip", true}, {"ChipNr", 4711}});
        const QStringList before = Everything();
        Import(XML(file), iaAddUpdate, "EntryIdNr");
        EXPECT_EQ(Everything(), before);
        EXPECT_THAT(Protokoll(), IsSupersetOf({"Staffeln|0|0|0", "Laeufers|0|0|0"}));
        EXPECT_THAT(Reasons(), testing::Not(Contains("Verein geaendert")));
    }
}

// Unreadable values change nothing and are reported with row and column.
TEST_F(EntryImport, FormattedNumbersOfSpreadsheetsAreRead) {
    const QByteArray head = "QV0001_V12;" + LoadExportCSVLabelTeiln().toUtf8() + "\r\n";
    const auto import = [&](const QByteArray& fee, const QByteArray& chip, const QByteArray& mark) {
        Import(CSV(head + Line({{16, "Bern"}, {2, "7"}, {30, fee}, {31, mark}},
                               ";1;1;Ek;;;w;;;;;" + chip + ';' + mark + ";;")),
               iaAddUpdate);
        EXPECT_THAT(Teams(), ElementsAre("||1|36|true"));
        EXPECT_THAT(Runners(), Contains("1|Ek|||false|8700001|true"));
    };
    import("36,00 €", "8.700.001", "ja");
    EXPECT_FALSE(Protokoll().join(' ').contains("nicht lesbar"));
    import("1.200 €", "8,7E+06", "?");
    EXPECT_THAT(
        Protokoll(),
        IsSupersetOf({"     Import_Zeile 2: Startgeld 1.200 €", "     Import_Zeile 2: Bezahlt ?",
                      "     Import_Zeile 2: Chipnr1 8,7E+06", "     Import_Zeile 2: Gemietet1 ?"}));
}

TEST_F(EntryImport, ReadsCellsWithSeveralLinesAndIgnoresEmptyRows) {
    const QByteArray empty = QByteArray(40, ';') + "\r\n";
    Import(Lines(Line({{4, "A"}, {27, "\"late;\r\n\r\n\"\"maybe\"\"\""}, {28, "\"x\ny\""}}) +
                 empty + Line({{4, "\"B"}}) + "\r\n" + Line({{4, "\"C\""}}) + Line({{4, "5\" D"}}) +
                 Line({{4, "6\" E"}}) + empty));
    EXPECT_THAT(Reasons(), ElementsAre("Kategorie unbekannt")); // for the stray quote
    EXPECT_THAT(Records("Teiln", {"StBez", "Text1", "Text2"}),
                ElementsAre("A|late;  \"maybe\"|x y", "C||", "5\" D||", "6\" E||"));
}

// The club doesn't know yet who runs the first leg. It has notes behind the cells of 20 runners.
TEST_F(EntryImport, RunnersBehindEmptyCellsAreImported) {
    const QByteArray empty(15, ';'), baer = Runner("2", "", "Baer", "12");
    for (const QByteArray& runners :
         {empty + baer, empty + empty + baer + empty.repeated(17) + Runner("1", "", "Zelt")}) {
        Import(Lines(Line({}, runners)), iaNeu);
        EXPECT_THAT(Records("TeilnSt", {"LNr", "Name", "ChipNr"}, "StLNr"),
                    ElementsAre("1|N.N.|", "2|Baer|12", "201|N.N.|"));
        EXPECT_THAT(Protokoll(), IsSupersetOf({"Staffeln|1|0|0", "Laeufers|1|0|0"}));
    }
}

TEST_F(EntryImport, AsksBeforeAddingTeamsTwice) {
    const QString csv = Lines(Line({{16, "Bern"}, {4, "1"}}) + Line({{16, "Cham"}, {4, "1"}}));
    for (const QString& file : {XML(Entries3), csv}) {
        Import(file);
        EXPECT_FALSE(ShownBoxes().last().contains("doppelt"));
        const QStringList before = Everything();
        TImportHandler settings = Settings(Code, file, "QV0001_V12");
        settings.ImportAction = iaAddAlle;
        AnswerNextBox("Enter");
        Open<TQVRptMldImportForm>(settings);
        EXPECT_TRUE(ShownBoxes().last().contains(file == csv ? "gemeldet sind: 2." : "sind: 1."));
        EXPECT_EQ(Everything(), before);
    }
}

// If a list belongs to another competition, the import asks whether to continue. The default answer
// cancels the import.
TEST_F(EntryImport, AListOfAnotherCompetitionIsDetected) {
    const auto list = [](const char* first, const QByteArray& end = {}) {
        return QByteArray(Entries3).replace(
            "<TeamEntry>", "<Event><Name>Pokal</Name><StartTime><Date>" + QByteArray(first) +
                               "</Date></StartTime>" + end + "</Event><TeamEntry>");
    };
    const QByteArray cup = list("2024-04-01", "<EndTime><Date>2024-09-30</Date></EndTime>");
    Import(XML(Entries3));
    for (const int action : {iaNeu, iaUpdate, iaAdd, iaAddUpdate, iaAddAlle}) {
        TImportHandler settings = Settings(Code, XML(list("2023-05-14")));
        settings.ImportAction = action;
        WK.Set("TeilnSt", 1, {{"Name", "Moser"}}); // iaUpdate would replace it
        const QStringList before = Everything();
        AnswerNextBox("Enter");
        Open<TQVRptMldImportForm>(settings);
        EXPECT_TRUE(ShownBoxes().last().contains("Pokal, ")) << action;
        EXPECT_EQ(Everything(), before) << action;
    }
    AnswerNextBox("Enter");
    Open<TQVRptMldImportStreckenForm>(Settings(2150001, XML(list("2023-05-14"))));
    EXPECT_TRUE(ShownBoxes().last().contains("Pokal, "));
    for (const QByteArray& ours : {list("2024-04-28"), list("2024-05-26"), cup}) {
        Import(XML(ours), iaAddUpdate);
        EXPECT_FALSE(ShownBoxes().last().contains("Pokal")) << ours.constData();
    }
}

TEST_F(EntryImport, TheQuestionShowsWhenTheListWasCreated) {
    Import(XML(QByteArray(Entries3).replace("<EntryList ",
                                            "<EntryList createTime=\"2024-04-20T08:00:00\" ")));
    EXPECT_TRUE(ShownBoxes().last().contains("20.04.2024 08:00"));
}

TEST_F(EntryImport, ANewRunnerDoesNotGetTheFormerRunnersCard) {
    Import(XML(Entries3), iaNeu);
    WK.Set("TeilnSt", 1, {{"ChipNr", 4711}, {"MietChip", false}});
    QByteArray other = Entries3;
    other.replace("Meier", "Moser")
        .replace("<Given>Anna", "<Given>Eva")
        .replace("<Id>5<", "<Id>6<");
    other.replace("type=\"IOF\">77", "type=\"IOF\">78");
    Import(XML(other), iaAddUpdate, "EntryIdNr");
    EXPECT_EQ(Runners()[0], "1|Moser|Eva Lea|1987|false||true");

    // The desk has rented a card to the runner. If an import replaces the runner, the new runner
    // gets this card.
    WK.Set("TeilnSt", 1, {{"ChipNr", 900}, {"MietChip", true}});
    Import(XML(Entries3), iaAddUpdate, "EntryIdNr");
    EXPECT_EQ(Records("TeilnSt", {"Name", "ChipNr", "MietChip"})[0], "Meier|900|true");
}

// Two runners have swapped their cards. Then the same list is imported again with late entries.
TEST_F(EntryImport, AListDoesNotReplaceAReadCard) {
    Import(XML(Entries3), iaNeu);
    WK.Set("TeilnSt", 3, {{"ChipNr", 12}});
    WK.Add("Chip", {{"IdNr", 3}, {"TbNr", 1}, {"ChipNr", 12}});
    Import(XML(Entries3), iaAddUpdate, "EntryIdNr");
    EXPECT_EQ(WK.Value("TeilnSt", 3, "ChipNr"), 12);
    EXPECT_THAT(Records("Chip", {"ChipNr"}), ElementsAre("12"));
    Import(XML(QByteArray(Entries3).replace(">11<", ">13<")), iaAddUpdate, "EntryIdNr");
    EXPECT_EQ(WK.Value("TeilnSt", 3, "ChipNr"), 12);
    EXPECT_THAT(Reasons(), ElementsAre("Gelesener Chip bleibt, die Datei hat einen anderen"));
}

// Columns may have been sorted or deleted in a spreadsheet.
TEST_F(EntryImport, RejectsColumnsInAnotherOrder) {
    Import(Lines(Line({{2, "1"}, {3, "5"}, {4, "A"}})));
    const QStringList before = Everything();
    const QStringList columns = LoadExportCSVLabelTeiln().split(';');
    for (const QStringList& head :
         {QStringList{columns[1], columns[0]} + columns.mid(2), columns.mid(1)}) {
        Import(CSV("QV0001_V12;" + head.join(';').toUtf8() + "\n;7;1;B;\n"), iaNeu);
        EXPECT_EQ(Everything(), before);
        EXPECT_THAT(Protokoll(), Contains("*** Import wurde abgebrochen"));
    }
}

TEST_F(EntryImport, XMLClassesWithoutAShortNameAreFoundByTheirName) {
    Import(XML(List3("<TeamEntry><Class><Name>H21</Name></Class></TeamEntry>")));
    EXPECT_THAT(Protokoll(), Contains("Staffeln|1|0|0"));
}

TEST_F(EntryImport, AnEmptyColumnClearsItsField) {
    Import(Lines(Line({{2, "7"}, {3, "45"}})));
    Import(Lines(Line({{3, "45"}})), iaAddUpdate, "EntryIdNr");
    EXPECT_THAT(Records("Teiln", {"EntryIdNr", "StartNr"}), ElementsAre("45|"));
}

TEST_F(EntryImport, InvalidRunnersDoNotAffectOthers) {
    Import(Lines(Line({}, Runner("1", "", "A") + Runner("1", "2", "B") + Runner("2", "", "C")) +
                 Line({}, Runner("3", "", "D")) + Line({}, Runner("02", "101", "E")) +
                 Line({}, Runner("02", "4", "F")) + Line({{21, "D99"}}) + Line({{5, "99999"}})));
    EXPECT_THAT(Reasons(),
                ElementsAre("Fehler Xtra-Laeufer", "Strecke des Laeufers fehlt oder ist falsch",
                            "Fehler Xtra-Laeufer", "Kategorie unbekannt",
                            "Staffel wurde nicht importiert"));
    const QStringList runners = Records("TeilnSt", {"LNr", "Name"}, "StLNr");
    EXPECT_THAT(runners.first(3), ElementsAre("1|A", "2|C", "201|N.N."));
    EXPECT_THAT(runners.last(3), ElementsAre("201|N.N.", "202|N.N.", "203|F"));
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Staffeln|4|0|5", "Laeufers|3|0|3", "Kategorien||5|1"}));
}

// If a line has two runners on a leg, the first one gets it. The protocol names the second one.
TEST_F(EntryImport, ASecondRunnerOnTheSameLegIsReported) {
    struct TCase {
        QByteArray Runners;
        QStringList Stored, Lost; // of leg 2 and its extra runner
    };
    const QByteArray abt = Runner("1", "", "Abt", "11"), baer = Runner("2", "", "Baer", "12");
    const std::vector<TCase> cases{
        {baer + Runner("2", "", "Cott", "13"), {"2|Baer|12", "201|N.N.|"}, {"Cott, Chipnr 13"}},
        {baer + Runner("2", "", "", "13"), {"2|Baer|12", "201|N.N.|"}, {"Chipnr 13"}},
        {Runner("2", "", "", "12") + Runner("2", "", "", "13"),
         {"2|N.N.|12", "201|N.N.|"},
         {"Chipnr 13"}},
        {baer + Runner("2", "2", "Cott") + Runner("2", "2", "Dorn"),
         {"2|Baer|12", "201|Cott|"},
         {"Dorn"}},
        // No data is lost.
        {baer + baer + Runner("2", "", "N.N."), {"2|Baer|12", "201|N.N.|"}, {}},
        {Runner("2", "", "") + baer, {"2|Baer|12", "201|N.N.|"}, {}},
    };
    for (const auto& [runners, stored, lost] : cases) {
        for (const int action : {iaNeu, iaAddUpdate}) { // of a new team and of an existing one
            Import(Lines(Line({{2, "1"}}, abt + runners)), action);
            EXPECT_EQ(Records("TeilnSt", {"LNr", "Name", "ChipNr"}, "StLNr").mid(1), stored)
                << runners.constData();
            QStringList reported;
            for (const QString& line : Protokoll()) {
                if (line.endsWith("|Zwei Laeufer auf derselben Strecke"))
                    reported += line.section(": ", 0, 0);
            }
            EXPECT_EQ(reported, lost) << runners.constData();
        }
    }

    // The desk has corrected the leg. The same list doesn't undo this.
    WK.Add("Kat", {{"KatKurz", "D21"}, {"AnzL", 3}});
    const QString file = Lines(Line({{21, "D21"}, {2, "1"}}, abt + baer + Runner("2", "", "Cott")));
    Import(file, iaNeu);
    WK.Set("TeilnSt", Records("TeilnSt", {"IdNr"}, "StLNr")[2].toInt(), {{"Name", "Cott"}});
    Import(file, iaAddUpdate);
    EXPECT_THAT(Records("TeilnSt", {"LNr", "Name"}, "StLNr"),
                ElementsAre("1|Abt", "2|Baer", "3|Cott"));
}

TEST_F(EntryImport, ReadCardsAreRenumberedAndDuplicatesListed) {
    Import(Lines(Line({{2, "1"}}, Runner("1", "", "A", "11"))));
    for (const int tbNr : {1, 2}) WK.Add("Chip", {{"IdNr", 1}, {"TbNr", tbNr}, {"ChipNr", 11}});
    WK.Add("Chip", {{"IdNr", 2}, {"TbNr", 1}, {"ChipNr", 11}});
    for (const int startNr : {7, 5, 5, 7, 5}) WK.Add("Teiln", {{"StartNr", startNr}});
    Import(Lines(Line({{2, "1"}}, Runner("1", "", "", "12") + Runner("2", "2", "B", "12"))),
           iaUpdate);
    EXPECT_THAT(Records("Chip", {"ChipNr"}), ElementsAre("12", "12", "11"));
    EXPECT_EQ(WK.Value("TeilnSt", 1, "Name"), "A");
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Staffeln: doppelte Startnummern|3||", "     5 5 7",
                                           "Doppelte Chipnummern|1||", "     12"}));
}

TEST_F(EntryImport, AddsTheSurchargeToLateEntriesWithoutTheirOwnFee) {
    QByteArray teams;
    for (const QByteArray time : {"2024-04-30T23:59:00", "2024-05-01T00:00:00", "2024-05-02", ""}) {
        teams +=
            "<TeamEntry><Class><Id>1</Id></Class><EntryTime>" + time + "</EntryTime></TeamEntry>";
    }
    // The list states the class's normal fee.
    teams += "<TeamEntry><Class><Id>1</Id></Class><AssignedFee><Fee><Amount>20</Amount></Fee>"
             "</AssignedFee></TeamEntry>";
    UseSurcharge = true;
    for (const auto& [amount, unit, late] : {std::tuple{15, 0, "23"}, std::tuple{5, 1, "25"}}) {
        WK.Daten().StgAdd = amount;
        WK.Daten().StgAddUnit = unit;
        WK.Daten().MldLateDatum = QDate(2024, 5, 1).startOfDay();
        WK.Daten().WriteWKCfg(0);
        Import(XML(List3(teams)), iaNeu);
        Import(Lines(Line({}) + Line({{30, "18.00"}}) + Line({{14, "0"}, {16, "Vakant"}})));
        EXPECT_THAT(Records("Teiln", {"IstStartgeld"}),
                    ElementsAre("20", late, late, late, late, late, "18", ""));
    }
}

// --- Old data ---

TEST_F(EntryImport, AWrongFileDeletesNothing) {
    ClubNew = true;
    Import(XML(Entries3));
    const QStringList before = Everything();
    for (const QByteArray& file :
         {QByteArray("<ResultList iofVersion='3.0'/>"), Entries3.chopped(200),
          QByteArray(Entries3).replace("Huber", "H\xFC"), List3("<PersonEntry/>"),
          QByteArray("<EntryList><ClubEntry><ClubId>4</ClubId></ClubEntry></EntryList>")}) {
        Import(XML(file), iaNeu);
        EXPECT_EQ(Everything(), before) << file.constData();
    }
}

TEST_F(EntryImport, DetectsATruncatedFile) {
    const QByteArray header = "QV0001_V12" + QByteArray(31 + 2 * 15, ';') + "\r\n";
    const QByteArray team = Line({}, Runner("1", "", "A", "8100604") + Runner("2", "", "B"));
    const QByteArray shortTeam = Line({}, Runner("1", "", "A", "8100604"));
    for (const auto& [last, teams] : {std::pair{team.chopped(2), 2},
                                      {shortTeam.chopped(2), 2},
                                      {team.first(team.indexOf("8100604") + 3), 0}}) {
        WK.Table("Teiln").EmptyTable();
        Import(CSV(header + team + last));
        EXPECT_EQ(WK.Count("Teiln"), teams) << last.constData();
    }
}

TEST_F(EntryImport, DeletesNothingIfNoTeamCanBeImported) {
    Import(XML(Entries3));
    const QStringList before = Everything();
    ClubNew = true;
    const QByteArray team = "<TeamEntry><Class><Id>1</Id></Class></TeamEntry>";
    Import(XML(List3(team + team)), iaAddUpdate);
    EXPECT_THAT(Reasons(), ElementsAre("Startnummer fehlt")); // a single line with advice
    EXPECT_THAT(Protokoll(),
                IsSupersetOf({"*** Zeilen, die alle aus demselben Grund nicht importiert wurden: 2",
                              "*** Waehlen Sie \"Alle neu hinzufuegen\".",
                              "Anzahl Import-Zeilen: 2", "Staffeln|0|0|2"}));
    EXPECT_EQ(Everything(), before);

    ClubNew = false;
    Import(Lines(Line({{21, "D99"}})), iaNeu);
    EXPECT_THAT(Reasons(), ElementsAre("Kategorie unbekannt"));
    EXPECT_EQ(Everything(), before);

    Import(Lines(Line({{21, "D99"}}) + Line({{4, "new"}})), iaNeu);
    EXPECT_THAT(Records("Teiln", {"StBez"}), ElementsAre("new"));
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Anzahl Import-Zeilen: 2", "Staffeln|1|0|1"}));
}

TEST_F(EntryImport, AddressesAreDeletedWithTheirRunnersOrClubs) {
    for (const bool clubNew : {false, true}) {
        for (const char* table : {"Adress", "Club"}) WK.Table(table).EmptyTable();
        WK.Add("Club", {{"Ort", "Bern"}, {"AdressIdNr2", WK.Add("Adress", {{"Name", "club"}})}});
        WK.Add("TeilnSt", {{"AdressIdNr", WK.Add("Adress", {{"Name", "runner"}})}});
        ClubNew = clubNew;
        Import(Lines(Line({})), iaNeu);
        EXPECT_TRUE(ShownBoxes().last().contains(clubNew ? "2 Adressen" : "1 Adresse"));
        EXPECT_EQ(Records("Adress", {"Name"}).join(""), clubNew ? "" : "club");
    }
}

TEST_F(EntryImport, ClubsAreDeletedOnlyWithAllTeams) {
    Import(Lines(Line({{16, "Altdorf"}}) + Line({{16, "Bern"}})));
    ClubNew = true;
    Import(Lines(Line({{16, "Cham"}})));
    EXPECT_THAT(Clubs(), ElementsAre("1||Altdorf", "2||Bern", "3||Cham"));
    WK.Set("Club", 2, {{"SG1", 33}, {"SGAnz2", 2}});
    Import(Lines(Line({{16, "Davos"}})), iaNeu);
    EXPECT_TRUE(
        ShownBoxes().last().contains("3 Staffeln, 1 Zahlung, 2 Sondergebuehren, 3 Vereine"));
    EXPECT_THAT(Clubs(), ElementsAre("0||Vakant", "1||Davos"));
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Staffeln: Geloescht|3||", "     Altdorf",
                                           "Vereine: Geloescht|3||", "     Bern"}));
}

TEST_F(EntryImport, RefreshingTheProtocolKeepsLateEntries) {
    Import(XML(Entries3), iaNeu);
    WK.AddTeam("H21", "late");
    const QStringList protocol = Protokoll();
    for (const char* answer : {"Nein", "Ja"}) {
        AnswerNextBox(answer);
        Press(window, "F5");
        EXPECT_TRUE(ShownBoxes().last().contains("Import starten?"));
        EXPECT_EQ(Protokoll() == protocol, answer == QString("Nein"));
        EXPECT_THAT(Records("Teiln", {"StBez"}), ElementsAre("A;B \"C\"", "late"));
    }
}

// --- What no file knows ---

// The ids of all organisers begin with 1.
TEST_F(EntryImport, AnotherOrganisersTeamWithTheSameIdIsANewTeam) {
    const auto team = [](const QByteArray& club, const QByteArray& runner) {
        return List3("<TeamEntry><Id>1</Id><Organisation><Id>1</Id><Name>" + club +
                     "</Name></Organisation><TeamEntryPerson><Person><Name><Family>" + runner +
                     "</Family></Name></Person><Leg>1</Leg></TeamEntryPerson>"
                     "<Class><Id>1</Id><Name>H21</Name></Class></TeamEntry>");
    };
    Import(XML(team("Altdorf", "A")), iaAddUpdate, "EntryIdNr");
    Import(XML(team("Bern", "B")), iaUpdate, "EntryIdNr");
    EXPECT_THAT(Reasons(), Contains("Unter dieser Nummer ist eine andere Staffel"));
    for (int i = 0; i < 2; ++i) {
        Import(XML(team("Bern", "B")), iaAddUpdate, "EntryIdNr");
        EXPECT_THAT(Records("Teiln", {"EntryIdNr", "ClubNr"}), ElementsAre("1|1", "1|2"));
    }
    // The first team's club has been renamed.
    Import(XML(team("Cham", "A")), iaAddUpdate, "EntryIdNr");
    EXPECT_THAT(Records("Teiln", {"ClubNr"}), ElementsAre("3", "2"));
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Staffeln: Verein geaendert|1||",
                                           "     Altdorf (H21): Altdorf -> Cham"}));
}

TEST_F(EntryImport, TeamsOfAClubAreNotConfused) {
    WK.Add("Kat", {{"KatKurz", "D14"}, {"AnzL", 2}});
    const QString file =
        Lines(Line({{2, "5"}, {16, "Altdorf"}}, Runner("1", "", "A") + Runner("2", "", "B")) +
              Line({{2, "6"}, {16, "Altdorf"}}, Runner("1", "", "C") + Runner("2", "", "D")));
    Import(file, iaAddUpdate);
    // A new draw has swapped the bib numbers.
    WK.Set("Teiln", 1, {{"StartNr", 6}});
    WK.Set("Teiln", 2, {{"StartNr", 5}});
    Import(file, iaAddUpdate);
    EXPECT_THAT(Records("Teiln", {"StartNr"}), ElementsAre("5", "6")); // as in the list
    const QStringList before = Everything();

    // In another organiser's list, the bib number 5 belongs to a girls' team of the same club.
    Import(Lines(Line({{2, "5"}, {16, "Altdorf"}, {21, "D14"}},
                      Runner("1", "", "E") + Runner("2", "", "F"))),
           iaAddUpdate);
    EXPECT_EQ(Everything().mid(0, 2), before.mid(0, 2));
    EXPECT_THAT(Records("Teiln", {"StartNr"}), ElementsAre("5", "6"));
    EXPECT_THAT(Reasons(), ElementsAre("Unter dieser Nummer ist eine andere Staffel"));
}

TEST_F(EntryImport, ChangesMadeAtTheDeskAreKept) {
    QByteArray file = Entries3;
    file.replace("<ControlCard>rent<", "<ControlCard>4711<")
        .replace("<PaidAmount>12.5", "<PaidAmount>0");
    Import(XML(file), iaAddUpdate, "EntryIdNr");
    WK.Set("Teiln", 1, {{"IstStartgeld", 5}, {"Bezahlt", true}});
    WK.Set("TeilnSt", 1, {{"MietChip", true}, {"ChipNr", 900}});
    const QStringList before = Everything();
    Import(XML(file), iaAddUpdate, "EntryIdNr");
    EXPECT_EQ(Everything(), before);

    // In this spreadsheet, the columns for the fee, the payment and the card are empty.
    Import(Lines(Line(
               {{3, "45"}, {14, "4"}, {16, "OLG Zürich"}, {17, "SUI"}, {4, "\"A;B \"\"C\"\"\""}},
               Runner("1", "", "Meier;Anna Lea;1987").chopped(1))),
           iaAddUpdate, "EntryIdNr");
    EXPECT_EQ(Records("Teiln", {"IstStartgeld", "Bezahlt"}), QStringList("5|true"));
    EXPECT_EQ(Records("TeilnSt", {"ChipNr", "MietChip", "Maennlich"})[0], "900|true|false");
}

// The list was exported before the first team's fee was corrected here. The second team's fee was
// corrected in the spreadsheet.
TEST_F(EntryImport, ChangedFeesAreReported) {
    const auto file = [this](const QByteArray& second) {
        return Lines(Line({{2, "1"}, {4, "a"}, {30, "20"}}) +
                     Line({{2, "2"}, {4, "b"}, {30, second}}));
    };
    Import(file("20"), iaAddUpdate);
    WK.Set("Teiln", 1, {{"IstStartgeld", 5}});
    Import(file("12.50"), iaAddUpdate);
    EXPECT_THAT(Records("Teiln", {"IstStartgeld"}), ElementsAre("20", "12.5"));
    EXPECT_THAT(Protokoll(),
                IsSupersetOf({"Staffeln: Startgeld geaendert|2||", "     1 a (H21): 5,00 -> 20,00",
                              "     2 b (H21): 20,00 -> 12,50"}));
}

TEST_F(EntryImport, TeamsWithoutANumberAreFoundByTheirOtherData) {
    WK.Add("Kat", {{"KatKurz", "D14"}, {"AnzL", 2}});
    const auto team = [](const char* kat, const char* bez, const QByteArray& runners) {
        return Line({{16, "Altdorf"}, {21, kat}, {4, bez}}, runners);
    };
    const auto pair = [](const QByteArray& first, const QByteArray& second) {
        return Runner("1", "", first) + Runner("2", "", second);
    };
    const QString file = Lines(team("H21", "", pair("A", "B")) + team("H21", "", pair("C", "D")) +
                               team("H21", "3", {}) + team("H21", "", {}) + team("H21", "", {}) +
                               team("D14", "", pair("A", "E")) + Line({{4, "Bern"}}));
    Import(file, iaAddUpdate, "EntryIdNr");
    EXPECT_EQ(WK.Count("Teiln"), 7);
    for (int i = 1; i <= 7; ++i) WK.Set("Teiln", i, {{"StartNr", i}});
    const QStringList before = Everything();
    for (const char* ident : {"EntryIdNr", "StartNr"}) {
        Import(file, iaAddUpdate, ident);
        EXPECT_THAT(Protokoll(), Contains("Staffeln|0|7|0"));
        if (ident == QString("StartNr")) EXPECT_EQ(Everything(), before);
        for (int i = 1; i <= 7; ++i) WK.Set("Teiln", i, {{"StartNr", i}});
    }

    // The teams have no entry ids yet. This list has ids for two of them.
    Import(Lines(Line({{3, "71"}, {16, "Altdorf"}}, pair("C", "D")) +
                 Line({{3, "72"}, {16, "Altdorf"}, {4, "3"}}, pair("F", "G"))),
           iaAddUpdate, "EntryIdNr");
    EXPECT_THAT(Records("Teiln", {"EntryIdNr"}), ElementsAre("", "71", "72", "", "", "", ""));
    // Another club's team with a runner of the same name is a new team.
    Import(Lines(Line({{16, "Cham"}, {4, "3"}}, pair("A", "H"))), iaAddUpdate, "EntryIdNr");
    EXPECT_EQ(WK.Count("Teiln"), 8);
}

TEST_F(EntryImport, MissingColumnsChangeNothing) {
    Import(Lines(Line({{2, "1"}, {16, "Bern"}, {27, "Zelt"}}, Runner("1", "", "A", "11"))));
    const QByteArray gap(16, ';');
    Import(CSV("QV0001_V12;Stnr;;Bez;" + gap + "Kurz;\r\n;1;;B;" + gap + "H21;\r\n"), iaAddUpdate);
    EXPECT_EQ(Records("Teiln", {"StBez", "ClubNr", "Text1"}), QStringList("B|1|Zelt"));
    EXPECT_EQ(Records("TeilnSt", {"Name", "ChipNr"})[0], "A|11");
}

TEST_F(EntryImport, ATeamGetsTheFeeOfItsNewClassUnlessTheDeskHasSetAnother) {
    WK.Add("Kat", {{"KatKurz", "D14"}, {"AnzL", 2}, {"Startgeld", 9}});
    Import(Lines(Line({{2, "1"}}) + Line({{2, "2"}})));
    WK.Set("Teiln", 2, {{"IstStartgeld", 5}});
    Import(Lines(Line({{2, "1"}, {21, "D14"}}) + Line({{2, "2"}, {21, "D14"}})), iaAddUpdate);
    EXPECT_THAT(Records("Teiln", {"IstStartgeld"}), ElementsAre("9", "5"));

    // The class got another short name and no fee.
    WK.Set("Teiln", 1, {{"Bezahlt", true}});
    for (int i = 0; i < 2; ++i) {
        Import(Lines(Line({{2, "1"}, {16, "Bern"}, {20, "2"}, {31, "X"}})), iaAddUpdate);
        EXPECT_THAT(Records("Teiln", {"IstStartgeld"}), ElementsAre("20", "5"));
    }
}

// --- Clubs ---

TEST_F(EntryImport, AClubKeepsFieldsThatTheFileLacks) {
    WK.Add("Club", {{"ClubNr", 4},
                    {"Abk", "OLG"},
                    {"Ort", "Zürich"},
                    {"Nat", "SUI"},
                    {"ClubOrt", "Oerlikon"},
                    {"Region", "ZH"}});
    const auto clubs = [&] {
        return Records("Club", {"ClubNr", "Abk", "Ort", "Nat", "ClubOrt", "Region"});
    };
    Import(XML(Entries3));
    EXPECT_THAT(clubs(), ElementsAre("4|OLG|Zürich|SUI|Oerlikon|ZH"));
    Import(Lines(Line({{16, "OLG Zürich"}})));
    EXPECT_THAT(clubs(), ElementsAre("4|OLG|Zürich|SUI|Oerlikon|ZH"));
    Import(Lines(Line({{14, "4"}, {16, "Zürich"}, {17, "SUI"}})));
    EXPECT_THAT(clubs(), ElementsAre("4||Zürich|SUI||"));
}

TEST_F(EntryImport, FindsClubsByNumberOrNameOrAddsThem) {
    const QString refused = "Verein (Ort/Abk) doppelt/fehlt";
    const struct {
        QByteArray Nr, Abk, Ort;
        int Archive;  // 0: without, 1: with an archive, 2: with its numbers
        QString Club; // of the team
        QString FirstReason = {};
    } cases[]{
        {"", "", "", 0, "none"},
        {"0", "", "", 0, "none"},
        {"0", "", "Vakant", 0, "0||Vakant"},
        {"120", "", "", 0, "120|OLG|Altdorf"},
        {"", "OLG", "Altdorf", 0, "120|OLG|Altdorf"},
        {"120", "OLG", "ALTDORF", 0, "120|OLG|ALTDORF", "Verein geaendert"},
        {"", "", "Cham", 0, "121||Cham", "Club-Nr. geaendert"},
        {"7", "", "Cham", 0, "7||Cham", "Verein neu eingefuegt"},
        {"7", "", "Vakant", 0, "0||Vakant"},
        {"7", "OLG", "Altdorf", 0, "120|OLG|Altdorf"},
        {"120", "", "Cham", 0, "121||Cham", "Club-Nr. geaendert"},
        {"7", "", "", 0, "", refused},
        {"7", "", "", 1, "", "Verein nicht gefunden im Archiv"},
        {"500", "", "", 1, "500|OLV|Bern", "Verein aus dem Archiv eingefuegt"},
        {"", "", "OLV Bern", 1, "121|OLV|Bern", "Club-Nr. geaendert"},
        {"7", "", "OLV Bern", 1, "7|OLV|Bern", "Verein aus dem Archiv eingefuegt"},
        {"7", "", "OLV Bern", 2, "500|OLV|Bern", "Club-Nr. geaendert"},
        {"", "", "Cham", 2, "90001||Cham", "Club-Nr. geaendert"},
    };
    const QString archiv = WK.Verz() + "/../Archiv";
    CreateNeuesArchiv(archiv);
    {
        TKarteiTable club(archiv, "ArClub");
        club.Open();
        club.Append();
        club.FieldByName("ClubNr").SetValue(500);
        club.FieldByName("Ort").SetValue("Bern");
        club.FieldByName("Abk").SetValue("OLV");
        club.Post();
    }
    for (const auto& c : cases) {
        SCOPED_TRACE((c.Nr + ' ' + c.Ort).toStdString() + std::to_string(c.Archive));
        WK.Table("Club").EmptyTable();
        WK.Add("Club", {{"ClubNr", 0}, {"Ort", "Vakant"}});
        WK.Add("Club", {{"ClubNr", 120}, {"Ort", "Altdorf"}, {"Abk", "OLG"}});
        AppCfg().LastArchivVerz = c.Archive > 0 ? archiv : QString();
        UseArchiveClubNo = c.Archive == 2;
        Import(Lines(Line({{14, c.Nr}, {15, c.Abk}, {16, c.Ort}})), iaNeu);
        EXPECT_EQ(Reasons().value(0), c.FirstReason);
        if (c.Club.isEmpty()) {
            EXPECT_EQ(Reasons().last(), "Verein unbekannt");
            EXPECT_EQ(WK.Count("Teiln"), 0);
            continue;
        }
        const QString clubNr = Records("Teiln", {"ClubNr"}).value(0);
        EXPECT_EQ(Clubs().filter(QRegularExpression('^' + clubNr + "\\|")).value(0, "none"),
                  c.Club);
    }
}

// --- What follows ---

// The printed maps belong to the bib number.
TEST_F(EntryImport, MapsStayWithTheStartNumber) {
    for (const int i : {1, 2}) {
        WK.Add("Teiln", {{"KatNr", 1}, {"StartNr", 10 + i}, {"EntryIdNr", 900 + i}});
        for (const int lNr : {1, 2}) {
            WK.Add("TeilnSt", {{"StIdNr", i}, {"LNr", lNr}, {"Var", i == 1 ? "A" : "B"}});
        }
    }
    Import(Lines(Line({{2, "12"}, {3, "901"}}) + Line({{2, "11"}, {3, "902"}})), iaUpdate,
           "EntryIdNr");
    EXPECT_THAT(Records("Teiln", {"EntryIdNr", "StartNr"}), ElementsAre("901|12", "902|11"));
    EXPECT_EQ(WK.Value("TeilnSt", 1, "Var"), "B");
    EXPECT_EQ(WK.Value("TeilnSt", 3, "Var"), "A");
}

TEST_F(EntryImport, ATakenVacantPlaceIsNoLongerCountedAsVacant) {
    WK.Set("Kat", 1, {{"Vakant", 1}});
    WK.Add("Club", {{"ClubNr", 0}, {"Ort", "Vakant"}});
    WK.Add("Teiln", {{"KatNr", 1}, {"StartNr", 7}, {"ClubNr", 0}});
    Import(Lines(Line({{2, "7"}, {16, "Cham"}})), iaUpdate);
    EXPECT_THAT(Records("Teiln", {"StartNr", "ClubNr"}), ElementsAre("7|1"));
    EXPECT_EQ(WK.Value("Kat", 1, "Vakant"), 0);
}

TEST_F(EntryImport, AClassWithoutTeamsPlansNoVacantPlaces) {
    WK.Add("Kat", {{"KatKurz", "D21"}, {"AnzL", 2}});
    WK.Set("Kat", 1, {{"Vakant", 2}}); // planned, but not created yet
    WK.Add("Teiln", {{"KatNr", 1}, {"StartNr", 7}, {"EntryIdNr", 901}});
    Import(Lines(Line({{2, "7"}, {3, "901"}, {20, "2"}, {21, "D21"}})), iaUpdate, "EntryIdNr");
    EXPECT_THAT(Records("Teiln", {"StartNr", "KatNr"}), ElementsAre("7|2"));
    EXPECT_EQ(WK.Value("Kat", 1, "Vakant"), 0);
}

TEST_F(EntryImport, TeamsWhoseMapsAreWrongInTheNewClassAreNamed) {
    for (const char* bahn : {"Lang", "Kurz"}) {
        WK.Add("Bahnen", {{"Bez", bahn}, {"AnzTb", 1}, {"AnzVar", 2}});
    }
    WK.Set("Kat", 1, {{"BahnNr1", 1}});
    WK.Add("Kat", {{"KatKurz", "D21"}, {"AnzL", 2}, {"BahnNr1", 2}});
    WK.Add("Kat", {{"KatKurz", "H35"}, {"AnzL", 2}, {"BahnNr1", 1}});
    for (const int i : {1, 2, 3}) {
        WK.Add("Teiln", {{"KatNr", 1}, {"StartNr", 10 + i}, {"EntryIdNr", 900 + i}});
        WK.Add("TeilnSt", {{"StIdNr", i}, {"LNr", 1}, {"Var", i == 3 ? "" : "B"}});
    }
    Import(Lines(Line({{3, "901"}, {21, "D21"}}) + Line({{3, "902"}, {21, "H35"}}) +
                 Line({{3, "903"}, {21, "D21"}})),
           iaUpdate, "EntryIdNr");
    const QString all = Protokoll().join('\n');
    EXPECT_TRUE(
        all.contains("gedruckte Karten und Kombinationen in der neuen Kategorie nicht gelten|1"));
    EXPECT_TRUE(all.contains(QRegularExpression("     11\\b.*: H21 -> D21")));
}

TEST_F(EntryImport, TeamsThatSwapClassesSwapMaps) {
    for (const char* bahn : {"Lang", "Kurz"}) {
        WK.Add("Bahnen", {{"Bez", bahn}, {"AnzTb", 1}, {"AnzVar", 2}});
    }
    WK.Set("Kat", 1, {{"BahnNr1", 1}});
    WK.Add("Kat", {{"KatKurz", "D21"}, {"AnzL", 2}, {"BahnNr1", 2}});
    for (const int i : {1, 2}) {
        WK.Add("Teiln", {{"KatNr", i}, {"StartNr", 10 + i}, {"StBez", i == 1 ? "a" : "b"}});
        WK.Add("TeilnSt", {{"StIdNr", i}, {"LNr", 1}, {"Var", i == 1 ? "A" : "B"}});
    }
    Import(Lines(Line({{2, "11"}, {4, "a"}, {21, "D21"}}) + Line({{2, "12"}, {4, "b"}})), iaUpdate);
    EXPECT_THAT(Records("Teiln", {"KatNr"}), ElementsAre("2", "1"));
    EXPECT_EQ(WK.Value("TeilnSt", 1, "Var"), "B");
    EXPECT_EQ(WK.Value("TeilnSt", 2, "Var"), "A");
}

TEST_F(EntryImport, ProtocolShowsBothStartsIfATeamWithResultsChangesItsClass) {
    WK.Set("Kat", 1, {{"StartZ1", 0}});
    WK.Add("Kat", {{"KatKurz", "D21"},
                   {"AnzL", 2},
                   {"StartZ1", 5 * Zeit::Minute},
                   {"RestartZ2", 2 * Zeit::Stunde}});
    WK.Add("Teiln", {{"KatNr", 1}, {"StartNr", 11}, {"EntryIdNr", 901}, {"Ziel1", Zeit::Stunde}});
    Import(Lines(Line({{3, "901"}, {21, "D21"}})), iaUpdate, "EntryIdNr");
    EXPECT_TRUE(Protokoll().join('|').contains("H21 10:00:00 -> D21 10:05:00. Berechnen Sie"));
}
