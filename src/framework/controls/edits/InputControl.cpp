#include "framework/controls/edits/InputControl.h"

#include "framework/basics/ZNML.h"
#include "framework/controls/forms/LeaveCheck.h"

TZNInputControl::TZNInputControl(QWidget* control) : control_(control) {
    InitEditOptions(Options);
    control->setFont(GetStdFont());
    control->setFocusPolicy(Qt::StrongFocus);
    ApplyColors();
}

TZNInputControl::~TZNInputControl() {
    delete hint_;
}

// --- Errors ---

TZNFehlerHintPanel& TZNInputControl::HintPanel() {
    if (!hint_) hint_ = new TZNFehlerHintPanel(control_->parentWidget(), control_);
    return *hint_;
}

void TZNInputControl::ShowFehler(const QString& text) {
    HintPanel().ShowFehlerText(text);
}

void TZNInputControl::HideFehler() {
    if (hint_) hint_->HideFehlerText();
}

bool TZNInputControl::ShowsFormatFehler() const {
    return hint_ && hint_->IsFormatFehler;
}

void TZNInputControl::BringToFront() {
    control_->raise();
    if (hint_ && hint_->IsFehler) hint_->raise();
}

bool ShowEditFehler(QWidget* control, const QString& text) {
    auto* input = dynamic_cast<TZNInputControl*>(control);
    if (input) input->ShowFehler(MLText(text));
    return input != nullptr;
}

void HideEditFehler(QWidget* control) {
    if (auto* input = dynamic_cast<TZNInputControl*>(control)) input->HideFehler();
}

bool IsEditFormatFehler(QWidget* control) {
    auto* input = dynamic_cast<TZNInputControl*>(control);
    return input && input->IsFormatFehler();
}

bool IsEditLeer(const QWidget* control) {
    const auto* input = dynamic_cast<const TZNInputControl*>(control);
    return input && input->IsNull();
}

// --- The caption ---

void TZNInputControl::SetEditLabel(QWidget* label) {
    label_ = label;
    AlignEditLabel();
}

void TZNInputControl::AlignEditLabel() {
    if (label_) CenterVert(control_, label_);
}

// --- Colours ---

void TZNInputControl::SetReadOnlyOptions() {
    if (!ReadOnly()) return;
    for (const TZNState state : {csNormal, csHot, csFocused, csDisabled}) {
        Options.Fill[state].setAlpha(200);
    }
    for (const TZNState state : {csHot, csFocused, csDisabled}) Options.Frame[state] = Look::Frame;
    Options.Font[csDisabled] = Qt::black;
    ApplyColors();
}

void TZNInputControl::SetReadOnlyOptionsWhite() {
    SetReadOnlyColor(Qt::white, 255);
}

void TZNInputControl::SetReadOnlyColor(const QColor& color, int alpha) {
    if (!ReadOnly()) return;
    Options.Fill.fill(WithAlpha(color, alpha));
    ApplyColors();
}

void TZNInputControl::SetFontColor(const QColor& color) {
    for (const TZNState state : {csNormal, csHot, csFocused}) Options.Font[state] = color;
    ApplyColors();
}

void TZNInputControl::ReadOnlyChanged() {
    TZNEditOptions designed;
    InitEditOptions(designed);
    Options.Fill = designed.Fill;
    Options.Frame = designed.Frame;
    Options.Font[csDisabled] = designed.Font[csDisabled];
    SetReadOnlyOptions();
    control_->setFocusPolicy(ReadOnly() ? Qt::NoFocus : Qt::StrongFocus);
    ApplyColors();
}

// Qt takes the colours of texts and of list backgrounds from the palette.
void TZNInputControl::ApplyColors() {
    QPalette colors = control_->palette();
    for (const auto group : {QPalette::Active, QPalette::Inactive, QPalette::Disabled}) {
        const TZNState state = group == QPalette::Disabled ? csDisabled : csNormal;
        colors.setColor(group, QPalette::Text, Options.Font[state]);
        colors.setColor(group, QPalette::ButtonText, Options.Font[state]);
        colors.setColor(group, QPalette::Base, Options.Fill[state]);
    }
    control_->setPalette(colors);
    control_->update();
}

TZNState TZNInputControl::State() const {
    if (!control_->isEnabled()) return csDisabled;
    if (control_->hasFocus()) return csFocused;
    return control_->underMouse() ? csHot : csNormal;
}

void TZNInputControl::DrawBackground(QPainter& canvas) {
    const TZNState state = State();
    canvas.fillRect(control_->rect(), Options.Fill[state]);
    if (Options.FrameWidth > 0) {
        DrawFrame(canvas, control_->rect(), Options.Frame[state], Options.FrameWidth);
    }
}

void TZNInputControl::DrawStateFrame() {
    QPainter canvas(control_);
    DrawFrame(canvas, control_->rect(), Options.Frame[State()], Options.FrameWidth);
}

// --- Events ---

std::optional<QChar> TypedChar(const QKeyEvent& e) {
    const auto modifiers = e.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier);
    if (modifiers == Qt::ControlModifier || e.text().isEmpty() || !e.text()[0].isPrint()) return {};
    return e.text()[0];
}

void TZNInputControl::HandleControlEvent(QEvent* e) {
    switch (e->type()) {
    case QEvent::Move:
    case QEvent::Resize:
        AlignEditLabel();
        break;
    case QEvent::Enter:
    case QEvent::Leave:
    case QEvent::EnabledChange:
        control_->update();
        break;
    case QEvent::ReadOnlyChange:
        ReadOnlyChanged();
        break;
    default:
        break;
    }
}

bool TZNInputControl::ReturnFocusIfReadOnly() {
    if (!ReadOnly()) return false;
    QWidget* previousControl = PreviousFocusWidget();
    if (previousControl && previousControl != control_ && previousControl->isVisible()) {
        previousControl->setFocus();
    } else {
        control_->clearFocus();
    }
    return true;
}
