/*
 * Gives each test its own competition and fresh settings, starts the real main window on them and
 * works it by mouse. The constructor creates and fills the competition, Start() saves the settings
 * and creates the window, and Stop() takes the window down again. Test and program share the
 * settings through AppCfg(), and Start() frees that object after writing it, so a reference kept
 * from before is no longer valid. Menu choices pass through ClickLikeAPerson(), which fails the
 * test if a control is hidden or covered.
 */
#include "support/app/Program.h"

#include "app/SetUp.h"
#include "app/Windows.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/IniFile.h"
#include "support/app/Looks.h"
#include "support/archive/Archive.h"
#include "support/data/Race.h"

namespace {

// SimFamily() counts 500,000 to 999,999 as Card6, so all runners made here have chips of that
// type.
constexpr int FirstChip = 500'101;

// Sends web requests to a closed port of this PC, so that no test reaches the internet.
const bool isPrepared = [] {
    // Runs during static initialisation, before main(), so the variables are set before a test can
    // start.
    for (const char* name : {"http_proxy", "https_proxy", "ftp_proxy", "all_proxy"}) {
        qputenv(name, "http://127.0.0.1:9");
    }
    qputenv("no_proxy", "127.0.0.1,localhost");
    return true;
}();

// Runs in the constructor's initialiser list. The settings are freed before and after the folder
// is deleted, so that values from an earlier test aren't written back.
Competition NewCompetition() {
    ProgramTest::SetUpProgram();
    FreeAppCfg();
    if (AppCfg().AppSettingsVerz.startsWith(QDir::homePath())) { // the test's own home folder
        QDir(AppCfg().AppSettingsVerz).removeRecursively();
    }
    FreeAppCfg();
    AppCfg().WriteAppSettingsVerz(); // so that this isn't the first start
    FreeAppCfg();
    return Competition::With();
}

// Changes all records of a table in one pass. valuesOf gets the record's index, from 0.
void ChangeAll(const Competition& wk, const QString& name,
               const std::function<Competition::TValues(int)>& valuesOf) {
    TKarteiTable table = wk.Table(name);
    table.Open();
    // Calls valuesOf once for each record, in the table's order; an empty table changes nothing.
    for (int i = 0; !table.Eof(); table.Next(), ++i) {
        table.Edit();
        for (const auto& [field, value] : valuesOf(i)) table.FieldByName(field).SetValue(value);
        table.Post();
    }
}

void Fill(const Competition& wk) {
    const QStringList clubs{"Altdorf", "Bern", "Cham"};
    std::vector<int> clubNrs;
    for (const QString& club : clubs) {
        clubNrs.push_back(wk.Add("Club", {{"Ort", club}, {"Abk", "OLG"}, {"Nat", "SUI"}}));
    }
    AddRace(wk, R"(
        H21 AnzL=3 KatLang=H21 Startgeld=30
            Altdorf  30 58 95
            Bern     31 62/3 99
            Cham     40 70 -
        D21 AnzL=2 KatLang=D21 Startgeld=20
            Altdorf  35 71
            Bern     33 72
            Cham     - -
    )");
    // Both classes list the same three clubs in the same order, so the index modulo 3 finds the
    // club: record 4 gets start number 105 and clubNrs[1], Bern. Another order or number of clubs
    // in one class would break this.
    ChangeAll(wk, "Teiln", [&](int i) -> Competition::TValues {
        return {
            {"StartNr", 101 + i}, {"ClubNr", clubNrs[i % clubNrs.size()]}, {"IstStartgeld", 30}};
    });
    ChangeAll(wk, "TeilnSt", [](int i) -> Competition::TValues {
        return {{"Vorname", i % 2 ? "Kim" : "Toni"}, {"Jgg", 1980 + i}, {"ChipNr", FirstChip + i}};
    });
}

void ChangeSetting(const Competition& wk, const QString& field, const QVariant& value) {
    ChangeAll(wk, "WKCfg", [&](int) -> Competition::TValues { return {{field, value}}; });
}

} // namespace

bool ClickLikeAPerson(QWidget* control) {
    if (!control || !control->isVisible()) {
        ADD_FAILURE() << NameOf(control).toStdString() << " can't be seen";
        return false;
    }
    // Scrolls each area around the control, from the innermost outwards. The position is taken
    // afterwards, since scrolling moves the control.
    for (QWidget* around = control; !around->isWindow(); around = around->parentWidget()) {
        if (auto* area = qobject_cast<QScrollArea*>(around)) area->ensureWidgetVisible(control);
    }
    const QPoint centre = control->mapTo(control->window(), control->rect().center());
    const QWidget* const hit = control->window()->childAt(centre);
    // A child of the control, such as a label on a button, counts as the control. If the centre
    // lies outside the window, childAt() returns null, which fails too.
    if (hit != control && !control->isAncestorOf(hit)) {
        ADD_FAILURE() << NameOf(control).toStdString() << " can't be clicked: in its place is "
                      << NameOf(hit).toStdString();
        return false;
    }
    control->activateWindow();
    Settle();
    Click(control);
    return true;
}

void ChooseInMenu(TQVMainForm& main, const QString& entry) {
    TZNMenuItem* const item = main.MenuItem(entry);
    // A failed ASSERT leaves just this function; the caller goes on.
    ASSERT_TRUE(item) << "there is no menu entry " << entry.toStdString();
    for (TZNMenuItem* menu : PartsOf<TZNMenuItem>(&main)) {
        if (menu->SubMenu() && menu->SubMenu()->isAncestorOf(item)) ClickLikeAPerson(menu);
    }
    ASSERT_TRUE(item->isEnabled()) << entry.toStdString() << " is grey";
    ClickLikeAPerson(item);
}

void ProgramTest::SetUpProgram() {
    static bool isDone = false;
    // Sets the flag and returns its old value, so the rest runs once per process.
    if (std::exchange(isDone, true)) return;
    SetUpApplication();
    RegisterWindows();
}

ProgramTest::ProgramTest() : Wk(NewCompetition()), Verz(Wk.Verz()) {
    Fill(Wk);
    // 1 stands for SportIdent; UseDaze() sets 0.
    ChangeSetting(Wk, "WKChipSystem", 1);
    ChangeSetting(Wk, "WKChipOptionsOK", true);
    for (const QChar k : QString("12345")) {
        ChangeSetting(Wk, QString("WKSondergeldName") + k, QString("Bus ") + k);
    }
    // Changes the settings in memory; Start() writes them to disk.
    AppCfg().LastWKVerz = Verz;
}

// The body runs before Wk is destroyed, so the window is gone while its competition still exists.
ProgramTest::~ProgramTest() {
    Stop();
}

void ProgramTest::AddArchive() {
    const Archive archiv(QFileInfo(Verz).path() + "/Archiv");
    // The club and class are added while the arguments are built, so their numbers exist before
    // the runner refers to them.
    archiv.AddRunner(
        "Altdorf", "Kim",
        {{"ClubNr", archiv.AddClub("Altdorf", "OLG")}, {"KatNr", archiv.AddKat("H21")}});
}

void ProgramTest::UseDaze() {
    ChangeSetting(Wk, "WKChipSystem", 0);
}

void ProgramTest::Start(TLanguage language) {
    SetAktWK(nullptr);
    AppCfg().Sprache = language;
    AppCfg().WriteAppCfg();
    FreeAppCfg();
    Main = CreateForm<TQVMainForm>(nullptr);
    ASSERT_TRUE(Eventually([this] { return Main->lbl_Init->isHidden(); }))
        << "the start never ends";
}

// Keeps the competition, so that a test can call Start() again.
void ProgramTest::Stop() {
    FreeForm(Main);
    // Deletes closed windows, as the program does, so that their timers stop.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    Settle();
    IniFile ini(AppCfg().GetIniDateiName());
    ini.EraseSection("RecentWindows"); // else they open again, as after a crash
    ini.Save();
}

void ProgramTest::Choose(const QString& entry) {
    ChooseInMenu(*Main, entry);
}
