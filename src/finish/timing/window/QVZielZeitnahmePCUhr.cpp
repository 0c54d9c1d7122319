#include "finish/timing/window/QVZielZeitnahmePCUhr.h"

#include "base/SystemCalls.h"
#include "chips/sportident/PostenDaten.h"
#include "data/rules/times/RaceDay.h"
#include "finish/timing/window/ZeitnahmeColors.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridView.h"
#include "platform/system/System.h"

static bool TogglesWithSpaceBar(QWidget* control) {
    if (qobject_cast<QCheckBox*>(control) || qobject_cast<QComboBox*>(control)) return true;
    for (; control; control = control->parentWidget()) {
        const auto* const view = dynamic_cast<TZNGridView*>(control);
        if (!view) continue;
        if (view->Options.MultiSelect) return true; // selects or unselects the row
        const TZNGridColumn* const column = view->FocusedColumn();
        const TGridRecord record = view->FocusedRecord();
        return column && record != TGridRecord::None &&
               view->Value(record, *column).typeId() == QMetaType::Bool;
    }
    return false;
}

// Handles the space bar while the timing window isn't in front. In this window's message boxes, the
// key takes a time. In other windows, a hint says that it takes none.
class TSpaceKeyFilter : public QObject {
public:
    explicit TSpaceKeyFilter(TQVZielZeitnahmePCUhrForm& window)
        : QObject(&window), window_(window) {
        qApp->installEventFilter(this);
    }

private:
    bool eventFilter(QObject* receiver, QEvent* e) final {
        const bool down = e->type() == QEvent::KeyPress;
        if ((!down && e->type() != QEvent::KeyRelease) || !receiver->isWidgetType()) return false;
        auto* const key = static_cast<QKeyEvent*>(e);
        if (key->key() != Qt::Key_Space) return false;
        QWidget* const form = static_cast<QWidget*>(receiver)->window();
        const auto* const box = dynamic_cast<TZNMessageDlgForm*>(form);
        if (box) {
            if (box->Owner() != &window_) return false;
            Guarded([&] { down ? window_.FormKeyDown(key) : window_.FormKeyUp(key); });
            return true;
        }
        if (!down || dynamic_cast<TQVZielZeitnahmePCUhrForm*>(form)) return false;
        const auto* const edit = qobject_cast<QLineEdit*>(receiver);
        auto* const control = static_cast<QWidget*>(receiver);
        const bool isToggled = dynamic_cast<TFensterForm*>(form) && TogglesWithSpaceBar(control);
        // The space bar calls ShowNoTime() in three cases: in an edit whose text is unchanged, on a
        // control that it would toggle, and if no control has used the key. In the last case,
        // `receiver` is the form.
        if (edit ? edit->isModified() : receiver != form && !isToggled) return false;
        Guarded([&] { ShowNoTime(dynamic_cast<TFensterForm*>(form)); });
        // Discards a blank at the beginning of a text, and one that would replace selected text.
        return !edit || edit->cursorPosition() == 0 || edit->hasSelectedText();
    }

    void ShowNoTime(TFensterForm* form) {
        SystemBeep();
        if (!form) return;
        form->ShowInStatusLine(MLText("Die Leertaste nimmt hier keine Zeit. Klicken Sie zuerst in "
                                      "das Fenster \"%1\".")
                                   .arg(window_.FormCaption));
    }

    TQVZielZeitnahmePCUhrForm& window_;
};

TQVZielZeitnahmePCUhrForm::TQVZielZeitnahmePCUhrForm(QWidget* owner)
    : TQVZielZeitnahmeBaseForm(owner, "QVZielZeitnahmePCUhrForm") {
    setWindowTitle("Zeitnahme (PC-Uhr)");
    lbl_ClockWarning->setToolTip("Zeiten von vorher und nachher passen nicht zusammen: stellen Sie "
                                 "die Uhr wieder wie zuvor, oder berichtigen Sie die Zeiten.");
    NextTimeText = "<Leertaste> fuer die naechste Zeit";
    fld_LNr->SetValue(1); // without a leg, the first numbers would be refused
    fld_Ziel = AddControl<TZNWKZeitEdit>(BottomPanel, "fld_Ziel");
    fld_Ziel->setToolTip("<Leertaste> Aktuelle Zeit aufzeichnen");
    fld_Ziel->setReadOnly(true);
    fld_Ziel->setFocusPolicy(Qt::NoFocus);
    fld_Ziel->setFixedWidth(110);
    new TSpaceKeyFilter(*this); // the window owns it
    ZielzeitTimer.setTimerType(Qt::PreciseTimer);
    Connect(&ZielzeitTimer, &QTimer::timeout, this, [this] { ShowClock(); });
}

void TQVZielZeitnahmePCUhrForm::InitForm() {
    TQVZielZeitnahmeBaseForm::InitForm();
    HelpContext = 5220;
}

void TQVZielZeitnahmePCUhrForm::AfterVisible() {
    ShowClock();
    TQVZielZeitnahmeBaseForm::AfterVisible();
}

void TQVZielZeitnahmePCUhrForm::FreeObjects() {
    ZielzeitTimer.stop();
    TQVZielZeitnahmeBaseForm::FreeObjects();
}

void TQVZielZeitnahmePCUhrForm::UpdateZeitColumn() {
    TQVZielZeitnahmeBaseForm::UpdateZeitColumn();
    SetZeitEditFormat(*fld_Ziel);
}

QString TQVZielZeitnahmePCUhrForm::GetStationModeFehler(int mode) const {
    if (mode == SIMode::Start || mode == SIMode::Ziel) return {};
    return "Hier sind nur SI-Stationen Start/Ziel erlaubt!";
}

// TimedFinish is the mode of stations with a light beam. If the beam has failed, their punches
// still show which runners have arrived.
bool TQVZielZeitnahmePCUhrForm::UsesStationDespiteFehler() const {
    return StationMode() == SIMode::Ziel || StationMode() == SIMode::TimedFinish;
}

// Shows no error if the station is missing, since it only adds card numbers to the PC's times.
void TQVZielZeitnahmePCUhrForm::ConnectDevices() {
    if (!gb_CSDevice->HasDevice()) return;
    ConnectUnattended([this] { TQVZielZeitnahmeBaseForm::ConnectDevices(); });
    if (IsDaze || (StationMode() > 0 && ChipTreiber->IsPortOpen())) return;
    SIPanel->Clear();
    ShowStatus({});
}

// If an automatically connected device isn't a finish station, closes it: it is probably the card
// reader, which another window needs.
void TQVZielZeitnahmePCUhrForm::HandleDeviceFehler(const QString& text) {
    if (IsConnectingUnattended() && !UsesStationDespiteFehler()) return StopDevices();
    TQVZielZeitnahmeBaseForm::HandleDeviceFehler(text);
}

// Updates the clock at each full second.
void TQVZielZeitnahmePCUhrForm::ShowClock() {
    const QDateTime now = QDateTime::currentDateTime().addMSecs(-10 * UpdatePCClockAhead());
    fld_Ziel->SetWert(ToWKZeit(now));
    ZielzeitTimer.start(1000 - now.time().msec());
}

void TQVZielZeitnahmePCUhrForm::CheckClock() {
    const QDateTime now = QDateTime::currentDateTime();
    // This is the local time, because a new time zone changes the displayed time too.
    const qint64 clock = now.toMSecsSinceEpoch() + qint64(now.offsetFromUtc()) * 1000;
    const qint64 setBy = steps_.UpdateTotalChange(clock, SystemUptime());
    UpdateClockWarning(setBy > 0 ? "Die Uhr dieses PCs wurde vorgestellt:"
                                 : "Die Uhr dieses PCs wurde zurueckgestellt:",
                       setBy);
}

// --- Keys ---

QDateTime TQVZielZeitnahmePCUhrForm::UpdateKeyClockAndGetMoment(const QKeyEvent& key) {
    const qint64 age =
        keyClock_.UpdateAndGetKeyAge(key.timestamp(), QDeadlineTimer::current().deadline());
    return QDateTime::currentDateTime().addMSecs(-age);
}

bool TQVZielZeitnahmePCUhrForm::FormKeyDown(QKeyEvent* e) {
    const QDateTime moment = UpdateKeyClockAndGetMoment(*e);
    if (e->key() != Qt::Key_Space) return TQVZielZeitnahmeBaseForm::FormKeyDown(e);
    // Takes only one time while the key is held down. The timestamp is 0 if a screen reader or an
    // input method has passed the key on.
    const bool isRepeated = e->timestamp() != 0 && e->timestamp() == lastSpaceRelease_;
    if (e->isAutoRepeat() || isRepeated) return true;
    // Keeps the hundredths, because they decide who of two runners was first.
    const int zeit = TRaceDay(*AktWK()).ZeitAt(moment.addMSecs(-10 * UpdatePCClockAhead()));
    const bool isFree = !IsBusy() && !QApplication::activeModalWidget();
    if (isFree && !fld_StartNr->hasFocus()) FocusStartNr();
    StoreTimeWithTypedStartNr(zeit, LogFlag::PCUhr);
    return true;
}

bool TQVZielZeitnahmePCUhrForm::FormKeyUp(QKeyEvent* e) {
    UpdateKeyClockAndGetMoment(*e);
    if (e->key() != Qt::Key_Space) return TQVZielZeitnahmeBaseForm::FormKeyUp(e);
    // While a key is held down, X11 sends pairs of a release and a press with the same timestamp.
    // Stores the timestamp, so that FormKeyDown() ignores the press.
    if (QGuiApplication::platformName() == "xcb") lastSpaceRelease_ = e->timestamp();
    return true;
}
