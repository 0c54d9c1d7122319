// Simulates random races and compares the list of missing runners with the runners who are out. The
// tables get the data that the finish, radio controls and stations would have stored. QV_RACES
// multiplies the size, QV_RACE_SEED selects another race.
#include "Lists.h"
#include "finish/lists/QVRptZielReportsPruefen.h"

#include <random>
#include <set>

namespace {

constexpr int Never = Zeit::Keine;
constexpr char OnlySeen[] = "only seen at the finish station";
constexpr char Finished[] = "finished";
constexpr char PoorCard[] = "finished with few controls";

enum class TTruth {
    Out,      // may be running: must be listed
    In,       // must not be listed
    Doubtful, // has a punch that may be from today: may be listed
};

struct TLaeufer {
    int IdNr = 0, ChipNr = 0;
    TTruth Truth = TTruth::In;
    std::string Story;
};

// Appends records to a table that it keeps open.
class TRecords {
public:
    TRecords(const Competition& wk, const char* name, void (*init)(TDataSet&))
        : table_(wk.Table(name)), init_(init) {
        table_.Open();
    }
    int Add(const Competition::TValues& values) {
        table_.Append();
        if (init_) init_(table_);
        table_.Fields(0).SetValue(++last_);
        for (const auto& [field, value] : values) table_.FieldByName(field).SetValue(value);
        table_.Post();
        return table_.Fields(0).AsInteger();
    }

private:
    TKarteiTable table_;
    void (*init_)(TDataSet&);
    int last_ = 1000;
};

class TRandomRace {
public:
    // The zero time was three hours ago.
    TRandomRace(const Competition& wk, unsigned seed) : wk_(wk), random_(seed) {
        nullzeit_ = QDateTime::currentDateTime().addSecs(-3 * 3600);
        nullzeit_.setTime(QTime(nullzeit_.time().hour(), nullzeit_.time().minute()));
        wk_.Daten().NzDatum = nullzeit_.date().startOfDay();
        wk_.Daten().NullZeit = nullzeit_.time().msecsSinceStartOfDay() / 10;
        wk_.Daten().WriteWKCfg(0);
    }

    void AddKat() {
        katNr_ = ++kats_;
        anzL_ = Number(1, 5);
        start1_ = Pick({0, 10, 45, 60, 200}) * Zeit::Minute;
        Competition::TValues kat{{"KatNr", katNr_},
                                 {"KatKurz", QString("K%1").arg(katNr_)},
                                 {"AnzL", anzL_},
                                 {"StartZ1", start1_}};
        massStarts_.assign(MaxLegs + 1, Never);
        restart_ = 0;
        // Mass restarts must be in the order of the legs. Some are in the future.
        int mass = start1_ + Number(60, 120) * Zeit::Minute;
        for (int leg = 2; leg <= anzL_; ++leg) {
            if (mass > Now) mass += Zeit::Stunde; // so that it stays in the future
            if (!Chance(60)) continue;
            if (restart_ == 0 && Chance(25)) restart_ = leg;
            massStarts_[leg] = mass;
            kat.push_back({restart_ == leg ? Kat::RestartZ(leg) : Kat::NotStartZ1(leg), mass});
            mass += Number(0, 30) * Zeit::Minute;
        }
        const bool hasCourse = Chance(50);
        for (int leg = 1; hasCourse && leg <= anzL_; ++leg) {
            kat.push_back({QString("BahnNr%1").arg(leg), 1});
        }
        xtraLeg_ = anzL_ > 1 && Chance(30) ? Number(2, anzL_) : 0;
        if (xtraLeg_) kat.push_back({QString("Xtra%1").arg(xtraLeg_), true});
        katDB_.Add(kat);
    }

    void AddTeam() {
        const bool isVakant = Chance(10);
        const bool isPlace = isVakant && Chance(50); // a vacant place
        team_ = {{"KatNr", katNr_}, {"ClubNr", isVakant ? 0 : 7}, {"StartNr", ++startNr_}};
        const int team = startNr_ + 100000;
        team_.push_back({"IdNr", team});
        THandover handover;
        const bool hasOneChip = Chance(15); // the same card on legs 1 and 3
        int firstChip = 0;
        for (int leg = 1; leg <= anzL_; ++leg) {
            TLaeufer laeufer;
            laeufer.ChipNr = isPlace || Chance(5) ? 0 : ++chips_;
            const bool isShared = hasOneChip && (leg == 1 || leg == 3);
            if (isShared && leg == 1) firstChip = laeufer.ChipNr;
            if (isShared && leg == 3) laeufer.ChipNr = firstChip;
            const bool isNamed = !isPlace && !(isVakant && laeufer.ChipNr > 0 && Chance(30));
            laeufer.IdNr = AddRunner(team, leg, laeufer.ChipNr, isNamed);
            if (isPlace) {
                laeufer.Story = "vacant place";
                runners_.push_back(laeufer);
                continue;
            }
            const int mass = massStarts_[leg];
            const bool waits = leg == restart_ || (!handover.IsByRunner && mass < Never);
            const int start = leg == 1 ? start1_ : waits ? mass : std::min(handover.Zeit, mass);
            if (leg > 1 && handover.IsStored) {
                Set("Start", leg, leg == restart_ ? mass : handover.Zeit);
            }
            const bool isKnown = leg == 1 || handover.IsStored;
            const THandover former = handover;
            handover = Run(team, leg, start, isShared, isKnown, laeufer);
            if (!isKnown && laeufer.Story == OnlySeen) laeufer.Truth = TTruth::Doubtful;
            if (former.IsOfTriedCard && laeufer.Truth == TTruth::In) {
                laeufer.Truth = TTruth::Doubtful;
            }
            // A card with few controls may only have been tested, so it doesn't show that its
            // runner has finished.
            const bool isFinishShown = laeufer.Story == Finished;
            if (former.IsLost && !isFinishShown) laeufer.Truth = TTruth::Doubtful;
            if (!former.IsTimed && laeufer.Story == PoorCard) laeufer.Truth = TTruth::Doubtful;
            if (!isFinishShown) {
                handover.IsLost = handover.IsLost || former.IsLost;
                handover.IsTimed = handover.IsTimed && former.IsTimed;
            }
            const bool isBack = handover.IsByRunner && handover.Zeit <= Now;
            if (leg == xtraLeg_) {
                const bool isXtraBack =
                    AddXtra(team, leg, start, former.IsLost || former.IsOfTriedCard);
                if (isXtraBack && !isBack) handover = {Now}; // the extra runner finished first
                if (!isXtraBack && !handover.IsByRunner) handover.IsTimed = false;
            }
            runners_.push_back(laeufer);
        }
        teilnDB_.Add(team_);
    }

    std::map<int, TLaeufer> Truth() const {
        std::map<int, TLaeufer> truth;
        for (const TLaeufer& laeufer : runners_) truth[laeufer.IdNr] = laeufer;
        return truth;
    }

private:
    static constexpr int Now = 180 * Zeit::Minute;

    struct THandover {
        int Zeit = Never;
        bool IsStored = false; // whether the program knows the time
        // False if the runner didn't start or gave up, so that he hands over to nobody. The next
        // runner then starts in the mass restart or immediately.
        bool IsByRunner = true;
        // No data show that the runner has finished, so the program can't know that the next one
        // has started.
        bool IsLost = false;
        bool IsTimed = true;        // the tables have a time by which the runner was back
        bool IsOfTriedCard = false; // the time is from a test of the card; the runner is still out
    };

    int Number(int from, int to) { return std::uniform_int_distribution(from, to)(random_); }
    bool Chance(int percent) { return Number(1, 100) <= percent; }
    int Pick(std::vector<int> values) { return values[Number(0, int(values.size()) - 1)]; }
    void Set(const char* field, int leg, const QVariant& value) {
        team_.push_back({field + QString::number(leg), value});
    }
    static int TimeOfDay(const QDateTime& moment) {
        return moment.time().msecsSinceStartOfDay() / 10;
    }
    QDateTime Clock(int zeit) const { return nullzeit_.addMSecs(qint64(zeit) * 10); }

    int AddRunner(int team, int lNr, int chipNr, bool isNamed) {
        Competition::TValues values{{"StIdNr", team}, {"LNr", lNr}, {"Xtra", lNr > 10}};
        values.push_back({"Var", "A"});
        if (isNamed) values.push_back({"Name", QString("L%1").arg(++names_)});
        if (chipNr > 0) values.push_back({"ChipNr", chipNr});
        return teilnStDB_.Add(values);
    }
    // Adds a card with `posten` controls. The first three are those of the course.
    void AddCard(const TLaeufer& laeufer, int ziel, const QDateTime& read, int posten = 6) {
        Competition::TValues card{
            {"IdNr", laeufer.IdNr},
            {"TbNr", 1},
            {"ChipCnt", Number(1, 3)}, // how often the card was stored
            {"ChipNr", std::max(1, laeufer.ChipNr)},
            {"ChipZiel", ziel < Never ? TimeOfDay(Clock(ziel)) : Never},
            {"ChipZielTag", ziel < Never ? Clock(ziel).date().dayOfWeek() % 7 : -1},
            {"ChipLesezeit", read}};
        for (int i = 1; i <= posten; ++i) {
            const QDateTime moment = read.addSecs(60 * (i - posten) - 240);
            card.push_back({QString("ChipStempelP%1").arg(i), 30 + i});
            card.push_back({QString("ChipStempelTag%1").arg(i), moment.date().dayOfWeek() % 7});
            card.push_back({QString("ChipStempel%1").arg(i), TimeOfDay(moment)});
        }
        chipDB_.Add(card);
    }
    void AddRadio(int team, int leg, const TLaeufer& laeufer, int zeit) {
        spPunchDB_.Add({{"StIdNr", team},
                        {"LNr", leg},
                        {"opTyp", 0},
                        {"CodeNr", 47},
                        {"ChipNr", laeufer.ChipNr},
                        {"WKZeit", zeit}});
    }
    void AddPunch(const TLaeufer& laeufer, int modeId, const QDateTime& moment) {
        if (laeufer.ChipNr <= 0) return;
        siPunchDB_.Add({{"Boardnumber", 4711},
                        {"ChipStempelP", 10},
                        {"ModeId", modeId},
                        {"ChipNr", laeufer.ChipNr},
                        {"ChipStempelTag", moment.date().dayOfWeek() % 7},
                        {"ChipStempel", TimeOfDay(moment)}});
    }

    // Sometimes adds a card from a rehearsal, or one that was tested before the start. Neither
    // shows that the runner has finished. But the time of the test may be stored as his finish and
    // handover.
    THandover AddOldTraces(int leg, int start, bool isKnown, const TLaeufer& laeufer) {
        if (laeufer.ChipNr <= 0 || !Chance(25)) return {};
        const int ziel = start + Number(10, 100) * Zeit::Minute;
        const int latest = std::min(start, Now) - 2 * Zeit::Minute;
        if (start < Never && Chance(30)) {
            const QDateTime moment = Clock(ziel); // after midnight if the start is late
            const auto days = nullzeit_.date().daysTo(moment.date()) + 1;
            AddCard(laeufer, ziel, moment.addDays(-days));
            if (Chance(50)) Set("Ziel", leg, ziel);
        } else if (leg == 1 || latest <= start1_ || Chance(30)) {
            AddCard(laeufer, Never, Clock(latest), Number(0, 1));
        } else {
            const int tried = Number(start1_, latest);
            AddCard(laeufer, tried, Clock(tried + Zeit::Minute), Number(0, 1));
            if (Chance(70)) {
                Set("Ziel", leg, tried);
                if (leg < anzL_ && leg + 1 != restart_) Set("Start", leg + 1, tried);
            }
            return {.IsOfTriedCard = !isKnown};
        }
        return {};
    }

    THandover Run(int team, int leg, int start, bool isShared, bool isKnown, TLaeufer& laeufer) {
        if (start > Now) { // also if the previous runner is still out
            laeufer.Story = "still to start";
            if (start >= Never && !isShared && laeufer.ChipNr > 0 && Chance(5)) {
                AddPunch(laeufer, 10, Clock(0).addDays(-3)); // a training three days ago
                laeufer.Truth = TTruth::Doubtful;
            }
            return isShared ? THandover() : AddOldTraces(leg, start, isKnown, laeufer);
        }
        if (Chance(8)) {
            const bool isMarked = Chance(60);
            laeufer.Truth = isMarked ? TTruth::In : TTruth::Out; // not marked as not started
            laeufer.Story = isMarked ? "marked as not started" : "not started, nobody knows";
            if (!isMarked) return {};
            Set("NCKen", leg, 1);
            return {.Zeit = start, .IsByRunner = false};
        }
        if ((!isShared || leg == 1) && Chance(40)) {
            AddPunch(laeufer, 10, Clock(start - 5 * Zeit::Minute));
        }
        const int ziel = start + Number(15, 90) * Zeit::Minute;
        if (Chance(50)) AddRadio(team, leg, laeufer, std::min(Now, (start + ziel) / 2));
        if (ziel > Now || Chance(8)) {
            laeufer.Truth = TTruth::Out;
            laeufer.Story = "out";
            if (Chance(5)) Set("NCKen", leg, 4);
            return AddOldTraces(leg, start, isKnown, laeufer);
        }
        if (Chance(4)) {
            laeufer.Truth = TTruth::Out;
            laeufer.Story = "came back, nobody knows";
            return {.Zeit = ziel, .IsLost = true};
        }
        if (Chance(7)) {
            laeufer.Story = "given up";
            Set("NCKen", leg, 2);
            const bool isRead = Chance(50);
            if (isRead) AddCard(laeufer, Never, Clock(ziel + 3 * Zeit::Minute));
            return {.Zeit = ziel, .IsByRunner = false, .IsTimed = isRead};
        }
        if (!isShared && laeufer.ChipNr > 0 && Chance(5)) {
            laeufer.Story = OnlySeen;
            AddPunch(laeufer, 4, Clock(ziel));
            return {ziel};
        }
        const bool isPoor = Chance(25);
        laeufer.Story = isPoor ? PoorCard : Finished;
        const bool hasTime = Chance(85);
        if (hasTime) Set("Ziel", leg, ziel);
        if (Chance(10)) Set("NCKen", leg, 3);
        if (!hasTime || Chance(80)) {
            AddCard(laeufer, ziel, Clock(ziel + 3 * Zeit::Minute), isPoor ? 1 : 6);
        }
        return {.Zeit = ziel, .IsStored = hasTime};
    }

    // Adds an extra runner, and returns whether he has finished.
    bool AddXtra(int team, int leg, int start, bool isDoubtful) {
        TLaeufer laeufer;
        laeufer.ChipNr = ++chips_;
        laeufer.IdNr = AddRunner(team, leg * 100 + 2, laeufer.ChipNr, true);
        if (start <= Now) {
            laeufer.Truth = Chance(60) || start == Now ? TTruth::Out : TTruth::In;
            laeufer.Story = "extra runner";
            if (laeufer.Truth == TTruth::In) AddCard(laeufer, Now, Clock(Now));
        }
        const bool isBack = start <= Now && laeufer.Truth == TTruth::In;
        if (isDoubtful && !isBack) laeufer.Truth = TTruth::Doubtful;
        runners_.push_back(laeufer);
        return isBack;
    }

    const Competition& wk_;
    std::mt19937 random_;
    QDateTime nullzeit_;
    TRecords katDB_{wk_, "Kat", InitKatRec}, teilnDB_{wk_, "Teiln", InitTeilnRec},
        teilnStDB_{wk_, "TeilnSt", InitTeilnStRec}, chipDB_{wk_, "Chip", nullptr},
        spPunchDB_{wk_, "SpPunch", InitSpPunchRec}, siPunchDB_{wk_, "SIPunch", InitSIPunchRec};
    int kats_ = 100, katNr_ = 0, anzL_ = 0, start1_ = 0, restart_ = 0, xtraLeg_ = 0;
    int startNr_ = 0, chips_ = 500000, names_ = 0;
    std::vector<int> massStarts_;
    Competition::TValues team_;
    std::vector<TLaeufer> runners_;
};

class RandomRace : public ListsTest {
protected:
    // Returns the numbers of the runners listed as missing.
    static std::set<int> Missing(const TBaseReportForm* form) {
        std::set<int> missing;
        bool isSection = false;
        for (const TReportZeile& zeile : form->ReportWriter.ZeilenListe) {
            if (zeile.Zeilentext.contains("Fehlende Teilnehmer")) isSection = true;
            if (zeile.Zeilentext.contains("Noch nicht gestartet")) isSection = false;
            if (isSection && zeile.zTyp == ztListe + 1) missing.insert(zeile.IdNr);
        }
        return missing;
    }
};

TEST_F(RandomRace, AllRunnersWhoAreOutAreListed) {
    const char* const races = std::getenv("QV_RACES");
    const char* const seed = std::getenv("QV_RACE_SEED");
    TRandomRace race(Wk, seed ? std::atoi(seed) : 1);
    const auto play = [&] {
        for (int kat = 0; kat < 12 * (races ? std::atoi(races) : 1); ++kat) {
            race.AddKat();
            for (int team = 0; team < 15; ++team) race.AddTeam();
        }
    };
    play();
    auto* const window = Open<TQVRptZielReportsPruefenForm>();
    play(); // late entries while the window is open
    Click(window->miRefresh);

    const std::set<int> missing = Missing(window);
    int out = 0, in = 0, wrong = 0;
    for (const auto& [idNr, laeufer] : race.Truth()) {
        if (laeufer.Truth == TTruth::Doubtful) continue;
        const bool isOut = laeufer.Truth == TTruth::Out;
        ++(isOut ? out : in);
        if (missing.contains(idNr) == isOut) continue;
        if (++wrong <= 20) ADD_FAILURE() << "runner " << idNr << ": " << laeufer.Story;
    }
    EXPECT_EQ(wrong, 0);
    EXPECT_GT(out, 100);
    std::cout << out << " runners out, " << in << " in\n";
}

} // namespace
