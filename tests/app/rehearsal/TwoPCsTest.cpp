// One PC has a record open while another PC changes the same data. Afterwards the tables must hold
// the work of both, or the first PC must have shown a message. QV_PAIR=text runs only the pairs
// whose name contains the text.
#include "RacePC.h"
#include "RacePlan.h"
#include "finish/cards/CardIntake.h"
#include "support/app/Program.h"
#include "support/chips/SimCard.h"
#include "support/chips/SimStation.h"
#include "support/data/Race.h"
#include "support/data/RacePunches.h"
#include "support/data/TimeZone.h"

#include <QTemporaryDir>

namespace {

// A step is one of PCSteps.h with arguments after "|", or a command to the simulated station:
// "@Station" connects it to the PC, "@Card" inserts the card, and "@CardThere" inserts it at the
// other PC without waiting until it is stored.
struct TPair {
    const char* Name;
    QStringList Open;   // first PC: opens a window and begins to type
    QStringList Other;  // second PC
    QStringList Then;   // first PC: continues
    bool IsTold;        // the first PC shows a box or mark
    QStringList Again;  // first PC: after the message
    QStringList Stores; // expected changes by the first PC: "Kat 1 Vakant=3", times in minutes
};

const TPair Pairs[]{
    {"start board: start and vacant places of a class",
     {"Use|miStlOrganisationKategorien", "Cell|tvOrg|H21", "Type|fld_Vakant|3"},
     {"Agree", "Use|miStlOrganisationKategorien", "Cell|tvOrg|H21", "Type|fld_StartZ1|10:20",
      "Keys|Enter"},
     {"Keys|Enter"},
     false,
     {},
     {"Kat 1 Vakant=3"}},
    {"start board: zero time",
     {"Use|miStlOrganisationKategorien", "Cell|tvOrg|D21", "Type|fld_StartZ1|10:30"},
     {"Agree", "UseDialog|miWKBearbeiten|fld_Nullzeit=9:00"},
     {"Keys|Enter"},
     true,
     {"Cell|tvOrg|D21", "Type|fld_StartZ1|10:30", "Agree", "Keys|Enter"},
     {"Kat 2 StartZ1=90", "Kat 2 Vakant=1"}}, // already shown
    {"mass restart: the class has moved into another one",
     {"Use|miStlNotstart", "Cell|tvKat|D21", "Type|fld_NotStartZ12|11:30"},
     {"Agree", "Use|miMldTeilnehmer", "UseDialog|miMoveKat|fld_KatVon=D21|fld_KatNach=H21"},
     {"Keys|Enter"},
     false,
     {},
     {"Kat 2 NotStartZ12=90"}},
    {"restart: renamed class",
     {"Agree", "Use|miStlNeustart", "Cell|tvKat|H21/3", "Type|fld_RestartZ|12:30",
      "Type|fld_RestartL|1:00"},
     {"Agree", "Use|miMldTeilnehmer", "Tab|Kategorien", "Cell|tvKatDB|H21|KatKurz",
      "Keys|Elite|Enter"},
     {"Keys|Enter"},
     false,
     {},
     // The handover is cancelled.
     {"Kat 1 RestartL3=6000", "Kat 1 RestartZ3=150", "Teiln 3 Start3=-"}},
    {"entries: runner of a team that was deleted",
     {"Use|miMldTeilnehmer", "Cell|tvWorkGridDB|101", "Cell|tvTeilnSt|Altdorf2|Name"},
     {"Agree", "Use|miMldTeilnehmer", "Cell|tvWorkGridDB|101", "Keys|Ctrl+Del"},
     {"Keys|Meier|Enter"},
     true,
     {"Keys|Esc|Esc"},
     {}},
    {"entries: name and chip of a runner",
     {"Use|miMldTeilnehmer", "Cell|tvWorkGridDB|101", "Cell|tvTeilnSt|Altdorf2|Name"},
     {"Use|miMldTeilnehmer", "Cell|tvWorkGridDB|101", "Cell|tvTeilnSt|Altdorf2|ChipNr",
      "Keys|700700|Enter"},
     {"Keys|Meier|Enter"},
     false,
     {},
     {"TeilnSt 2 Name=Meier"}},
    {"entries: start numbers are drawn",
     {"Use|miMldTeilnehmer", "Cell|tvWorkGridDB|201", "Cell|tvTeilnSt|Altdorf1|Name"},
     {"Agree", "Use|miStlErstellenKategorien", "Cell|tvAuswKat|H50", "Click|miStlStartNr",
      "UseDialog|miStlStartNrKat|fld_Nummer=301"},
     {"Keys|Meier|Enter"},
     false,
     {},
     {"TeilnSt 16 Name=Meier"}},
    {"entries: a late team takes a vacant place, and its class has another fee",
     {"Agree", "Use|miMldTeilnehmer", "Cell|tvWorkGridDB|202", "Click|miVakant"},
     {"Agree", "Use|miMldTeilnehmer", "Tab|Kategorien", "Cell|tvKatDB|H50|KatLang",
      "Keys|H50|Tab|Tab|32|Enter"},
     {"Cell|tvWorkGridDB|202|ClubNr", "Keys|Bern|Enter"},
     false,
     {},
     {"Teiln 8 ClubNr=2", "Teiln 8 IstStartgeld=32"}},
    {"entries: all are imported anew",
     {"Use|miMldTeilnehmer", "Cell|tvWorkGridDB|101", "Cell|tvTeilnSt|Altdorf2|Name"},
     {"Agree", "ImportEntries|$FILES/entries.xml"},
     {"Keys|Meier|Enter"},
     true,
     {"Keys|Esc|Esc"},
     {}},
    {"courses: all are imported anew",
     {"Use|miBahnBahnen", "Cell|tvWorkGridDB|Kurz|Bez"},
     {"Agree", "ImportCourses|$FILES/courses.csv"},
     {"Keys|L|ang|Enter"},
     true,
     {"Keys|Esc|Esc"},
     {}},
    {"typed finish: zero time",
     {"Use|miZielZeitnahmeManuell", "Type|fld_StartNr|103", "Type|fld_LNr|3",
      "Type|fld_Ziel|12:05"},
     {"Agree", "UseDialog|miWKBearbeiten|fld_Nullzeit=9:00"},
     {"Keys|Enter"},
     true,
     {"Keys|Enter"},
     {"Teiln 3 Ziel3=185"}},
    {"typed finish: the runner's card comes at the same moment",
     {"Use|miZielZeitnahmeManuell", "Type|fld_StartNr|103", "Type|fld_LNr|3",
      "Type|fld_Ziel|11:50"},
     {"@Station", "OpenReadout"},
     {"@CardThere|500109 31=11:20 finish=11:50", "Keys|Enter"},
     false,
     {},
     {"Chip 9 is new", "Teiln 3 Ziel3=110"}},
    {"readout: zero time",
     {"@Station", "OpenReadout"},
     {"Agree", "UseDialog|miWKBearbeiten|fld_Nullzeit=9:00"},
     {"@Card|500109 31=11:20 finish=11:50"},
     false,
     {},
     {"Chip 9 is new", "Teiln 3 Ziel3=170"}},
    {"typed finish: exactness of times",
     {"Use|miZielZeitnahmeManuell", "Type|fld_StartNr|103", "Type|fld_LNr|3",
      "Type|fld_Ziel|12:05"},
     {"Agree", "Use|miMldTeilnehmer", "Click|miChipSystem",
      "UseDialog|miCSEinstellungen|fld_Genauigkeit=Zehntel"},
     {"Keys|Enter"},
     true,
     {"Keys|Enter"},
     {"Teiln 3 Ziel3=125"}},
    {"readout: finish punches no longer count",
     {"@Station", "OpenReadout"},
     {"Agree", "Use|miMldTeilnehmer", "Click|miChipSystem",
      "UseDialog|miCSEinstellungen|fld_PunchZielzeit"},
     {"@Card|500109 31=11:20 finish=11:50"},
     false,
     {},
     {"Chip 9 is new"}},
    {"corrected card: zero time",
     {"Use|miZielChipsAuswerten", "Cell|tvWorkGridDB|Bern1", "Type|fld_Ziel|10:32"},
     {"Agree", "UseDialog|miWKBearbeiten|fld_Nullzeit=9:00"},
     {"Keys|Enter"},
     true,
     {"Cell|tvWorkGridDB|Bern1", "Type|fld_Ziel|10:32", "Keys|Enter"},
     {"Chip 4 ChipCnt=2", "Chip 4 ChipZiel=3792000", "Chip 4 ChipZielTag=-1", "Teiln 2 Start2=92",
      "Teiln 2 Ziel1=92"}},
    {"PC clock: zero time",
     {"Use|miZielZeitnahmePCUhr"},
     {"Agree", "UseDialog|miWKBearbeiten|fld_Nullzeit=9:00"},
     {"Keys|Space"},
     false,
     {},
     {"FinishLog 1 is new"}},
    {"entries: extra runner that was deleted",
     {"Use|miMldTeilnehmer", "Cell|tvWorkGridDB|401", "Cell|tvTeilnSt|Extra|Name"},
     {"Agree", "Use|miMldTeilnehmer", "Cell|tvWorkGridDB|401", "Cell|tvTeilnSt|Extra",
      "Click|btn_XtraDelete"},
     {"Keys|Meier|Enter"},
     true,
     {"Keys|Esc|Esc"},
     {}},
    {"entries: the runner's card comes at the same moment",
     {"Use|miMldTeilnehmer", "Cell|tvWorkGridDB|103", "Cell|tvTeilnSt|Cham3|Name", "Keys|Mei"},
     {"@Station", "OpenReadout"},
     {"@CardThere|500109 31=11:20 finish=11:50", "Keys|er|Enter"},
     false,
     {},
     {"Chip 9 is new", "Teiln 3 Ziel3=110", "TeilnSt 9 Name=Meier"}},
    // The first PC selects the runner's row only after the other PC has changed it.
    {"entries: a mate counts by now, and her leg's row gets a spare card",
     {"Use|miMldTeilnehmer", "Cell|tvWorkGridDB|401"},
     {"Agree", "@Station", "OpenReadout", "@Card|500999 31=10:45 finish=11:10"},
     {"Cell|tvTeilnSt|Uster2|ChipNr", "Keys|700700|Enter"},
     true,
     {},
     {}},
    {"entries: chip numbers from row to row, and two runners were exchanged",
     {"Use|miMldTeilnehmer", "Cell|tvWorkGridDB|101", "Cell|tvTeilnSt|Altdorf1|ChipNr"},
     {"Use|miMldTeilnehmer", "Cell|tvWorkGridDB|101", "Cell|tvTeilnSt|Altdorf2",
      "Click|btn_MoveDown"},
     {"Keys|700701", "Cell|tvTeilnSt|Altdorf2|ChipNr", "Keys|700702|Enter"},
     true,
     {"Cell|tvTeilnSt|Altdorf2|ChipNr", "Keys|700702|Enter"},
     {"TeilnSt 1 ChipNr=700701", "TeilnSt 3 ChipNr=700702"}},
    {"entries: the same with the keys",
     {"Use|miMldTeilnehmer", "Cell|tvWorkGridDB|101", "Cell|tvTeilnSt|Altdorf1|ChipNr"},
     {"Use|miMldTeilnehmer", "Cell|tvWorkGridDB|101", "Cell|tvTeilnSt|Altdorf2",
      "Click|btn_MoveDown"},
     {"Keys|700701|Down|700702|Down|700703|Enter"},
     true,
     {},
     {"TeilnSt 1 ChipNr=700701"}},
    {"entries: a box that was ticked",
     {"Use|miMldTeilnehmer", "Cell|tvWorkGridDB|101"},
     {"Agree", "Use|miMldTeilnehmer", "Cell|tvWorkGridDB|102|Bezahlt", "Keys|Enter"},
     {"Cell|tvWorkGridDB|102|Bezahlt", "Keys|Enter"},
     true,
     {},
     {}},
    {"entries: a late runner on the place of an extra runner",
     {"Use|miMldTeilnehmer", "Cell|tvWorkGridDB|401", "Cell|tvTeilnSt|Extra"},
     {"Use|miMldTeilnehmer", "Cell|tvWorkGridDB|401", "Cell|tvTeilnSt|Extra|Name",
      "Keys|Spaet|Enter"},
     {"Click|btn_XtraDelete"},
     true,
     {},
     {}},
    {"entries: somebody else on the leg that is moved",
     {"Use|miMldTeilnehmer", "Cell|tvWorkGridDB|101", "Cell|tvTeilnSt|Altdorf2"},
     {"Use|miMldTeilnehmer", "Cell|tvWorkGridDB|101", "Cell|tvTeilnSt|Altdorf2|Name",
      "Keys|Spaet|Enter"},
     {"Click|btn_MoveUp"},
     true,
     {},
     {}},
    {"course distribution: exchanged start numbers",
     {"Use|miBahnVerteilung", "Cell|tvWorkGridDB|201"},
     {"Agree", "Use|miMldTeilnehmer", "Cell|tvWorkGridDB|201|StartNr", "Keys|209|Enter",
      "Cell|tvWorkGridDB|202|StartNr", "Keys|201|Enter", "Cell|tvWorkGridDB|209|StartNr",
      "Keys|202|Enter"},
     {"Cell|tvWorkGridDB|202|Var1", "Keys|A|Enter"},
     true,
     {},
     {}},
    {"corrected card: a mate counts by now",
     {"@Station", "OpenReadout", "@Card|500119 31=10:50 finish=11:20", "Use|miZielChipsAuswerten"},
     {"Agree", "@Station", "OpenReadout", "@Card|500999 31=10:45 finish=11:10"},
     {"Cell|tvWorkGridDB|Uster2", "Type|fld_Ziel|11:21", "Keys|Enter"},
     false,
     {},
     {"Chip 23 ChipCnt=2", "Chip 23 ChipZiel=4086000", "Chip 23 ChipZielTag=-1",
      "TeilnSt 23 Ziel=81"}}, // she now has an extra runner's record
    {"corrected card: the team was deleted",
     {"Use|miZielChipsAuswerten", "Cell|tvWorkGridDB|Bern1", "Type|fld_Ziel|10:32"},
     {"Agree", "Use|miMldTeilnehmer", "Cell|tvWorkGridDB|102", "Keys|Ctrl+Del"},
     {"Keys|Enter"},
     true,
     {"Keys|Esc"},
     {}},
    {"corrected card: another PC has corrected it too",
     {"Use|miZielChipsAuswerten", "Cell|tvWorkGridDB|Bern1", "Type|fld_Ziel|10:32"},
     {"Agree", "Use|miZielChipsAuswerten", "Cell|tvWorkGridDB|Bern1", "Type|fld_Ziel|10:33",
      "Keys|Enter"},
     {"Keys|Enter"},
     true,
     {},
     {}},
    {"restart: another PC has set and calculated it",
     {"Agree", "Use|miStlNeustart", "Cell|tvKat|H60/2", "Type|fld_RestartZ|12:40",
      "Type|fld_RestartL|1:00"},
     {"Agree", "SetRestart|H60/2|12:30|1:00", "CalculateRestart"},
     {"Keys|Enter"},
     true,
     {},
     {}},
    {"automatic report: backup",
     {"Use|miRptErgKatVorl", "Type|fld_AutoIntervall|0:00:01", "Click|btn_AutoStart"},
     {"Backup|$FILES/pairs.znb"},
     {"Wait|2500"},
     false,
     {},
     {}},
};

// Names and values of all fields, without the dates of storing.
using TContents = std::map<QString, QString>;

TContents ReadTables(const QString& folder) {
    static const QRegularExpression isTime("^((StartZ?|Ziel|NotStartZ1|RestartZ)\\d*|.*Zeit)$");
    TContents contents;
    for (const QString& name : QDir(folder).entryList({"*.dat"}, QDir::Files)) {
        TKarteiTable table(folder, QFileInfo(name).baseName());
        for (table.Open(); !table.Eof(); table.Next()) {
            const QString record = table.TableName() + ' ' + table.Fields(0).AsString();
            contents[record] = {};
            for (int i = 1; i < table.FieldCount(); ++i) {
                const TField& field = table.Fields(i);
                // Leaves out the start of leg 4, which nobody runs. Reading a card stores this
                // start, but typing a finish doesn't.
                if (field.DataType() == ftDateTime || field.FieldName() == "Start4") continue;
                const bool isZeit = !field.IsNull() && isTime.match(field.FieldName()).hasMatch();
                contents[record + ' ' + field.FieldName()] =
                    isZeit ? RaceText(field.AsInteger()) : field.AsString();
            }
        }
    }
    return contents;
}

QStringList Differences(const TContents& before, const TContents& after) {
    QStringList differences;
    for (const auto& [name, value] : before) {
        if (!after.contains(name) && name.count(' ') == 1) differences += name + " is gone";
    }
    for (const auto& [name, value] : after) {
        const auto former = before.find(name);
        if (former == before.end() ? name.count(' ') == 1 : former->second != value)
            differences += former == before.end() ? name + " is new" : name + '=' + value;
    }
    return differences;
}

// A PC with a readout station.
struct TDesk {
    TDesk(const QString& name, const QString& folder) : PC(name, folder), files_(folder) {
        PC.OnNews = [this](const QStringList& news) { cards_ += news[0] == "stored"; };
        PC.SwitchOn();
    }

    QStringList Do(const QStringList& steps, TDesk& other) {
        QStringList seen;
        int cardsThere = other.cards_;
        for (QString step : steps) {
            const QStringList words = step.replace("$FILES", files_).split('|');
            if (words[0] == "@Station") {
                qputenv("QV_SERIAL_PORTS", PC.PortsFolder().toLocal8Bit());
                station_.emplace();
            } else if (words[0] == "@CardThere") {
                other.station_->Insert(SimCard(words[1]));
                ++cardsThere;
            } else if (words[0] == "@Card") {
                const int before = cards_;
                station_->Insert(SimCard(words[1]));
                Await("the card is stored", [&] { return cards_ > before; });
            } else {
                seen += PC.Do(words[0], words.mid(1));
            }
        }
        Await("the other PC has stored the card", [&] { return other.cards_ >= cardsThere; });
        seen.removeAll({});
        return seen;
    }
    void Clear() {
        station_.reset();
        PC.Do("CloseAll");
    }

    TRacePC PC;

private:
    const QString files_;
    std::optional<TSimStation> station_;
    int cards_ = 0; // stored by this PC
};

// Creates today's race. Each case in Pairs works on its own copy of the race's folder.
class TOffice : public ProgramTest {
public:
    TOffice() {
        qputenv("TZ", TTimeZone::OfAfternoon()); // the race is over
        tzset();
        Wk.Daten().ReadWKCfg();
        Wk.Daten().NzDatum = QDate::currentDate().startOfDay();
        Wk.Daten().StlStartNrKat = true;
        Wk.Daten().WriteWKCfg(0);
        AddRace(Wk,
                "H50 AnzL=1\nAltdorf - StartNr=201 ClubNr=1 IstStartgeld=30\nBern - StartNr=202 "
                "ClubNr=2 IstStartgeld=30"); // not started yet
        AddRace(Wk, "H60 AnzL=2\nUster 30 - StartNr=401 ClubNr=1 IstStartgeld=30\nThun 33 - "
                    "StartNr=402 ClubNr=2 IstStartgeld=30");
        Wk.Set("Kat", Wk.Find("Kat", "KatKurz", "H60"), {{"Xtra2", true}, {"StartgeldXtra", 10}});
        AddXtraRunner(Wk, "Uster", 201, "Extra", 500999);
        Wk.Set("TeilnSt", Wk.Find("TeilnSt", "Name", "Uster2"), {{"ChipNr", 500119}});
        Wk.Set("Kat", Wk.Find("Kat", "KatKurz", "H21"), {{"NotStartZ13", RaceTime("180")}});
        Wk.Add("Bahnen", {{"BahnNr", 1}, {"Bez", "Kurz"}});
        Wk.Add("Bahnen", {{"BahnNr", 2}, {"Bez", "Gabel"}, {"AnzTb", 1}, {"AnzVar", 2}});
        Wk.Set("Kat", Wk.Find("Kat", "KatKurz", "H50"), {{"BahnNr1", 2}});
        TCardTables db(Wk.Daten());
        ProcessReadCard(db, ToChipSatz(Wk.Daten(), SimCard("500104 31=10:20 finish=10:31")), {});
    }
    QString NewFolder(const QString& root) const {
        const QString folder = root + "/Pokal";
        QDir().mkpath(folder);
        for (const QFileInfo& file : QDir(Verz).entryInfoList(QDir::Files)) {
            QFile::copy(file.filePath(), folder + '/' + file.fileName());
        }
        return folder;
    }

private:
    void TestBody() override {}
};

} // namespace

TEST(Rehearsal, TwoPCsKeepEachOthersWork) {
    if (IsRacePC()) return WorkAsRacePC();
    const QTemporaryDir parent(QDir::tempPath() + "/pairs");
    const TOffice office;
    const TRacePlan plan(16);
    for (const auto& [name, content] :
         {std::pair("/entries.xml",
                    plan.EntriesXml().replace("Herren", "H21").replace("Damen", "D21")),
          {"/courses.csv", plan.CoursesCsv()}}) {
        QFile file(parent.path() + name);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    }
    TDesk first("Erster", parent.path()), second("Zweiter", parent.path());

    int number = 0;
    for (const TPair& pair : Pairs) {
        if (!QString(pair.Name).contains(qEnvironmentVariable("QV_PAIR"))) continue;
        SCOPED_TRACE(pair.Name);
        const QString root = parent.filePath(QString::number(++number));
        const QString folder = office.NewFolder(root);
        for (TDesk* desk : {&first, &second}) desk->PC.Do("OpenCompetition", {root});

        first.Do(pair.Open, second);
        const TContents untouched = ReadTables(folder);
        second.Do(pair.Other, first);
        const TContents before = ReadTables(folder);
        const bool onlyReads = QString("@B").contains(pair.Other[0][0]); // a station or a backup
        EXPECT_NE(Differences(untouched, before).isEmpty(), !onlyReads) << "by the other PC";
        const QStringList told = first.Do(pair.Then, second);
        EXPECT_EQ(!told.isEmpty(), pair.IsTold) << told.join('\n').toStdString();
        first.Do(pair.Again, second);
        EXPECT_EQ(Differences(before, ReadTables(folder)), pair.Stores)
            << told.join('\n').toStdString();
        for (TDesk* desk : {&first, &second}) desk->Clear();
    }
    for (TDesk* desk : {&first, &second}) desk->PC.Quit();
}
