// Tests which team an imported line means. The first import adds four teams with the ids 1 to 4.
// The last one has no runners.
#include "entries/import/QVRptMldImport.h"
#include "support/imports/ImportRun.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;

namespace {

// "1;Altdorf;H21;1;Abt Ann, Baer Bea": id, club, class, designation and runners.
struct TEntry {
    TEntry(const char* text) : Fields(QString(text).split(';')) {}
    QStringList Fields;
};

class TeamFinding : public ImportTest {
protected:
    TeamFinding() {
        for (const char* kat : {"H21", "D21"}) WK.Add("Kat", {{"KatKurz", kat}, {"AnzL", 3}});
        Import(Start);
    }

    // Returns an entry list. Each entry has its number in the list as a note. After the import, the
    // note shows which team got the entry.
    static QByteArray ListOf(const std::vector<TEntry>& entries) {
        QString list;
        int number = 0;
        for (const TEntry& entry : entries) {
            const QStringList& f = entry.Fields;
            list += QString("<TeamEntry><Id>%1</Id><Name>%2</Name><Organisation><Name>%3</Name>"
                            "</Organisation>")
                        .arg(f[0], f[3], f[1]);
            int leg = 0;
            for (const QString& runner : f[4].split(", ", Qt::SkipEmptyParts)) {
                list += QString("<TeamEntryPerson><Person><Name><Family>%1</Family><Given>%2"
                                "</Given></Name></Person><Leg>%3</Leg>%4</TeamEntryPerson>")
                            .arg(runner.section(' ', 0, 0), runner.section(' ', 1, 1))
                            .arg(++leg)
                            .arg(Cards.contains(runner)
                                     ? "<ControlCard>" + Cards[runner] + "</ControlCard>"
                                     : QString());
            }
            list += QString("<Class><Name>%1</Name></Class><Extensions><Note>%2</Note>"
                            "</Extensions></TeamEntry>")
                        .arg(f[2])
                        .arg(++number);
        }
        return "<EntryList iofVersion='3.0' creator='ORIS'>" + list.toUtf8() + "</EntryList>";
    }
    void Import(const std::vector<TEntry>& entries, int action = iaAddUpdate) {
        TImportHandler settings = Settings(2010015, XML(ListOf(entries)));
        settings.ImportAction = action;
        settings.ImportIdentField = "EntryIdNr";
        Run<TQVRptMldImportForm>(settings);
    }
    void ClearMarks() {
        for (int team = 1; team <= WK.Count("Teiln"); ++team) {
            WK.Set("Teiln", team, {{"Text1", ""}, {"Bezahlt", true}});
        }
    }
    // Returns the line number found for each team, or "-".
    QString Marks() const {
        return Records("Teiln", {"Text1"})
            .replaceInStrings(QRegularExpression("^$"), "-")
            .join(' ');
    }
    QStringList Teams() const { return Records("Teiln", {"KatNr", "ClubNr", "StBez"}); }
    QStringList Runners() const { return Records("TeilnSt", {"Name", "ChipNr"}, "StLNr"); }

    static inline QMap<QString, QString> Cards;
    const std::vector<TEntry> Start{"1;Altdorf;H21;1;Abt Ann, Baer Bea",
                                    "2;Altdorf;H21;2;Cott Cis, Dorn Dan",
                                    "3;Bern;H21;;Egli Eva, Frei Fay", "4;Cham;D21;;"};
};

} // namespace

TEST_F(TeamFinding, ANumberAloneDoesNotIdentifyATeam) {
    const struct {
        const char* What;
        std::vector<TEntry> Lines;
        const char* Teams;
    } cases[]{
        {"the same list", Start, "1 2 3 4"},
        {"after a withdrawal, with ids that count the lines",
         {"1;Altdorf;H21;2;Cott Cis, Dorn Dan", "2;Bern;H21;;Egli Eva, Frei Fay", "3;Cham;D21;;"},
         "- 1 2 3"},
        {"late entries that also count from 1",
         {"1;Altdorf;H21;;Gut Gil, Hof Han", "3;Cham;H21;;Iten Ida"},
         "- - - - 1 2"},
        {"all runners replaced", {"1;Altdorf;H21;1;Gut Gil, Hof Han"}, "1 - - -"},
        {"without the names, which are here", {"1;Altdorf;H21;1;", "3;Bern;H21;;"}, "1 - 2 -"},
        {"another class and designation", {"1;Altdorf;D21;5;Abt Ann, Baer Bea"}, "1 - - -"},
        {"another class and number", {"2;Altdorf;D21;1;Abt Ann, Gut Gil"}, "1 - - -"},
        {"another team in place of the club's only one", {"3;Bern;H21;;Iten Ida"}, "- - 1 -"},
        {"another club", {"3;Cham;H21;;Egli Eva, Frei Fay"}, "- - 1 -"},
        {"a name that two clubs have", {"7;Bern;H21;;Abt Ann, Gut Gil"}, "- - - - 1"},
        {"runners exchanged between two teams",
         {"1;Altdorf;H21;1;Abt Ann, Dorn Dan", "2;Altdorf;H21;2;Cott Cis, Baer Bea"},
         "1 2 - -"},
        {"a runner who has changed teams",
         {"1;Altdorf;H21;1;Gut Gil", "9;Altdorf;H21;5;Abt Ann"},
         "1 - - - 2"},
        {"a team that is in the list twice",
         {"1;Altdorf;H21;1;Abt Ann, Baer Bea", "9;Altdorf;H21;1;Abt Ann, Baer Bea"},
         "1 - - - 2"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.What);
        Import(Start, iaNeu);
        for (const QString& idNr : Records("Teiln", {"IdNr"})) {
            WK.Set("Teiln", idNr.toInt(), {{"Text1", ""}});
        }
        QFile::remove(WK.Verz() + "/Importe.txt"); // forgets the former list
        Import(c.Lines);
        EXPECT_EQ(Marks(), c.Teams) << Protokoll().join('\n').toStdString();
        EXPECT_THAT(Reasons(), testing::IsEmpty());
    }
}

// The first line may be a new team, or a team without runners.
TEST_F(TeamFinding, WithoutNumberAndDesignationTheRunnersIdentifyTheTeam) {
    const struct {
        TEntry First, Ann, Cis;
    } lists[]{
        {";;H21;;Gut Gil, Hof Han", ";;H21;;Abt Ann, Baer Bea", ";;H21;;Cott Cis, Dorn Dan"},
        {";Altdorf;H21;;", ";Altdorf;H21;;Abt Ann, Baer Bea", ";Altdorf;H21;;Cott Cis, Dorn Dan"},
    };
    for (const auto& [first, ann, cis] : lists) {
        Import({ann, cis}, iaNeu);
        QFile::remove(WK.Verz() + "/Importe.txt"); // forgets the former list
        Import({first, cis, ann});
        EXPECT_EQ(Marks(), "3 2 1") << first.Fields.join(';').toStdString();
    }
}

// --- Only the news ---

TEST_F(TeamFinding, DeskChangesAreKeptIfTheListHasNotChanged) {
    Cards = {{"Abt Ann", "501"}, {"Baer Bea", "502"}, {"Egli Eva", "503"}};
    Import(Start, iaNeu);
    const auto team = [this](int i) { return Records("Teiln", {"IdNr"})[i].toInt(); };
    const auto runner = [this](const char* name) { return WK.Find("TeilnSt", "Name", name); };
    WK.Set("Teiln", team(0), {{"KatNr", 2}, {"StBez", "Füchse"}});
    WK.Set("Teiln", team(1), {{"ClubNr", 2}});
    WK.Set("TeilnSt", runner("Baer"), {{"Name", "Neu"}, {"Vorname", "Nina"}, {"ChipNr", 777}});
    WK.Set("TeilnSt", runner("Egli"), {{"ChipNr", 888}});
    WK.Set("Club", 3, {{"Ort", "Cham-Hagendorn"}, {"Nat", "SUI"}});
    const int cis = runner("Cott"), dan = runner("Dorn"); // swaps two runners
    WK.Set("TeilnSt", cis, {{"Name", "Dorn"}, {"Vorname", "Dan"}});
    WK.Set("TeilnSt", dan, {{"Name", "Cott"}, {"Vorname", "Cis"}});
    const QStringList teams = Teams(), runners = Runners(), clubs = Records("Club");
    for (int i = 0; i < 2; ++i) {
        Import(Start);
        EXPECT_EQ(Teams(), teams);
        EXPECT_EQ(Runners(), runners);
        EXPECT_EQ(Records("Club"), clubs);
    }

    // Changes in the list are applied, and named in the protocol.
    Cards["Egli Eva"] = "504";
    std::vector<TEntry> list = Start;
    list[0] = "1;Altdorf;H21;1;Abt Ann, Gut Gil";
    list[1] = "2;Altdorf;D21;2;Cott Cis, Dorn Dan";
    Import(list);
    EXPECT_THAT(Teams(), ElementsAre("2|1|Füchse", "2|2|2", "1|2|", "2|3|"));
    EXPECT_THAT(Protokoll(),
                IsSupersetOf({"Staffeln: Kategorie geaendert|1||", "     Bern 2 (H21): H21 -> D21",
                              "     Altdorf Füchse (D21) / 2: Neu Nina (Gut Gil)",
                              "     Bern (H21) / 1: Egli Eva: 888 -> 504"}));

    // iaUpdate applies all data of the list.
    Import(Start, iaUpdate);
    const QString question = ShownBoxes().last();
    EXPECT_TRUE(question.contains("Es gilt alles, was die Datei sagt"));
    EXPECT_TRUE(question.contains("1 Verein, ")) // without the renamed club
        << question.toStdString();
    EXPECT_THAT(Teams(), ElementsAre("1|1|1", "1|1|2", "1|2|", "2|3|"));
    Cards = {};
}

// The first team in the list is new, so all others have other numbers than before.
TEST_F(TeamFinding, DeskChangesAreKeptAfterAnImportThatDeletesFirst) {
    std::vector<TEntry> list = Start;
    list.insert(list.begin(), "9;Davos;H21;3;Gut Gil");
    Import(list, iaNeu);
    for (const QString& idNr : Records("Teiln", {"IdNr"})) {
        WK.Set("Teiln", idNr.toInt(), {{"StBez", "Desk " + idNr}});
    }
    const QStringList teams = Teams();
    Import(list);
    EXPECT_EQ(Teams(), teams);
}

// --- The program's own lists ---

TEST_F(TeamFinding, OwnListsAreAppliedCompletely) {
    for (int team = 1; team <= 4; ++team) WK.Set("Teiln", team, {{"StartNr", 10 + team}});
    WK.Set("TeilnSt", 1, {{"ChipNr", 501}, {"MietChip", false}});
    const auto line = [](const char* startNr, const char* club, const char* bez,
                         const char* first) {
        return QByteArray(";") + startNr + ";;" + bez + ";;;;;;;;;;;;" + club +
               ";;;;;H21;;;;;;;;;;;0;1;;" + first + ";;;;;;;;;;;\r\n";
    };
    const auto import = [&](const QByteArray& lines, int action = iaAddUpdate) {
        TImportHandler settings = Settings(2010015, CSV("QV0001_V12;\r\n" + lines), "QV0001_V12");
        settings.ImportAction = action;
        Run<TQVRptMldImportForm>(settings);
    };
    // Swaps two bib numbers and adds a new one.
    import(line("12", "Altdorf", "1", "Abt;Ann") + line("11", "Altdorf", "2", "Cott;Cis") +
           line("50", "Bern", "", "Egli;Eva"));
    EXPECT_TRUE(ShownBoxes().last().contains("3 Startnummern, 1 Chipnummer"));
    EXPECT_THAT(Records("Teiln", {"StartNr"}), ElementsAre("12", "11", "50", "14"));
    EXPECT_THAT(Protokoll(), Contains("     13 Bern (H21): 13 -> 50"));
    EXPECT_THAT(Protokoll(), Contains("     11 Altdorf 1 (H21) / 1: Abt Ann: 501 -> -"));

    // Replaces a whole team, and uses another team's bib number.
    import(line("12", "Altdorf", "1", "Gut;Gil") + line("14", "Bern", "", "Egli;Eva"));
    EXPECT_TRUE(ShownBoxes().last().contains("1 Laeufername"));
    EXPECT_THAT(Records("Teiln", {"StartNr"}), ElementsAre("12", "11", "14", "14"));
    EXPECT_EQ(WK.Value("TeilnSt", 1, "Name"), "Gut");
    EXPECT_THAT(Protokoll(), Contains("Staffeln: doppelte Startnummern|1||"));

    // A vacant place has no first name.
    import(line("12", "Altdorf", "1", "N.N.;"));
    EXPECT_EQ(WK.Value("TeilnSt", 1, "Name"), "N.N.");
    EXPECT_EQ(WK.Value("TeilnSt", 1, "Vorname").toString(), "");

    // Replaces a whole team again, in a list without bib numbers.
    import(line("", "Altdorf", "2", "Hof;Han"));
    EXPECT_EQ(WK.Value("TeilnSt", 4, "Name"), "Hof");
    EXPECT_EQ(WK.Count("Teiln"), 4);
    import(line("", "Altdorf", "2", "Iten;Ida"), iaAdd); // the list may come from another PC
    EXPECT_EQ(WK.Count("Teiln"), 5);

    // Without a designation, only the runners distinguish a club's second team from the first.
    import(line("", "Bern", "", "Jost;Jan"));
    EXPECT_EQ(WK.Count("Teiln"), 6);
}

// The list was exported before the draw.
TEST_F(TeamFinding, TheQuestionNamesStartNumbersThatAnOwnListDeletes) {
    for (int team = 1; team <= 4; ++team) WK.Set("Teiln", team, {{"StartNr", 10 + team}});
    TImportHandler settings =
        Settings(2010015, CSV("QV0001_V12;\r\n;;1;1;;;;;;;;;;;;Altdorf;;;;;H21\r\n"), "QV0001_V12");
    settings.ImportIdentField = "EntryIdNr";
    Run<TQVRptMldImportForm>(settings);
    EXPECT_TRUE(ShownBoxes().last().contains("1 Startnummer."));
    EXPECT_THAT(Records("Teiln", {"StartNr"}), ElementsAre("", "12", "13", "14"));
}

// A club has typed the list. Its columns are missing behind the class, or empty.
TEST_F(TeamFinding, TheQuestionNamesAllDataThatAnOwnListClears) {
    WK.Set("Teiln", 1, {{"StartNr", 11}, {"Text1", "Zelt"}});
    for (const int runner : {1, 2}) WK.Set("TeilnSt", runner, {{"Jgg", 1987}, {"DBIdNr", "A7"}});
    const QByteArray team = ";1;;;;;;;;;;;;Altdorf;;;;;H21";
    const QByteArray runners = QByteArray(12, ';') + "1;;Abt;Ann" + QByteArray(12, ';') +
                               "2;;Baer;Bea" + QByteArray(10, ';');
    const auto questionFor = [&](const QByteArray& line) {
        Run<TQVRptMldImportForm>(Settings(2010015, CSV("QV0001_V12;\n" + line), "QV0001_V12"));
        return ShownBoxes().last().toStdString();
    };
    EXPECT_THAT(questionFor(";11;1" + team), testing::Not(testing::HasSubstr("leert")));
    EXPECT_THAT(questionFor(";11;" + team + runners),
                testing::HasSubstr("leert: 2 Jahrgaenge, 4 andere Felder"));

    // A new year of birth doesn't hide that another one is cleared.
    WK.Set("TeilnSt", 1, {{"Jgg", 1987}});
    EXPECT_THAT(questionFor(";11;" + team + QByteArray(runners).replace("Bea;", "Bea;1990")),
                testing::HasSubstr("leert: 1 Jahrgang."));
}

// The question is repeated only if another PC has changed data that the import would replace.
TEST_F(TeamFinding, TheQuestionIsRepeatedIfDataToBeReplacedHaveChanged) {
    const auto ask = [this](const std::function<void()>& meanwhile) {
        for (int team = 1; team <= 4; ++team) WK.Set("Teiln", team, {{"StartNr", {}}});
        WK.Set("Teiln", 1, {{"StartNr", 11}});
        TImportHandler settings = Settings(
            2010015,
            CSV("QV0001_V12;\r\n;;1;1;;;;;;;;;;;;Altdorf;;;;;H21\r\n;;3;;;;;;;;;;;;;Bern;;;;;H21"),
            "QV0001_V12");
        settings.ImportIdentField = "EntryIdNr";
        InNextDialog([&](TZNForm* box) {
            meanwhile();
            Press(box, "Left", "Enter");
        });
        ShownBoxes();
        Open<TQVRptMldImportForm>(settings);
        return ShownBoxes();
    };
    EXPECT_EQ(ask([] {}).size(), 1);
    EXPECT_EQ(ask([this] { WK.Set("Teiln", 4, {{"StartNr", 14}}); }).size(), 1);
    EXPECT_THAT(Records("Teiln", {"StartNr"}), ElementsAre("", "", "", "14"));
    const QStringList boxes = ask([this] {
        WK.Set("Teiln", 3, {{"StartNr", 13}});
        AnswerNextBox("Nein");
    });
    EXPECT_TRUE(boxes.last().startsWith("Die Daten wurden inzwischen geaendert."));
    EXPECT_TRUE(boxes.last().contains("2 Startnummern"));
    EXPECT_EQ(WK.Value("Teiln", 1, "StartNr"), 11);
}

// To count the changes, the import is run and rolled back.
TEST_F(TeamFinding, DecliningTheImportChangesNoFile) {
    WK.Set("TeilnSt", 1, {{"AdressIdNr", WK.Add("Adress", {{"Ort", "Cham"}})}});
    const auto files = [this] {
        std::map<QString, QByteArray> contents;
        const QDir folder(WK.Verz());
        for (const QString& name : folder.entryList(QDir::Files)) {
            if (!name.endsWith(".lck")) contents[name] = ReadWholeFile(folder.filePath(name));
        }
        return contents;
    };
    const auto before = files();
    std::vector<TEntry> list = Start;
    list[0] = "1;Zug;D21;2;Neu Nina, Abt Ann, Baer Bea";
    list.push_back("9;Davos;D21;;Graf Gil");
    const QByteArray own =
        "QV0001_V12;\r\n;;1;1;;;;;;;;;;;;Altdorf;;;;;H21;;;;;;;;;;;0;1;;Neu;Nina\r\n"
        ";;9;;;;;;;;;;;;;Davos;;;;;D21;;;;;;;;;;;0;1;;Graf;Gil\r\n";
    for (const QString& file : {XML(ListOf(list)), CSV(own)}) {
        TImportHandler settings = Settings(2010015, file, "QV0001_V12");
        settings.ImportAction = file.endsWith(".xml") ? iaUpdate : iaAddUpdate;
        settings.ImportIdentField = "EntryIdNr";
        AnswerNextBox("Nein");
        Open<TQVRptMldImportForm>(settings);
        EXPECT_TRUE(ShownBoxes().last().contains("Laeufername")) << file.toStdString();
        for (const auto& [name, content] : files()) {
            EXPECT_TRUE(before.contains(name) && before.at(name) == content) << name.toStdString();
        }
    }
}

// --- Names of other scripts ---

TEST_F(TeamFinding, TeamsOfACyrillicClubStayTogether) {
    const std::vector<TEntry> list{"21;Азимут;H21;1;Жуков Юрий", "22;Азимут;H21;2;Петров Иван",
                                   "23;漢字;H21;;漢 字"};
    for (int i = 0; i < 2; ++i) {
        Import(list);
        EXPECT_EQ(WK.Count("Teiln"), 7);
        EXPECT_THAT(Records("Club", {"Ort"}), ElementsAre("Altdorf", "Bern", "Cham", "Azimut"));
        EXPECT_THAT(Runners(), Contains("Zhukov|"));
        EXPECT_THAT(Protokoll(), Contains("     漢字"));
    }
}
