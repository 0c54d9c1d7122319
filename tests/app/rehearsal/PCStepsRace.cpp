// Steps during and after the race.
#include "PCSteps.h"

#include "Hands.h"
#include "RacePC.h"
#include "data/export/FeldIds.h"
#include "finish/evaluation/QVZielChipsAuswerten.h"
#include "finish/readout/QVZielChipsLesen.h"
#include "finish/timing/window/QVZielZeitnahmeBase.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/IniFile.h"
#include "speaker/prewarning/QVSpPrewarn.h"
#include "speaker/standings/QVSpSpeaker.h"
#include "support/app/Walk.h"
#include "support/online/FreePort.h"

static constexpr int ShortestFreeze = 50; // ms

// sinceWatch_ is invalid during a step, so the pause counts as 0 and a long step isn't told as a
// freeze. The computing time is renewed at each call and covers the same interval: a pause of 80
// ms with 75 ms of computing means the program was busy, with 5 ms that it was waiting.
void TPCSteps::Watch() {
    const qint64 pause = sinceWatch_.isValid() ? sinceWatch_.restart() : 0;
    const std::clock_t now = std::clock();
    const qint64 computing = (now - std::exchange(cpuAtWatch_, now)) * 1000 / CLOCKS_PER_SEC;
    if (pause >= ShortestFreeze) {
        TellNews({"frozen", QString::number(pause), QString::number(computing)});
    }
    // Without a readout window only freezes are told.
    if (!readout_) return;
    const TZNReportWriter& log = readout_->ReportWriter;
    // toldLines_ goes on from the last call, so each line of the log is looked at once. It also
    // counts the lines that are skipped here.
    for (; toldLines_ < log.ZeilenListe.size(); ++toldLines_) {
        const TReportZeile& line = log.ZeilenListe[toldLines_];
        if (line.zTyp != ztListe + 1 || line.IdNr < 0) continue;
        TellNews({"stored", log.GetRptColumnText(1, line.Zeilentext, Feld::ChipNr, 0)});
    }
}

// --- Cards and punches ---

static void AwaitStation(const TQVZielChipsLesenForm* readout) {
    // Compares the exact caption, so this text must change together with the one in the readout
    // window.
    const TZNTextPanel* const verdict = readout->LastCard->fld_Verdict;
    ASSERT_TRUE(Eventually([=] { return verdict->Caption() == "Bereit zum Einlesen"; }))
        << verdict->Caption().toStdString();
}

// The answers for the first start are prepared before Open(), because the boxes appear while the
// window opens. The window is closed again at the end, and OpenReadout() opens it for the race.
void TPCSteps::SetUpReadout(TArguments arguments) {
    if (arguments.contains("first")) {
        Answer("OK");
        FillNextDialog({});
    }
    auto* const window = Open<TQVZielChipsLesenForm>("miZielChipsLesen");
    ASSERT_TRUE(Eventually([] { return WindowsDetail::Modals::Instance().Waiting.empty(); }));
    Pick(window, "fld_SchnellwModus", "Keine");
    AwaitStation(window);
    Answer("Ja"); // closes although the station is online
    CloseByMouse(window);
}

// Shares its second half with UseReadout(), which finds the window as the newest one.
void TPCSteps::OpenReadout(TArguments) {
    Choose("miZielChipsLesen");
    UseReadout({});
}

// Uses the readout window that the program has reopened.
void TPCSteps::UseReadout(TArguments) {
    // The cast throws std::bad_cast if the newest window isn't the readout.
    auto* const window = &dynamic_cast<TQVZielChipsLesenForm&>(Newest());
    AwaitStation(window);
    // From here on Watch() tells the stored cards. A new window has a log of its own, so counting
    // starts at 0 again.
    readout_ = window;
    toldLines_ = 0;
}

void TPCSteps::OpenRadioServer(TArguments) {
    // The server listens as soon as it opens, and the default port may be in use on this PC.
    const int port = FreePort();
    // The port must be saved before the window opens. It is returned in seen_, so that the caller
    // can connect to it.
    IniFile ini(GetReportIniDateiName("006050001"));
    ini.WriteInteger("SpeakerServer", "Port", port);
    ini.Save();
    server_ = Open("miSpMonOnlineServer");
    seen_ += QString::number(port);
}

// Waits for "Online", so that the caller can send punches as soon as this step is done.
void TPCSteps::OpenTimeTaking(TArguments) {
    timeTaking_ = Open<TQVZielZeitnahmeBaseForm>("miZielZeitnahmeSI");
    const auto* const status = timeTaking_->stf_Hint;
    ASSERT_TRUE(Eventually([=] { return status->Caption() == "Online"; }))
        << status->Caption().toStdString();
}

// Waits for exactly this number of rows; one too many fails as well. A time without a start number
// is returned without a trailing space, as "10:20:00", and callers compare the whole text.
void TPCSteps::ReadTimes(TArguments arguments) {
    const TZNGridView* const view = timeTaking_->tvFinishLog;
    ASSERT_TRUE(Eventually([=] { return view->RowCount() == arguments[0].toInt(); }))
        << view->RowCount();
    Picture(timeTaking_, "times");
    for (int row = 0; row < view->RowCount(); ++row) {
        seen_ += (CellText(view, row, "Zeit") + ' ' + CellText(view, row, "StartNr")).trimmed();
    }
}

// The answer is prepared first, since the question comes while the window is closing.
void TPCSteps::CloseTimeTaking(TArguments) {
    Answer("Ja");
    CloseByMouse(timeTaking_);
}

// The click opens a second window, which is then the newest one. It is closed before the board
// from which it was opened.
void TPCSteps::CalculateRestart(TArguments) {
    TZNForm* const board = Open("miStlNeustart");
    ClickOn(board, "miStlRsBerechnen");
    TZNForm* const run = &Newest();
    ClickOn(run, "btn_Start");
    Picture(run, "restart");
    CloseByMouse(run);
    CloseByMouse(board);
}

// Finds the card by the runner's name and the punch by its code. Selecting the card comes first,
// because the punches are read from the panel beside it.
void TPCSteps::CreditControl(TArguments arguments) {
    auto* const window = Open<TQVZielChipsAuswertenForm>("miZielChipsAuswerten");
    TZNGridView* const cards = window->tvWorkGridDB;
    const int row = RowWith(cards, CardColumn::Name, arguments[0]);
    ASSERT_EQ(CellText(cards, row, CardColumn::NCKen), "Fehlst");
    ClickCell(cards, row, CardColumn::Name);
    TZNGridView* const punches = window->Punches->tvStempel;
    ClickCell(punches, RowWith(punches, "CodeNr", arguments[1]), "CodeNr");
    ClickOn(window, "miStempelWerten");
    Press(window, "Enter");
    Picture(window, "correction");
    // Uses the same row number as before the correction, so the card must still be in its place.
    ASSERT_EQ(CellText(cards, row, CardColumn::NCKen), "OK");
    CloseByMouse(window);
}

// --- The windows that follow the race ---

static void ChooseLeg(TLegForm* window, const QString& kat, int leg) {
    // The leg is reached with the Up key, starting from 1: leg 3 needs two presses. The check
    // fails if the field started with another value.
    Pick(window, "fld_AuswKat", kat);
    ClickOn(window, "fld_AuswLNr");
    for (int i = 1; i < leg; ++i) Press(window, "Up");
    ASSERT_EQ(window->fld_AuswLNr->IntValue(), leg);
    // A click toggles the box, so it is clicked only if it is checked.
    if (window->fld_NotstartAmEnde->isChecked()) ClickOn(window, "fld_NotstartAmEnde");
}

void TPCSteps::OpenSpeaker(TArguments arguments) {
    speaker_ = Open<TQVSpSpeakerForm>("miSpSpeaker");
    ChooseLeg(speaker_, arguments[0], arguments[1].toInt());
}

// The window isn't kept, because ReadBoard() looks for the display itself, which is a separate
// top-level window.
void TPCSteps::OpenBoard(TArguments arguments) {
    auto* const window = Open<TLegForm>("miSpDisplay");
    ChooseLeg(window, arguments[0], arguments[1].toInt());
    Press(window, "F8"); // the finish
    ClickOn(window, "btn_TVActivate");
}

// The whole race has to fit into the time that the window looks back.
void TPCSteps::OpenPrewarning(TArguments arguments) {
    prewarning_ = Open<TQVSpPrewarnForm>("miSpPrewarn");
    Pick(prewarning_, "fld_Posten", arguments[0]);
    // The window looks back eight hours. Code and time are both entered before the button is
    // clicked.
    TypeInto(prewarning_, "fld_WatchTime", "8:00:00");
    ClickOn(prewarning_, "btn_OKView");
}

void TPCSteps::OpenLiveResults(TArguments) {
    Open("miErgLiveAdd");
}

// Joins the start number, place and first radio time with "|", as in "12|3|25:10". A team without
// a radio time gives "12|3|", and the caller recognizes it by the "|" at the end.
void TPCSteps::ReadSpeaker(TArguments) {
    Picture(speaker_, "speaker");
    const TZNGridView* const view = speaker_->tvKat;
    for (int row = 0; row < view->RowCount(); ++row) {
        QStringList cells;
        for (const char* column : {"StartNr", "Pl", "ZwZeit1"})
            cells += CellText(view, row, column);
        seen_ += cells.join('|');
    }
}

// Finds the display by its object name among all top-level windows. If there is none, nothing is
// returned, and the caller has to cope with an empty list.
void TPCSteps::ReadBoard(TArguments) {
    for (QWidget* window : QApplication::topLevelWidgets()) {
        if (window->objectName() != "QVDisplayDemoForm") continue;
        Picture(window, "board");
        seen_ += window->findChild<QLineEdit*>("fld_LeaderName")->text();
    }
}

// Returns only the number of rows, which the caller compares with the number of runners.
void TPCSteps::ReadPrewarning(TArguments) {
    Picture(prewarning_, "prewarning");
    seen_ += QString::number(prewarning_->tvPrewarn->RowCount());
}

// --- Lists ---

void TPCSteps::OpenList(TArguments arguments) {
    list_ = Open(arguments[0]);
    Picture(list_, arguments[0]);
}

void TPCSteps::CloseList(TArguments) {
    CloseByMouse(list_);
}

// The lambda refers to the parameters, so the dialog must be filled before this method returns. It
// is prepared before the click that opens the dialog. A null format leaves the choice in the
// dialog as it is.
void TPCSteps::WriteList(const char* item, const char* format, const QString& file) {
    FillNextDialog([&](TZNForm* dialog) {
        if (format) ClickOn(dialog, format);
        TypeInto(dialog, "fld_Dateiname", file);
    });
    ClickOn(list_, item);
}

// This dialog gets only a file name, hence no format.
void TPCSteps::WritePdf(TArguments arguments) {
    WriteList("miPdf", nullptr, arguments[0]);
}

void TPCSteps::WriteHtml(TArguments arguments) {
    WriteList("miPublish", "rb_HTML", arguments[0]);
}

void TPCSteps::WriteXml(TArguments arguments) {
    WriteList("miExport", "rb_XML3Neu", arguments[0]);
}
