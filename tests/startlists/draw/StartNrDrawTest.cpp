#include "startlists/rules/DrawStatus.h"

#include "support/startlists/Boards.h"

namespace {

// Each random number is lower than the last, so teams in a block start in reverse order.
TRandomSource Falling() {
    return [next = 1.0]() mutable { return next -= 0.001; };
}

class Draw : public StartTest {
protected:
    TStartNrDraw Make(TVakantPosition platz = vpBack) { return {wk.Daten(), platz, Falling()}; }
};

TEST_F(Draw, DrawsBlocksInOrderWithVacantPlacesAtTheRightPositions) {
    const struct {
        TVakantPosition Platz;
        const char *Teams, *Expected;
    } cases[] = {
        {vpFront, "-/2 -/1 - -/1 -/0 -v/2", "16 15 12 14 13 11v"},
        {vpBack, "-v/1 -/2 -/1 - -", "15v 14 13 12 11"},
        {vpByLot, "- -v -", "13 12v 11"},
        {vpByLot, "-/3 -/2 -v -/1 -v/1 -/3", "16 14 13v 12 11v 15"}, // never in the last block
    };
    for (int i = 0; const auto& [platz, teams, expected] : cases) {
        const int kat = AddKat("K" + QString::number(++i));
        const int count = static_cast<int>(AddTeams(kat, teams).size());
        int next = 11;
        Make(platz).LosKategorie(kat, next);
        EXPECT_EQ(Numbers(kat), expected);
        EXPECT_EQ(next, 11 + count);
        EXPECT_EQ(KatValue(kat, Kat::StartNr1), 11);
    }
}

TEST_F(Draw, AllClassesAreNumberedConsecutively) {
    const int reserve = AddKat("Reserve", {{Kat::KatNr, ReserveKatNr}, {Kat::Vakant, 3}});
    const int h = AddKat("H", {{Kat::KatNr, 1}, {Kat::Vakant, 1}});
    const int empty = AddKat("E", {{Kat::KatNr, 2}});
    const int d = AddKat("D", {{Kat::KatNr, 3}});
    for (const int kat : {reserve, d, h}) AddTeams(kat, "7 -");
    Make().DrawAllKats(101);
    EXPECT_EQ(Numbers(h), "102 101 103v");
    EXPECT_EQ(KatValue(empty, Kat::StartNr1), 104);
    EXPECT_EQ(Numbers(d), "105 104");
    EXPECT_EQ(Numbers(reserve), "107 106");
}

// The chance of two equal orders of 15 teams is 1 in 10^12.
TEST_F(Draw, NoOrderIsRepeated) {
    const int h = AddKat("H"), d = AddKat("D");
    for (const int kat : {h, d}) AddTeams(kat, QString("- ").repeated(15));
    QSet<QString> orders;
    for (int run = 0; run < 2; ++run) {
        TStartNrDraw draw(wk.Daten(), vpBack);
        for (const int kat : {h, d}) {
            int next = 1;
            draw.LosKategorie(kat, next);
            orders += Numbers(kat);
        }
    }
    EXPECT_EQ(orders.size(), 4);
}

TEST_F(Draw, VacantPlacesFollowThePlan) {
    const struct {
        QVariant Plan;
        const char *Teams, *Expected;
        int Diff;
        bool IsTold;
    } cases[] = {
        {{}, "1 2v", "1 2v", 0, false},  {0, "1v 2 3v", "2", -2, true},
        {-1, "1v", "", -1, true},        {2, "1", "1 -v -v", 2, false},
        {2, "1v 2", "1v 2 -v", 1, true}, {1, "1v 2v 3", "2v 3", -1, true},
    };
    for (int i = 0; const auto& [plan, teams, expected, diff, isTold] : cases) {
        const int kat = AddKat("K" + QString::number(++i), {{Kat::Vakant, plan}});
        AddTeams(kat, teams);
        TStartNrDraw draw = Make();
        EXPECT_EQ(draw.AnpassenVakant(kat), diff) << i;
        EXPECT_EQ(Numbers(kat), expected);
        EXPECT_EQ(draw.VakantChanges.size(), isTold ? 1u : 0u) << i;
    }
    EXPECT_EQ(wk.Value(Club::Table, VakantClubNr, Club::Ort), "Vakant");
    EXPECT_EQ(wk.Count(TeilnSt::Table), 3 * 2); // of the new places
}

TEST_F(Draw, VacantPlacesWithRunnersAreDeletedLast) {
    const int kat = AddKat("H", {{Kat::Vakant, 1}});
    const std::vector<int> places = AddTeams(kat, "1v 2v 3v");
    for (const int place : places) wk.Add(TeilnSt::Table, {{"StIdNr", place}, {"LNr", 1}});
    wk.Add(TeilnSt::Table, {{"StIdNr", places[0]}, {"LNr", 2}, {"Name", "Meier"}});
    Make().AnpassenVakant(kat);
    EXPECT_EQ(Numbers(kat), "1v");
    EXPECT_EQ(wk.Count(TeilnSt::Table), 2);
}

// The last class fails, as if another PC edited one of its teams.
TEST_F(Draw, AFailureKeepsAllClassesUnchanged) {
    const int h = AddKat("H", {{Kat::Vakant, 0}, {Kat::StartNr1, 1}});
    const int d = AddKat("D", {{Kat::Vakant, 2}, {Kat::StartNr1, 1}});
    AddTeams(h, "1 2 3v");
    AddTeams(d, "2 -");
    wk.Daten().StlStartNrKat = true;
    wk.Daten().WriteWKCfg(4070);
    const std::function<void(TStartNrDraw&)> commands[]{
        [](TStartNrDraw& draw) { draw.DrawAllKats(50); },
        [](TStartNrDraw& draw) { draw.NumberByClub(50, true); },
        [](TStartNrDraw& draw) { draw.ResolveConflictsAndDrawMissing(); },
    };
    for (const auto& command : commands) {
        TStartNrDraw draw = Make();
        draw.OnProgress = [](int done, int count, const QString&) {
            if (done + 1 == count) throw EError("failed");
        };
        EXPECT_THROW(command(draw), EError);
        EXPECT_EQ(Numbers(h), "1 2 3v");
        EXPECT_EQ(Numbers(d), "2 -");
        EXPECT_EQ(KatValue(h, Kat::StartNr1), 1);
        EXPECT_TRUE(draw.VakantChanges.empty());
        wk.Daten().ReadWKCfg();
        EXPECT_TRUE(wk.Daten().StlStartNrKat);
    }
}

TEST_F(Draw, ByClubVacantPlacesComeLast) {
    const int h = AddKat("H"), d = AddKat("D");
    const std::vector<int> teams = AddTeams(h, "-v - - -");
    AddTeams(d, "-");
    for (const int club : {VakantClubNr, 2, BckClubNr}) {
        wk.Add(Club::Table, {{Club::ClubNr, club}, {Club::Ort, QString::number(club)}});
    }
    wk.Set(Teiln::Table, teams[1], {{Teiln::ClubNr, BckClubNr}});
    wk.Set(Teiln::Table, teams[2], {{Teiln::ClubNr, 2}});
    Make().NumberByClub(1, false);
    EXPECT_EQ(Numbers(h), "5v 4 3 1");
    EXPECT_EQ(Numbers(d), "2");
}

// Imported lists may contain teams without a club.
TEST_F(Draw, ByClubTeamsWithoutAClubGetANumber) {
    const int h = AddKat("H"), reserve = AddKat("R", {{Kat::KatNr, ReserveKatNr}});
    const std::vector<int> teams = AddTeams(h, "2 - - -v");
    const int stray = AddTeams(reserve, "-")[0];
    wk.Add(Club::Table, {{Club::ClubNr, VakantClubNr}});
    for (const int team : {teams[0], stray}) wk.Set(Teiln::Table, team, {{Teiln::ClubNr, {}}});
    wk.Set(Teiln::Table, teams[1], {{Teiln::ClubNr, 77}}); // a deleted club
    Make().NumberByClub(1, false);
    EXPECT_EQ(Numbers(h), "2 3 1 4v");
    EXPECT_EQ(Numbers(reserve), "-");
}

TEST_F(Draw, ShiftingBelowOneDeletesTheNumber) {
    const int kat = AddKat("H", {{Kat::StartNr1, 10}});
    AddTeams(kat, "8 9 10 - 11");
    EXPECT_EQ(Make().CountShiftVerluste(kat, 2)[TVerluste::StartNrs], 1);
    Make().VerschiebenKategorie(kat, 2);
    EXPECT_EQ(Numbers(kat), "- 1 2 - 3");
    EXPECT_EQ(KatValue(kat, Kat::StartNr1), 2);
}

TEST_F(Draw, ConflictsAreResolvedAndGapsKept) {
    const int e = AddKat("E");
    AddTeams(e, "- - - -");
    Make().ResolveConflictsAndDrawMissing();
    EXPECT_EQ(Numbers(e), "- - - -"); // no range is planned

    const int d = AddKat("D", {{Kat::StartNr1, 30}});
    const int b = AddKat("B", {{Kat::StartNr1, 5}});
    const int a = AddKat("A", {{Kat::StartNr1, 1}});
    const int reserve = AddKat("R", {{Kat::KatNr, ReserveKatNr}, {Kat::StartNr1, 2}});
    AddTeams(a, "1 2 3 4 5 6 7 8 9 10");
    AddTeams(b, "6 5 7 8 9 10 11 12");
    AddTeams(d, "30 31 32 33 34 35");
    AddTeams(reserve, "2");
    Make().ResolveConflictsAndDrawMissing();
    EXPECT_EQ(Numbers(a), "1 2 3 4 5 6 7 8 9 10");
    EXPECT_EQ(Numbers(b), "12 11 13 14 15 16 17 18");
    EXPECT_EQ(Numbers(d), "30 31 32 33 34 35");
    EXPECT_EQ(Numbers(e), "39 38 37 36");
    EXPECT_EQ(Numbers(reserve), "2");
}

// A class may have more teams than numbers, as late entries may have none.
TEST_F(Draw, OnlyNumbersInUseAreConflicts) {
    const int a = AddKat("A", {{Kat::StartNr1, 1}});
    const int b = AddKat("B", {{Kat::StartNr1, 4}});
    const int c = AddKat("C"); // entered by hand, without a first number
    AddTeams(a, "1 2 3 - - 900");
    AddTeams(b, "4 5 6");
    AddTeams(c, "7 8");
    Make().ResolveConflictsAndDrawMissing();
    EXPECT_EQ(Numbers(a), "1 2 3 - - 900");
    EXPECT_EQ(Numbers(b), "4 5 6");
    EXPECT_EQ(Numbers(c), "7 8");
}

// If late entries are typed by hand, several teams may get the same bib number. Only the first of
// these teams keeps it.
TEST_F(Draw, DuplicateNumbersWithinAClassAreConflicts) {
    const int a = AddKat("A", {{Kat::StartNr1, 1}});
    const int b = AddKat("B", {{Kat::StartNr1, 6}});
    const int c = AddKat("C", {{Kat::StartNr1, 8}});
    const int d = AddKat("D"); // not drawn yet
    AddTeams(a, "1 2 2 4 4 4");
    AddTeams(b, "6 7");
    AddTeams(c, "7 7");
    AddTeams(d, "-");
    EXPECT_EQ(Make().CountResolveConflictsVerluste().Text(), "5 Startnummern");
    Make().ResolveConflictsAndDrawMissing();
    EXPECT_EQ(Numbers(a), "1 2 3 4 5 9");
    EXPECT_EQ(Numbers(b), "6 7");
    EXPECT_EQ(Numbers(c), "8 10");
    EXPECT_EQ(Numbers(d), "11");
    EXPECT_TRUE(Make().CountResolveConflictsVerluste().IsEmpty());
}

// A team from another class has kept its number.
TEST_F(Draw, TheFirstNumberIsKeptWhileATeamHasIt) {
    const int kat = AddKat("D", {{Kat::StartNr1, 201}});
    const std::vector<int> teams = AddTeams(kat, "109 201 202");
    const auto first = [&] {
        TKarteiTable katDB = wk.Table(Kat::Table), teilnDB = wk.Table(Teiln::Table);
        katDB.Open();
        teilnDB.Open();
        SetzeStartNr1(katDB, teilnDB);
        return KatValue(kat, Kat::StartNr1);
    };
    EXPECT_EQ(first(), 201);
    wk.Set(Teiln::Table, teams[1], {{Teiln::StartNr, 203}});
    EXPECT_EQ(first(), 109);
}

TEST_F(Draw, ReportsWhatWouldBeLost) {
    const int a = AddKat("A", {{Kat::Vakant, 0}});
    const std::vector<int> teams = AddTeams(a, "1 2 3v");
    wk.Add(TeilnSt::Table,
           {{TeilnSt::StIdNr, teams[2]}, {TeilnSt::LNr, 1}, {TeilnSt::Name, "Kim"}});
    const auto all = [](int) { return true; };
    EXPECT_EQ(Make().CountDrawVerluste(all, true, true).Text(), "1 Laeufer (Kim), 3 Startnummern");
    EXPECT_EQ(Make().CountDrawVerluste(all, false, false).Text(), "");
}

// --- Maps ---

class Karten : public Draw {
protected:
    // Adds a team for each word of `teams`. "11=A" has the bib number 11, and its runner has the
    // forking A.
    int AddForked(const QString& kurz, const QString& teams, int startNr1) {
        const int kat = AddKat(kurz, {{Kat::AnzL, 1}, {Kat::StartNr1, startNr1}});
        for (const QString& word : teams.split(' ')) {
            const int team = AddTeams(kat, word.section('=', 0, 0)).front();
            wk.Add(
                TeilnSt::Table,
                {{TeilnSt::StIdNr, team}, {TeilnSt::LNr, 1}, {TeilnSt::Var, word.section('=', 1)}});
        }
        return kat;
    }
    // Returns each team's bib number and forking: "101=A 102=B".
    QString KartenOf(int katNr) const {
        std::map<int, QString> maps;
        TKarteiTable teams = wk.Table(Teiln::Table), runners = wk.Table(TeilnSt::Table);
        runners.Open();
        for (teams.Open(); !teams.Eof(); teams.Next()) {
            if (teams.FieldByName(Teiln::KatNr).AsInteger() != katNr) continue;
            runners.Locate(TeilnSt::StIdNr, teams.FieldByName(Teiln::IdNr).Value());
            const int startNr = teams.FieldByName(Teiln::StartNr).AsInteger();
            maps[startNr] = runners.FieldByName(TeilnSt::Var).AsString();
        }
        QStringList words;
        for (const auto& [nr, var] : maps) words += QString::number(nr) + '=' + var;
        return words.join(' ');
    }
};

TEST_F(Karten, StayWithTheirBibNumberWhenTheClassIsRenumbered) {
    const struct {
        const char* Teams;
        std::function<void(TStartNrDraw&, int katNr)> Command;
        const char* Expected;
        int Neue;
    } cases[] = {
        {"11=A 12=B 13=C", // drawn again
         [](auto& draw, int kat) {
             int next = 11;
             draw.LosKategorie(kat, next);
         },
         "11=A 12=B 13=C", 0},
        {"11=A 12=B -=", // after a late entry
         [](auto& draw, int kat) {
             int next = 12;
             draw.LosKategorie(kat, next);
         },
         "12=B 13=A 14=", 1},
        {"11=A 12=B 13=C", [](auto& draw, int kat) { draw.VerschiebenKategorie(kat, 12); },
         "12=B 13=C 14=A", 1},
        {"11=A 12=B 13=C", [](auto& draw, int kat) { draw.VerschiebenKategorie(kat, 21); },
         "21=A 22=B 23=C", 3},
        {"-=A -=B", // distributed before the first draw, so not printed yet
         [](auto& draw, int kat) {
             int next = 11;
             draw.LosKategorie(kat, next);
         },
         "11=B 12=A", 0},
        {"11=A 12=B", // the same number typed twice
         [](auto& draw, int) { draw.ResolveConflictsAndDrawMissing(); }, "11=A 12=B", 0},
    };
    for (int i = 0; const auto& [teams, command, expected, neue] : cases) {
        const int kat = AddForked("K" + QString::number(++i), teams, 11);
        TStartNrDraw draw = Make();
        const QString before = KartenOf(kat);
        EXPECT_EQ(
            draw.CountStartNrsWithChangedMaps([&](TStartNrDraw& trial) { command(trial, kat); }),
            neue)
            << i;
        EXPECT_EQ(KartenOf(kat), before) << i;
        command(draw, kat);
        EXPECT_EQ(KartenOf(kat), expected) << i;
        for (int team = wk.Count(Teiln::Table); team > 0; --team) {
            wk.Set(Teiln::Table, team, {{Teiln::StartNr, {}}});
        }
        wk.Set(Kat::Table, kat, {{Kat::StartNr1, {}}});
    }
}

// A late team in the first class moves all others by one number.
TEST_F(Karten, FewChangeAfterALateEntry) {
    const int h = AddForked("H", "101=A 102=B -=", 101), d = AddForked("D", "103=A 104=B", 103),
              e = AddForked("E", "105=A 106=B", 105);
    const auto draw = [](TStartNrDraw& draw) { draw.DrawAllKats(101); };
    EXPECT_EQ(Make().CountStartNrsWithChangedMaps(draw), 3);
    Make().DrawAllKats(101);
    EXPECT_EQ(KartenOf(h), "101=A 102=B 103=");
    EXPECT_EQ(KartenOf(d), "104=B 105=A");
    EXPECT_EQ(KartenOf(e), "106=B 107=A");
}

TEST_F(Karten, OfExtraRunnersAlsoStayWithTheirBibNumber) {
    const int h = AddForked("H", "11=A 12=B", 11), d = AddForked("D", "21=A 22=B", 21);
    for (int team = 1; team <= 4; ++team) {
        wk.Add(TeilnSt::Table, {{TeilnSt::StIdNr, team},
                                {TeilnSt::LNr, 101},
                                {TeilnSt::Xtra, true},
                                {TeilnSt::Var, QString(QChar('P' + team))}});
    }
    const auto extras = [&] {
        QString maps;
        for (int team = 1; team <= 4; ++team)
            maps += wk.Value(TeilnSt::Table, 4 + team, "Var").toString();
        return maps;
    };
    EXPECT_EQ(Make().CountStartNrsWithChangedMaps(
                  [&](TStartNrDraw& draw) { draw.VerschiebenKategorie(d, 31); }),
              2);
    Make().VerschiebenKategorie(d, 31);
    EXPECT_EQ(extras(), "QRST");
    EXPECT_TRUE(Make().RenumberOrDeleteTeamsIfUnchanged({{1, 11, 12}, {2, 12, 11}}));
    EXPECT_EQ(KartenOf(h), "11=A 12=B");
    EXPECT_EQ(extras(), "RQST");
}

// Several runners run the leg. After an import from IOF XML, all of them are extra runners, and the
// place of the leg's regular runner is vacant.
class KartenEinerStrecke : public Karten {
protected:
    // Adds a runner for each letter of `names`, and a vacant place for each "-". The first is the
    // leg's regular runner, the others are extra runners. `forks` has their forkings in the same
    // order.
    void AddPlaces(int team, const QString& names, const QString& forks) {
        for (int i = 0; i < names.size(); ++i) {
            wk.Add(TeilnSt::Table, {{TeilnSt::StIdNr, team},
                                    {TeilnSt::LNr, i == 0 ? 1 : 100 + i},
                                    {TeilnSt::Xtra, i > 0},
                                    {TeilnSt::Name, names[i] == u'-' ? "N.N." : names.mid(i, 1)},
                                    {TeilnSt::Var, forks.mid(i, 1).trimmed()}});
        }
    }
    QString Laeufer() const { // with their forkings
        QStringList words;
        TKarteiTable runners = wk.Table(TeilnSt::Table);
        for (runners.Open(); !runners.Eof(); runners.Next()) {
            const QString name = runners.FieldByName(TeilnSt::Name).AsString();
            if (name != "N.N.") words += name + runners.FieldByName(TeilnSt::Var).AsString();
        }
        return words.join(' ');
    }
};

TEST_F(KartenEinerStrecke, AreAssignedToTheLegsRunnersInOrder) {
    const int kat = AddKat("H", {{Kat::AnzL, 1}, {Kat::StartNr1, 11}, {Kat::Vakant, 1}});
    const std::vector<int> teams = AddTeams(kat, "11v 12 -");
    AddPlaces(teams[0], "---", "CAB");
    AddPlaces(teams[1], "XY-", "ABC");
    AddPlaces(teams[2], "-PQR", "    ");
    const std::pair<std::vector<TNewStartNr>, const char*> cases[]{
        {{{teams[0], 11, 0}, {teams[2], {}, 11}}, "XA YB PC QA RB"}, // a late entry
        {{{teams[1], 12, 11}, {teams[2], 11, 12}}, "XC YA PA QB RC"},
        {{{teams[1], 11, 12}, {teams[2], 12, 11}}, "XA YB PC QA RB"},
    };
    for (const auto& [changes, expected] : cases) {
        EXPECT_EQ(Make().CountStartNrsWithChangedMaps(
                      [&](auto& draw) { draw.RenumberOrDeleteTeamsIfUnchanged(changes); }),
                  0);
        EXPECT_TRUE(Make().RenumberOrDeleteTeamsIfUnchanged(changes));
        EXPECT_EQ(Laeufer(), expected);
    }
}

TEST_F(KartenEinerStrecke, KeepTheirOrderIfRunnersAreMissing) {
    const struct {
        const char *Names, *Forks, *Exchanged, *Back;
    } cases[]{
        {"-XYZ", " ABA", "XD YE Z PA QB",
         "XA YB ZA PD QE"}, // the third runner gets another copy of the first map
        {"-XY-", " ABC", "XD YE PA QB", "XA YB PD QE"},   // a spare map
        {"-XY", "ABC", "XD YE PB QC", "XB YC PD QE"},     // the first runner has left
        {"ZXY", " AB", "ZD XE Y PA QB", "ZA XB Y PD QE"}, // a late entry
        {"-XY", "AAA", "XD YE PA QA", "XA YA PD QE"},
    };
    for (int startNr = 11; const auto& c : cases) {
        const int kat =
            AddKat(QString::number(startNr), {{Kat::AnzL, 1}, {Kat::StartNr1, startNr}});
        const std::vector<int> teams =
            AddTeams(kat, QString("%1 %2").arg(startNr).arg(startNr + 1));
        AddPlaces(teams[0], c.Names, c.Forks);
        AddPlaces(teams[1], "-PQ", " DE");
        EXPECT_EQ(Make().CountStartNrsWithChangedMaps([](auto&) {}), 0)
            << c.Names << ' ' << c.Forks;
        for (const char* expected : {c.Exchanged, c.Back, c.Exchanged}) {
            const bool isBack = expected == c.Back;
            Make().RenumberOrDeleteTeamsIfUnchanged(
                {{teams[0], startNr + isBack, startNr + !isBack},
                 {teams[1], startNr + !isBack, startNr + isBack}});
            EXPECT_EQ(Laeufer(), expected) << c.Names << ' ' << c.Forks;
        }
        wk.Table(TeilnSt::Table).EmptyTable();
        startNr += 10;
    }
}

// --- Status and rows ---

class Status : public Draw {
protected:
    TStartData Read() const {
        TKarteiTable kats = wk.Table(Kat::Table), teams = wk.Table(Teiln::Table);
        kats.Open();
        teams.Open();
        return ReadStartKatsAndTeams(kats, teams);
    }
    int Add(const QString& teams, Competition::TValues values = {}) {
        values.insert(values.begin(), {Kat::StartNr1, 11});
        const int kat = AddKat("K" + QString::number(++count_), values);
        AddTeams(kat, teams);
        return kat;
    }

private:
    int count_ = 0;
};

TEST_F(Status, OfAClass) {
    const struct {
        const char* Teams;
        Competition::TValues Values;
        TStlStatus ByClass, ByClub;
        bool IsMarked;
    } cases[] = {
        {"12 11 13v", {{Kat::Vakant, 1}}, stOK, stOK, false},
        {"11 13", {}, stFaulty, stOK, true},
        {"12 13", {}, stFaulty, stOK, true},
        {"11 12 -", {}, stFaulty, stOK, true}, // a late entry
        {"11 12", {{Kat::Vakant, 1}}, stVakant, stOK, false},
        {"11 12 13v", {{Kat::Vakant, 0}}, stVakant, stOK, false},
        {"11 12 13v", {}, stOK, stOK, false}, // no vacant places are planned
        {"11 13", {{Kat::Vakant, 1}}, stFaulty, stOK, true},
        {"11 11 13", {}, stDouble, stDouble, true},
        {"- -", {}, stNotDrawn, stNotDrawn, true},
        {"", {{Kat::Vakant, 2}}, stNotDrawn, stNotDrawn, true},
        {"", {}, stNoTeam, stNoTeam, false},
        {"11", {{Kat::StartZ1, Zeit::Keine}}, stNoStart, stNoStart, false},
        {"11z 12", {}, stFinished, stFinished, false},
        {"11z 11", {}, stFinished, stFinished, true},
    };
    for (const auto& [teams, values, byClass, byClub, isMarked] : cases) {
        const int katNr = Add(teams, values);
        const TStartKat kat = *Read().Find(katNr);
        const bool hasDouble = !TStartData{{}, kat.Teams}.KatsWithDoubleNumbers().empty();
        EXPECT_EQ(CheckKat(kat, true, hasDouble).Status, byClass) << teams;
        EXPECT_EQ(CheckKat(kat, true, hasDouble).IsMarked, isMarked) << teams;
        EXPECT_EQ(CheckKat(kat, false, hasDouble).Status, byClub) << teams;
    }
}

TEST_F(Status, RowsShowUnusedNumbersAndThoseOutsideTheRange) {
    const int kat = Add("13 40 - 11 11 5");
    const auto rows = [&](bool byClass) {
        QStringList words;
        for (const TStartRow& row : RowsOfTeamsAndNumberGaps(*Read().Find(kat), byClass)) {
            words += ToValue(row.StartNr).toString() + (!row.Team ? "_" : row.StartNrOK ? "" : "!");
        }
        return words.join(' ');
    };
    EXPECT_EQ(rows(true), "! 5! 11 11! 12_ 13 14_ 15_ 16_ 40!");
    EXPECT_EQ(rows(false), " 5 11 11 13 40");
}

TEST_F(Status, AMovedTeamGetsTheNumberAndOthersMoveUp) {
    const struct {
        const char* Teams;
        int From, To;
        const char* Expected;
    } cases[] = {
        {"11 12 13 14", 3, 1, "11 13 14 12"}, {"11 12 13 14", 0, 2, "13 11 12 14"},
        {"11 12 -", 0, 3, "11 12 13"},       // to an unused number
        {"11 12 13 -", 0, 2, "11 13 14 12"}, // a late entry moves no team out of the range
        {"11 13 14 -", 0, 3, "11 12 14 13"},  {"11 13 40", 3, 0, "12 14 11"},
    };
    for (const auto& [teams, from, to, expected] : cases) {
        const int kat = Add(teams);
        EXPECT_TRUE(Make().RenumberOrDeleteTeamsIfUnchanged(
            ComputeStartRowMove(RowsOfTeamsAndNumberGaps(*Read().Find(kat), true), from, to)));
        EXPECT_EQ(Numbers(kat), expected);
    }
}

// The next number belongs to the next class.
TEST_F(Status, ALateTeamTakesAVacantPlace) {
    for (const char* late : {"-", "99", "14"}) {
        const int kat = AddKat(late, {{Kat::Vakant, 2}, {Kat::StartNr1, 11}});
        const std::vector<int> teams = AddTeams(kat, QString("11 12v 13v ") + late);
        wk.Add(TeilnSt::Table, {{"StIdNr", teams[1]}, {"LNr", 1}, {"Var", "BA"}});
        const int runner = wk.Add(TeilnSt::Table, {{"StIdNr", teams[3]}, {"LNr", 1}});
        const std::vector<TStartRow> rows = RowsOfTeamsAndNumberGaps(*Read().Find(kat), true, {14});
        const auto rowOf = [&](int idNr) {
            const auto isIts = [&](const TStartRow& row) {
                return row.Team && row.Team->IdNr == idNr;
            };
            return static_cast<int>(std::ranges::find_if(rows, isIts) - rows.begin());
        };
        const auto changes = ComputeStartRowMove(rows, rowOf(teams[3]), rowOf(teams[1]));
        EXPECT_TRUE(Make().CountRenumberVerluste(changes).IsEmpty());
        EXPECT_TRUE(Make().RenumberOrDeleteTeamsIfUnchanged(changes));
        EXPECT_EQ(Numbers(kat), "11 13v 12");
        EXPECT_EQ(CheckKat(*Read().Find(kat), true, false).Status, stOK);
        EXPECT_EQ(wk.Value(TeilnSt::Table, runner, "Var"), "BA");
    }
}

// Bib number 12 belongs to the next class. The vacant place with the number 40 came from a class
// that was merged into this one.
TEST_F(Status, ALateTeamOfMergedClassesTakesOnlyTheirOwnPlaces) {
    const int kat = Add("11 - 40v");
    const std::vector<TStartRow> rows = RowsOfTeamsAndNumberGaps(*Read().Find(kat), true, {12});
    for (const int to : {1, 2}) EXPECT_THAT(ComputeStartRowMove(rows, 0, to), testing::IsEmpty());
    EXPECT_TRUE(Make().RenumberOrDeleteTeamsIfUnchanged(ComputeStartRowMove(rows, 0, 4)));
    EXPECT_EQ(Numbers(kat), "11 40");
}

TEST_F(Status, AMoveIsRejectedIfAnotherUserHasChangedANumber) {
    const int kat = Add("11 12 13");
    const auto changes =
        ComputeStartRowMove(RowsOfTeamsAndNumberGaps(*Read().Find(kat), true), 0, 2);
    wk.Set(Teiln::Table, 2, {{Teiln::StartNr, 50}});
    EXPECT_FALSE(Make().RenumberOrDeleteTeamsIfUnchanged(changes));
    EXPECT_EQ(Numbers(kat), "11 50 13");
}

} // namespace
