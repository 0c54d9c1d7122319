/*
 * Plays the person at the PC: Do() looks up a step by name and runs it with clicks and keys on the
 * program's windows. What a step reads goes into seen_, which Do() hands to its caller and
 * empties. Start has to come first because the menu is reached through main_. A step that expects
 * a dialog or box queues the answer before the click that opens it, and Do() checks that no answer
 * is left over. Watch() runs on a timer and also right before and after each step.
 */
#include "PCSteps.h"

#include "Hands.h"
#include "RacePC.h"
#include "data/schema/FieldNames.h"
#include "framework/config/QVAppCfg.h"
#include "reports/window/BaseReport.h"
#include "startlists/board/TimeBoardForm.h"
#include "startlists/massrestart/QVStlNotstart.h"
#include "support/app/Walk.h"

using namespace std::chrono_literals;

// Simulates a program that was installed and started before.
TPCSteps::TPCSteps() {
    ProgramTest::SetUpProgram();
    // Needed only if no settings were found. They are written before the object is freed, as the
    // language set here would otherwise be lost with it.
    if (!AppCfg().VerzRegKeyFound) {
        AppCfg().Sprache = German;
        AppCfg().WriteAppSettingsVerz();
        AppCfg().WriteAppCfg();
        FreeAppCfg();
    }
    WindowsDetail::Modals::Instance().IsPatient = true;
    // Qt's default timer type may deviate by some percent; this one aims at milliseconds.
    watch_.setTimerType(Qt::PreciseTimer);
    QObject::connect(&watch_, &QTimer::timeout, [this] { Watch(); });
    watch_.start(5ms);
}

TPCSteps::~TPCSteps() {
    // The window goes first, so that Settle() can handle what it leaves pending while the timer
    // and the other members still exist.
    FreeForm(main_);
    Settle();
}

QStringList TPCSteps::Do(const QString& step, const QStringList& arguments) {
// Uses one word as both key and method name, so the two can't differ. A new step must be added to
// this map, or at() throws std::out_of_range.
#define STEP(name)                                                                                 \
    { #name, &TPCSteps::name }
    static const std::map<QString, void (TPCSteps::*)(TArguments)> steps{
        STEP(Start),
        STEP(Quit),
        STEP(NewCompetition),
        STEP(OpenCompetition),
        STEP(ImportClasses),
        STEP(ImportEntries),
        STEP(ImportCourses),
        STEP(SetStart),
        STEP(SetMassRestarts),
        STEP(SetRestart),
        STEP(DrawStartNumbers),
        STEP(ReadStartNumbers),
        STEP(Distribute),
        STEP(SetRadioControls),
        STEP(Backup),
        STEP(Restore),
        STEP(SetUpReadout),
        STEP(OpenReadout),
        STEP(UseReadout),
        STEP(OpenRadioServer),
        STEP(OpenTimeTaking),
        STEP(ReadTimes),
        STEP(CloseTimeTaking),
        STEP(OpenSpeaker),
        STEP(OpenBoard),
        STEP(OpenPrewarning),
        STEP(OpenLiveResults),
        STEP(CalculateRestart),
        STEP(CreditControl),
        STEP(ReadSpeaker),
        STEP(ReadBoard),
        STEP(ReadPrewarning),
        STEP(OpenList),
        STEP(WritePdf),
        STEP(WriteHtml),
        STEP(WriteXml),
        STEP(CloseList),
        STEP(Agree),
        STEP(Use),
        STEP(UseDialog),
        STEP(Type),
        STEP(Keys),
        STEP(Click),
        STEP(Cell),
        STEP(Tab),
        STEP(Wait),
        STEP(CloseAll),
    };
#undef STEP
    Watch();
    // The stopwatch is invalid while the step runs and is restarted after the closing Watch(), so
    // that the length of a step isn't taken for a gap between two calls.
    sinceWatch_.invalidate();
    (this->*steps.at(step))(arguments);
    // An answer that is still waiting would otherwise be given to a box of a later step.
    EXPECT_TRUE(Eventually([] { return WindowsDetail::Modals::Instance().Waiting.empty(); }))
        << "a box or dialog didn't come after " << ShownBoxes().join(" | ").toStdString();
    ShownBoxes();
    Watch();
    sinceWatch_.start();
    return std::exchange(seen_, {});
}

// --- The main window ---

void TPCSteps::Start(TArguments) {
    main_ = CreateForm<TQVMainForm>(nullptr);
    // The window exists before it is ready. Later steps use its menu, so this one ends only when
    // the label is hidden.
    ASSERT_TRUE(Eventually([this] { return main_->lbl_Init->isHidden(); }));
}

void TPCSteps::Quit(TArguments) {
    bool hasEnded = false;
    main_->OnEnd = [&] { hasEnded = true; };
    // One answer is queued for each of the two that is set: none, one or two boxes are expected.
    // An answer too many would make Do() fail.
    if (server_) Answer("Ja");
    if (readout_) Answer("Ja");
    ClickLikeAPerson(main_->MenuItem("miExit"));
    ASSERT_TRUE(Eventually([&] { return hasEnded; }));
}

void TPCSteps::Choose(const QString& entry) {
    ChooseInMenu(*main_, entry);
}

TZNForm& TPCSteps::Newest() const {
    const auto forms = main_->FindOpenForms();
    EXPECT_FALSE(forms.empty()) << "no window has opened";
    // A cast to a reference throws std::bad_cast if the last window has another type, so callers
    // never get a null pointer.
    return dynamic_cast<TZNForm&>(*forms.back());
}

// --- Competitions ---

void TPCSteps::NewCompetition(TArguments arguments) {
    FillNextDialog([&](TZNForm* dialog) {
        TypeInto(dialog, "fld_WKBez", arguments[0]);
        TypeInto(dialog, "fld_nzDatum", QDate::currentDate().toString("dd.MM.yyyy"));
        TypeInto(dialog, "fld_Nullzeit", arguments[1]);
        Pick(dialog, "fld_ChipSystem", "SPORTIdent");
        // Reads the field while the dialog is still open, because FillNextDialog() clicks OK right
        // after this function.
        seen_ += Part<QLineEdit>(dialog, "fld_aktDatenVerz")->text();
    });
    Choose("miWKNeu");
}

void TPCSteps::OpenCompetition(TArguments arguments) {
    FillNextDialog([&](TZNForm* dialog) { TypeInto(dialog, "fld_AktDatenVerz", arguments[0]); });
    Choose("miWKAuswaehlen");
}

void TPCSteps::Backup(TArguments arguments) {
    FillNextDialog([&](TZNForm* dialog) { TypeInto(dialog, "fld_Dateiname", arguments[0]); },
                   {"Ja", "OK"}); // although the tables are in use
    Choose("miWKSichern");
}

void TPCSteps::Restore(TArguments arguments) {
    FillNextDialog([&](TZNForm* dialog) { TypeInto(dialog, "fld_Dateiname", arguments[0]); });
    Choose("miWKWiederherstellen");
}

// --- Imports ---

void TPCSteps::Import(const QString& entry, std::vector<const char*> choices, const QString& file) {
    // The dialog and the box after it come up before the protocol window, so both answers are
    // queued before Open().
    FillNextDialog(
        [&](TZNForm* dialog) {
            for (const char* choice : choices) ClickOn(dialog, choice);
            TypeInto(dialog, "fld_Dateiname", file);
        },
        {"Ja"});
    TZNForm* const protocol = Open(entry);
    Picture(protocol, entry);
    CloseByMouse(protocol);
}

void TPCSteps::ImportClasses(TArguments arguments) {
    Import("miMldImportKategorien", {"rb_XML"}, arguments[0]);
}

void TPCSteps::ImportEntries(TArguments arguments) {
    Import("miMldImport", {"rb_XML", "rb_TeilnNeu"}, arguments[0]);
}

void TPCSteps::ImportCourses(TArguments arguments) {
    Import("miBahnImport", {"rb_CSV"}, arguments[0]);
}

// --- Starts ---

// Clicks the class in the list of classes without a start time.
static void ClickClass(TTimeBoardForm* board, const QString& name) {
    // The same column serves for searching and clicking. RowWith() compares only the beginning and
    // takes the first match: "D21" would also find "D21E" if that row came first.
    const QString column = board->tvKat->Columns(0).FieldName();
    ClickCell(board->tvKat, RowWith(board->tvKat, column, name), column);
}

void TPCSteps::SetStart(TArguments arguments) {
    auto* const board = Open<TTimeBoardForm>("miStlOrganisationKategorien");
    // The class must be selected before typing, since the fields apply to the selected one. Enter
    // confirms the entries before the window is closed.
    ClickClass(board, arguments[0]);
    TypeInto(board, "fld_StartZ1", arguments[1]);
    TypeInto(board, "fld_Vakant", "0");
    Press(board, "Enter");
    CloseByMouse(board);
}

void TPCSteps::SetMassRestarts(TArguments arguments) {
    auto* const board = Open<TQVStlNotstartForm>("miStlNotstart");
    ClickClass(board, arguments[0]);
    ClickLikeAPerson(board->fld_NotstartZ1[2]);
    // Each time replaces the content of the field in focus, then Tab moves on. With two times, the
    // first goes into field [2] and the second into the next one in tab order.
    for (const QString& time : arguments.mid(1)) Press(board, "Ctrl+A", time, "Tab");
    Press(board, "Enter");
    CloseByMouse(board);
}

void TPCSteps::SetRestart(TArguments arguments) {
    auto* const board = Open<TTimeBoardForm>("miStlNeustart");
    ClickClass(board, arguments[0]);
    TypeInto(board, "fld_RestartZ", arguments[1]);
    // The second value goes into whichever field follows fld_RestartZ in tab order, so changing
    // that order would break this step.
    Press(board, "Tab", arguments[2], "Enter");
    CloseByMouse(board);
}

void TPCSteps::DrawStartNumbers(TArguments) {
    TZNForm* const board = Open("miStlErstellenKategorien");
    // Queued before the clicks below. Ctrl+A makes 101 replace a preset number instead of being
    // added to it.
    InNextDialog([](TZNForm* dialog) { Press(dialog, "Ctrl+A", "101", "Enter"); });
    ClickOn(board, "miStlStartNr");
    ClickOn(board, "miStlStartNrAlle");
    CloseByMouse(board);
}

// --- Courses ---

void TPCSteps::ReadStartNumbers(TArguments) {
    auto* const window = Open<TBaseWorkForm>("miBahnVerteilung");
    const TZNGridView* const view = window->tvWorkGridDB;
    for (int row = 0; row < view->RowCount(); ++row) {
        // Adds two entries per row, club number first, so three rows give six entries. Callers
        // must read them in pairs.
        seen_ << CellText(view, row, Teiln::ClubNr) << CellText(view, row, Teiln::StartNr);
    }
    CloseByMouse(window);
}

void TPCSteps::Distribute(TArguments arguments) {
    auto* const window = Open<TBaseWorkForm>("miBahnVerteilung");
    TZNGridView* const view = window->tvWorkGridDB;
    const QStringList forkings = arguments.mid(1);
    // Starts at the first row of the class and goes down one row per argument, so the teams of the
    // class must be in adjacent rows. With "A B" and "B A", the first row gets A and B, the next
    // one B and A.
    for (int row = RowWith(view, Teiln::KatNr, arguments[0]); const QString& legs : forkings) {
        ClickCell(view, row++, "Var1");
        for (const QString& leg : legs.split(' ')) Press(window, leg, "Tab");
        Press(window, "Enter");
    }
    // Enters the number of rows typed above, so they have to be complete before miKombiAuto is
    // clicked.
    FillNextDialog(
        [&](TZNForm* dialog) { TypeInto(dialog, "fld_Anz", QString::number(forkings.size())); });
    ClickOn(window, "miKombiAuto");
    Picture(window, "distribution");
    CloseByMouse(window);
}

void TPCSteps::SetRadioControls(TArguments codes) {
    TZNForm* const window = Open("miSpFunkposten");
    for (const QString& code : codes) {
        TypeInto(window, "fld_CodeNr", code);
        // Each code brings up its own box, so an answer is queued in every pass, before the Enter
        // that triggers it.
        Answer("OK"); // reports that a forked course has no position
        Press(window, "Enter");
    }
    CloseByMouse(window);
}
