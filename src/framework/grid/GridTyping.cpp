#include "framework/grid/GridTyping.h"

void TGridTyping::SetEditValue(const QVariant& value) {
    RunProgramChange([&] { ShowEditValue(value); });
}

void TGridTyping::RunProgramChange(const std::function<void()>& change) {
    RunChangeAs(ByProgram, change);
}

bool TGridTyping::TryBeginChange() {
    const QPointer<QWidget> self = Widget();
    return (!OnEditing || OnEditing()) && self;
}

void TGridTyping::RunUserChangeIfAllowed(const std::function<void()>& change) {
    if (TryBeginChange()) RunChangeAs(ByUser, change);
}

void TGridTyping::RunChangeAs(TChangedBy who, const std::function<void()>& change) {
    const auto before = std::exchange(changedBy_, who);
    const auto done = qScopeGuard([this, self = QPointer(Widget()), before] {
        if (self) changedBy_ = before;
    });
    change();
}

void TGridTyping::HandleTextChange() {
    // The menu, the mouse or the calendar has changed the text without asking the grid. Restores
    // the old text, and sets the new one if the grid allows it.
    if (changedBy_ == ByOthers) {
        const QString typed = Text();
        if (typed == text_) return;
        RunProgramChange([this] { SetText(text_); });
        PostCall(Widget(), [this, typed] { RunUserChangeIfAllowed([&] { SetText(typed); }); });
        return;
    }
    text_ = Text();
    if (changedBy_ == ByUser) OnEdited(false);
}

bool TGridTyping::EditsTextWithoutTypedChar(const QKeyEvent& key) const {
    static constexpr QKeySequence::StandardKey editing[]{QKeySequence::Paste, QKeySequence::Cut,
                                                         QKeySequence::Undo, QKeySequence::Redo};
    if (key.key() == Qt::Key_Backspace || key.key() == Qt::Key_Delete) return !Text().isEmpty();
    return std::any_of(std::begin(editing), std::end(editing),
                       [&](auto sequence) { return key.matches(sequence); });
}
