// Creates random teams with several runners on leg 2. Their results come from cards, the finish log
// and the keyboard, while names are corrected and the entry list is imported again. In any order,
// the same runner must count as if all results came from cards. QV_XTRA_TEAMS sets the number of
// teams, QV_XTRA_SEED the random seed.
#include "data/export/QVExportCSV.h"
#include "data/race/RaceReader.h"
#include "data/rules/Strecken.h"
#include "data/rules/names/StaffelTexte.h"
#include "entries/import/QVRptImportTeilnehmer.h"
#include "entries/rules/XtraLaeufer.h"
#include "finish/cards/CardIntake.h"
#include "finish/manual/ManualResult.h"
#include "finish/timing/log/FinishLog.h"
#include "support/data/RelayTables.h"
#include "support/finish/Relay.h"

#include <random>
#include <set>

namespace {

constexpr int Team = 1, Leg = 2;

// A runner of leg 2 and his result.
struct TPerson {
    QString Name, Listed; // current name; name in the entry list
    int Chip = 0;         // last two digits; 0 if none
    TRaceZeit Ziel;

    // The sort key: valid results first, then those with a result code, runners without a result,
    // and runners who are out.
    std::tuple<int, int, bool> Rang() const {
        const bool hasZiel = Ziel.Wert < Zeit::Keine;
        const int group = hasZiel ? (Ziel.NCKen ? 1 : 0) : (Ziel.NCKen ? 3 : 2);
        return {group, hasZiel ? Ziel.Wert : 0, Ziel.NCKen == Wertung::NichtAngetreten};
    }
};

QString ResultText(const TRaceZeit& ziel) {
    return RaceText(ziel.Wert) + (ziel.NCKen ? QString("/%1").arg(ziel.NCKen) : QString());
}

class TRandomLeg : public RelayTest {
public:
    explicit TRandomLeg(unsigned seed) : random_(seed) {}
    void TestBody() override {}

    int Number(int from, int to) { return std::uniform_int_distribution(from, to)(random_); }
    bool Chance(int percent) { return Number(1, 100) <= percent; }

    void Enter(int runners) {
        Wk.Set("Kat", 1, {{"Xtra2", true}});
        Wk.Set("Teiln", Team, {{"Ziel1", RaceTime("10")}, {"Start2", RaceTime("10")}});
        std::vector<int> ziele{30, 31, 32, 33, 34};
        std::ranges::shuffle(ziele, random_);
        for (int i = 0; i < runners; ++i) {
            TPerson person{QString("Meier%1").arg(i), {}, Chance(75) ? 50 + i : 0, {}};
            person.Listed = person.Name;
            person.Ziel.Wert = ziele[i] * Zeit::Minute;
            const QVariant chipNr = person.Chip ? QVariant(8000000 + person.Chip) : QVariant();
            if (i == 0) {
                Wk.Set("TeilnSt", 2, {{"Name", person.Name}, {"ChipNr", chipNr}});
            } else {
                AddXtra(Team, XtraLNr(Leg, i), person.Name, chipNr);
            }
            Wk.Set("TeilnSt", Wk.Find("TeilnSt", "Name", person.Name),
                   {{"Vorname", QString("Eva%1").arg(i)}, {"Var", "B"}});
            persons_.push_back(person);
        }
        list_ = TeamList();
    }

    QString TeamList() {
        RelayTables tables(Wk);
        return "QV0001_V12;\r\n;" + LoadExportCSVTeiln(Team, SSMMSS, tables.DBs) + "\r\n";
    }

    // Selects one of the runner's records. The runner who counts for the team has two.
    void GoTo(TKarteiTable& runners, const TPerson& person) {
        ASSERT_TRUE(runners.Locate(Keys("StIdNr", "Name"), QVariantList{Team, person.Name}))
            << person.Name.toStdString();
        const QVariant first = runners.FieldByName("IdNr").Value();
        if (!Chance(50) || !LocateDuplicateRecord(runners)) runners.Locate("IdNr", first);
    }
    void Type(const TPerson& person, const TManualResult& typed) {
        TKarteiTable teams = Wk.Table("Teiln"), runners = Wk.Table("TeilnSt"),
                     kat = Wk.Table("Kat");
        for (TKarteiTable* table : {&teams, &runners, &kat}) table->Open();
        GoTo(runners, person);
        StoreManualResult(teams, runners, kat, typed, [] { return true; });
        EXPECT_EQ(runners.FieldByName("Name").AsString(), person.Name); // named in the log line
    }
    void ReadCard(const TPerson& person) {
        const QString codes = person.Ziel.NCKen ? "31 33" : "31 42 33";
        TChipSatz card(Wk.Daten());
        card.ReadFromSIKarte(
            Card(QString("%1 %2 @%3").arg(person.Chip).arg(codes, RaceText(person.Ziel.Wert))));
        TCardTables db(Wk.Daten());
        EXPECT_EQ(Wk.Value("TeilnSt", ProcessReadCard(db, card, {}).IdNr, "Name"), person.Name);
    }
    void TakeTime(TPerson& person) {
        TFinishLog log(Wk.Daten());
        log.Reload();
        const int row = log.AppendFinishLog({person.Ziel.Wert, LogFlag::PCUhr}).IdNr;
        const auto assign = [&](const TPerson& runner) {
            for (const TXtraCandidate& one : log.EnsureXtraLNrOfRunners(1, Leg)) {
                if (one.Name == runner.Name) log.Assign(*log.FindRow(row), 1, one.LNr, true);
            }
        };
        if (Chance(30)) { // first assigns it to a runner without a finish
            for (const TPerson& other : persons_) {
                if (&other == &person || isIn_.contains(&other)) continue;
                assign(other);
                break;
            }
        }
        assign(person);
        rows_[row] = &person;
        if (person.Ziel.NCKen) Type(person, {.NCKen = person.Ziel.NCKen});
    }
    // Swaps or unassigns times. A row of the log must keep its runner even if another one counts by
    // now.
    void CorrectLog() {
        std::vector<int> valid;
        for (const auto& [row, person] : rows_) {
            if (person->Ziel.NCKen == 0 && person->Ziel.Wert < Zeit::Keine) valid.push_back(row);
        }
        if (valid.empty()) return;
        std::ranges::shuffle(valid, random_);
        TFinishLog log(Wk.Daten());
        log.Reload();
        TPerson*& first = rows_[valid[0]];
        if (valid.size() > 1 && Chance(50)) {
            TPerson*& second = rows_[valid[1]];
            EXPECT_TRUE(log.SwapAssignments(*log.FindRow(valid[0]), *log.FindRow(valid[1])));
            std::swap(first, second);
            std::swap(first->Ziel, second->Ziel);
        } else {
            EXPECT_TRUE(log.UnassignOrDelete(*log.FindRow(valid[0])));
            first->Ziel = {};
            rows_.erase(valid[0]);
        }
    }
    // Renames the runner like the entry window.
    void Rename(TPerson& person) {
        TKarteiTable runners = Wk.Table("TeilnSt");
        runners.Open();
        GoTo(runners, person);
        const TPersonKey former(runners);
        person.Name += 'x';
        runners.Edit();
        runners.FieldByName("Name").SetValue(person.Name);
        runners.Post();
        const TTableCursor cards(Wk.Table("Chip"));
        UpdateDuplicateRecord(former, runners, &cards);
    }
    // Two runners had each other's card. That is noticed when both have finished or none has
    // started.
    void SwapCards(TPerson& a, TPerson& b) {
        if (&a == &b || isIn_.contains(&a) != isIn_.contains(&b)) return;
        std::swap(a.Chip, b.Chip);
        TKarteiTable runners = Wk.Table("TeilnSt");
        runners.Open();
        for (const TPerson* person : {&a, &b}) {
            GoTo(runners, *person);
            const TPersonKey former(runners);
            runners.Edit();
            runners.FieldByName("ChipNr").SetValue(person->Chip ? QVariant(8000000 + person->Chip)
                                                                : QVariant());
            runners.Post();
            const TTableCursor cards(Wk.Table("Chip"));
            UpdateDuplicateRecord(former, runners, &cards);
        }
        hasSwapped_ = true;
    }
    // The runner who counts for the team has two records, one as regular and one as extra runner.
    // Deletes the record as extra runner. The extra runners after it move up.
    void DeleteSecondRecord() {
        TStaffelTables staffeln(Wk.Daten());
        TTableTransaction transaction = staffeln.Begin();
        TTableCursor& runners = staffeln.TeilnSt;
        const auto goTo = [&] { return runners.Locate("StIdNr;LNr", QVariantList{Team, Leg}); };
        if (!staffeln.Teiln.Locate("IdNr", Team) || !goTo() || !LocateDuplicateRecord(runners))
            return;
        DeleteXtra(staffeln, runners.FieldByName("IdNr").AsInteger());
        transaction.Commit();
    }
    template <class Form>
    QString Import(const QString& code, const QString& list) {
        const QString file = folder_.filePath("teams.csv");
        ReplaceFile(file, list.toUtf8());
        TImportHandler settings(GetReportIniDateiName(code));
        settings.ImportTyp = TExportTyp::CSV;
        settings.CSVFilename = file;
        settings.CSVLabel = "QV0001_V12";
        settings.ImportAction = iaAddUpdate;
        settings.ImportIdentField = "StartNr";
        settings.WriteToIni();
        AnswerNextBox(MLText("Ja"));
        auto* const run = Open<Form>();
        const QString lines = NewLines(run).join('\n');
        FreeForm(run);
        EXPECT_TRUE(lines.contains("Doppelte Chipnummern 0")) << lines.toStdString();
        return lines;
    }
    void ImportEntries() {
        const QString lines = Import<TQVRptMldImportForm>("002010015", list_);
        EXPECT_TRUE(lines.contains(QRegularExpression("Staffeln 0 [01] 0"))) << lines.toStdString();
        for (TPerson& person : persons_) person.Name = person.Listed;
    }
    void ImportResults() { // already known ones
        const QString lines = Import<TQVRptImportTeilnehmerForm>("007040001", TeamList());
        EXPECT_FALSE(lines.contains("Ersetzt")) << lines.toStdString();
    }

    void Play() {
        Enter(Number(2, 5));
        std::vector<TPerson*> order;
        for (TPerson& person : persons_) order.push_back(&person);
        std::ranges::shuffle(order, random_);
        for (TPerson* person : order) {
            ComeIn(*person);
            isIn_.insert(person);
            TPerson& other = persons_[Number(0, static_cast<int>(persons_.size()) - 1)];
            if (Chance(25)) Rename(other);
            if (Chance(15)) SwapCards(*person, other);
            if (Chance(10)) DeleteSecondRecord();
            if (Chance(20)) CorrectLog();
            // After a swap of cards, importing the old entry list would undo the swap.
            if (Chance(15) && !hasSwapped_) ImportEntries();
            if (Chance(15)) ImportResults();
            if (Chance(20) && isIn_.contains(&other)) {
                other.Ziel.NCKen = Wertung::Disqu;
                Type(other, {.NCKen = other.Ziel.NCKen});
                if (Chance(40) && other.Ziel.Wert < Zeit::Keine) {
                    Check();
                    other.Ziel.NCKen = Wertung::OK;
                    Type(other, {.NCKen = other.Ziel.NCKen});
                }
            }
            Check();
            if (HasFailure()) return;
        }
    }

    void ComeIn(TPerson& person) {
        const int how = Number(1, 10);
        if (how == 1) { // doesn't run or gives up
            person.Ziel = {Zeit::Keine,
                           Chance(50) ? Wertung::NichtAngetreten : Wertung::Aufgegeben};
            return Type(person, {.NCKen = person.Ziel.NCKen});
        }
        person.Ziel.NCKen = Chance(25) ? Wertung::Fehlstempel : Wertung::OK;
        if (how <= 5 && person.Chip > 0) return ReadCard(person);
        if (how <= 8) return TakeTime(person);
        Type(person, {.Ziel = person.Ziel.Wert});
        if (person.Ziel.NCKen) Type(person, {.NCKen = person.Ziel.NCKen});
    }

    void Check() {
        const auto rang = [&](const TPerson* person) {
            return isIn_.contains(person) ? person->Rang() : TPerson().Rang();
        };
        const TPerson* best = &persons_[0];
        for (const TPerson& person : persons_) {
            if (rang(&person) < rang(best)) best = &person;
        }
        const TRaceZeit ziel = isIn_.contains(best) ? best->Ziel : TRaceZeit();
        EXPECT_EQ(Legs(Team, Leg).section(' ', 1), ResultText(ziel));
        EXPECT_EQ(StartOf(Team, Leg + 1), RaceText(ziel.Wert));
        // If nobody started on leg 2, leg 3 gets the same result code.
        EXPECT_EQ(Wk.Value("Teiln", Team, "NCKen3").toInt(),
                  ziel.NCKen == Wertung::NichtAngetreten ? ziel.NCKen : 0);

        // Each runner must be listed once, with his own result.
        QStringList expected, listed;
        for (const TPerson& person : persons_) {
            expected += person.Name + ' ' + QString::number(person.Chip) + ' ' +
                        ResultText(isIn_.contains(&person) ? person.Ziel : TRaceZeit());
        }
        RelayTables t(Wk);
        ForEachListedTeilnSt(Team, t.TeilnSt, [&](const TTeilnStZeile& runner) {
            if (SplitLNr(runner.LNr).Leg != Leg) return;
            t.Teiln.Locate("IdNr", Team);
            const TRaceZeit his = ReadLauf(t.TeilnSt, t.Teiln, t.Kat).Ziel;
            const int chipNr = t.TeilnSt.FieldByName("ChipNr").AsInteger();
            listed += t.TeilnSt.FieldByName("Name").AsString() + ' ' +
                      QString::number(chipNr > 0 ? chipNr - 8000000 : 0) + ' ' + ResultText(his);
            if (runner.LNr == Leg && ziel != TRaceZeit()) {
                EXPECT_EQ(ResultText(his), ResultText(ziel));
            }
        });
        expected.sort();
        listed.sort();
        EXPECT_EQ(listed.join(", "), expected.join(", "));

        // The rows of the finish log must keep their runners.
        TTableCursor log(Wk.Table("FinishLog"));
        for (const auto& [row, person] : rows_) {
            ASSERT_TRUE(log.Locate("IdNr", row));
            const QVariant lNr = log.FieldByName("LNr").Value();
            EXPECT_EQ(t.TeilnSt.Lookup("StIdNr;LNr", QVariantList{Team, lNr}, "Name"),
                      person->Name);
        }
    }

    std::mt19937 random_;
    std::vector<TPerson> persons_;
    std::set<const TPerson*> isIn_;
    std::map<int, TPerson*> rows_;
    QString list_; // entry list from before the race
    bool hasSwapped_ = false;
    QTemporaryDir folder_;
};

} // namespace

TEST(RandomXtraLegs, TheBestRunnerCountsHoweverTheResultsCome) {
    const int teams = qEnvironmentVariableIntValue("QV_XTRA_TEAMS");
    const unsigned seed = qEnvironmentVariableIntValue("QV_XTRA_SEED");
    for (unsigned i = 0; i < (teams ? unsigned(teams) : 15U); ++i) {
        SCOPED_TRACE(testing::Message() << "seed " << seed + i);
        TRandomLeg(seed + i).Play();
        if (testing::Test::HasFailure()) return;
    }
}
