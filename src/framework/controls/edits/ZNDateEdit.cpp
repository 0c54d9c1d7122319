#include "framework/controls/edits/ZNDateEdit.h"

#include "framework/basics/ProgramLocale.h"
#include "platform/system/System.h"

namespace {

// Expands a two-digit year to a year at most fifty years before or after the current one.
int FullYear(int year, qsizetype digits) {
    if (digits > 2) return year;
    const int first = QDate::currentDate().year() - 50;
    year += first / 100 * 100;
    return year < first ? year + 100 : year;
}

// Parses a date in the order of the system's short date format. The current year may be left out.
// If the text contains points but the system's format doesn't, the order is day, month, year.
QDate ParseDate(const QString& text) {
    static const QRegularExpression noDigits("[^0-9]+");
    const QStringList parts = text.split(noDigits, Qt::SkipEmptyParts);
    if (parts.size() < 2 || parts.size() > 3) return {};

    const QString systemFormat = GetUserLocale().ShortDateFormat;
    QString order; // such as "dMy"
    for (const QChar c :
         text.contains('.') && !systemFormat.contains('.') ? QString("dMy") : systemFormat) {
        if (QStringLiteral("dMy").contains(c) && !order.contains(c)) order += c;
    }
    if (parts.size() == 2) order.remove('y');
    const auto part = [&](QChar letter) { return parts.value(order.indexOf(letter)); };
    if (parts.size() == 3 && part('y').size() != 2 && part('y').size() != 4) return {};
    const int year = parts.size() == 2 ? QDate::currentDate().year()
                                       : FullYear(part('y').toInt(), part('y').size());
    return QDate(year, part('M').toInt(), part('d').toInt());
}

// --- The calendar ---

class TZNCalendar : public TGuarded<QFrame> {
public:
    explicit TZNCalendar(TZNDateEdit* edit) : TGuarded(edit, Qt::Popup) {
        setAttribute(Qt::WA_DeleteOnClose);
        setFont(edit->font());
        setLocale(ProgramLocale());

        days_ = Named("Calendar", new QCalendarWidget);
        days_->setNavigationBarVisible(false);
        days_->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
        days_->setFirstDayOfWeek(QLocale::system().firstDayOfWeek());
        month_ = Named("Month", new QLabel);
        month_->setAlignment(Qt::AlignCenter);

        auto* navigation = new QHBoxLayout;
        navigation->addWidget(Button("YearBack", false, true));
        navigation->addWidget(Button("MonthBack", false, false));
        navigation->addWidget(month_, 1);
        navigation->addWidget(Button("MonthForward", true, false));
        navigation->addWidget(Button("YearForward", true, true));
        navigation->setSpacing(3);
        auto* outerLayout = new QVBoxLayout(this);
        outerLayout->setContentsMargins(5, 5, 5, 5);
        outerLayout->setSpacing(3);
        outerLayout->addLayout(navigation);
        outerLayout->addWidget(days_);

        // Sets the date after the calendar has handled the click, because the change may close the
        // window.
        const auto choose = [this, edit](QDate date) {
            close();
            PostCall(edit, [edit, date] { edit->SetDate(date); });
        };
        Connect(days_, &QCalendarWidget::clicked, this, choose);
        Connect(days_, &QCalendarWidget::activated, this, choose);
        Connect(days_, &QCalendarWidget::currentPageChanged, this, [this] { ShowMonth(); });
        days_->setSelectedDate(edit->IsValid() ? edit->Date() : QDate::currentDate());
        ShowMonth();
    }

    // Opens the calendar below the control, or above it if there is no room.
    void PopupAt(const QWidget* control) {
        adjustSize();
        const QRect screen = control->screen()->availableGeometry();
        QPoint place = control->mapToGlobal(QPoint(0, control->height()));
        if (place.y() + height() > screen.bottom()) place.ry() -= control->height() + height();
        place.rx() = std::max(screen.left(), std::min(place.x(), screen.right() - width()));
        move(place);
        show();
        days_->setFocus();
    }

protected:
    void PaintEvent(QPaintEvent*) override {
        QPainter canvas(this);
        canvas.fillRect(rect(), Qt::white);
        DrawFrame(canvas, rect(), Look::Frame);
    }

private:
    TZNCalButton* Button(const char* name, bool forward, bool large) {
        auto* button = Named(name, new TZNCalButton(this, forward, large));
        button->OnClick = [this, forward, large] {
            const QDate shownMonth(days_->yearShown(), days_->monthShown(), 1);
            const int step = forward ? 1 : -1;
            const QDate next = large ? shownMonth.addYears(step) : shownMonth.addMonths(step);
            days_->setCurrentPage(next.year(), next.month());
        };
        return button;
    }

    void ShowMonth() {
        month_->setText(locale().standaloneMonthName(days_->monthShown()) + ' ' +
                        QString::number(days_->yearShown()));
    }

    QCalendarWidget* days_;
    QLabel* month_;
};

} // namespace

TZNCalButton::TZNCalButton(QWidget* parent, bool forward, bool large)
    : TZNGraphicButton(parent), forward_(forward), large_(large) {
    setFocusPolicy(Qt::NoFocus);
    setAutoRepeat(true);
    setFixedSize(21, 21);
}

void TZNCalButton::DrawContent(QPainter& canvas, const QRect&, TZNState state) {
    const TArrowDirection direction = forward_ ? adRight : adLeft;
    if (!large_) {
        DrawArrow(canvas, rect(), state != csDisabled, ChevronSize, direction);
        return;
    }
    const int edge = width() / 5, middle = width() / 2;
    for (const int left : {edge, middle}) {
        DrawArrow(canvas, QRect(left, 0, middle - edge, height()), state != csDisabled, ChevronSize,
                  direction);
    }
}

// --- The edit ---

TZNDateEdit::TZNDateEdit(QWidget* parent) : TZNCustomEdit(parent) {
    RightButton()->SetArrow(adDown);
    RightButton()->OnClick = [this] { OpenCalendar(); };
}

QDate TZNDateEdit::Date() const {
    return ParseDate(text());
}

void TZNDateEdit::SetDate(const QDate& date) {
    ShowValueText(date.toString(GetUserLocale().ShortDateFormat));
}

void TZNDateEdit::ShowValue() {
    SetDate(Date());
}

bool TZNDateEdit::CheckKey(QChar c) {
    return (c >= '0' && c <= '9') || QStringLiteral(".-/ ").contains(c);
}

bool TZNDateEdit::CheckText() {
    return IsValid();
}

// The example shows whether the day or the month comes first.
QString TZNDateEdit::InvalidTextMessage() const {
    const QDate lastDay(QDate::currentDate().year(), 12, 31);
    return MLText("Ungueltiges Datum, Beispiel: %1")
        .arg(lastDay.toString(GetUserLocale().ShortDateFormat));
}

void TZNDateEdit::KeyPressEvent(QKeyEvent* e) {
    if (e->key() == Qt::Key_Down && e->modifiers() == Qt::AltModifier) {
        OpenCalendar();
    } else {
        TZNCustomEdit::KeyPressEvent(e);
    }
}

void TZNDateEdit::OpenCalendar() {
    if (ReadOnly() || !isEnabled()) return;
    (new TZNCalendar(this))->PopupAt(this);
}
