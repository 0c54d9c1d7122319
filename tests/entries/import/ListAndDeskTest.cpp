// What the desk has changed meets what a list from elsewhere has changed since its last import.
#include "data/rules/StaffelTables.h"
#include "entries/import/QVRptMldImport.h"
#include "entries/import/TeamSigns.h"
#include "entries/import/runners/QVRptMldImportStrecken.h"
#include "entries/rules/XtraLaeufer.h"
#include "support/imports/ImportRun.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsSupersetOf;

namespace {

struct TPerson {
    QString Name, Vorname; // by the first name we know them; surnames are corrected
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
                const QString card = runner.Chip > 0 ? QString::number(runner.Chip) : QString();
                list += QString("<TeamEntryPerson><Person><Name><Family>%1</Family><Given>%2"
                                "</Given></Name></Person><Leg>%3</Leg><ControlCard>%4"
                                "</ControlCard></TeamEntryPerson>")
                            .arg(runner.Name, runner.Vorname)
                            .arg(++leg)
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
    void ImportWithIds(const std::vector<TPerson>& runners) { // their first names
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
        SwapLaeufer(staffeln, RunnerOf(vorname, team), lNr);
        transaction.Commit();
    }
    void Withdraw(int team) const {
        TStaffelTables staffeln(WK.Daten());
        TKarteiTable kats = WK.Table("Kat");
        kats.Open();
        TTableTransaction transaction = staffeln.Begin();
        staffeln.Teiln.Locate(Teiln::IdNr, team);
        kats.Locate(Kat::KatNr, staffeln.Teiln.FieldByName(Teiln::KatNr).Value());
        SetVakant(staffeln, kats);
        transaction.Commit();
        TLastLines::LeavePlace(WK.Verz(), team);
    }

    // "Willi 501, Petra 502*, Zoe": in the order of the legs, with a star for a rented card.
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

QMap<QString, QString> CardsOf(const QString& team) { // "501*", by the first name
    QMap<QString, QString> cards;
    for (const QString& runner : team.split(", ")) {
        cards[runner.section(' ', 0, 0)] = runner.section(' ', 1);
    }
    return cards;
}

} // namespace

// Each change of the desk meets each one of the list, in a team of its own.
TEST_F(ListAndDesk, WhateverBothHaveChangedEveryoneKeepsHisOwn) {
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
    // Nobody has the name of somebody in another team.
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
    EXPECT_THAT(Reasons(), testing::Each(QString(RentedChipStays)));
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
        const QMap<QString, QString> had = CardsOf(before[team]), has = CardsOf(after[team]);
        EXPECT_EQ(has.size(), after[team].count(',') + 1) << "somebody is doubled";
        for (const TPerson& runner : list.Runners) {
            if (!had.contains(runner.Vorname)) continue;
            const bool isNews = runner.Chip == 555 && !had[runner.Vorname].contains('*');
            EXPECT_EQ(has.value(runner.Vorname, "missing"), isNews ? "555" : had[runner.Vorname]);
        }
        if (news.startsWith("replacement")) {
            const bool isOwn = !news.endsWith("his card");
            EXPECT_EQ(has.value("Dora"), isOwn                         ? "601"
                                         : change.startsWith("rented") ? "900*"
                                                                       : "501");
        }
    }
}

// --- Runners ---

TEST_F(ListAndDesk, CardsGoAlongWhenALegIsExchanged) {
    const std::vector<TPerson> exchanged{Runners[1], Runners[0], Runners[2]};
    const auto withoutCards = [](std::vector<TPerson> runners) {
        for (TPerson& runner : runners) runner.Chip = 0;
        return runners;
    };
    for (const bool hasCards : {true, false}) {
        for (const bool areNames : {false, true}) {
            const auto list = [&](const std::vector<TPerson>& runners) {
                return std::vector<TEntry>{{.Runners = hasCards ? runners : withoutCards(runners)}};
            };
            for (const char* table : {"Teiln", "TeilnSt"}) WK.Table(table).EmptyTable();
            Import(list(Runners), iaNeu);
            if (areNames) ImportNames(list(Runners));
            SetRunner("Willi", {{"ChipNr", 900}, {"MietChip", true}});
            SetRunner("Petra", {{"ChipNr", 777}});
            areNames ? ImportNames(list(exchanged)) : Import(list(exchanged));
            EXPECT_EQ(Team().section(", ", 0, 1), "Petra 777, Willi 900*");
            EXPECT_THAT(Protokoll(),
                        IsSupersetOf({"Laeufers: Geaendert|2||",
                                      "     Altdorf / 1: Winkler Willi -> Pohl Petra"}));
        }
    }
}

TEST_F(ListAndDesk, WhoIsInAnotherTeamNowHasHisCardOfTheDesk) {
    const std::vector<TPerson> others{{"Graf", "Gil", 504}, {"Hof", "Han", 505}, {"Iten", "Ida"}};
    const auto listed = [&](int chipNr, bool areExchanged) {
        std::vector<TEntry> teams{{.Runners = Runners}, {.Id = 46, .Bez = "2", .Runners = others}};
        teams[0].Runners[0].Chip = chipNr;
        for (TEntry& team : teams) { // 0: it has no cards at all
            for (TPerson& runner : team.Runners) runner.Chip = chipNr > 0 ? runner.Chip : 0;
        }
        for (const int leg : {0, 1}) {
            if (areExchanged) std::swap(teams[0].Runners[leg], teams[1].Runners[leg]);
        }
        return teams;
    };
    for (const auto& [chipNr, isRented] :
         {std::pair{501, false}, {0, false}, {555, false}, {501, true}, {0, true}, {555, true}}) {
        for (const char* table : {"Teiln", "TeilnSt"}) WK.Table(table).EmptyTable();
        Import(listed(501, false), iaNeu);
        SetRunner("Willi", {{"ChipNr", 777}, {"MietChip", isRented}});
        // Two exchange their names, and their cards stay in their places.
        const int petra = RunnerOf("Petra"), zoe = RunnerOf("Zoe");
        WK.Set("TeilnSt", petra, {{"Name", "Zoeller"}, {"Vorname", "Zoe"}});
        WK.Set("TeilnSt", zoe, {{"Name", "Pohl"}, {"Vorname", "Petra"}});
        Import(listed(chipNr, true));
        EXPECT_EQ(Team(1), "Gil 504, Zoe 502, Han 505");
        const QString card = isRented ? "777*" : chipNr == 555 ? "555" : "777";
        EXPECT_EQ(Team(2), "Willi " + card + ", Petra 503, Ida");
    }
}

// Who reads the same list with the other command.
TEST_F(ListAndDesk, BothCommandsKnowWhatTheListHasSaid) {
    std::vector<TEntry> list{{.Runners = Runners}};
    Import(list);
    SetRunner("Petra", {{"Name", "Neu"}, {"Vorname", "Nina"}, {"ChipNr", 888}});
    Swap("Willi", 3);
    ImportNames(list);
    EXPECT_EQ(Team(), "Zoe 503, Nina 888, Willi 501");

    list[0].Runners[0] = {"Dorn", "Dora", 601};
    ImportNames(list);
    EXPECT_EQ(Team(), "Zoe 503, Nina 888, Dora 601");
    SetRunner("Dora", {{"Name", "Graf"}, {"Vorname", "Gil"}, {"ChipNr", 701}});
    Import(list);
    EXPECT_EQ(Team(), "Zoe 503, Nina 888, Gil 701");
}

// Lists of different kinds take turns.
TEST_F(ListAndDesk, WhatAListLeavesOutStaysSaid) {
    const TEntry all{.Bez = "Dachse", .Runners = Runners, .ClubId = "4"};
    std::vector<TPerson> withoutCards = Runners;
    for (TPerson& runner : withoutCards) runner.Chip = 0;
    const std::pair<const char*, TEntry> kinds[]{
        {"no cards", {.Bez = "Dachse", .Runners = withoutCards, .ClubId = "4"}},
        {"no designation and no club id", {.Runners = Runners}},
        {"one runner", {.Bez = "Dachse", .Runners = {Runners[0]}, .ClubId = "4"}},
        {"no runners", {.Bez = "Dachse", .ClubId = "4"}},
    };
    for (const auto& [kind, list] : kinds) {
        for (const bool areNames : {false, true}) {
            for (const char* table : {"Teiln", "TeilnSt"}) WK.Table(table).EmptyTable();
            Import({all}, iaNeu);
            WK.Set("Teiln", 1, {{"StBez", "Luchse"}});
            SetRunner("Petra", {{"Name", "Neu"}, {"Vorname", "Nina"}, {"ChipNr", 777}});
            SetRunner("Zoe", {{"ChipNr", 888}});
            WK.Set("Club", 4, {{"Ort", "Uri"}});
            const QStringList before = Everything();
            areNames ? ImportNames({list}) : Import({list});
            EXPECT_EQ(Everything(), before) << kind;
            Import({all});
            EXPECT_EQ(Everything(), before) << kind;
            EXPECT_THAT(Records("Club", {"Ort"}), ElementsAre("Vakant", "Uri", "Bern")) << kind;
            WK.Set("Club", 4, {{"Ort", "Altdorf"}});
        }
    }
    // Who had no leg in a shorter class is new on it.
    Import({{.Kat = "H14", .Runners = {Runners[0], Runners[1]}}});
    Import({all});
    EXPECT_EQ(Team(), "Willi 501, Nina 777, Zoe 503");
}

TEST_F(ListAndDesk, CorrectedNamesChangeLegsToo) {
    Import({{.Runners = Runners}});
    for (const char* vorname : {"Willi", "Petra"}) SetRunner(vorname, {{"Name", "Wyss"}});
    Import({{.Runners = {Runners[1], Runners[2], Runners[0]}}});
    EXPECT_EQ(Team(), "Petra 502, Zoe 503, Willi 501");
}

TEST_F(ListAndDesk, SomebodyNewRunsForWhomHeReplaces) {
    Import({{.Runners = Runners}});
    Swap("Willi", 2);
    const TPerson dorn{"Dorn", "Dora", 601};
    Import({{.Runners = {dorn, Runners[1], Runners[2]}}});
    EXPECT_EQ(Team(), "Petra 502, Dora 601, Zoe 503");
}

// Each with his leg and his order on it.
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

TEST_F(ListAndDesk, ExtraRunnersChangeLegsToo) {
    WK.Set("Kat", 1, {{"Xtra2", true}});
    const auto import = [this](const QByteArray& entries) {
        ImportList("<EntryList iofVersion='3.0'>" + entries + "</EntryList>", iaAddUpdate);
    };
    import(EntryWithExtras(45, {{"Abt", { 1, 1 }}, {"Baer", { 2, 1 }}, { "Cott", { 2, 2 } }}));
    EXPECT_EQ(Team(), "Abt, N.N., N.N., Baer, Cott");
    WK.Set("TeilnSt", WK.Find("TeilnSt", "Name", "Cott"), {{"ChipNr", 900}, {"Ziel", 4711}});
    import(EntryWithExtras(45, {{"Cott", { 1, 1 }}, {"Baer", { 2, 1 }}, { "Abt", { 2, 2 } }}));
    EXPECT_EQ(Team(), "Cott 900, N.N., N.N., Baer, Abt");
    EXPECT_EQ(WK.Value("TeilnSt", WK.Find("TeilnSt", "Name", "Abt"), "Ziel"), 4711);
}

TEST_F(ListAndDesk, AddressesFollowToPlacesThatAreMadeForThem) {
    WK.Set("Kat", 1, {{"Xtra2", true}});
    std::map<QByteArray, std::array<int, 2>> first{{"Abt", {2, 1}}, {"Baer", {2, 2}}},
        second{{"Cott", {1, 1}}, {"Dorn", {2, 1}}};
    const auto import = [&] {
        ImportList("<EntryList iofVersion='3.0'>" + EntryWithExtras(45, first) +
                       EntryWithExtras(46, second) + "</EntryList>",
                   iaAddUpdate);
    };
    import();
    WK.Set("TeilnSt", WK.Find("TeilnSt", "Name", "Cott"),
           {{"AdressIdNr", WK.Add("Adress", {{"Ort", "Cham"}})}});
    second = {{"Egli", {1, 1}}, {"Dorn", {2, 1}}};
    first["Cott"] = {2, 3};
    import();
    EXPECT_THAT(Records("TeilnSt", {"Name", "LNr", "AdressIdNr"}),
                IsSupersetOf({"Egli|1|", "Cott|203|1"}));
    EXPECT_EQ(WK.Count("Adress"), 1);
}

// The list of another day was taken by mistake.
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

// As our own list does when it makes clubs and teams anew.
TEST_F(ListAndDesk, AClubWithoutAnAddressGetsThatOfTheList) {
    QByteArray list = ListOf({{.Runners = Runners}});
    list.replace("</Organisation>", "<Address><City>Cham</City></Address></Organisation>");
    ImportList(list, iaAddUpdate);
    WK.Table("Adress").EmptyTable();
    WK.Set("Club", WK.Find("Club", "Ort", "Altdorf"), {{"AdressIdNr1", {}}});
    ImportList(list, iaAddUpdate);
    EXPECT_THAT(Records("Adress", {"Ort"}), ElementsAre("Cham"));
}

TEST_F(ListAndDesk, AnAddressBearsTheCorrectedName) {
    Import({{.Runners = Runners}});
    ImportNames({{.Runners = Runners}}, "Cham");
    ImportNames({{.Runners = {{"Winkel", "Willi", 501}, Runners[1], Runners[2]}}}, "Zug");
    Import({{.Runners = {{"Winkel", "Willi", 501}, {"Pohle", "Petra", 502}, Runners[2]}}});
    EXPECT_THAT(Records("Adress", {"Name", "Ort"}),
                ElementsAre("Winkel|Zug", "Pohle|Zug", "Zoeller|Zug"));

    // Also one that comes after the desk has corrected him.
    SetRunner("Zoe", {{"Name", "Zeller"}, {"AdressIdNr", {}}});
    ImportNames({{.Runners = Runners}}, "Zug");
    EXPECT_THAT(Records("Adress", {"Name", "Ort"}), Contains("Zeller|Zug"));
}

TEST_F(ListAndDesk, ACardThatWasRentedForNobodyYetIsForWhoeverComes) {
    Import({{.Runners = {{"N.N.", ""}, Runners[1], Runners[2]}}});
    WK.Set("TeilnSt", 1, {{"ChipNr", 900}, {"MietChip", true}});
    Import({{.Runners = Runners}});
    EXPECT_EQ(Team(), "Willi 900*, Petra 502, Zoe 503");
}

// A rented card stays with the place, and is no sign of who has it then.
TEST_F(ListAndDesk, ARelativeWithTheSameRentedCardDoesNotGetHisAddress) {
    Import({{.Runners = {{"Winkler", "Willi"}, {"Pohl", "Petra"}, {"Zoeller", "Zoe"}}}});
    SetRunner(
        "Willi",
        {{"ChipNr", 900}, {"MietChip", true}, {"AdressIdNr", WK.Add("Adress", {{"Ort", "Cham"}})}});
    Import({{.Runners = {{"Winkler", "Nora"}, {"Pohl", "Petra"}, {"Zoeller", "Zoe"}}}});
    EXPECT_EQ(Team(), "Nora 900*, Petra, Zoe");
    EXPECT_EQ(WK.Count("Adress"), 0);
}

TEST_F(ListAndDesk, ACorrectedFirstNameCostsNoAddress) {
    Import({{.Runners = Runners}});
    SetRunner("Willi",
              {{"AdressIdNr", WK.Add("Adress", {{"Name", "Winkler"}, {"Vorname", "Willi"}})}});
    Import({{.Runners = {{"Winkler", "Wim", 501}, Runners[1], Runners[2]}}});
    EXPECT_EQ(WK.Value("TeilnSt", RunnerOf("Wim"), "AdressIdNr"), 1);
    EXPECT_THAT(Records("Adress", {"Vorname"}), ElementsAre("Wim"));
}

// People exchange names, and leave the cards where they are.
TEST_F(ListAndDesk, TheCardOfARelativeWithAnotherIdTellsNothing) {
    const TPerson petra{"Gut", "Petra", 501}, dora{"Baer", "Dora", 502}, ida{"Gut", "Ida", 503};
    ImportWithIds({petra, dora, ida});
    SetRunner("Petra", {{"Name", "Frei"}, {"Vorname", "Eva"}, {"DBIdNr", {}}, {"ChipNr", 504}});
    SetRunner("Ida", {{"Vorname", "Petra"}, {"DBIdNr", "Petra"}});
    ImportWithIds({{"Koehler", "Kim", 505}, dora, ida}); // instead of Petra
    EXPECT_EQ(Team(), "Eva 504, Dora 502, Kim 505");
}

TEST_F(ListAndDesk, WhoStandsWhereANamesakeWasIsReplacedByTheList) {
    Import({{.Runners = {{"Frei", "Petra", 501}, Runners[1], Runners[2]}}});
    WK.Set("TeilnSt", 1, {{"Name", Runners[1].Name}});
    WK.Set("TeilnSt", 2, {{"Name", "Baer"}, {"Vorname", "Dora"}});
    Import({{.Runners = {{"Frei", "Petra", 501}, {"Koehler", "Kim", 505}, Runners[2]}}});
    EXPECT_EQ(Team(), "Kim 505, Dora 502, Zoe 503");
}

TEST_F(ListAndDesk, WhoMarriesIsNoRelativeWithTheSameCard) {
    Import({{.Runners = {{"Baer", "Mia", 501}}}});
    SetRunner("Mia", {{"Vorname", "Carla"}});
    Import({{.Runners = {{"Baer-Kern", "Mia", 501}}}});
    EXPECT_EQ(WK.Value("TeilnSt", RunnerOf("Carla"), "Name"), "Baer");
}

TEST_F(ListAndDesk, ANamesakeHasACardOfHisOwn) {
    Import({{.Runners = Runners}});
    Import({{.Runners = {{"Winkler", "Dora"}, {"Graf", "Petra"}, Runners[2]}}});
    EXPECT_EQ(Team(), "Dora, Petra, Zoe 503");
}

// Unless an id or a card tells that it is he who runs there too.
TEST_F(ListAndDesk, ANamesakeElsewhereDoesNotGetHisAddress) {
    for (const int card : {601, 501}) {
        TEntry first{.Runners = Runners};
        const TEntry other{.Id = 46, .Club = "Bern", .Runners = {{"Winkler", "Willi", card}}};
        Import({first, other}, iaNeu);
        WK.Set("TeilnSt", WK.Find("TeilnSt", "StIdNr", Records("Teiln", {"IdNr"})[0].toInt()),
               {{"AdressIdNr", WK.Add("Adress", {{"Ort", "Cham"}})}});
        first.Runners[0] = {"Dorn", "Dora"};
        Import({first, other});
        EXPECT_EQ(WK.Count("Adress"), card == 501);
    }
}

TEST_F(ListAndDesk, WhoeverIsNewHasNoFirstNameOfTheFormerOne) {
    Import({{.Runners = Runners}});
    Import({{.Runners = {{"TBA", ""}, Runners[1], Runners[2]}}});
    EXPECT_THAT(Records("TeilnSt", {"Name", "Vorname", "ChipNr"}), Contains("TBA||"));
}

// --- Teams ---

TEST_F(ListAndDesk, RegroupedTeamsStay) {
    const TPerson gil{"Graf", "Gil"}, han{"Hof", "Han"}, ida{"Iten", "Ida"}, kai{"Kern", "Kai"};
    const TEntry other{.Id = 7, .Club = "Cham", .Runners = {{"Moos", "Mia"}}};
    Import({{.Runners = Runners}, {.Id = 46, .Kat = "D21", .Runners = {gil, han, ida}}, other});
    const auto withAddress = [this](const char* vorname) {
        const int runner = WK.Find("TeilnSt", "Vorname", vorname);
        WK.Set("TeilnSt", runner, {{"AdressIdNr", WK.Add("Adress", {{"Ort", vorname}})}});
    };
    for (const char* vorname : {"Willi", "Gil", "Han"}) withAddress(vorname);
    Import({{.Runners = {gil, kai, Runners[2]}},
            {.Id = 46, .Kat = "D21", .Runners = {Runners[0], Runners[1], ida}},
            other});
    EXPECT_EQ(WK.Count("Teiln"), 3);
    EXPECT_EQ(Team(1), "Gil, Kai, Zoe 503");
    EXPECT_EQ(Team(2), "Willi 501, Petra 502, Ida");
    EXPECT_THAT(Records("TeilnSt", {"Vorname", "AdressIdNr"}),
                IsSupersetOf({"Willi|1", "Gil|2", "Kai|", "Petra|"}));
    EXPECT_THAT(Records("Adress", {"Ort"}), ElementsAre("Willi", "Gil")); // Han has gone

    // Each has most runners and the class of the other one now, and its own id.
    Import({{.Kat = "D21", .Runners = {gil, Runners[1], ida}},
            {.Id = 46, .Runners = {Runners[0], kai, Runners[2]}},
            other});
    EXPECT_EQ(Team(1), "Gil, Petra 502, Ida");
    EXPECT_EQ(Team(2), "Willi 501, Kai, Zoe 503");
}

TEST_F(ListAndDesk, ClubsThatWereOneGetTheirOwnNames) {
    const auto import = [this](const char* one, const char* other) {
        QByteArray list;
        for (const auto& [id, name] : {std::pair("5", one), {"6", other}}) {
            list += QString("<TeamEntry><Id>%1</Id><Organisation><Id>%1</Id><Name>%2</Name>"
                            "<ShortName>TV</ShortName></Organisation><TeamEntryPerson><Person>"
                            "<Name><Family>Runner %1</Family></Name></Person><Leg>1</Leg>"
                            "</TeamEntryPerson><Class><Name>H21</Name></Class></TeamEntry>")
                        .arg(id, name)
                        .toUtf8();
        }
        ImportList("<EntryList iofVersion='3.0'>" + list + "</EntryList>", iaAddUpdate);
        QStringList clubs;
        for (const QString& club : Records("Teiln", {"ClubNr"})) {
            clubs += WK.Value("Club", club.toInt(), "Ort").toString();
        }
        return clubs.join(", ");
    };
    EXPECT_EQ(import("", ""), "TV, TV");
    EXPECT_EQ(import("TV Kirchberg", "TV Oberau"), "TV Kirchberg, TV Oberau");
}

TEST_F(ListAndDesk, ConfirmedIdsTellATeamWithOtherRunners) {
    const TEntry known{.Id = 7, .Club = "Cham", .Runners = {{"Graf", "Gil"}, {"Hof", "Han"}}};
    TEntry other{.Runners = {{"Kern", "Kai"}, {"Lang", "Lea"}, {"Moos", "Mia"}}};
    Import({{.Runners = Runners}, known});
    Import({other, known});
    EXPECT_EQ(Team(), "Kai, Lea, Mia");
    EXPECT_EQ(WK.Count("Teiln"), 2);
    other.Runners = Runners;
    ImportNames({other, known});
    EXPECT_EQ(Team(), "Willi 501, Petra 502, Zoe 503");
    // Late entries that count from 45.
    Import({{.Runners = {{"Nef", "Nik"}}}});
    EXPECT_EQ(WK.Count("Teiln"), 3);
}

TEST_F(ListAndDesk, TeamsThatHaveGoneFromTheListAreNamed) {
    const auto entry = [](int id, const char* club, const char* kat) {
        return TEntry{.Id = id, .Club = club, .Kat = kat, .Runners = {{club, "Anna"}}};
    };
    const TEntry altdorf = entry(1, "Altdorf", "H21"), bern = entry(2, "Bern", "H21"),
                 cham = entry(3, "Cham", "H21"), elm = entry(4, "Elm", "D21"),
                 late = entry(5, "Flims", "H21");
    Import({altdorf, bern, cham, elm});
    const QString gone = "Staffeln: nicht mehr in der Liste, bleibt";
    const auto expectNone = [&](const std::vector<TEntry>& list) {
        Import(list);
        EXPECT_THAT(Protokoll().filter(gone), testing::IsEmpty());
    };
    for (int day = 0; day < 2; ++day) {
        Import({altdorf, cham, elm});
        EXPECT_THAT(Protokoll(), IsSupersetOf<QString>({gone + "|1||", "     Bern (H21)"}));
        EXPECT_EQ(Team(2), "Anna, N.N., N.N.");
    }
    expectNone({elm});
    expectNone({late});
    Withdraw(2);
    expectNone({altdorf, cham, elm, late});
    // In a copy for next year no list is known.
    QFile::remove(WK.Verz() + "/Importe.txt");
    Import({altdorf});
    EXPECT_THAT(Protokoll(), Contains(gone + "|3||"));
}

TEST_F(ListAndDesk, ALateTeamThatNeedsANumberIsNamed) {
    const TEntry bern{.Id = 2, .Club = "Bern"}, cham{.Id = 3, .Club = "Cham"};
    const QString needs = "Staffeln: neu, noch ohne Startnummer|1||";
    Import({bern});
    EXPECT_THAT(Protokoll(), testing::Not(Contains(needs)));
    WK.Set("Teiln", 1, {{"StartNr", 12}});
    Import({bern, cham});
    EXPECT_THAT(Protokoll(), IsSupersetOf<QString>({needs, "     Cham"}));
}

TEST_F(ListAndDesk, RunnersWhoHaveGoneWithoutAnotherOneAreNamed) {
    const QString gone = "Laeufers: nicht mehr in der Liste, bleibt";
    const TPerson willi = Runners[0], petra = Runners[1];
    Import({{.Runners = Runners}});
    for (int day = 0; day < 2; ++day) {
        Import({{.Runners = {willi, petra}}});
        EXPECT_THAT(Protokoll(),
                    IsSupersetOf<QString>({gone + "|1||", "     Altdorf / 3: Zoeller Zoe"}));
    }
    const std::vector<std::vector<TPerson>> complete{
        {}, Runners, {willi, petra, {"Nef", "Nik"}}, {petra, willi, {"Nef", "Nik"}}};
    for (const std::vector<TPerson>& list : complete) {
        Import({{.Runners = list}});
        EXPECT_THAT(Protokoll().filter(gone), testing::IsEmpty()) << list.size();
    }
    Import({{.Runners = {{"Pohl", "Petra"}, willi}}}); // without her card
    EXPECT_THAT(Protokoll(), Contains("     Altdorf / 1: Pohl Petra: 502"));
}

// The list still has the former one, and has exchanged a runner there.
TEST_F(ListAndDesk, ALateTeamOfTheSameClubInAGivenUpPlaceStays) {
    TEntry first{.Bez = "1", .Runners = Runners}, other{.Id = 46, .Bez = "2"};
    other.Runners = {{"Huber", "Hans"}}; // nobody else is known yet
    Import({first, other});
    const QVariant club = WK.Value("Teiln", 1, "ClubNr");
    for (const int team : {1, 2}) {
        Withdraw(team);
        WK.Set("Teiln", team, {{"ClubNr", club}}); // with the designation of the place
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
    other.Runners = {{"Kunz", "Kim"}}; // may be anybody now, but isn't the late one
    const QStringList late = Records("TeilnSt", {"IdNr", "Name"});
    Import({first, other});
    EXPECT_EQ(Records("TeilnSt", {"IdNr", "Name"}).first(late.size()), late);
}

TEST_F(ListAndDesk, WhoHasWithdrawnStaysAway) {
    TEntry first{.Runners = Runners};
    const TEntry late{.Id = 99, .Club = "Bern", .Runners = {{"Graf", "Gil"}, {"Hof", "Han"}}};
    Import({first});
    Withdraw(1);
    first.Runners[0] = {"Dorn", "Dora", 601};
    for (const bool isLateThere : {false, true}) {
        if (isLateThere) {
            WK.Set("Teiln", 1, {{"ClubNr", 9}});
            int runner = 0;
            for (const char* name : {"Graf Gil", "Hof Han", "Iten Ida"}) {
                const QString text = name;
                WK.Set("TeilnSt", Records("TeilnSt", {"IdNr"}, "StLNr")[runner++].toInt(),
                       {{"Name", text.section(' ', 0, 0)}, {"Vorname", text.section(' ', 1)}});
            }
        }
        const QStringList before = Everything();
        for (const int action : {iaAddUpdate, iaUpdate}) {
            Import({first}, action);
            EXPECT_EQ(Everything(), before);
            EXPECT_THAT(Protokoll(), Contains("Staffeln: hier geaendert, bleibt|1||"));
        }
        ImportNames({first});
        EXPECT_EQ(Everything(), before);
    }
    // The list has both by now.
    for (int i = 0; i < 2; ++i) {
        ImportNames({first, late});
        Import({first, late});
        EXPECT_EQ(Team(), "Gil, Han, Ida");
        EXPECT_EQ(WK.Count("Teiln"), 1);
    }
}

TEST_F(ListAndDesk, WhoHasWithdrawnFromTheListTooIsNewWhenItHasHimAgain) {
    const TEntry bern{.Id = 2, .Club = "Bern", .Runners = {{"Graf", "Gil"}}},
        cham{.Id = 3, .Club = "Cham", .Runners = {{"Hof", "Han"}}};
    const auto check = [&](const TEntry& altdorf, bool isDeskFirst) {
        for (const char* table : {"Teiln", "TeilnSt"}) WK.Table(table).EmptyTable();
        Import({altdorf, bern, cham}, iaNeu);
        int team = WK.Find("Teiln", "EntryIdNr", 45);
        for (const int count : {4, 5}) { // and once more
            if (isDeskFirst) Withdraw(team);
            Import({bern, cham});
            if (!isDeskFirst) Withdraw(team);
            for (int day = 0; day < 2; ++day) {
                Import({altdorf, bern, cham});
                EXPECT_EQ(WK.Count("Teiln"), count);
                EXPECT_EQ(Team(team), "N.N., N.N., N.N.");
                EXPECT_EQ(Teams().rbegin()->second, "Willi 501, Petra 502, Zoe 503");
            }
            team = Teams().rbegin()->first;
        }
    };
    for (const char* kat : {"H21", "D21"}) { // with the others, and the only one of its class
        for (const bool isDeskFirst : {false, true}) {
            check({.Kat = kat, .Runners = Runners}, isDeskFirst);
        }
    }
}

TEST_F(ListAndDesk, WhoIsEnteredAnewKeepsHisChangesAndGetsHisIds) {
    ImportWithIds(Runners);
    {
        TStaffelTables staffeln(WK.Daten());
        staffeln.Teiln.Locate("IdNr", 1);
        staffeln.DeleteStaffel();
    }
    const int team = WK.AddTeam("D21", "", {"Winkler", "Pohl", "Zoeller"});
    WK.Set("Teiln", team, {{"ClubNr", WK.Find("Club", "Ort", "Altdorf")}});
    for (int i = 0; i < 3; ++i) {
        WK.Set("TeilnSt", WK.Find("TeilnSt", "Name", Runners[i].Name),
               {{"Vorname", Runners[i].Vorname}, {"ChipNr", 701 + i}});
    }
    ImportNames({{.Runners = Runners}});
    ImportWithIds(Runners);
    EXPECT_EQ(Team(team), "Willi 701, Petra 702, Zoe 703");
    EXPECT_EQ(WK.Value("Teiln", team, "KatNr"), 2);
    EXPECT_EQ(WK.Value("Teiln", team, "EntryIdNr"), 45);
    EXPECT_THAT(Records("TeilnSt", {"DBIdNr"}, "StLNr"), ElementsAre("Willi", "Petra", "Zoe"));
}

TEST_F(ListAndDesk, WhoHasWithdrawnComesBackInAPlaceOfHisOwn) {
    TEntry entry{.Runners = Runners};
    Import({entry});
    Withdraw(1);
    const int team = WK.AddTeam("H21", "", {"Winkler Willi", "Pohl Petra", "Graf Gil"});
    WK.Set("Teiln", team, {{"ClubNr", WK.Find("Club", "Ort", "Altdorf")}});
    for (const bool areNames : {false, true}) {
        entry.Runners[0].Chip += 100;
        areNames ? ImportNames({entry}) : Import({entry});
        EXPECT_EQ(Team(), "N.N., N.N., N.N.");
        EXPECT_EQ(CardsOf(Team(team))["Willi"], QString::number(entry.Runners[0].Chip));
    }
    EXPECT_EQ(WK.Count("Teiln"), 2);
}

// Whichever of the two comes first in the list.
TEST_F(ListAndDesk, WhoTakesThePlaceOfOneThatIsBackKeepsHisChanges) {
    const TEntry bern{.Id = 2, .Club = "Bern", .Runners = {{"Graf", "Gil", 701}}};
    std::vector<TEntry> list{{.Runners = Runners}, bern};
    for (int i = 0; i < 2; ++i) {
        for (const char* table : {"Teiln", "TeilnSt"}) WK.Table(table).EmptyTable();
        Import({{.Runners = Runners}}, iaNeu);
        Withdraw(1);
        WK.Set("Teiln", 1, {{"ClubNr", 9}});
        WK.Set("TeilnSt", WK.Find("TeilnSt", "StIdNr", 1), {{"Name", "Graf"}, {"Vorname", "Gil"}});
        const int team = WK.AddTeam("H21", "", {"Winkler Willi", "Pohl Petra", "Zoeller Zoe"});
        WK.Set("Teiln", team, {{"ClubNr", WK.Find("Club", "Ort", "Altdorf")}});
        Import(list);
        SetRunner("Gil", {{"ChipNr", 888}});
        Import(list);
        EXPECT_EQ(Team(), "Gil 888, N.N., N.N.");
        std::ranges::reverse(list);
    }
}

// By a draw, which makes as many vacant places as the class plans.
TEST_F(ListAndDesk, WhoHasWithdrawnStaysAwayWhenHisPlaceIsDeleted) {
    const TEntry bern{.Id = 2, .Club = "Bern", .Runners = {{"Graf", "Gil"}}},
        cham{.Id = 3, .Club = "Cham"};
    const std::vector<TEntry> list{{.Runners = Runners}, bern, cham};
    Import(list);
    for (const int team : {1, 3}) {
        Withdraw(team);
        TStaffelTables staffeln(WK.Daten());
        staffeln.Teiln.Locate("IdNr", team);
        staffeln.DeleteStaffel();
    }
    for (int day = 0; day < 2; ++day) {
        ImportNames(list);
        Import(list);
        EXPECT_THAT(Records("Teiln", {"IdNr"}), ElementsAre("2"));
        EXPECT_THAT(Protokoll(), IsSupersetOf<QString>({"Staffeln: hier geaendert, bleibt|2||",
                                                        "     - (Altdorf)", "     - (Cham)"}));
    }
    Import({list[0], bern}); // who has withdrawn there too is new when the list has him again
    Import(list);
    EXPECT_EQ(WK.Count("Teiln"), 2);
}

// The id tells it, since it is right for the others.
TEST_F(ListAndDesk, ATeamWithoutRunnersMayChangeClassAndDesignation) {
    const TEntry bern{.Id = 2, .Club = "Bern", .Runners = {{"Graf", "Gil"}}};
    Import({{.Bez = "2"}, bern});
    Import({{.Kat = "D21", .Bez = "1"}, bern});
    EXPECT_THAT(Records("Teiln", {"EntryIdNr", "KatNr", "StBez"}), ElementsAre("45|2|1", "2|1|"));
}

// A portal that numbers its lines gives a new team the number of the one that has withdrawn.
TEST_F(ListAndDesk, ANewTeamIsntTheOneThatHasWithdrawn) {
    const TEntry cham{.Id = 1, .Club = "Cham", .Runners = {{"Graf", "Gil"}, {"Hof", "Han"}}};
    const TEntry elm{.Id = 2, .Club = "Elm", .Runners = {{"Iten", "Ida"}, {"Kern", "Kai"}}};
    TEntry altdorf{.Id = 3, .Runners = Runners};
    Import({cham, elm, altdorf});
    Withdraw(3);
    altdorf.Runners = {{"Lang", "Lea"}, {"Moos", "Mia"}, {"Nef", "Nik"}};
    for (int i = 0; i < 2; ++i) {
        Import({cham, elm, altdorf});
        EXPECT_EQ(Teams().rbegin()->second, "Lea, Mia, Nik");
    }
}

TEST_F(ListAndDesk, ATeamWithoutNamesGetsThemInTheClubOfTheDesk) {
    Import({TEntry{}});
    WK.Set("Teiln", 1, {{"ClubNr", 9}});
    Import({{.Runners = Runners}});
    EXPECT_EQ(Team(), "Willi 501, Petra 502, Zoe 503");
    EXPECT_THAT(Records("Teiln", {"ClubNr"}), ElementsAre("9"));

    // The desk knows some of them before the list does.
    Import({TEntry{.Id = 46, .Club = "Cham"}});
    WK.Set("Teiln", 2, {{"ClubNr", 9}});
    const int runner = WK.Find("TeilnSt", "StIdNr", 2);
    WK.Set("TeilnSt", runner, {{"Name", "Graf"}, {"Vorname", "Gil"}, {"ChipNr", 777}});
    Import({{.Id = 46, .Club = "Cham", .Runners = {{"Hof", "Han", 701}, {"Graf", "Gil"}}}});
    EXPECT_EQ(Team(2), "Gil 777, Han 701, N.N.");
    EXPECT_THAT(Protokoll(), Contains("     Bern / 1: Graf Gil (2)"));
    EXPECT_THAT(Records("Teiln", {"ClubNr"}), ElementsAre("9", "9"));
}

TEST_F(ListAndDesk, ASecondSourceTakesBackNeitherClubNorClass) {
    Import({{.Runners = Runners, .ClubId = "4"}});
    WK.Set("Teiln", 1, {{"ClubNr", 9}, {"KatNr", 2}});
    Import({{.Runners = Runners, .ClubId = "77"}});
    EXPECT_THAT(Records("Teiln", {"ClubNr", "KatNr"}), ElementsAre("9|2"));
}

TEST_F(ListAndDesk, AClassThatTheDeskHasRenamedOrMergedIsWhereItsTeamsAre) {
    const TEntry altdorf{.Runners = Runners};
    const TEntry cham{.Id = 46, .Club = "Cham", .Runners = {{"Graf", "Gil"}}};
    const TEntry elm{.Id = 47, .Club = "Elm", .Kat = "D21", .Runners = {{"Frei", "Finn"}}};
    Import({altdorf, elm});
    WK.Set("Kat", 1, {{"KatKurz", "Elite"}});
    Import({altdorf, elm, cham});
    EXPECT_THAT(Records("Teiln", {"KatNr"}), ElementsAre("1", "2", "1"));
    EXPECT_THAT(Protokoll(), IsSupersetOf<QString>(
                                 {"Kategorien: hier geaendert, bleibt|1||", "     Elite (H21)"}));
    Import({altdorf, elm, cham}, iaUpdate);
    EXPECT_FALSE(ShownBoxes().last().contains("1 Kategorie"));
    for (const int team : {1, 3}) WK.Set("Teiln", team, {{"KatNr", 2}});
    WK.Table("Kat").EmptyTable();
    WK.Add("Kat", {{"KatNr", 2}, {"KatKurz", "D21"}, {"AnzL", 3}});
    Import({{.Runners = {{"Nef", "Nik"}, Runners[1], Runners[2]}}, elm, cham});
    EXPECT_EQ(Team(), "Nik, Petra 502, Zoe 503");
    EXPECT_THAT(Records("Teiln", {"KatNr"}), ElementsAre("2", "2", "2"));
    Import({altdorf, {.Id = 48, .Club = "Davos", .Kat = "H99", .Runners = {{"Abt", "Al"}}}});
    EXPECT_TRUE(Reasons().join("").contains("Kategorie unbekannt"));
}

// Whoever leaves it comes first in the list.
TEST_F(ListAndDesk, ARenamedClassStaysKnownWhenTheListTakesTeamsOutOfIt) {
    TEntry altdorf{.Runners = Runners};
    const TEntry cham{.Id = 46, .Club = "Cham", .Runners = {{"Graf", "Gil"}}};
    const TEntry elm{.Id = 47, .Club = "Elm", .Runners = {{"Frei", "Finn"}}};
    Import({altdorf, cham});
    WK.Set("Kat", 1, {{"KatKurz", "Elite"}});
    altdorf.Kat = "D21";
    Import({altdorf, cham, elm});
    EXPECT_THAT(Records("Teiln", {"KatNr"}), ElementsAre("2", "1", "1"));
    // Nobody is left of those who had it.
    WK.Set("Kat", 2, {{"KatKurz", "Damen"}});
    altdorf.Kat = "Elite";
    Import({altdorf,
            cham,
            elm,
            {.Id = 48, .Club = "Davos", .Kat = "D21", .Runners = {{"Abt", "Al"}}}});
    EXPECT_THAT(Records("Teiln", {"KatNr"}), ElementsAre("1", "1", "1", "2"));
}

// --- Clubs ---

TEST_F(ListAndDesk, AClubThatTheDeskHasRenamedIsKnownHoweverAListSpellsIt) {
    for (const char* name : {"Gießen", "Giessen", "GIESSEN"}) {
        Import({{.Club = name, .Runners = Runners}});
        WK.Set("Club", WK.Value("Teiln", 1, "ClubNr").toInt(), {{"Ort", "OL Lahn"}});
    }
    EXPECT_THAT(Records("Club", {"Ort"}), ElementsAre("Vakant", "Bern", "OL Lahn"));
}

TEST_F(ListAndDesk, AClubWithAnotherNameKeepsItsMoney) {
    const auto list = [](const char* first, const char* second) {
        return std::vector<TEntry>{
            {.Club = first, .Runners = Runners, .ClubId = "4"},
            {.Id = 46, .Club = second, .Runners = {{"Graf", "Gil"}}, .ClubId = "4"}};
    };
    Import(list("Altdorf", "Altdorf"));
    WK.Set("Club", 4, {{"SG1", 92}});
    Import(list("OLG Uri", "OLG Uri"));
    EXPECT_THAT(Records("Club", {"ClubNr", "Ort", "SG1"}),
                ElementsAre("0|Vakant|0", "4|OLG Uri|92", "9|Bern|0"));
    EXPECT_THAT(Records("Teiln", {"ClubNr"}), ElementsAre("4", "4"));
}
