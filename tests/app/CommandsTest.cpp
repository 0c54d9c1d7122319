// Runs each command of the menu and of all work and report windows on a race with real work in it.
// Takes default options and answers questions with Enter. No data that people have entered, read or
// decided may get lost. New commands are included automatically; imports have their own test.
//
//     test_app --gtest_filter='*EveryCommand*miStlNotstart*'
#include "SpecialWindows.h"
#include "data/competition/WKFolders.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardCorrections.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/config/QVAppCfg.h"
#include "framework/work/MenuToggle.h"
#include "platform/files/Zip.h"
#include "shell/MainMenu.h"
#include "support/app/Looks.h"
#include "tables/dataset/RecordReader.h"

#include <gmock/gmock.h>

namespace {

// These commands start another program, use the internet, or only show and hide windows.
const QStringList LeftOut{"miHilfeInhalt", "miHilfeWWW",  "miHilfeUpdate", "miErgLiveClose",
                          "miHilfe",       "btn_MinForm", "btn_MaxForm",   "btn_CloseForm"};

// These commands change data on purpose, and people can undo the change: entry.command.
const QStringList Deliberate{"miMldTeilnehmer.btn_MoveDown"};

// Each list has these commands, which write files or change its look. Only one list tries them.
const QStringList OfEveryList{"miRefresh",
                              "miDrucker",
                              "miPdf",
                              "miLabel",
                              "miLabelPdf",
                              "miPublish",
                              "miExport",
                              "miLayout",
                              "miAddLayout",
                              "miDeleteLayout",
                              "miResetToDefault",
                              "miLabelLayout",
                              "miAddLabelLayout",
                              "miDeleteLabelLayout",
                              "miResetLabelToDefault",
                              "miOptimizeAuswahlGrid",
                              "miRestoreAuswahlGrid",
                              "btn_RefreshAuswahl",
                              "btn_Alles",
                              "LeftButton"};
constexpr char FirstList[] = "miMldRptKategorien";

// What a test opens in one run of the program: a single work window, or all lists and dialogs of a
// menu.
struct TCase {
    std::string Name;
    std::vector<TMenuEntry> Entries;
};

bool IsTried(const TMenuEntry& entry) {
    const TMenuAction& action = entry.Action;
    return (action.Guard == TGuard::None || action.Guard == TGuard::AllClosed) &&
           action.Opens != TOpens::Import && entry.OnlyFor != TOnlyFor::Daze &&
           !QString(entry.Name).startsWith("hd_") && !LeftOut.contains(entry.Name);
}

std::vector<TCase> Cases() {
    std::vector<TMenu> menus = MainMenus();
    menus.insert(menus.end(), {CfgMenu(), HilfeMenu()});
    std::vector<TCase> cases;
    for (const TMenu& menu : menus) {
        TCase others{menu.Name, {}};
        for (const TMenuColumn& column : menu.Columns) {
            for (const TMenuGroup& group : column) {
                if (*group.Name) continue; // belongs to a web portal
                for (const TMenuEntry& entry : group.Entries) {
                    if (!IsTried(entry)) continue;
                    const bool isWork = entry.Action.Opens == TOpens::Work;
                    isWork ? cases.push_back({entry.Name, {entry}})
                           : others.Entries.push_back(entry);
                }
            }
        }
        if (!others.Entries.empty()) cases.push_back(others);
    }
    return cases;
}

// The demo of a finished race. All teams have paid, the readout log has their cards, and officials
// have decided some results. Created once for all tests.
class TPlayedRace {
public:
    TPlayedRace() {
        ExtractZip(QCoreApplication::applicationDirPath() + "/Samples/Demo2.znb", Verz);
        TQVWKDaten wk;
        wk.aktWKVerz = Verz;
        wk.ReadWKCfg();
        TCardTables db(wk);
        db.Refresh();
        Pay(db);
        FillLog(wk, db);
        Decide(db, 104, 2, {.NCKen = Wertung::OK}); // the runner missed a control
        Decide(db, 105, 1, {.NCKen = Wertung::Fehlstempel});
        Decide(db, 106, 3, {.Ziel = 2 * Zeit::Stunde});
        GetDefaultSession().DropConnections();
        QDir().mkpath(Logs);
        CopyVerzFiles(GetLogVerzName(Verz), Logs);
    }

private:
    static void Pay(TCardTables& db) {
        for (db.Teiln.First(); !db.Teiln.Eof(); db.Teiln.Next()) {
            db.Teiln.StoreValues({&db.Teiln.FieldByName(Teiln::Bezahlt)}, {true});
        }
    }
    static void FillLog(TQVWKDaten& wk, TCardTables& db) {
        std::vector<int> runners;
        for (db.TeilnSt.First(); !db.TeilnSt.Eof(); db.TeilnSt.Next()) runners.push_back(db.IdNr());
        TKarteiTable log;
        wk.CheckChipLogDB(0, log);
        log.Open();
        for (const int idNr : runners) {
            if (const std::optional<TChipSatz> card = db.LocateAndLoadCard(idNr))
                card->WriteToDB(log, true);
        }
    }
    static void Decide(TCardTables& db, int startNr, int lNr, const TCardCorrection& correction) {
        ASSERT_TRUE(db.Teiln.Locate(Teiln::StartNr, startNr));
        ASSERT_TRUE(
            db.TeilnSt.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr),
                              QVariantList{db.Teiln.FieldByName(Teiln::IdNr).Value(), lNr}));
        const std::optional<TChipSatz> card = db.LocateAndLoadCard(db.IdNr());
        ASSERT_TRUE(card);
        CorrectCardAndGetRunnerIdNr(db, *card, correction);
    }

    QTemporaryDir folder_;

public:
    const QString Verz = folder_.filePath("Lauf"), Logs = folder_.filePath("Logs");
};

class EveryCommand : public ProgramTest, public testing::WithParamInterface<TCase> {
protected:
    EveryCommand() {
        static const TPlayedRace race;
        AddArchive();
        for (const auto& [from, to] :
             {std::pair(race.Verz, Race), {race.Logs, GetLogVerzName(Race)}}) {
            QDir().mkpath(to);
            CopyVerzFiles(from, to);
        }
        AppCfg().LastWKVerz = Race;
        for (const TMenuEntry& entry : GetParam().Entries) {
            const TSpecialWindow special = SpecialOf(entry.Action.Window);
            if (special.Prepare) special.Prepare(*this);
        }
        WindowsDetail::Modals::Instance().IsPatient = true;
        AnswerAll();
    }
    ~EveryCommand() override {
        if (Main) CloseAll();
        Stop();
        WindowsDetail::Modals::Instance().Waiting.clear();
    }

    // Answers all dialogs with Enter, or with Cancel if Enter leaves the dialog open.
    static void AnswerAll() {
        InNextDialog([](TZNForm* dialog) {
            AnswerAll();
            const QPointer<TZNForm> still = dialog;
            Press(dialog, "Enter");
            if (still && still->IsModalLoop()) still->SetModalResult(mrCancel);
        });
    }

    using TValuables = std::map<QString, QString>;
    TValuables Valuables() const {
        static const std::map<QString, QStringList> fields{
            {"Teiln",
             {"KatNr", "ClubNr", "StartNr", "Bezahlt", "Ziel1", "Ziel2", "Ziel3", "Ziel4", "NCKen1",
              "NCKen2", "NCKen3", "NCKen4", "Start2", "Start3", "Start4"}},
            {"TeilnSt", {"Name", "Vorname", "ChipNr", "Var"}},
            {"Chip", {"ChipNr", "ChipZiel", "ChipManzeit"}},
            {"Kat", {"KatKurz", "AnzL", "StartZ1", "NotStartZ12", "NotStartZ13", "RestartZ4"}},
            {"Club", {"Ort"}},
            {"Bahnen", {"Bez"}},
            {"BahnTeil", {"CodeNr1", "CodeNr2"}},
            {"PosBes", {"PBes"}},
            {"SpKat", {"CodeNr"}},
            {"SpPunch", {"WKZeit"}},
        };
        TValuables values;
        for (const auto& [name, names] : fields) {
            TKarteiTable table(Race, name);
            table.Open();
            TRecordReader record(table, QStringList{table.Fields(0).FieldName()} + names);
            while (record.Next()) {
                const QString key = name + ' ' + record.Value(0).toString() + ' ';
                for (int i = 0; i < names.size(); ++i) {
                    const QString value = record.Value(i + 1).toString();
                    if (!value.isEmpty()) values[key + names[i]] = value;
                }
            }
        }
        for (QDirIterator file(QFileInfo(Verz).path(), {"*.dat", "*.znb"}, QDir::Files,
                               QDirIterator::Subdirectories);
             file.hasNext();) {
            values[file.next()];
        }
        return values;
    }
    static QStringList Lost(const TValuables& before, const TValuables& after) {
        QStringList lost;
        for (const auto& [key, value] : before) {
            const auto now = after.find(key);
            if (now == after.end()) {
                lost += key + " " + value;
            } else if (now->second != value) {
                lost += key + " " + value + " -> " + now->second;
            }
        }
        return lost;
    }
    void ExpectAllThere(const QString& command) {
        TValuables now = Valuables();
        EXPECT_THAT(Lost(Before, now), testing::IsEmpty())
            << "after " << command.toStdString() << ", which asked:\n"
            << ShownBoxes().join("\n").toStdString();
        Before = std::move(now);
    }

    // --- The window and its commands ---

    TZNForm* WindowOf(const TMenuEntry& entry) const {
        const auto forms = Main->FindOpenForms(entry.Action.Window);
        return forms.empty() ? nullptr : dynamic_cast<TZNForm*>(forms.back().data());
    }
    static TZNMenuItem* MenuOf(const TZNForm& window, const QWidget* button) {
        for (TZNMenuItem* item : PartsOf<TZNMenuItem>(&window)) {
            if (item->SubMenu() && item->SubMenu()->isAncestorOf(button)) return item;
        }
        return nullptr;
    }
    static QStringList CommandsOf(const TZNForm& window, bool isFirstList) {
        QStringList names;
        for (const TZNGraphicButton* button : PartsOf<TZNGraphicButton>(&window)) {
            const QString name = button->objectName();
            const auto* item = dynamic_cast<const TZNMenuItem*>(button);
            const bool isCommand = button->OnClick && !(item && item->SubMenu()) &&
                                   !dynamic_cast<const TMenuToggle*>(button);
            const bool isDone = OfEveryList.contains(name) && !isFirstList;
            const bool isLeftOut = LeftOut.contains(name) || name.isEmpty();
            if (isCommand && !isDone && !isLeftOut && !names.contains(name)) names += name;
        }
        return names;
    }
    // Clicks the command. Returns false if it is disabled or hidden.
    static bool Give(const TZNForm& window, const QString& name) {
        auto* const button = dynamic_cast<TZNGraphicButton*>(window.findChild<QPushButton*>(name));
        if (!button || !button->isEnabled()) return false;
        TZNMenuItem* const menu = MenuOf(window, button);
        if (menu && menu->isVisible() && menu->isEnabled()) Click(menu);
        if (!button->isVisible()) return false;
        Click(button);
        return true;
    }
    void CloseAll(const QWidget* but = nullptr) const {
        for (const QPointer<QWidget>& form : Main->FindOpenForms()) {
            if (form && form != but) FreeForm(form);
        }
    }

    // Tries the commands of windows that only other windows open, such as "Code-Kontrolle".
    void TryOpened(const QString& command, const QWidget* by) {
        static QStringList tried;
        for (const QPointer<QWidget>& form : Main->FindOpenForms()) {
            const auto* window = dynamic_cast<TZNForm*>(form.data());
            if (!window || window == by || tried.contains(window->objectName())) continue;
            tried += window->objectName();
            for (const QString& name : CommandsOf(*window, false)) {
                if (form && Give(*window, name)) ExpectAllThere(command + '.' + name);
            }
        }
    }

    // Chooses a menu entry. If it opens a window and not a dialog, tries the window's commands too.
    void Try(const TMenuEntry& entry) {
        const QString entryName = entry.Name;
        Choose(entryName);
        ExpectAllThere(entryName);
        if (!WindowOf(entry)) return;
        for (const QString& name : CommandsOf(*WindowOf(entry), entryName == FirstList)) {
            if (!WindowOf(entry)) Choose(entryName);
            if (!WindowOf(entry)) return;
            if (!Give(*WindowOf(entry), name)) continue;
            const QString command = entryName + '.' + name;
            Deliberate.contains(command) ? void(Before = Valuables()) : ExpectAllThere(command);
            TryOpened(command, WindowOf(entry));
            CloseAll(WindowOf(entry));
            if (WindowOf(entry)) Press(WindowOf(entry), "Esc");
        }
        CloseAll();
    }

    const QString Race = QFileInfo(Verz).path() + "/Lauf";
    TValuables Before;
};

} // namespace

TEST_P(EveryCommand, LosesNoDataIfQuestionsAreAnsweredWithEnter) {
    ASSERT_NO_FATAL_FAILURE(Start());
    Before = Valuables();
    ASSERT_GT(Before.size(), 1000U);
    for (const TMenuEntry& entry : GetParam().Entries) Try(entry);
}

INSTANTIATE_TEST_SUITE_P(, EveryCommand, testing::ValuesIn(Cases()),
                         [](const auto& info) { return info.param.Name; });
