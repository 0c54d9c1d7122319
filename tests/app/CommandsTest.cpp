// Every command of the menu and of every work and report window runs once on a race that people
// have worked on: with its options as offered, every question answered by Enter. Afterwards nothing
// is missing that somebody has entered, read or decided. A new command is covered by being there;
// the imports have a test of their own.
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

// They start another program, ask the web, or only show and hide windows.
const QStringList LeftOut{"miHilfeInhalt", "miHilfeWWW",  "miHilfeUpdate", "miErgLiveClose",
                          "miHilfe",       "btn_MinForm", "btn_MaxForm",   "btn_CloseForm"};

// What they change is just what somebody clicks them for, and can be changed back: entry.command.
const QStringList Deliberate{"miMldTeilnehmer.btn_MoveDown"};

// Of every list. They write files and change its look, so one list tries them for all.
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

// What one start of the program tries: a work window, or the lists and dialogs of a menu.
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
                if (*group.Name) continue; // a web portal's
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

// The demonstration of a finished race, all paid, its cards also in the log, with what officials
// decided afterwards. Made once for all tests.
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
        Decide(db, 104, 2, {.NCKen = Wertung::OK}); // he has missed a control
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
            if (const std::optional<TChipSatz> card = db.LoadCard(idNr)) card->WriteToDB(log, true);
        }
    }
    static void Decide(TCardTables& db, int startNr, int lNr, const TCardCorrection& correction) {
        ASSERT_TRUE(db.Teiln.Locate(Teiln::StartNr, startNr));
        ASSERT_TRUE(
            db.TeilnSt.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr),
                              QVariantList{db.Teiln.FieldByName(Teiln::IdNr).Value(), lNr}));
        const std::optional<TChipSatz> card = db.LoadCard(db.IdNr());
        ASSERT_TRUE(card);
        CorrectCard(db, *card, correction);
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

    // Enter, or else Cancel where something would have to be typed first.
    static void AnswerAll() {
        InNextDialog([](TZNForm* dialog) {
            AnswerAll();
            const QPointer<TZNForm> still = dialog;
            Press(dialog, "Enter");
            if (still && still->IsModalLoop()) still->SetModalResult(mrCancel);
        });
    }

    // --- What would be a loss: "Teiln 1 Bezahlt" and its value, or a file of this PC ---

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
    // False when it can't be given now.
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

    // Windows that only other windows open, such as "Code-Kontrolle", run by themselves; their
    // further commands are tried where they come up first.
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

    // A dialog has closed again when its entry has been chosen.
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

TEST_P(EveryCommand, AnsweredByEnterCostsNothing) {
    ASSERT_NO_FATAL_FAILURE(Start());
    Before = Valuables();
    ASSERT_GT(Before.size(), 1000U);
    for (const TMenuEntry& entry : GetParam().Entries) Try(entry);
}

INSTANTIATE_TEST_SUITE_P(, EveryCommand, testing::ValuesIn(Cases()),
                         [](const auto& info) { return info.param.Name; });
