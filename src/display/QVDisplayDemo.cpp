#include "display/QVDisplayDemo.h"

#include <QBoxLayout>
#include <QGridLayout>
#include <QLabel>
#include <QScreen>
#include <QShowEvent>
#include <QToolTip>

namespace {

const QColor CountedClockColor{0x80, 0x00, 0x80}; // for times that the board itself updates
constexpr int LeftMargin = 20, LegWidth = 125, EmptyListRows = 2;

enum TListField { lfStartNr, lfName, lfTeam, lfNation, lfPlace, lfTime, lfDiff };

QLineEdit* AddReadOnlyField(QBoxLayout* line, const QString& name, int width,
                            Qt::Alignment alignment = Qt::AlignLeft) {
    auto* const field = new QLineEdit;
    field->setObjectName(name);
    field->setReadOnly(true);
    field->setFocusPolicy(Qt::NoFocus);
    field->setAlignment(alignment);
    field->setFixedWidth(width);
    line->addWidget(field);
    return field;
}

QHBoxLayout* AddLine(QBoxLayout* lines) {
    auto* const line = new QHBoxLayout;
    lines->addLayout(line);
    return line;
}

TQVDisplayDemoForm::TTeamFields AddTeamFields(QBoxLayout* lines, const QString& prefix,
                                              const QString& number) {
    QHBoxLayout* const line = AddLine(lines);
    return {AddReadOnlyField(line, prefix + "Platz" + number, 35, Qt::AlignRight),
            AddReadOnlyField(line, prefix + "StartNr" + number, 50, Qt::AlignRight),
            AddReadOnlyField(line, prefix + "Zeit" + number, 80, Qt::AlignRight),
            AddReadOnlyField(line, prefix + "Name" + number, 165),
            AddReadOnlyField(line, prefix + "Club" + number, 185),
            AddReadOnlyField(line, prefix + "Nat" + number, 45)};
}

QListWidget* CreateList(const QString& name) {
    auto* const list = new QListWidget;
    list->setObjectName(name);
    list->setSelectionMode(QAbstractItemView::NoSelection);
    list->setFocusPolicy(Qt::NoFocus);
    list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    list->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    return list;
}

void SetColor(QWidget* widget, QPalette::ColorRole role, const QColor& color) {
    QPalette palette = widget->palette();
    palette.setColor(role, color);
    widget->setPalette(palette);
    if (role == QPalette::Window) widget->setAutoFillBackground(true);
}

} // namespace

void TQVDisplayDemoForm::TTeamFields::Show(const QString& platz, const QString& startNr,
                                           const QString& zeit, const QString& name,
                                           const QString& club, const QString& nat) const {
    Platz->setText(platz);
    StartNr->setText(startNr);
    Zeit->setText(zeit);
    Name->setText(name);
    Club->setText(club);
    Nat->setText(nat);
    // Shows the beginning of long names.
    for (QLineEdit* field : {Name, Club}) field->setCursorPosition(0);
}

TQVDisplayDemoForm::TQVDisplayDemoForm() {
    setObjectName("QVDisplayDemoForm");
    setWindowTitle("QVDisplay DLL Demo");
    setAttribute(Qt::WA_ShowWithoutActivating); // keeps the keyboard focus in the program's window
    setAttribute(Qt::WA_QuitOnClose, false);
    SetColor(this, QPalette::Window, QToolTip::palette().color(QPalette::ToolTipBase));
    BuildBoard();

    auto* const finished = new QGroupBox("Finished teams");
    auto* const counts = new QHBoxLayout(finished);
    auto* const prewarning = new QGroupBox("Prewarning");
    SetColor(prewarning, QPalette::Window, Qt::white);
    auto* const lists = new QGridLayout(prewarning);
    for (int i = 0; i < Legs; ++i) {
        const QString number = QString::number(i + 1);
        counts->addWidget(new QLabel("Leg " + number));
        fld_AnzFertig[i] = AddReadOnlyField(counts, "fld_AnzFertig" + number, 50, Qt::AlignRight);
        counts->addStretch(1);
        lb_Leg[i] = CreateList("lb_Leg" + number);
        lb_Leg[i]->setFixedWidth(LegWidth);
        lists->addWidget(new QLabel("Leg " + number), 0, i);
        lists->addWidget(lb_Leg[i], 1, i);
    }
    ListGrid = CreateList("ListGrid");
    ListGrid->setFixedHeight(ListRows * (fontMetrics().height() + 8));

    auto* const whole = new QGridLayout(this);
    whole->setSizeConstraint(QLayout::SetFixedSize);
    whole->addWidget(gb_Board, 0, 0);
    whole->addWidget(finished, 1, 0);
    whole->addWidget(prewarning, 0, 1, 2, 1);
    whole->addWidget(ListGrid, 2, 0, 1, 2);
    ClearList();

    for (QTimer* timer : {&ClockTimer, &RunnerClockTimer}) {
        timer->setInterval(std::chrono::seconds(1));
        timer->setTimerType(Qt::PreciseTimer);
    }
    connect(&ClockTimer, &QTimer::timeout, this, [this] {
        fld_Clock->setText(TWKZeit().Init(QTime::currentTime(), SSMMSS, 0).RptText());
    });
    connect(&RunnerClockTimer, &QTimer::timeout, this, [this] { AdvanceRunnerClock(); });
}

void TQVDisplayDemoForm::BuildBoard() {
    gb_Board = new QGroupBox("Display Board");
    SetColor(gb_Board, QPalette::Window, Qt::lightGray);
    auto* const lines = new QVBoxLayout(gb_Board);
    lines->setSpacing(3);
    QHBoxLayout* const head = AddLine(lines);
    fld_KatKurz = AddReadOnlyField(head, "fld_KatKurz", 100);
    fld_LNr = AddReadOnlyField(head, "fld_LNr", 35);
    fld_Posten = AddReadOnlyField(head, "fld_Posten", 130);
    head->addStretch(1);
    fld_KatZeit = AddReadOnlyField(head, "fld_KatZeit", 85, Qt::AlignRight);
    fld_KatZeitDiff = AddReadOnlyField(head, "fld_KatZeitDiff", 85, Qt::AlignRight);
    fld_Clock = AddReadOnlyField(head, "fld_Clock", 80, Qt::AlignRight);
    lines->addSpacing(6);
    Leader = AddTeamFields(lines, "fld_Leader", {});
    lines->addSpacing(6);
    for (int i = 0; i < ListRows; ++i)
        rows_[i] = AddTeamFields(lines, "fld_", QString::number(i + 1));
}

void TQVDisplayDemoForm::showEvent(QShowEvent* e) {
    QWidget::showEvent(e);
    if (e->spontaneous()) return;
    move(screen()->availableGeometry().left() + LeftMargin, screen()->availableGeometry().bottom());
    MoveAboveBottomEdge();
}

void TQVDisplayDemoForm::resizeEvent(QResizeEvent* e) {
    QWidget::resizeEvent(e);
    MoveAboveBottomEdge();
}

// Keeps the window on the screen when it grows with the list.
void TQVDisplayDemoForm::MoveAboveBottomEdge() {
    const int lowest = screen()->availableGeometry().bottom() + 1 - frameGeometry().height();
    if (y() > lowest) move(x(), lowest);
}

void TQVDisplayDemoForm::ClearBoard() {
    StopRunnerClock();
    for (QLineEdit* field : gb_Board->findChildren<QLineEdit*>()) {
        if (field != fld_Clock) field->clear();
    }
}

// --- Clocks ---

void TQVDisplayDemoForm::ShowClock(const QString& time) {
    SetColor(fld_Clock, QPalette::Text, Qt::black);
    fld_Clock->setText(time);
}

void TQVDisplayDemoForm::StartClock() {
    SetColor(fld_Clock, QPalette::Text, CountedClockColor);
    ClockTimer.start();
}

void TQVDisplayDemoForm::ClearClock() {
    ClockTimer.stop();
    fld_Clock->clear();
}

void TQVDisplayDemoForm::ShowRunnerTime(const QString& time, const QString& diff) {
    for (QLineEdit* field : {fld_KatZeit, fld_KatZeitDiff})
        SetColor(field, QPalette::Text, Qt::black);
    fld_KatZeit->setText(time);
    fld_KatZeitDiff->setText(diff);
}

void TQVDisplayDemoForm::StartRunnerClock(const QString& time, const QString& diff,
                                          TWKZeitFormat format) {
    RunnerTime.Init(Zeit::Keine, format).StrToZeit(time);
    RunnerDiff.Init(Zeit::Keine, format).StrToZeit(diff);
    for (QLineEdit* field : {fld_KatZeit, fld_KatZeitDiff})
        SetColor(field, QPalette::Text, CountedClockColor);
    RunnerClockTimer.start();
}

void TQVDisplayDemoForm::AdvanceRunnerClock() {
    for (TWKZeit* zeit : {&RunnerTime, &RunnerDiff})
        zeit->Wert = AddWKZeit(zeit->Wert, Zeit::Sekunde);
    fld_KatZeit->setText(RunnerTime.RptText());
    fld_KatZeitDiff->setText(RunnerDiff.RptText());
}

// --- Legs ---

void TQVDisplayDemoForm::AddPrewarning(int leg, const QString& line) {
    if (leg < 1 || leg > Legs) return;
    QListWidget* const list = lb_Leg[leg - 1];
    list->addItem(line);
    if (list->count() > MaxPrewarnings) delete list->takeItem(0);
    list->scrollToBottom();
}

void TQVDisplayDemoForm::ClearPrewarnings() {
    for (QListWidget* list : lb_Leg) list->clear();
}

void TQVDisplayDemoForm::ShowFinishedNumber(int leg, const QString& count) {
    if (leg >= 1 && leg <= Legs) fld_AnzFertig[leg - 1]->setText(count);
}

// --- Lists ---

void TQVDisplayDemoForm::ShowCurrentList(const QStringList& lines) {
    const QStringList teams = lines.mid(1);
    const qsizetype first = std::max<qsizetype>(teams.size() - ListRows, 1);
    for (int i = 0; i < ListRows; ++i) {
        const QStringList fields = teams.value(first + i).split(';');
        const QString diff = first + i < teams.size() ? '+' + fields.value(lfDiff) : QString();
        rows_[i].Show(fields.value(lfPlace), fields.value(lfStartNr), diff, fields.value(lfName),
                      fields.value(lfTeam), fields.value(lfNation));
    }
}

void TQVDisplayDemoForm::ShowList(const QStringList& lines) {
    ListGrid->clear();
    ListGrid->addItems(lines);
    topRow_ = 0;
    ListGrid->show();
}

void TQVDisplayDemoForm::ClearList() {
    ListGrid->hide();
    ListGrid->clear();
    ListGrid->addItems(QStringList(EmptyListRows, QString()));
    topRow_ = 0;
}

void TQVDisplayDemoForm::ScrollList(int pages) {
    if (ListGrid->count() <= 1) return;
    topRow_ = std::clamp(topRow_ + pages * ListRows, 0, ListGrid->count() - 1);
    ListGrid->scrollToItem(ListGrid->item(topRow_), QAbstractItemView::PositionAtTop);
}
