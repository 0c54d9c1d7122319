#include "framework/controls/forms/ZNMessageDlg.h"

#include "base/Abort.h"
#include "framework/basics/ErrorBox.h"
#include "framework/controls/forms/Typing.h"
#include "framework/controls/forms/Unattended.h"
#include "platform/system/System.h"

namespace {

constexpr int ButtonWidth = 117;
constexpr int Margin = 5;
constexpr int IconMargin = 3;
constexpr int TextMargin = 10;

// The buttons of a kind of box, in their order from the left, and its icon.
struct TKind {
    bool Yes, No, OK, Cancel;
    int Usual; // the result of the default button
    int Icon;  // index in imlMsgDlg
};
constexpr TKind Kinds[] = {
    {false, false, true, false, mrOk, 2}, // mdtFehler
    {false, false, true, false, mrOk, 1}, // mdtMeldung
    {true, true, false, false, mrYes, 0}, // mdtFrage
    {true, true, false, false, mrNo, 0},  // mdtFrageNein
    {false, false, true, true, mrOk, 0},  // mdtFrageIstOK
    {true, true, false, true, mrYes, 0},  // mdtFrageAbbruch
    {true, true, true, true, mrNone, 0},  // mdtFrageAbbruchAlle
};

// The title bar. The box has no system frame, so the user drags this bar to move it.
class TCaptionBar : public TZNStyledPanel {
public:
    using TZNStyledPanel::TZNStyledPanel;

protected:
    void MousePressEvent(QMouseEvent* e) override { grip_ = e->globalPosition() - window()->pos(); }
    void MouseMoveEvent(QMouseEvent* e) override {
        if (!grip_ || e->buttons() != Qt::LeftButton) return;
        if (window()->windowHandle()->startSystemMove()) {
            grip_.reset(); // a second startSystemMove() would continue after the release
        } else {
            window()->move((e->globalPosition() - *grip_).toPoint());
        }
    }

private:
    std::optional<QPointF> grip_;
};

// A label that also breaks words that are longer than the line, such as paths.
class TWrappedLabel : public TGuarded<QLabel> {
public:
    using TGuarded::TGuarded;

    QSize SizeFor(int width) const { return fontMetrics().size(0, Wrapped(width)); }
    QSize minimumSizeHint() const override { return {0, fontMetrics().height()}; }

protected:
    void PaintEvent(QPaintEvent*) override {
        QPainter canvas(this);
        canvas.drawText(rect(), 0, Wrapped(width()));
    }

private:
    // drawText breaks lines either between words or anywhere. Only QTextLayout does both.
    QString Wrapped(int width) const {
        QTextOption option;
        option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
        QTextLayout layout(text().replace('\n', QChar::LineSeparator), font());
        layout.setTextOption(option);
        QStringList lines;
        layout.beginLayout();
        for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
            line.setLineWidth(width);
            lines += layout.text().mid(line.textStart(), line.textLength());
            while (!lines.last().isEmpty() && lines.last().back().isSpace()) lines.last().chop(1);
        }
        layout.endLayout();
        return lines.join('\n');
    }
};

// In untranslated texts, two backslashes and "n" are a line break, except in computer names such as
// \\netz.
QString Translated(QString text) {
    static const QRegularExpression computer(R"((^|[\s"'(])\\\\(?=n))");
    const QChar joiner(0x2060);
    text.replace(computer, QString(R"(\1\%1\)").arg(joiner));
    return MLText(text).remove(joiner).remove('\r');
}

} // namespace

TZNMessageDlgForm::TZNMessageDlgForm(QWidget* owner)
    : TZNForm(owner, Qt::Dialog | Qt::FramelessWindowHint) {
    setObjectName("ZNMessageDlgForm");

    CaptionText = Named("CaptionText", new TCaptionBar(this));
    CaptionText->setFixedHeight(25);
    CaptionText->SetCaptionAlignment(Qt::AlignLeft);

    auto* middle = new TZNStyledPanel(this);
    // Frames only the sides, because the bars above and below have frames of their own.
    middle->SetFrame(Look::Frame, Qt::LeftEdge | Qt::RightEdge);
    MsgPanel = Named("MsgPanel", middle);
    imgIcon = Named("imgIcon", new QLabel(MsgPanel));
    lblText = Named("lblText", new TWrappedLabel(MsgPanel));
    lblText->setTextFormat(Qt::PlainText); // otherwise a name like "<img src=…>" would open a file
    TextColumn = new QVBoxLayout;
    TextColumn->setContentsMargins(TextMargin, TextMargin, TextMargin, TextMargin);
    TextColumn->addWidget(lblText);
    TextColumn->addStretch();
    auto* message = new QHBoxLayout(MsgPanel);
    message->setContentsMargins(IconMargin, IconMargin, 0, 0);
    message->setSpacing(IconMargin);
    message->addWidget(imgIcon, 0, Qt::AlignTop);
    message->addLayout(TextColumn, 1);

    BottomPanel = Named("BottomPanel", new TZNStyledPanel(this));
    BottomPanel->setFixedHeight(35);
    BottomPanel->SetFill(Look::BottomPanel);
    auto* buttons = new QHBoxLayout(BottomPanel);
    buttons->setContentsMargins(Margin, Margin, Margin, Margin);
    buttons->setSpacing(Margin);
    buttons->addStretch();
    btn_Yes = AddButton("btn_Yes", "Ja", 0, mrYes);
    btn_No = AddButton("btn_No", "Nein", 1, mrNo);
    btn_OK = AddButton("btn_OK", "OK", 0, mrOk);
    btn_Cancel = AddButton("btn_Cancel", "Abbrechen", 2, mrCancel);

    auto* outerLayout = new QVBoxLayout(this);
    outerLayout->setContentsMargins(0, 0, 0, 0);
    outerLayout->setSpacing(0);
    outerLayout->addWidget(CaptionText);
    outerLayout->addWidget(MsgPanel, 1);
    outerLayout->addWidget(BottomPanel);
}

TZNGraphicButton* TZNMessageDlgForm::AddButton(const char* name, const QString& caption, int image,
                                               int result) {
    auto* button = Named(name, new TZNGraphicButton(BottomPanel));
    button->setText(caption);
    button->SetImage(&ImageModul().imlDlgButtons, image);
    button->ModalResult = result;
    button->setFixedSize(ButtonWidth, 25);
    BottomPanel->layout()->addWidget(button);
    return button;
}

void TZNMessageDlgForm::AfterConstruction() {
    InitFormFonts(this);
    MLTranslateForm(this);
}

void TZNMessageDlgForm::BeforeDestruction() {
    Layer.reset();
}

void TZNMessageDlgForm::SetTexts(const QString& caption, const QString& text) {
    setWindowTitle(caption);
    CaptionText->SetCaption(caption);
    lblText->setText(text);
}

void TZNMessageDlgForm::ApplyMsgDlgTyp() {
    const TKind& kind = Kinds[MsgDlgTyp];
    btn_Yes->setVisible(kind.Yes);
    btn_No->setVisible(kind.No);
    btn_OK->setVisible(kind.OK);
    btn_Cancel->setVisible(kind.Cancel);
    if (MsgDlgTyp == mdtFrageAbbruchAlle) {
        btn_OK->setText(MLText("Alle"));
        btn_OK->ModalResult = mrAll;
        QFont bold = btn_OK->font();
        bold.setBold(true);
        btn_OK->setFont(bold);
    }
    CaptionText->SetFill(MsgDlgTyp == mdtFehler ? Look::Error : GetCaptionColor());
    const TZNImageList& icons = ImageModul().imlMsgDlg;
    imgIcon->setFixedSize(icons.Size);
    imgIcon->setPixmap(icons.Icon(kind.Icon).pixmap(icons.Size, devicePixelRatioF()));

    if (TZNGraphicButton* defaultButton = FindDefaultButton()) {
        defaultButton->SetDefaultButton(true);
        defaultButton->setFocus();
    } else {
        setFocus();
    }
}

TZNGraphicButton* TZNMessageDlgForm::FindDefaultButton() const {
    for (TZNGraphicButton* button : {btn_Yes, btn_No, btn_OK, btn_Cancel}) {
        if (button->ModalResult == Kinds[MsgDlgTyp].Usual) return button;
    }
    return nullptr;
}

void TZNMessageDlgForm::AdjustLayout() {
    const TKind& kind = Kinds[MsgDlgTyp];
    const int count = kind.Yes + kind.No + kind.OK + kind.Cancel;
    const auto rowWidth = [](int buttons) { return buttons * (ButtonWidth + Margin) + Margin; };
    const int buttonsWidth = rowWidth(std::max(2, count));
    const int usualWidth = rowWidth(std::max(3, count));

    auto* text = static_cast<TWrappedLabel*>(lblText);
    const int besideText = 2 * IconMargin + imgIcon->width() + 2 * TextMargin;
    const int textWidth = text->SizeFor(QWIDGETSIZE_MAX).width() + besideText;
    int width = textWidth > buttonsWidth && textWidth < usualWidth ? textWidth : usualWidth;
    width = std::max(width, CaptionText->CaptionWidth() + 2 * TextMargin);

    text->setFixedSize(width - besideText, text->SizeFor(width - besideText).height());
    setFixedSize(width, layout()->totalMinimumSize().height());
}

int TZNMessageDlgForm::ShowModal() {
    const TWaitCursor normalCursor(false);
    ApplyMsgDlgTyp();
    AdjustLayout();
    CenterDlgForm(this);
    Layer = CreateDarkLayer(Owner(), false);
    IgnoreTypingBriefly();
    return TZNForm::ShowModal();
}

void TZNMessageDlgForm::ShowNonModal() {
    setWindowFlags(Qt::Tool | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus);
    setAttribute(Qt::WA_ShowWithoutActivating);
    btn_OK->OnClick = [this] { FreeForm(this); };
    ApplyMsgDlgTyp();
    AdjustLayout();
    // Opens in the lower right corner, where the box hides the least of the user's work.
    const QRect work = Owner()->frameGeometry() & Owner()->screen()->availableGeometry();
    move(work.bottomRight() - rect().bottomRight());
    show();
}

bool TZNMessageDlgForm::FormKeyDown(QKeyEvent* e) {
    switch (e->key()) {
    case Qt::Key_Escape:
        SetModalResult(mrCancel);
        return true;
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Space: {
        if (e->isAutoRepeat()) return true;
        if (IsUserStillTyping()) {
            SystemBeep();
            return true;
        }
        if (e->key() == Qt::Key_Space) return false;
        auto* button = dynamic_cast<TZNGraphicButton*>(focusWidget());
        if (!button) button = FindDefaultButton();
        if (button) button->Click();
        return true;
    }
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_Left:
    case Qt::Key_Right: // while the user is typing, these keys are ignored too
        return IsUserStillTyping();
    default:
        return false;
    }
}

// Logs the message and answers with Cancel or No if possible, since no user can agree.
static int LogAndAnswerUnattended(TZNMsgDlgTyp typ, const QString& text) {
    if (typ == mdtMeldung) {
        qInfo().noquote() << text;
    } else {
        FailOutcome(text);
    }
    const TKind& kind = Kinds[typ];
    return kind.Cancel ? mrCancel : kind.No ? mrNo : mrOk;
}

int ZNMsgDlg(QWidget* owner, TZNMsgDlgTyp typ, const QString& caption, const QString& text) {
    if (IsUnattended()) return LogAndAnswerUnattended(typ, Translated(text));
    if (!owner || !owner->window()->isVisible()) owner = ActiveOrMainForm();
    const TFormPtr box(CreateForm<TZNMessageDlgForm>(owner));
    box->MsgDlgTyp = typ;
    box->SetTexts(Translated(caption), Translated(text));
    return box->ShowModal();
}

void InstallErrorBox() {
    SetErrorBox([](const QString& text) { ShowFehler(nullptr, text); });
}

void ShowMeldung(QWidget* owner, const QString& caption, const QString& text) {
    ZNMsgDlg(owner, mdtMeldung, caption, text);
}

void ShowNonModalMeldung(QWidget* owner, const QString& caption, const QString& text) {
    static QPointer<TZNMessageDlgForm> unread;
    static QStringList lines;
    if (!unread || unread->Owner() != owner) lines.clear();
    lines += text;
    FreeForm(unread);
    unread = CreateForm<TZNMessageDlgForm>(owner);
    unread->SetTexts(caption, lines.join('\n'));
    unread->ShowNonModal();
}

void ShowFehler(QWidget* owner, const QString& text) {
    ShowFehlerCaption(owner, "Fehler", text);
}

void ShowFehlerAbort(QWidget* owner, const QString& text) {
    ShowFehler(owner, text);
    Abort();
}

void ShowFehlerCaption(QWidget* owner, const QString& caption, const QString& text) {
    if (!IsUnattended()) SystemBeep();
    ZNMsgDlg(owner, mdtFehler, caption, text);
}

void ShowFehlerCaptionAbort(QWidget* owner, const QString& caption, const QString& text) {
    ShowFehlerCaption(owner, caption, text);
    Abort();
}

void ShowDBFehler(QWidget* owner, const QString& message, const QString& fileName) {
    const QString readOnly = "Eine Datenmenge, die nur zum Lesen ist, kann nicht geändert werden";
    QString text = MLText(message.compare(readOnly, Qt::CaseInsensitive) == 0
                              ? "Unzureichende Zugriffsrechte auf Programmdaten"
                              : message);
    if (!fileName.isEmpty()) text += "\r\n" + MLText("Datei") + ": " + fileName;
    ZNMsgDlg(owner, mdtFehler, "Datenbank-Fehler", text);
}

void ShowNetzwerkFehler(QWidget* owner, const QString& text) {
    FailOutcome(Translated(text));
    ZNMsgDlg(owner, mdtMeldung, "Netzwerk-Fehler (WinSock)", text);
}

bool FrageJaNein(QWidget* owner, const QString& caption, const QString& text) {
    if (!IsUnattended()) SystemBeep();
    return ZNMsgDlg(owner, mdtFrage, caption, text) == mrYes;
}

bool FrageNein(QWidget* owner, const QString& caption, const QString& text) {
    return ZNMsgDlg(owner, mdtFrageNein, caption, text) == mrYes;
}

bool FrageIstOK(QWidget* owner, const QString& caption, const QString& text) {
    return ZNMsgDlg(owner, mdtFrageIstOK, caption, text) == mrOk;
}
