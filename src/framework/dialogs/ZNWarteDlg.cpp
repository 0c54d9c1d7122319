#include "framework/dialogs/ZNWarteDlg.h"

#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/Unattended.h"

namespace {

constexpr int Width = 290;
constexpr int TitleHeight = 25;
constexpr int LabelHeight = 31; // two lines
constexpr int BarHeight = 20;
constexpr int Margin = 8;
constexpr int StepInterval = 40; // ms; the bar isn't redrawn more often than this

class TInputLock : public QObject {
public:
    explicit TInputLock(QWidget* window) : window_(window) { qApp->installEventFilter(this); }

private:
    bool eventFilter(QObject* receiver, QEvent* e) final {
        switch (e->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::Wheel:
        case QEvent::KeyPress:
        case QEvent::Shortcut:
        case QEvent::ContextMenu:
        case QEvent::TouchBegin:
        case QEvent::Drop:
        case QEvent::Close:
            break;
        default:
            return false;
        }
        auto* control = qobject_cast<QWidget*>(receiver);
        const bool locked = window_ && (control ? control->window() == window_
                                                : receiver && receiver == window_->windowHandle());
        if (locked) e->ignore();
        return locked;
    }

    const QPointer<QWidget> window_;
};

} // namespace

TWartebox::TWartebox(QWidget* owner, const QString& title, const QString& label)
    : TZNForm(owner, Qt::Tool | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus) {
    setObjectName("Wartebox");
    setAttribute(Qt::WA_ShowWithoutActivating);

    CaptionText = Named("CaptionText", new TZNTextPanel(this));
    CaptionText->setFixedHeight(TitleHeight);
    CaptionText->SetFill(GetCaptionColor());
    CaptionText->SetCaption(MLText(title));
    fld_Label = Named("fld_Label", new TZNLabel(MLText(label), this));
    fld_Label->setWordWrap(true);
    fld_Label->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    fld_Label->setMinimumHeight(LabelHeight);
    pb_Status = Named("pb_Status", new TZNProgressbar(this));
    pb_Status->setFixedHeight(BarHeight);
    pb_Status->TrackColor = Look::Track;
    pb_Status->ProgressColor = QColor(0x00, 0xE0, 0x00);
    pb_Status->setValue(0);

    Items = new QVBoxLayout;
    Items->setContentsMargins(Margin, Margin / 2, Margin, Margin);
    Items->setSpacing(Margin / 2);
    Items->addWidget(fld_Label);
    Items->addWidget(pb_Status);
    auto* whole = new QVBoxLayout(this);
    whole->setContentsMargins(0, 0, 0, 0);
    whole->setSpacing(0);
    whole->addWidget(CaptionText);
    whole->addLayout(Items, 1);
    whole->setSizeConstraint(QLayout::SetFixedSize);
    setWindowTitle(CaptionText->Caption());
}

void TWartebox::AfterConstruction() {
    InitFormFonts(this);
    // Makes the box wide enough for the bar, even with a short title and label.
    CaptionText->setMinimumWidth(std::max(Width, CaptionText->sizeHint().width()));
    resize(layout()->totalSizeHint());
    CenterDlgForm(this);
    if (Owner()) ownerLock_ = std::make_unique<TInputLock>(Owner());
}

void TWartebox::BeforeDestruction() {
    ownerLock_.reset();
    Layer.reset();
}

void TWartebox::FormClose(TCloseAction&) {
    if (Layer) Layer->hide();
}

void TWartebox::PaintEvent(QPaintEvent*) {
    QPainter canvas(this);
    DrawFrame(canvas, rect(), Look::Frame);
}

void TWartebox::Show() {
    // Unattended work shows no box, which would take the focus from the user's window.
    if (IsUnattended()) return;
    show();
    ProcessMessages();
}

void TWartebox::InitBar(int step, int max) {
    Step = step;
    pb_Status->setRange(0, max);
    pb_Status->setValue(0);
}

void TWartebox::StepStatus(bool showNumber) {
    pb_Status->setValue(std::min(pb_Status->value() + Step, pb_Status->maximum()));
    if (showNumber) {
        pb_Status->SetStatusText(
            QString("%1/%2").arg(pb_Status->value()).arg(pb_Status->maximum()));
    }
    if (shown_.isValid() && shown_.elapsed() < StepInterval) return;
    shown_.start();
    ProcessMessages();
}

void TWartebox::ResetStatus() {
    pb_Status->setValue(0);
    ProcessMessages();
}

void TWartebox::WriteStatus(const QString& status) {
    pb_Status->SetStatusText(MLText(status));
    ProcessMessages();
}

void TWartebox::WriteLabel(const QString& label) {
    fld_Label->setText(MLText(label));
    ProcessMessages();
}
