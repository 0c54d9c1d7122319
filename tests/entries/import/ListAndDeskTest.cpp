// Checks which changes win if both the desk and an imported list have changed a team since the last
// import.
#include "data/rules/StaffelTables.h"
#include "entries/import/QVRptMldImport.h"
#include "entries/import/runners/QVRptMldImportStrecken.h"
#include "entries/rules/XtraLaeufer.h"
#include "support/imports/ImportRun.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;

namespace {

struct TPerson {
    QString Name, Vorname; // tests identify runners by first name; surnames change
    int Chip = 0;          // 0: not in the list
};

struct TEntry {
    int Id = 45;
    QString Club = "Altdorf", Kat = "H21", Bez;
    std::vector<TPerson> Runners;
    QString ClubId;
};

const std::vector<TPerson> Runners{
    {"Winkler", "Willi", 501}, {"Pohl", "Petra", 502}, {"Zoeller", "Zoe", 503}};

class ListAndDesk : public ImportTest {
protected:
    ListAndDesk() {
        for (const char* kat : {"H21", "D21"}) {
            WK.Add("Kat", {{"KatKurz", kat}, {"AnzL", 3}, {"Startgeld", 36}});
        }
        WK.Add("Kat", {{"KatKurz", "H14"}, {"AnzL", 2}});
        WK.Add("Club", {{"ClubNr", VakantClubNr}, {"Ort", "Vakant"}});
        WK.Add("Club", {{"ClubNr", 9}, {"Ort", "Bern"}});
    }

    static QByteArray ListOf(const std::vector<TEntry>& entries) {
        QString list;
        for (const TEntry& entry : entries) {
            list += QString("<TeamEntry><Id>%1</Id><Name>%2</Name><Organisation><Id>%3</Id><Name>%4"
                            "</Name></Organisation>")
                        .arg(entry.Id)
                        .arg(entry.Bez, entry.ClubId, entry.Club);
            int leg = 0;
            for (const TPerson& runner : entry.Runners) {
                ++leg;
                if (runner.Name.isEmpty()) continue; // no runner on this leg
                const QString card = runner.Chip > 0 ? QString::number(runner.Chip) : QString();
                list += QString("<TeamEntryPerson><Person><Name><Family>%1</Family><Given>%2"
                                "</Given></Name></Person><Leg>%3</Leg><ControlCard>%4"
                                "</ControlCard></TeamEntryPerson>")
                            .arg(runner.Name, runner.Vorname)
                            .arg(leg)
                            .arg(card);
            }
            list += "<Class><Name>" + entry.Kat + "</Name></Class></TeamEntry>";
        }
        return "<EntryList iofVersion='3.0' creator='ORIS'>" + list.toUtf8() + "</EntryList>";
    }
    void Import(const std::vector<TEntry>& entries, int action = iaAddUpdate) {
        ImportList(ListOf(entries), action);
    }
    void ImportList(const QByteArray& list, int action) {
        TImportHandler settings = Settings(2010015, XML(list));
        settings.ImportAction = action;
        settings.ImportIdentField = "EntryIdNr";
        Run<TQVRptMldImportForm>(settings);
    }
    void ImportWithIds(const std::vector<TPerson>& runners) { // the first names
        QString list = ListOf({{.Runners = runners}});
        static const QRegularExpression person("<Person>(.*?<Given>)(\\w+)");
        ImportList(list.replace(person, "<Person><Id>\\2</Id>\\1\\2").toUtf8(), iaAddUpdate);
    }
    void ImportNames(const std::vector<TEntry>& entries, const char* city = "") {
        QByteArray list = ListOf(entries);
        if (*city) {
            list.replace("</Person>",
                         QByteArray("<Address><City>") + city + "</City></Address></Person>");
        }
        TImportHandler settings = Settings(2150001, XML(list));
        settings.ImportIdentField = "EntryIdNr";
        Run<TQVRptMldImportStreckenForm>(settings);
    }

    // --- At the desk ---

    int RunnerOf(const QString& vorname, int team = 1) const {
        TKarteiTable runners = WK.Table("TeilnSt");
        runners.Open();
        EXPECT_TRUE(runners.Locate("StIdNr;Vorname", QVariantList{team, vorname}));
        return runners.FieldByName("IdNr").AsInteger();
    }
    void SetRunner(const QString& vorname, const Competition::TValues& values, int team = 1) const {
        WK.Set("TeilnSt", RunnerOf(vorname, team), values);
    }
    void Swap(const QString& vorname, int lNr, int team = 1) const {
        TStaffelTables staffeln(WK.Daten());
        TTableTransaction transaction = staffeln.Begin();
        SwapLaeuferAndUnusedChips(staffeln, RunnerOf(vorname, team), lNr);
        transaction.Commit();
    }
    void Withdraw(int team) const {
        TStaffelTables staffeln(WK.Daten());
        TKarteiTable kats = WK.Table("Kat");
        kats.Open();
        TTableTransaction transaction = staffeln.Begin();
        staffeln.Teiln.Locate(Teiln::IdNr, team);
        kats.Locate(Kat::KatNr, staffeln.Teiln.FieldByName(Teiln::KatNr).Value());
        ConvertTeamToVakantPlace(staffeln, kats);
        transaction.Commit();
    }

    // Returns each team's runners in the order of their legs: "Willi 501, Petra 502*, Zoe". A star
    // marks a rented card.
    std::map<int, QString> Teams() const {
        std::map<int, QStringList> teams;
        for (const QString& record :
             Records("TeilnSt", {"StIdNr", "Name", "Vorname", "ChipNr", "MietChip"}, "StLNr")) {
            const QStringList f = record.split('|');
            const QString name = f[2].isEmpty() ? f[1] : f[2];
            teams[f[0].toInt()] += (name + ' ' + f[3] + (f[4] == "true" ? "*" : "")).trimmed();
        }
        std::map<int, QString> texts;
        for (const auto& [team, runners] : teams) texts[team] = runners.join(", ");
        return texts;
    }
    QString Team(int team = 1) const { return Teams()[team]; }
    QStringList Everything() const { return Records("Teiln") + Records("TeilnSt"); }
};

QMap<QString, QString> CardsOf(const QString& team) { // "501*", by first name
    QMap<QString, QString> cards;
    for (const QString& runner : team.split(", ")) {
        cards[runner.section(' ', 0, 0)] = runner.section(' ', 1);
    }
    return cards;
}

} // namespace

// Combines each change of the desk with each change of the list, in a team of its own.
TEST_F(ListAndDesk, RunnersKeepTheirCardsWhateverListAndDeskHaveChanged) {
    const Competition::TValues rented{{"ChipNr", 900}, {"MietChip", true}};
    const Competition::TValues nina{{"Name", "Neu"}, {"Vorname", "Nina"}, {"ChipNr", 888}};
    const std::vector<std::pair<QString, std::function<void(int team)>>> desk{
        {"nothing", [](int) {}},
        {"order", [&](int team) { Swap("Willi", 2, team); }},
        {"order of all", [&](int team) { Swap("Willi", 3, team), Swap("Willi", 2, team); }},
        {"card",
         [&](int team) {
             SetRunner("Willi", {{"ChipNr", 777}}, team);
         }},
        {"rented card", [&](int team) { SetRunner("Willi", rented, team); }},
        {"rented card and order",
         [&](int team) { SetRunner("Willi", rented, team), Swap("Willi", 2, team); }},
        {"name",
         [&](int team) {
             SetRunner("Willi", {{"Name", "Winkler-Meier"}}, team);
         }},
        {"replacement", [&](int team) { SetRunner("Petra", nina, team); }},
        {"replacement and order",
         [&](int team) { SetRunner("Petra", nina, team), Swap("Nina", 1, team); }},
        {"class",
         [&](int team) {
             WK.Set("Teiln", team, {{"KatNr", 2}});
         }},
        {"withdrawal", [&](int team) { Withdraw(team); }},
    };
    const TPerson dora{"Dorn", "Dora", 601};
    const auto &willi = Runners[0], &petra = Runners[1], &zoe = Runners[2];
    const std::vector<std::pair<QString, TEntry>> lists{
        {"nothing", {.Runners = Runners}},
        {"order", {.Runners = {petra, willi, zoe}}},
        {"order of all", {.Runners = {zoe, willi, petra}}},
        {"card", {.Runners = {{"Winkler", "Willi", 555}, petra, zoe}}},
        {"name", {.Runners = {willi, petra, {"Zeller", "Zoe", 503}}}},
        {"replacement", {.Runners = {dora, petra, zoe}}},
        {"replacement and order", {.Runners = {petra, dora, zoe}}},
        {"replacement with his card", {.Runners = {{"Dorn", "Dora", 501}, petra, zoe}}},
        {"class", {.Kat = "D21", .Runners = Runners}},
        {"order and a shorter class", {.Kat = "H14", .Runners = {zoe, willi}}},
        {"nobody instead", {.Runners = {willi, {"N.N.", ""}, zoe}}},
    };
    // Gives runners different surnames in each team.
    const auto ofTeam = [](int team, TEntry entry) {
        entry.Id = team;
        entry.Club = QString("Verein %1").arg(team);
        for (TPerson& runner : entry.Runners) {
            if (!runner.Vorname.isEmpty()) runner.Name += QString::number(team);
        }
        return entry;
    };
    std::vector<TEntry> first, second;
    for (std::size_t i = 0; i < desk.size(); ++i) {
        for (const auto& [news, list] : lists) {
            const int team = static_cast<int>(first.size()) + 1;
            first.push_back(ofTeam(team, {.Runners = Runners}));
            second.push_back(ofTeam(team, list));
        }
    }
    const int teams = static_cast<int>(first.size());
    Import(first);
    for (const auto& [team, runners] : Teams()) {
        ASSERT_EQ(runners, "Willi 501, Petra 502, Zoe 503");
        desk[(team - 1) / lists.size()].second(team);
    }
    std::map<int, QString> before = Teams();
    const QStringList teamsBefore = Records("Teiln");
    Import(second);
    std::map<int, QString> after = Teams();
    const QStringList teamsAfter = Records("Teiln");
    EXPECT_EQ(teamsAfter.size(), teams);
    EXPECT_THAT(Reasons(), testing::Each(QString(KeptRentedChipText)));
    for (int team = 1; team <= teams; ++team) {
        const QString& change = desk[(team - 1) / lists.size()].first;
        const auto& [news, list] = lists[(team - 1) % lists.size()];
        SCOPED_TRACE(QString("desk: %1, list: %2: %3 -> %4")
                         .arg(change, news, before[team], after[team])
                         .toStdString());
        if (news == "nothing" || change == "withdrawal") {
            EXPECT_EQ(after[team], before[team]);
            EXPECT_EQ(teamsAfter[team - 1], teamsBefore[team - 1]);
            continue;
        }
        if (change == "nothing") {
            QStringList expected;
            for (const TPerson& runner : list.Runners) {
                const bool isNobody = runner.Vorname.isEmpty();
                expected += isNobody ? "N.N." : runner.Vorname + ' ' + QString::number(runner.Chip);
            }
            EXPECT_EQ(after[team], expected.join(", "));
        }
        const QMap<QString, QString> cardsBefore = CardsOf(before[team]),
                                     cardsAfter = CardsOf(after[team]);
        EXPECT_EQ(cardsAfter.size(), after[team].count(',') + 1) << "somebody is doubled";
        for (const TPerson& runner : list.Runners) {
            if (!cardsBefore.contains(runner.Vorname)) continue;
            const bool isNews = runner.Chip == 555 && !cardsBefore[runner.Vorname].contains('*');
            EXPECT_EQ(cardsAfter.value(runner.Vorname, "missing"),
                      isNews ? "555" : cardsBefore[runner.Vorname]);
        }
        if (news.startsWith("replacement")) {
            const QString card = news.endsWith("his card") ? "501" : "601";
            EXPECT_EQ(cardsAfter.value("Dora"), change.startsWith("rented") ? "900*" : card);
        }
    }
}

// --- Runners ---

TEST_F(ListAndDesk, RunnersTakeTheirCardsToAnotherLeg) {
    for (const bool hasCards : {true, false}) {
        std::vector<TPerson> runners = Runners;
        for (TPerson& runner : runners) runner.Chip = hasCards ? runner.Chip : 0;
        Import({{.Runners = runners}}, iaNeu);
        const int team = Teams().begin()->first;
        SetRunner("Willi", {{"ChipNr", 900}, {"MietChip", true}}, team);
        SetRunner("Petra", {{"ChipNr", 777}}, team);
        std::swap(runners[0], runners[1]);
        Import({{.Runners = runners}});
        EXPECT_EQ(Team(team).section(", ", 0, 1), "Petra 777, Willi 900*");
        EXPECT_THAT(Protokoll(),
                    IsSupersetOf({"Laeufers: Geaendert|2||",
                                  "     Altdorf (H21) / 1: Winkler Willi -> Pohl Petra"}));
    }
}

TEST_F(ListAndDesk, RunnersWithCorrectedNamesChangeLegs) {
    Import({{.Runners = Runners}});
    for (const char* vorname : {"Willi", "Petra"}) SetRunner(vorname, {{"Name", "Wyss"}});
    Import({{.Runners = {Runners[1], Runners[2], Runners[0]}}});
    EXPECT_EQ(Team(), "Petra 502, Zoe 503, Willi 501");
}

TEST_F(ListAndDesk, ANewRunnerGetsTheLegOfTheOneHeReplaces) {
    Import({{.Runners = Runners}});
    Swap("Willi", 2);
    const TPerson dorn{"Dorn", "Dora", 601};
    Import({{.Runners = {dorn, Runners[1], Runners[2]}}});
    EXPECT_EQ(Team(), "Petra 502, Dora 601, Zoe 503");
}

// The desk has swapped two runners between teams. The list replaces one of them.
TEST_F(ListAndDesk, ARunnerEnteredAtTheDeskIsKept) {
    TEntry other{.Id = 46, .Runners = {{"Graf", "Gil", 701}, {"Hof", "Han"}, {"Iten", "Ida"}}};
    Import({{.Runners = Runners}, other});
    SetRunner("Willi", {{"Name", "Graf"}, {"Vorname", "Gil"}, {"ChipNr", 701}});
    SetRunner("Gil", {{"Name", "Winkler"}, {"Vorname", "Willi"}, {"ChipNr", 501}}, 2);
    Import({{.Runners = {{"Dorn", "Dora", 601}, Runners[1], Runners[2]}}, other});
    EXPECT_EQ(Team(1), "Gil 701, Petra 502, Zoe 503");
    EXPECT_EQ(Team(2).section(", ", 0, 0), "Willi 501");
    EXPECT_THAT(Protokoll(),
                IsSupersetOf({"Laeufers: hier geaendert, bleibt|1||",
                              "     Altdorf (H21) / 1: Graf Gil (Dorn Dora, Chipnr 601)"}));
    other.Runners[0].Chip = 702;
    Import({{.Runners = Runners}, other});
    EXPECT_THAT(Protokoll(),
                Contains("     Altdorf (H21) / 1: Winkler Willi (Graf Gil, Chipnr 702)"));
}

// The desk has swapped the names of two runners, but not their cards.
TEST_F(ListAndDesk, ATeammateWithTheSameFirstNameIsReplaced) {
    TEntry entry{.Runners = {{"Roth", "Anna", 501}, {"Wyss", "Anna", 502}, Runners[2]}};
    Import({entry});
    const int roth = WK.Find("TeilnSt", "Name", "Roth"), wyss = WK.Find("TeilnSt", "Name", "Wyss");
    WK.Set("TeilnSt", roth, {{"Name", "Wyss"}});
    WK.Set("TeilnSt", wyss, {{"Name", "Roth"}});
    entry.Runners = {entry.Runners[0], {"Kern", "Kai"}, {"Graf", "Gil"}};
    Import({entry});
    EXPECT_EQ(Team(), "Kai, Anna 502, Gil");
}

// Returns an entry with each runner's leg and his order on the leg.
static QByteArray EntryWithExtras(int id, const std::map<QByteArray, std::array<int, 2>>& runners) {
    QByteArray entry = "<TeamEntry><Id>" + QByteArray::number(id) + "</Id>";
    for (const auto& [name, place] : runners) {
        entry += "<TeamEntryPerson><Person><Name><Family>" + name +
                 "</Family></Name></Person><Leg>" + QByteArray::number(place[0]) +
                 "</Leg><LegOrder>" + QByteArray::number(place[1]) +
                 "</LegOrder></TeamEntryPerson>";
    }
    return entry + "<Class><Name>H21</Name></Class></TeamEntry>";
}

TEST_F(ListAndDesk, ExtraRunnersCanChangeLegs) {
    WK.Set("Kat", 1, {{"Xtra2", true}});
    const auto import = [this](const QByteArray& entries) {
        ImportList("<EntryList iofVersion='3.0'>" + entries + "</EntryList>", iaAddUpdate);
    };
    import(EntryWithExtras(45, {{"Abt", { 1, 1 }}, {"Baer", { 2, 1 }}, { "Cott", { 2, 2 } }}));
    EXPECT_EQ(Team(), "Abt, N.N., N.N., Baer, Cott");
    WK.Set("TeilnSt", WK.Find("TeilnSt", "Name", "Cott"), {{"ChipNr", 900}});
    import(EntryWithExtras(45, {{"Cott", { 1, 1 }}, {"Baer", { 2, 1 }}, { "Abt", { 2, 2 } }}));
    EXPECT_EQ(Team(), "Cott 900, N.N., N.N., Baer, Abt");
}

// Another day's list was imported by mistake.
TEST_F(ListAndDesk, AddressesThatWereDeletedCanBeImportedAgain) {
    const std::vector<TEntry> right{{.Runners = Runners}};
    Import(right);
    ImportNames(right, "Cham");
    Import({{.Runners = {{"Graf", "Gil"}, {"Frei", "Finn"}, {"Zoeller", "Zoe"}}}});
    EXPECT_EQ(WK.Count("Adress"), 1);
    Import(right);
    ImportNames(right, "Cham");
    EXPECT_THAT(Records("Adress", {"Name", "Ort"}),
                testing::UnorderedElementsAre("Winkler|Cham", "Pohl|Cham", "Zoeller|Cham"));
}

// Some lists contain no addresses. If a club was created from such a list, the next list adds its
// address.
TEST_F(ListAndDesk, AClubWithoutAnAddressGetsTheListsAddress) {
    QByteArray list = ListOf({{.Runners = Runners}});
    list.replace("</Organisation>", "<Address><City>Cham</City></Address></Organisation>");
    ImportList(list, iaAddUpdate);
    WK.Table("Adress").EmptyTable();
    WK.Set("Club", WK.Find("Club", "Ort", "Altdorf"), {{"AdressIdNr1", {}}});
    ImportList(list, iaAddUpdate);
    EXPECT_THAT(Records("Adress", {"Ort"}), ElementsAre("Cham"));
}

TEST_F(ListAndDesk, AddressesGetTheCorrectedName) {
    Import({{.Runners = Runners}});
    ImportNames({{.Runners = Runners}}, "Cham");
    ImportNames({{.Runners = {{"Winkel", "Willi", 501}, Runners[1], Runners[2]}}}, "Zug");
    Import({{.Runners = {{"Winkel", "Willi", 501}, {"Pohle", "Petra", 502}, Runners[2]}}});
    EXPECT_THAT(Records("Adress", {"Name", "Ort"}),
                ElementsAre("Winkel|Zug", "Pohle|Zug", "Zoeller|Zug"));
}

TEST_F(ListAndDesk, ACardRentedForAVacantPlaceGoesToItsRunner) {
    Import({{.Runners = {{"N.N.", ""}, Runners[1], Runners[2]}}});
    WK.Set("TeilnSt", 1, {{"ChipNr", 900}, {"MietChip", true}});
    Import({{.Runners = Runners}});
    EXPECT_EQ(Team(), "Willi 900*, Petra 502, Zoe 503");
}

// If a runner is replaced, the rented card goes to the new runner. So two runners with the same
// rented card aren't the same person.
TEST_F(ListAndDesk, ARelativeWithTheSameRentedCardDoesNotGetTheAddress) {
    Import({{.Runners = {{"Winkler", "Willi"}, {"Pohl", "Petra"}, {"Zoeller", "Zoe"}}}});
    SetRunner(
        "Willi",
        {{"ChipNr", 900}, {"MietChip", true}, {"AdressIdNr", WK.Add("Adress", {{"Ort", "Cham"}})}});
    Import({{.Runners = {{"Winkler", "Nora"}, {"Pohl", "Petra"}, {"Zoeller", "Zoe"}}}});
    EXPECT_EQ(Team(), "Nora 900*, Petra, Zoe");
    EXPECT_EQ(WK.Count("Adress"), 0);
}

// The desk may swap names without swapping cards.
TEST_F(ListAndDesk, TheCardOfARelativeWithAnotherIdIdentifiesNobody) {
    const TPerson petra{"Gut", "Petra", 501}, dora{"Baer", "Dora", 502}, ida{"Gut", "Ida", 503};
    ImportWithIds({petra, dora, ida});
    SetRunner("Petra", {{"Name", "Frei"}, {"Vorname", "Eva"}, {"DBIdNr", {}}, {"ChipNr", 504}});
    SetRunner("Ida", {{"Vorname", "Petra"}, {"DBIdNr", "Petra"}});
    ImportWithIds({{"Koehler", "Kim", 505}, dora, ida}); // replaces Petra
    EXPECT_EQ(Team(), "Eva 504, Dora 502, Kim 505");
}

TEST_F(ListAndDesk, ARelativeEnteredAtTheDeskStaysWhenTheListRenamesTheRunner) {
    Import({{.Runners = {{"Baer", "Mia", 501}}}});
    SetRunner("Mia", {{"Vorname", "Carla"}});
    Import({{.Runners = {{"Baer-Kern", "Mia", 501}}}});
    EXPECT_EQ(WK.Value("TeilnSt", RunnerOf("Carla"), "Name"), "Baer");
}

TEST_F(ListAndDesk, ANamesakeDoesNotGetTheFormerRunnersCard) {
    Import({{.Runners = Runners}});
    Import({{.Runners = {{"Winkler", "Dora"}, {"Graf", "Petra"}, Runners[2]}}});
    EXPECT_EQ(Team(), "Dora, Petra, Zoe 503");
}

TEST_F(ListAndDesk, ANewRunnerDoesNotGetTheFormerRunnersFirstName) {
    Import({{.Runners = Runners}});
    Import({{.Runners = {{"TBA", ""}, Runners[1], Runners[2]}}});
    EXPECT_THAT(Records("TeilnSt", {"Name", "Vorname", "ChipNr"}), Contains("TBA||"));
}

// Father and son are distinguished by their cards. Max runs two legs.
TEST_F(ListAndDesk, NamesakesInATeamKeepTheirLegs) {
    const TPerson father{"Huber", "Josef", 601}, son{"Huber", "Josef", 602},
        max{"Kern", "Max", 603};
    Import({{.Runners = {father, Runners[1], son}},
            {.Id = 46, .Club = "Cham", .Runners = {max, Runners[0], max}}});
    EXPECT_EQ(Team(1), "Josef 601, Petra 502, Josef 602");
    EXPECT_EQ(Team(2), "Max 603, Willi 501, Max 603");
    SetRunner("Petra", {{"Vorname", "Paula"}});
    Import({{.Runners = {son, Runners[1], father}},
            {.Id = 46, .Club = "Cham", .Runners = {max, max, Runners[0]}}});
    EXPECT_EQ(Team(1), "Josef 602, Paula 502, Josef 601");
    EXPECT_EQ(Team(2), "Max 603, Max 603, Willi 501");
}

// The fourth runner is a substitute, or the class has too few legs.
TEST_F(ListAndDesk, ARunnerWithoutALegIsAddedWhenTheClassGetsOne) {
    std::vector<TPerson> runners = Runners;
    runners.push_back({"Ersatz", "Erna", 509});
    Import({{.Runners = runners}});
    SetRunner("Petra", {{"Name", "Neu"}, {"Vorname", "Nina"}, {"ChipNr", 888}});
    Import({{.Runners = runners}});
    EXPECT_EQ(Team(), "Willi 501, Nina 888, Zoe 503");
    WK.Set("Kat", 1, {{"AnzL", 4}});
    Import({{.Runners = runners}});
    EXPECT_EQ(Team(), "Willi 501, Nina 888, Zoe 503, Erna 509");
}

TEST_F(ListAndDesk, ASubstituteAndARunnerSwapPlaces) {
    const TPerson erna{"Ersatz", "Erna", 509}, nobody;
    const auto& [willi, petra, zoe] = std::tie(Runners[0], Runners[1], Runners[2]);
    for (const TPerson& other : {erna, nobody, erna}) {
        Import({{.Runners = {willi, petra, zoe, erna}}});
        EXPECT_EQ(Team(), "Willi 501, Petra 502, Zoe 503");
        Import({{.Runners = {willi, other, zoe, petra}}});
        EXPECT_EQ(Team().section(", ", 1, 1), other.Chip > 0 ? "Erna 509" : "N.N.");
    }
}

TEST_F(ListAndDesk, ASubstituteEnteredAtTheDeskIsKept) {
    std::vector<TPerson> runners = Runners;
    runners.push_back({"Ersatz", "Erna", 509});
    Import({{.Runners = runners}});
    SetRunner("Petra", {{"Name", "Ersatz"}, {"Vorname", "Erna"}, {"ChipNr", 917}});
    for (int day = 0; day < 2; ++day) {
        Import({{.Runners = runners}});
        EXPECT_EQ(Team(), "Willi 501, Erna 917, Zoe 503");
        runners[1] = {"Dorn", "Dora", 601};
    }
}

// By mistake, the list has Zoe on Petra's leg for some days.
TEST_F(ListAndDesk, ASecondRunnerOnALegIsAddedWhenTheListIsCorrected) {
    const QByteArray right = ListOf({{.Runners = Runners}});
    const QByteArray wrong = QByteArray(right).replace("<Leg>3", "<Leg>2");
    const QByteArray zoeFirst = ListOf({{.Runners = {Runners[0], Runners[2], Runners[1]}}});
    const std::vector<std::pair<QByteArray, QString>> days{
        {wrong, "Willi 501, Petra 502, N.N."},
        {QByteArray(zoeFirst).replace("<Leg>3", "<Leg>2"), "Willi 501, Petra 502, N.N."},
        {right, "Willi 501, Petra 502, Zoe 503"},
        {QByteArray(wrong).replace("503", "777"), "Willi 501, Petra 502, Zoe 777"}};
    for (const auto& [list, team] : days) {
        ImportList(list, iaAddUpdate);
        EXPECT_EQ(Team(), team);
        EXPECT_EQ(Reasons().contains("Zwei Laeufer auf derselben Strecke"), team.endsWith("N.N."));
    }
}

TEST_F(ListAndDesk, ARunnerMissingInTheListIsRemoved) {
    Import({{.Runners = Runners}});
    Import({{.Runners = {Runners[0], Runners[1]}}});
    EXPECT_EQ(Team(), "Willi 501, Petra 502, N.N.");
    EXPECT_THAT(Protokoll(), Contains("     Altdorf (H21) / 3: Zoeller Zoe -> N.N."));
    Import({{.Runners = {Runners[0], Runners[1], {"Neuer", "Emil", 504}}}});
    EXPECT_EQ(Team(), "Willi 501, Petra 502, Emil 504");
    Import({{}}); // without runners
    EXPECT_EQ(Team(), "Willi 501, Petra 502, Emil 504");
}

TEST_F(ListAndDesk, AVacantLegIsFilledWhileAnotherRunnerIsReplaced) {
    Import({{.Runners = {Runners[0], {}, Runners[2]}}});
    Import({{.Runners = {Runners[0], {"Dorn", "Dora", 601}, {"Kern", "Kai", 602}}}});
    EXPECT_EQ(Team(), "Willi 501, Dora 601, Kai 602");
}

// --- Teams ---

// Lists with different fields alternate.
TEST_F(ListAndDesk, DataMissingInTheListAreKept) {
    const TEntry all{.Bez = "Dachse", .Runners = Runners, .ClubId = "4"};
    TEntry withoutCards = all, withoutBez = all;
    for (TPerson& runner : withoutCards.Runners) runner.Chip = 0;
    withoutBez.Bez.clear();
    Import({all});
    WK.Set("Teiln", 1, {{"StBez", "Luchse"}});
    SetRunner("Petra", {{"Name", "Neu"}, {"Vorname", "Nina"}, {"ChipNr", 777}});
    SetRunner("Zoe", {{"ChipNr", 888}});
    WK.Set("Club", 4, {{"Ort", "Uri"}});
    const QStringList before = Everything() + Records("Club");
    for (const TEntry& entry : {withoutCards, all, withoutBez, all}) {
        Import({entry});
        EXPECT_EQ(Everything() + Records("Club"), before);
    }
}

TEST_F(ListAndDesk, TeamsAreKeptWhenTheirRunnersAreRegrouped) {
    const TPerson gil{"Graf", "Gil"}, han{"Hof", "Han"}, ida{"Iten", "Ida"}, kai{"Kern", "Kai"};
    Import({{.Runners = Runners}, {.Id = 46, .Kat = "D21", .Runners = {gil, han, ida}}});
    Import({{.Runners = {gil, kai, Runners[2]}},
            {.Id = 46, .Kat = "D21", .Runners = {Runners[0], Runners[1], ida}}});
    EXPECT_EQ(Team(1), "Gil, Kai, Zoe 503");
    EXPECT_EQ(Team(2), "Willi 501, Petra 502, Ida");
    EXPECT_EQ(WK.Count("Teiln"), 2);
}

// The first team has withdrawn. The portal has renamed the second one to "1".
TEST_F(ListAndDesk, ATeamWithANewDesignationIsRecognisedByItsId) {
    const TPerson gil{"Graf", "Gil"}, han{"Hof", "Han"}, ida{"Iten", "Ida"};
    const TEntry cham{.Id = 3, .Club = "Cham"};
    Import({{.Id = 1, .Bez = "1", .Runners = Runners},
            {.Id = 2, .Bez = "2", .Runners = {gil, han, ida}},
            cham});
    SetRunner("Willi", {{"Name", "Neu"}, {"Vorname", "Nina"}});
    Import({{.Id = 2, .Bez = "1", .Runners = {gil, Runners[1], ida}}, cham});
    EXPECT_EQ(Team(1), "Nina 501, Petra 502, Zoe 503");
    EXPECT_EQ(Team(2), "Gil, Petra 502, Ida");
    EXPECT_THAT(Protokoll(), IsSupersetOf({"Staffeln: nicht mehr in der Liste, bleibt|1||",
                                           "     Altdorf 1 (H21): Neu Nina"}));
}

// The list names only one runner, for example the captain. The desk has replaced him.
TEST_F(ListAndDesk, ATeamIsRecognisedAfterAllItsRunnersWereReplaced) {
    TEntry altdorf{.Runners = {{"Kern", "Kai"}}};
    Import({altdorf, {.Id = 3, .Club = "Cham"}});
    SetRunner("Kai", {{"Name", "Graf"}, {"Vorname", "Gil"}});
    altdorf.Kat = "D21";
    Import({altdorf, {.Id = 3, .Club = "Cham"}});
    EXPECT_THAT(Records("Teiln", {"EntryIdNr", "KatNr"}), ElementsAre("45|2", "3|1"));
    EXPECT_EQ(Team(), "Gil, N.N., N.N.");
}

TEST_F(ListAndDesk, ATeamEnteredAtTheDeskIsRecognisedByARunner) {
    const int team = WK.Add("Teiln", {{"KatNr", 1}, {"ClubNr", 9}});
    for (int leg = 1; leg <= 3; ++leg) { // only surnames, as told on the phone
        WK.Add("TeilnSt", {{"StIdNr", team}, {"LNr", leg}, {"Name", Runners[leg - 1].Name}});
    }
    const TEntry other{.Id = 46, .Club = "Bern", .Runners = {{"Graf", "Gil"}, {"Hof", "Han"}}};
    Import({other});
    EXPECT_EQ(Team(1), "Winkler, Pohl, Zoeller");
    EXPECT_EQ(Team(2), "Gil, Han, N.N.");
    const TEntry women{.Id = 47, .Club = "Bern", .Kat = "D21", .Runners = {{"Pohl", "Paula"}}};
    Import({other, women});
    EXPECT_EQ(Team(1), "Winkler, Pohl, Zoeller");
    Import({other, women, {.Club = "Bern", .Runners = Runners}});
    EXPECT_EQ(Team(1), "Willi 501, Petra 502, Zoe 503");
    EXPECT_EQ(WK.Count("Teiln"), 3);
}

// The team's place may be vacant, taken by another club or deleted by a draw.
TEST_F(ListAndDesk, WithdrawnTeamsAreNotAddedAgain) {
    TEntry first{.Runners = Runners};
    const TEntry cham{.Id = 3, .Club = "Cham"};
    Import({first, cham});
    const auto check = [&](const char* what) {
        const QStringList before = Everything();
        for (const QString report : {"bleibt weg", "vielleicht neu gemeldet", "bleibt weg"}) {
            if (report != "bleibt weg") ++first.Runners[0].Chip;
            Import({first, cham});
            EXPECT_EQ(Everything(), before) << what;
            EXPECT_THAT(Protokoll(),
                        IsSupersetOf({"Staffeln: hier nicht mehr da, " + report + "|1||",
                                      QString("     Altdorf H21")}))
                << what;
        }
    };
    Withdraw(1);
    check("vacant");
    WK.Set("Teiln", 1, {{"ClubNr", 9}});
    check("another club's");
    WK.Set("TeilnSt", WK.Find("TeilnSt", "StIdNr", 1), {{"Name", "Graf"}, {"Vorname", "Gil"}});
    check("another club's, which has named a runner");
    {
        TStaffelTables staffeln(WK.Daten());
        staffeln.Teiln.Locate("IdNr", 1);
        staffeln.DeleteStaffel();
    }
    check("deleted");
    Import({first, cham}, iaAdd);
    EXPECT_EQ(Teams().rbegin()->second, "Willi 505, Petra 502, Zoe 503");
}

// For example in a copy of last year's competition.
TEST_F(ListAndDesk, AllTeamsAreAddedAgainIfAllWereDeleted) {
    const TEntry altdorf{.Runners = Runners};
    Import({altdorf, {.Id = 3, .Club = "Cham"}});
    WK.Set("Teiln", 2, {{"ClubNr", VakantClubNr}});
    {
        TStaffelTables staffeln(WK.Daten());
        staffeln.Teiln.Locate("IdNr", 1);
        staffeln.DeleteStaffel();
    }
    Import({altdorf});
    EXPECT_EQ(Teams().rbegin()->second, "Willi 501, Petra 502, Zoe 503");
}

TEST_F(ListAndDesk, TeamsOfARenamedOrMergedClassKeepTheirClass) {
    TEntry altdorf{.Runners = Runners};
    const TEntry elm{.Id = 47, .Club = "Elm", .Kat = "D21", .Runners = {{"Frei", "Finn"}}};
    Import({altdorf, elm});
    WK.Set("Kat", 1, {{"KatKurz", "Elite"}});
    altdorf.Runners[0] = {"Nef", "Nik"};
    Import({altdorf, elm});
    EXPECT_EQ(Team(), "Nik, Petra 502, Zoe 503");
    WK.Set("Teiln", 1, {{"KatNr", 2}});
    altdorf.Runners[0] = Runners[0];
    Import({altdorf, elm, {.Id = 48, .Club = "Cham"}});
    EXPECT_EQ(Team(), "Willi 501, Petra 502, Zoe 503");
    EXPECT_THAT(Records("Teiln", {"KatNr"}), ElementsAre("2", "2"));
    EXPECT_THAT(Reasons(), Contains("Kategorie unbekannt"));
}

TEST_F(ListAndDesk, TeamsMissingInTheListAreNamed) {
    const auto entry = [](int id, const char* club, const char* kat) {
        return TEntry{.Id = id, .Club = club, .Kat = kat, .Runners = {{club, "Anna"}}};
    };
    const TEntry altdorf = entry(1, "Altdorf", "H21"), bern = entry(2, "Bern", "H21"),
                 cham = entry(3, "Cham", "H21"), elm = entry(4, "Elm", "D21"),
                 late = entry(5, "Flims", "H21");
    Import({altdorf, bern, cham, elm});
    const QString remark = "Staffeln: nicht mehr in der Liste, bleibt";
    const auto expectNone = [&](const std::vector<TEntry>& list) {
        Import(list);
        EXPECT_THAT(Protokoll().filter(remark), testing::IsEmpty());
    };
    for (int day = 0; day < 2; ++day) {
        Import({altdorf, cham, elm});
        EXPECT_THAT(Protokoll(),
                    IsSupersetOf<QString>({remark + "|1||", "     Bern (H21): Bern Anna"}));
        EXPECT_EQ(Team(2), "Anna, N.N., N.N.");
    }
    expectNone({elm});
    expectNone({late});
    Withdraw(2);
    expectNone({altdorf, cham, elm, late});
}

TEST_F(ListAndDesk, TeamsWithReusedIdsAreNotReportedAsMissing) {
    const TEntry gone{.Id = 1, .Bez = "2"};
    TEntry altdorf{.Id = 2, .Bez = "1", .Runners = Runners}, cham{.Id = 3, .Club = "Cham"};
    Import({gone, altdorf, cham});
    Withdraw(1);
    altdorf.Id = 1;
    cham.Id = 2;
    for (int day = 0; day < 2; ++day) {
        Import({altdorf, cham});
        EXPECT_THAT(Protokoll().filter("nicht mehr in der Liste"), testing::IsEmpty());
    }
}

// The list still has the withdrawn team, and replaces one of its runners.
TEST_F(ListAndDesk, ALateTeamInAWithdrawnTeamsPlaceIsKept) {
    TEntry first{.Bez = "1", .Runners = Runners}, other{.Id = 46, .Bez = "2"};
    other.Runners = {{"Huber", "Hans"}}; // the other runners are unknown
    Import({first, other});
    const QVariant club = WK.Value("Teiln", 1, "ClubNr");
    for (const int team : {1, 2}) {
        Withdraw(team);
        WK.Set("Teiln", team, {{"ClubNr", club}}); // keeps the designation of the place
    }
    for (const QString& runner : Records("TeilnSt", {"IdNr"})) {
        WK.Set("TeilnSt", runner.toInt(), {{"Name", "Falk"}, {"Vorname", "Bodo" + runner}});
    }
    first.Runners[0] = {"Dorn", "Dora", 601};
    const QStringList before = Everything();
    for (int i = 0; i < 2; ++i) {
        Import({first, other});
        EXPECT_EQ(Everything(), before);
    }
    other.Runners = {{"Kunz", "Kim"}}; // an unknown team, but not the late one
    const QStringList late = Records("TeilnSt", {"IdNr", "Name"});
    Import({first, other});
    EXPECT_EQ(Records("TeilnSt", {"IdNr", "Name"}).first(late.size()), late);
}

// The import recognises the team by its entry id and its club.
TEST_F(ListAndDesk, ATeamWithoutRunnersCanChangeClassAndDesignation) {
    const TEntry bern{.Id = 2, .Club = "Bern", .Runners = {{"Graf", "Gil"}}};
    Import({{.Bez = "2"}, bern});
    Import({{.Kat = "D21", .Bez = "1"}, bern});
    EXPECT_THAT(Records("Teiln", {"EntryIdNr", "KatNr", "StBez"}), ElementsAre("45|2|1", "2|1|"));
}

// The portal numbers the teams anew in each list, so their ids change. The desk has renamed two
// clubs.
TEST_F(ListAndDesk, TeamsAreRecognisedIfAPortalChangesAllIds) {
    const TPerson gil{"Graf", "Gil"}, ida{"Iten", "Ida"}, kai{"Kern", "Kai"};
    const std::vector<TPerson> nobody;
    Import({{.Id = 1, .Club = "Cham", .Runners = {gil}},
            {.Id = 2, .Club = "Elm", .Runners = {ida}},
            {.Id = 3, .Runners = Runners},
            {.Id = 4, .Club = "Uri", .Runners = nobody},
            {.Id = 5, .Club = "Zug", .Bez = "1"},
            {.Id = 6, .Club = "Zug", .Bez = "2"}});
    WK.Set("Club", WK.Find("Club", "Ort", "Altdorf"), {{"Ort", "OLG Altdorf"}});
    WK.Set("Club", WK.Find("Club", "Ort", "Uri"), {{"Ort", "OLG Uri"}});
    const QStringList clubs = Records("Club");
    Import({{.Id = 1, .Club = "Bern", .Runners = {kai}},
            {.Id = 2, .Runners = Runners},
            {.Id = 3, .Club = "Uri", .Runners = nobody},
            {.Id = 4, .Club = "Elm", .Kat = "D21", .Runners = {ida}},
            {.Id = 5, .Club = "Cham", .Runners = {gil}},
            {.Id = 6, .Club = "Zug", .Bez = "1"},
            {.Id = 7, .Club = "Zug", .Bez = "2"}});
    EXPECT_EQ(Records("Club"), clubs);
    EXPECT_THAT(Records("Teiln", {"IdNr", "EntryIdNr", "KatNr"}),
                ElementsAre("1|5|1", "2|4|2", "3|2|1", "4|3|1", "5|6|1", "6|7|1", "7|1|1"));
    EXPECT_EQ(Team(7), "Kai, N.N., N.N.");
}

// --- Clubs ---

TEST_F(ListAndDesk, ARenamedClubIsRecognisedHoweverTheListSpellsIt) {
    for (const char* name : {"Gießen", "Giessen", "GIESSEN"}) {
        Import({{.Club = name, .Runners = Runners}});
        WK.Set("Club", WK.Value("Teiln", 1, "ClubNr").toInt(), {{"Ort", "OL Lahn"}});
    }
    EXPECT_THAT(Records("Club", {"Ort"}), ElementsAre("Vakant", "Bern", "OL Lahn"));
}
