// Simulates random races. After each minute, all windows must show the same standings at the finish
// of a leg: results, intermediate results, speaker, board and prewarning. QV_RACES sets the number
// of races, QV_RACE_SEED the random seed.
#include "results/rules/Ergebnisse.h"
#include "speaker/display/DisplayStandings.h"
#include "speaker/intermediate/IntermediateResult.h"
#include "speaker/prewarning/PrewarnList.h"
#include "speaker/race/RaceTables.h"
#include "speaker/standings/SpeakerStandings.h"
#include "support/data/RacePunches.h"

#include <gmock/gmock.h>

#include <random>

namespace {

// An unknown time, greater than any real one, so that std::min passes over it. It is compared with
// times in minutes as well as with the program's own.
constexpr int Never = Zeit::Keine;

// Times are in minutes, so that many are equal.
struct TLaeufer {
    int ChipNr = 0;
    // The true finish, fixed in advance. When the tables learn of it depends on Read and HasRadio.
    int Ziel = Never;
    int Read = Never; // when his finish is stored
    bool HasRadio = false;
    bool IsFehlst = false; // only with extra runners; shown by his card
};

// What really happens on a leg, and when it becomes known. The functions with a minute return the
// knowledge at that time: with a finish at 60, a radio punch and the card read at 65, Known(60) is
// 60, Recorded(64) is Never and Recorded(65) is 60.
struct TStrecke {
    int Start = Never;
    int StoredStart = Never; // calculated by the restart
    // True if the start doesn't follow from the handover alone, but from a restart or a mass
    // start. After() then needs the previous finish to add up the total.
    bool WaitedForStart = false;
    bool ImNotstart = false;
    int Code = 0, CodeRead = Never;
    std::vector<TLaeufer> Laeufer; // the second one is an extra runner
    int Control = Never;           // only if the previous runner wasn't seen

    // Also true for a leg that nobody ran. Looking at the first runner is enough, because Run()
    // gives both runners a read time if there is an extra one.
    bool IsUnseen() const { return Code == 0 && Laeufer[0].Read >= Never; }
    // Returns the finish of the runner who finally counts.
    int Handover() const {
        return First([](const TLaeufer& each) { return !each.IsFehlst; });
    }
    int Recorded(int minute) const {
        return First([=](const TLaeufer& each) { return each.Read <= minute && !each.IsFehlst; });
    }
    // Returns the first known finish. A runner who has only punched may be ahead of those whose
    // cards were read.
    int Known(int minute) const {
        // A runner with a missing punch counts until his card is read: with a radio finish at 60
        // and the card read at 64, he is known from 60 to 63 and then drops out.
        return First([=](const TLaeufer& each) {
            return each.Read <= minute ? !each.IsFehlst : each.HasRadio && each.Ziel <= minute;
        });
    }
    int Fehlst(int minute) const {
        return First([=](const TLaeufer& each) { return each.Read <= minute && each.IsFehlst; });
    }
    // Returns the leg's own code once it is stored. Otherwise the leg has code 3 if a card with a
    // missing punch was read and no other runner saves it. Officially that takes a card without
    // fault. Unofficially an earlier radio finish will do: if the faulty runner finished at 55,
    // another one seen at 54 saves the leg, but one seen at 57 doesn't until his card is read.
    int CodeAt(int minute, bool isOfficial) const {
        if (CodeRead <= minute) return Code;
        const bool isSaved =
            Recorded(minute) < Never || (!isOfficial && Known(minute) < Fehlst(minute));
        return Fehlst(minute) < Never && !isSaved ? 3 : 0;
    }

private:
    int First(const std::function<bool(const TLaeufer&)>& counts) const {
        int first = Never;
        for (const TLaeufer& laeufer : Laeufer) {
            if (counts(laeufer)) first = std::min(first, laeufer.Ziel);
        }
        return first;
    }
};

struct TStaffel {
    int IdNr = 0;
    QString Name;
    bool AK = false, IsLeer = false;
    int Strafe = 0;
    std::vector<TStrecke> Strecken;
};

struct TKlasse {
    // Legs count from 1; 0 means that the class has no such leg. RestartZ is the minute at which
    // the restart is calculated.
    int KatNr = 0, AnzL = 0, XtraLeg = 0, RestartLeg = 0, RestartZ = 0;
    std::vector<int> Massenstart; // by leg; the first is 0
    std::vector<TStaffel> Staffeln;
};

// The real standing of a team after a leg.
struct TWahrheit {
    int Zeit = Never;
    int Code = 0;
    bool ImNotstart = false;
};

// Computes the standing from the simulated truth, independently of the program's own calculation.
// A code on any leg up to lNr takes precedence over a time. With isOfficial, finishes count when
// they are stored, otherwise as soon as they are known.
TWahrheit After(const TStaffel& staffel, int lNr, int minute, bool isOfficial) {
    for (int leg = 1; leg <= lNr; ++leg) {
        const int code = staffel.Strecken[leg - 1].CodeAt(minute, isOfficial);
        // The first code decides. Not starting on a later leg becomes code 2 for the team, because
        // the team itself did start.
        if (code != 0) return {.Code = code == 1 && leg > 1 ? 2 : code};
    }
    int sum = 0;
    bool imNotstart = false, isLost = false;
    for (int leg = 1; leg <= lNr; ++leg) {
        const TStrecke& strecke = staffel.Strecken[leg - 1];
        // A lost finish cancels out if the next runner started at that very moment: 0 to 33 and 33
        // to 65 give 65 whatever the 33 was. After a mass start or restart it doesn't cancel out,
        // so there is no total.
        if (isLost && strecke.WaitedForStart) return {}; // can't be added up
        imNotstart |= strecke.ImNotstart;
        int ziel = isOfficial ? strecke.Recorded(minute) : strecke.Known(minute);
        if (ziel >= Never && !isOfficial && leg < lNr) {
            isLost = true;
            // The true handover may be used, as it drops out of the sum with the next leg's start.
            // If there was none, the check below ends the sum.
            ziel = strecke.Handover();
        }
        if (ziel >= Never) return {};
        // Adds running times, not the clock: a finish at 35, then a mass start at 30 with a finish
        // at 62, gives 35 + 32 = 67.
        sum += ziel - strecke.Start;
    }
    // The penalty counts from the last leg on, so earlier legs show the time without it.
    if (lNr == std::ssize(staffel.Strecken)) sum += staffel.Strafe;
    return {.Zeit = sum, .ImNotstart = imNotstart};
}

class SameStandings : public testing::Test {
protected:
    // Both limits are included. Every draw advances the same generator, so an additional draw
    // changes all later races of a seed.
    int Number(int from, int to) { return std::uniform_int_distribution(from, to)(random_); }
    bool Chance(int percent) { return Number(1, 100) <= percent; }

    // --- The race ---

    void AddKlasse(const QString& name) {
        TKlasse klasse{.AnzL = Number(2, 4)};
        // One entry more than there are legs, so that the leg number is the index. Entries 0 and 1
        // stay Never.
        klasse.Massenstart.assign(klasse.AnzL + 1, Never);
        Competition::TValues kat{{"KatKurz", name}, {"AnzL", klasse.AnzL}, {"StartZ1", 0}};
        int time = 0; // when most have finished
        for (int leg = 2; leg <= klasse.AnzL; ++leg) {
            time += 30;
            if (!klasse.RestartLeg && Chance(25)) {
                klasse.RestartLeg = leg;
                // With a restart on leg 2, time is 30, RestartZ becomes 50 and the mass start for
                // the rest is at 60. A class has one restart at most.
                klasse.RestartZ = time += 20;
                kat.push_back({Kat::RestartZ(leg), time * Zeit::Minute});
                klasse.Massenstart[leg] = time + 10;
            } else if (Chance(50)) {
                // Close to the usual handover, so that some teams come in before the mass start
                // and others after it.
                klasse.Massenstart[leg] = time + Number(-2, 5);
            }
            if (klasse.Massenstart[leg] >= Never) continue;
            kat.push_back({Kat::NotStartZ1(leg), klasse.Massenstart[leg] * Zeit::Minute});
        }
        if (Chance(50)) {
            klasse.XtraLeg = Number(1, klasse.AnzL);
            kat.push_back({QString("Xtra%1").arg(klasse.XtraLeg), true});
        }
        klasse.KatNr = wk.Add("Kat", kat);
        for (int i = 1; i <= 10; ++i) AddStaffel(klasse, name, i);
        // Leg by leg for the whole class, not team by team: the restart needs the leader's total,
        // and thus the previous leg of all teams.
        for (int leg = 1; leg <= klasse.AnzL; ++leg) {
            const int leader = TotalOfLeader(klasse, leg - 1);
            for (TStaffel& staffel : klasse.Staffeln) Run(klasse, staffel, leg, leader);
        }
        klassen_.push_back(std::move(klasse));
    }

    void AddStaffel(TKlasse& klasse, const QString& kat, int nr) {
        TStaffel staffel{
            .Name = kat + QChar('a' + nr), .AK = nr > 2 && Chance(10), .IsLeer = nr == 1};
        if (Chance(10)) staffel.Strafe = 2;
        staffel.Strecken.resize(klasse.AnzL);
        QStringList runners;
        for (int leg = 1; leg <= klasse.AnzL; ++leg) runners += staffel.Name + QChar('0' + leg);
        staffel.IdNr = wk.AddTeam(kat, staffel.Name, runners);
        const bool isVakant = staffel.IsLeer || nr == 2;
        Competition::TValues values{{"ClubNr", isVakant ? VakantClubNr : 7}, {"AKKen", staffel.AK}};
        if (staffel.Strafe) values.push_back({"StrafZeit", staffel.Strafe * Zeit::Minute});
        wk.Set("Teiln", staffel.IdNr, values);
        for (int leg = 1; leg <= klasse.AnzL; ++leg) {
            const int runner = RaceRunner(wk, runners[leg - 1]);
            staffel.Strecken[leg - 1].Laeufer.push_back({.ChipNr = ++chips_});
            wk.Set("TeilnSt", runner, {{"ChipNr", chips_}});
            // Even on the extra leg only about half of the teams have an extra runner, so both
            // kinds meet in one ranking.
            if (leg != klasse.XtraLeg || !Chance(50)) continue;
            staffel.Strecken[leg - 1].Laeufer.push_back({.ChipNr = ++chips_});
            AddXtraRunner(wk, staffel.Name, leg * 100 + 1, staffel.Name + 'x', chips_);
        }
        klasse.Staffeln.push_back(std::move(staffel));
    }

    // Returns the leader's total as known when the restart is calculated.
    static int TotalOfLeader(const TKlasse& klasse, int lNr) {
        int first = Never;
        for (const TStaffel& staffel : klasse.Staffeln) {
            // Teams without an official total return Never and don't matter here. Before the first
            // leg there is no leader, so the result is Never.
            if (lNr > 0) first = std::min(first, After(staffel, lNr, klasse.RestartZ, true).Zeit);
        }
        return first;
    }

    // Settles the whole leg at once: start, finishes, codes and when each becomes known. The
    // team's previous leg must have been run already, and for a restart that of every team.
    void Run(const TKlasse& klasse, TStaffel& staffel, int lNr, int leader) {
        if (staffel.IsLeer) return;
        TStrecke& strecke = staffel.Strecken[lNr - 1];
        const int mass = klasse.Massenstart[lNr];
        if (lNr == 1) {
            strecke.Start = 0;
        } else if (lNr == klasse.RestartLeg) {
            const int total = After(staffel, lNr - 1, klasse.RestartZ, true).Zeit;
            strecke.WaitedForStart = true;
            // With RestartZ 50 and a leader at 28, a team at 31 starts at 53. Teams 8 or more
            // behind, or without an official total by then, join the mass start. If there is no
            // leader, no team has a total, so the subtraction isn't reached.
            strecke.ImNotstart = total >= Never || total - leader >= 8;
            strecke.Start = strecke.ImNotstart ? mass : klasse.RestartZ + total - leader;
            // Teams in the mass start get a marker instead of a time. Unlike Start, this value is
            // already in the unit of the tables.
            strecke.StoredStart =
                strecke.ImNotstart ? Zeit::Notstart : strecke.Start * Zeit::Minute;
        } else {
            const int handover = staffel.Strecken[lNr - 2].Handover();
            // Whichever comes first: with a handover at 33 and a mass start at 30, he starts at
            // 30. If both are at 30, he counts as waiting, but not as part of the mass start.
            strecke.Start = std::min(handover, mass);
            strecke.ImNotstart = handover > mass;
            strecke.WaitedForStart = handover >= mass;
            // Neither handover nor mass start, so nobody can run this leg and it stays empty.
            if (strecke.Start >= Never) return;
        }
        if (lNr > 1 && staffel.Strecken[lNr - 2].IsUnseen()) strecke.Control = strecke.Start + 10;
        if (Chance(5)) { // didn't start or gave up
            strecke.Code = Number(1, 2);
            // His finish stays Never, so the next runner can start only with a mass start or
            // restart.
            strecke.CodeRead = strecke.Start + 15;
            return;
        }
        for (TLaeufer& laeufer : strecke.Laeufer) {
            laeufer.Ziel = strecke.Start + Number(22, 38);
            laeufer.Read = laeufer.Ziel + Number(0, 8);
            laeufer.HasRadio = Chance(70);
        }
        if (strecke.Laeufer.size() > 1) {
            // At most one of the two has a missing punch, so a leg with an extra runner always has
            // a valid handover.
            strecke.Laeufer[Number(0, 1)].IsFehlst = Chance(20);
            return;
        }
        TLaeufer& laeufer = strecke.Laeufer[0];
        // The next runner starts exactly at the handover. Only then can the total be worked out
        // later without this finish, see After().
        const bool isNextAlone = lNr < klasse.AnzL && klasse.Massenstart[lNr + 1] >= Never;
        if (Chance(5)) {
            strecke.Code = 3;
            strecke.CodeRead = laeufer.Read;
        } else if (isNextAlone && staffel.Strafe == 0 && Chance(10)) { // finished unnoticed
            laeufer.Read = Never;
            laeufer.HasRadio = false;
        }
    }

    // --- What the tables get of it ---

    // Returns whether there was new data.
    bool Store(int minute) {
        // Must be called for every minute in turn, because StoreLeg() stores an event only in the
        // minute in which it happens. Punches are in a table of their own, so they are noticed by
        // their number.
        const int punches = wk.Count("SpPunch");
        bool hasNews = false;
        for (const TKlasse& klasse : klassen_) {
            for (const TStaffel& staffel : klasse.Staffeln) {
                Competition::TValues values;
                for (int leg = 1; leg <= klasse.AnzL; ++leg) {
                    StoreLeg(klasse, staffel, leg, minute, values);
                }
                if (values.empty()) continue;
                wk.Set("Teiln", staffel.IdNr, values);
                hasNews = true;
            }
        }
        return hasNews || wk.Count("SpPunch") > punches;
    }

    // Writes punches directly, but collects the team's fields in `values`, so that Store() can
    // save them together.
    void StoreLeg(const TKlasse& klasse, const TStaffel& staffel, int lNr, int minute,
                  Competition::TValues& values) {
        const TStrecke& strecke = staffel.Strecken[lNr - 1];
        if (lNr == klasse.RestartLeg && minute == klasse.RestartZ) {
            values.push_back({Teiln::Start(lNr), strecke.StoredStart});
        }
        if (strecke.CodeRead == minute) values.push_back({Teiln::NCKen(lNr), strecke.Code});
        if (strecke.Control == minute) AddPunch(wk, staffel.Name, lNr, 31, QString::number(minute));
        bool isRead = false;
        for (const TLaeufer& laeufer : strecke.Laeufer) {
            isRead |= laeufer.Read == minute;
            // A radio punch is stored at the finish itself, possibly minutes before the card is
            // read.
            if (!laeufer.HasRadio || laeufer.Ziel != minute) continue;
            AddPunch(wk, staffel.Name, lNr, 999, QString::number(minute), laeufer.ChipNr);
        }
        if (!isRead) return;
        // If no valid finish is recorded yet, the one with the missing punch is stored along with
        // code 3. A valid runner read later replaces both: first 58 with code 3, then 59 with code
        // 0. One of the two exists here, because a card was read in this minute.
        const bool isOut = strecke.Recorded(minute) >= Never;
        const int ziel = (isOut ? strecke.Fehlst(minute) : strecke.Recorded(minute)) * Zeit::Minute;
        values.push_back({Teiln::Ziel(lNr), ziel});
        values.push_back({Teiln::NCKen(lNr), strecke.CodeAt(minute, true)});
        // The handover is stored as the next start even if the mass start was earlier. A restart
        // leg gets its start from the calculation above instead.
        if (lNr < klasse.AnzL && lNr + 1 != klasse.RestartLeg) {
            values.push_back({Teiln::Start(lNr + 1), ziel});
        }
        if (strecke.Laeufer.size() > 1) StoreXtra(staffel, lNr, minute);
    }

    // The best runner whose card was read becomes the leg's regular runner.
    void StoreXtra(const TStaffel& staffel, int lNr, int minute) {
        std::vector<TLaeufer> laeufer = staffel.Strecken[lNr - 1].Laeufer;
        // Valid finishes come first by time, then a card with a missing punch, and last a runner
        // whose card isn't read. Equal runners keep their order.
        std::ranges::stable_sort(laeufer, {}, [minute](const TLaeufer& each) {
            return each.Read > minute ? Never : each.IsFehlst ? Never - 1 : each.Ziel;
        });
        const TLaeufer& other = laeufer[1];
        const int ziel = other.Read <= minute ? other.Ziel * Zeit::Minute : Never;
        wk.Set("TeilnSt", RaceRunner(wk, staffel.Name + QChar('0' + lNr)),
               {{"ChipNr", laeufer[0].ChipNr}});
        // The cards change places, not the names: if the extra runner finishes at 58 and the
        // regular one at 60, the regular entry gets the extra runner's card, and this one gets the
        // other card with the finish 60.
        wk.Set("TeilnSt", RaceRunner(wk, staffel.Name + 'x'),
               {{"ChipNr", other.ChipNr},
                {"Ziel", ziel},
                {"NCKen", ziel < Never && other.IsFehlst ? 3 : 0}});
    }

    // --- What is shown ---

    // Appends "Hb 3. 61" or "Hb nc2", or nothing if the runner is still out.
    static void Write(QStringList& lines, const QString& team, const TErgWert& zeit) {
        // A code hides the time. Expected and shown standings both go through this function, so
        // equal texts mean equal place, time and code.
        if (zeit.NCKen != 0) {
            lines += team + " nc" + QString::number(zeit.NCKen);
        } else if (zeit.Wert < Never) {
            lines += QString("%1 %2. %3").arg(team).arg(zeit.Pl).arg(RaceText(zeit.Wert));
        }
    }
    // The order of the rows isn't compared; the place is part of each text.
    static QStringList Sorted(QStringList lines) {
        lines.sort();
        return lines;
    }

    QStringList Expected(const TKlasse& klasse, int lNr, int minute, bool isOfficial) const {
        std::vector<std::pair<std::pair<bool, int>, QString>> ranked;
        QStringList lines;
        for (const TStaffel& staffel : klasse.Staffeln) {
            if (staffel.IsLeer) continue;
            const TWahrheit after = After(staffel, lNr, minute, isOfficial);
            // A team out of competition is listed even before it finishes, and a code of its own
            // takes precedence.
            if (after.Code != 0 || staffel.AK) {
                Write(lines, staffel.Name, {{Never, after.Code ? after.Code : Wertung::AK}});
            } else if (after.Zeit < Never) {
                // False sorts before true, so with amEnde_ the teams of a mass start follow all
                // others, however fast they were.
                ranked.push_back({{amEnde_ && after.ImNotstart, after.Zeit}, staffel.Name});
            }
        }
        std::ranges::sort(ranked);
        int place = 0, before = -1;
        for (int i = 0; i < std::ssize(ranked); ++i) {
            const int time = ranked[i].first.second;
            // Equal times share a place and the next one is skipped: 60, 61, 61, 63 give 1, 2, 2,
            // 4.
            if (time != std::exchange(before, time)) place = i + 1;
            Write(lines, ranked[i].second, {{time * Zeit::Minute}, place});
        }
        return Sorted(lines);
    }

    void Compare(int minute) {
        // One race serves all windows, so differences can't come from reading at different times.
        // The results alone work on the tables themselves.
        const TRace race = tables_.Read({});
        for (TKarteiTable* table : {&katDB_, &teilnDB_, &teilnStDB_, &clubDB_}) {
            table->Active() ? table->Refresh() : table->Open();
        }
        const TErgebnisse results({teilnDB_, teilnStDB_, clubDB_, katDB_},
                                  {.NotstartAmEnde = amEnde_});
        TPrewarnRules rules{{minute * Zeit::Minute}, Zeit::Tag, {}, amEnde_};
        for (const TKlasse& klasse : klassen_) rules.KatListe.insert(klasse.KatNr);
        // The list that stays open is updated, while the other is built anew. Both must end up the
        // same.
        prewarning_.Update(race, rules);
        const TPrewarnList newPrewarning(race, ZielCodeNr, rules);

        for (const TKlasse& klasse : klassen_) {
            for (int leg = 1; leg <= klasse.AnzL; ++leg) {
                SCOPED_TRACE(testing::Message() << "minute " << minute << ", class " << klasse.KatNr
                                                << ", leg " << leg);
                const QStringList official = Expected(klasse, leg, minute, true);
                CompareResults(results, klasse, leg, official);
                CompareIntermediate(race, klasse, leg, official);
                const QStringList known = Expected(klasse, leg, minute, false);
                // Must come before CompareChangeover(), which looks at the rows updated here.
                CompareSpeaker(race, klasse, leg, rules, known);
                if (leg > 1)
                    CompareChangeover(race, klasse, leg, Expected(klasse, leg - 1, minute, false));
                CompareBoard(race, klasse, leg, known);
                ComparePrewarning(race, newPrewarning, klasse, leg, known);
            }
        }
    }

    static void CompareResults(const TErgebnisse& results, const TKlasse& klasse, int lNr,
                               const QStringList& official) {
        QStringList lines;
        const auto isOfKlasse = [&](const auto& staffel) { return staffel.KatNr == klasse.KatNr; };
        for (const TErgStaffel* staffel : results.Staffeln(isOfKlasse)) {
            Write(lines, staffel->StBez, staffel->Strecken[lNr - 1].Gesamt);
        }
        EXPECT_EQ(Sorted(lines), official) << "results";
    }

    void CompareIntermediate(const TRace& race, const TKlasse& klasse, int lNr,
                             const QStringList& official) const {
        const TIntermediateResult list = ComputeIntermediateResult(
            race, *race.Kat(klasse.KatNr), lNr, {}, {.NotstartAmEnde = amEnde_});
        QStringList lines;
        for (const TIntermediateRow& row : list.Rows) {
            Write(lines, race.Team(row.StIdNr)->StBez, row.Gesamt);
        }
        EXPECT_EQ(Sorted(lines), official) << "intermediate results";
        EXPECT_LT(list.AnzInKat, std::ssize(klasse.Staffeln)); // one place is vacant
    }

    // Doesn't compare teams with the result "did not start". They have a row only if the open
    // window had already shown them.
    void CompareSpeaker(const TRace& race, const TKlasse& klasse, int lNr,
                        const TMarkerRules& markers, const QStringList& known) {
        TSpeakerStandings& speaker = speakers_[{klasse.KatNr, lNr}];
        // A new map entry has no legs yet, so this opens the window once. Afterwards it is only
        // updated, which tests that it follows the changes.
        if (speaker.Kat.AnzL == 0) speaker = {race, klasse.KatNr, lNr, {}, amEnde_};
        speaker.Update(race, markers, true);
        QStringList lines;
        for (const TSpeakerRow& row : speaker.Rows) {
            if (row.Zeit.NCKen == Wertung::NichtAngetreten) continue;
            Write(lines, race.Team(row.Key())->StBez, row.Zeit);
        }
        EXPECT_EQ(Sorted(lines), Without(known, QRegularExpression(" nc1$"))) << "speaker";
    }

    // The window of a leg also shows the standings of the previous leg. They must be the same as in
    // the previous leg's own window.
    void CompareChangeover(const TRace& race, const TKlasse& klasse, int lNr,
                           const QStringList& known) {
        QStringList lines;
        for (const TSpeakerRow& row : speakers_[{klasse.KatNr, lNr}].Rows) {
            Write(lines, race.Team(row.Key())->StBez, row.Vor);
        }
        const QRegularExpression absent(" nc1$");
        EXPECT_EQ(Sorted(Without(lines, absent)), Without(known, absent)) << "changeover";
    }

    void CompareBoard(const TRace& race, const TKlasse& klasse, int lNr, const QStringList& known) {
        TDisplayStandings& board = boards_[{klasse.KatNr, lNr}];
        if (board.Kat.AnzL == 0) board = {race, klasse.KatNr, lNr, FinishPoint, {}, amEnde_};
        board.Update(race);
        QStringList lines;
        for (const TDisplayRow& row : board.Rows) {
            if (row.Zeit.NCKen == Wertung::NichtAngetreten) continue;
            Write(lines, race.Team(row.Key())->StBez, row.Zeit);
        }
        QStringList outOfCompetition{" nc1$"};
        for (const TStaffel& staffel : klasse.Staffeln) {
            // The board leaves out these teams. The space after the name keeps it from matching a
            // longer one, as in " nc1$|^K0d ".
            if (staffel.AK) outOfCompetition += '^' + staffel.Name + ' ';
        }
        const QRegularExpression notShown(outOfCompetition.join('|'));
        EXPECT_EQ(Sorted(lines), Without(known, notShown)) << "board";
    }

    // Runners with a result code and no finish have no row.
    void ComparePrewarning(const TRace& race, const TPrewarnList& opened, const TKlasse& klasse,
                           int lNr, const QStringList& known) const {
        const QRegularExpression code(" nc");
        const auto linesOf = [&](const TPrewarnList& list) {
            QStringList lines;
            for (const TPrewarnRow& row : list.Rows) {
                if (row.Team.KatNr != klasse.KatNr || row.LNr != lNr) continue;
                if (row.Zeit.Pl != PlacedByOther)
                    Write(lines, race.Team(row.Team.IdNr)->StBez, row.Zeit);
            }
            if (lNr == klasse.XtraLeg) { // a runner can be out, but not his team
                erase_if(lines, [&](const QString& line) {
                    return line.contains(code) && !known.contains(line);
                });
            }
            // Adds the codes that have no row. So a missing code goes unnoticed here, while a
            // wrong one is still reported on legs without extra runners.
            for (const QString& line : known.filter(code)) {
                if (!lines.contains(line)) lines += line;
            }
            lines.removeDuplicates(); // runners of a leg who are out of competition
            return Sorted(lines);
        };
        EXPECT_EQ(linesOf(opened), known) << "prewarning";
        EXPECT_EQ(linesOf(prewarning_), known) << "prewarning that was open";

        const auto row = std::ranges::find_if(opened.Rows, [&](const TPrewarnRow& each) {
            return each.Team.KatNr == klasse.KatNr && each.LNr == lNr;
        });
        // The quick ranking is opened from a row; without one there is nothing to compare.
        if (row == opened.Rows.end()) return;
        QStringList quick;
        for (const TQuickRow& each : opened.BuildQuickResult(race, *row, INT_MAX)) {
            if (each.Zeit.Pl > 0) Write(quick, race.Team(each.Team.IdNr)->StBez, each.Zeit);
        }
        EXPECT_EQ(Sorted(quick), Without(known, code)) << "quick ranking";
    }

    static QStringList Without(QStringList lines, const QRegularExpression& what) {
        erase_if(lines, [&](const QString& line) { return line.contains(what); });
        return lines;
    }

    void Play(int seed, bool notstartAmEnde) {
        const char* const races = std::getenv("QV_RACES");
        const char* const first = std::getenv("QV_RACE_SEED");
        // The variable is added to the test's own seed, so the two tests keep different races. It
        // must be set before the first class is drawn.
        random_.seed(seed + (first ? std::atoi(first) : 0));
        amEnde_ = notstartAmEnde;
        // QV_RACES counts in threes: 20 gives 60 classes.
        for (int i = 0; i < 3 * (races ? std::atoi(races) : 1); ++i) {
            AddKlasse(QString("K%1").arg(i));
        }
        // Stops after the first minute with a failure, as later ones would mostly repeat it.
        for (int minute = 0; minute < LastMinute && !HasFailure(); ++minute) {
            if (Store(minute)) Compare(minute);
        }
    }

private:
    // Late enough for everything: with a restart on leg 2 of 4, the mass start is at 60, three
    // legs of 38 end at 174, and the last card is read by 182.
    static constexpr int LastMinute = 300;

    // Must stay above the tables, which are built from it.
    Competition wk = Competition::With();
    TRaceTables tables_{wk.Daten()};
    TKarteiTable katDB_ = wk.Table("Kat"), teilnDB_ = wk.Table("Teiln");
    TKarteiTable teilnStDB_ = wk.Table("TeilnSt"), clubDB_ = wk.Table("Club");

    std::mt19937 random_;
    bool amEnde_ = false;
    int chips_ = 500000;
    std::vector<TKlasse> klassen_;

    // Windows that stay open, by class and leg.
    std::map<std::pair<int, int>, TSpeakerStandings> speakers_;
    std::map<std::pair<int, int>, TDisplayStandings> boards_;
    TPrewarnList prewarning_;
};

TEST_F(SameStandings, WithMassRestartsAmongTheOthers) {
    Play(1, false);
}

TEST_F(SameStandings, WithMassRestartsBehindTheOthers) {
    Play(2, true);
}

} // namespace
