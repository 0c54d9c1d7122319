#include "framework/grid/GridTyping.h"

void TGridTyping::SetEditValue(const QVariant& value) {
    Quietly([&] { ShowEditValue(value); });
}

void TGridTyping::Quietly(const std::function<void()>& change) {
    As(ByProgram, change);
}

bool TGridTyping::MayChange() {
    const QPointer<QWidget> self = Widget();
    return (!OnEditing || OnEditing()) && self;
}

void TGridTyping::Change(const std::function<void()>& change) {
    if (MayChange()) As(ByUser, change);
}

void TGridTyping::As(TChangedBy who, const std::function<void()>& change) {
    const auto before = std::exchange(changedBy_, who);
    const auto done = qScopeGuard([this, self = QPointer(Widget()), before] {
        if (self) changedBy_ = before;
    });
    change();
}

void TGridTyping::TextChanged() {
    if (changedBy_ == ByOthers) {
        const QString typed = Text();
        if (typed == text_) return;
        Quietly([this] { SetText(text_); });
        PostCall(Widget(), [this, typed] { Change([&] { SetText(typed); }); });
        return;
    }
    text_ = Text();
    if (changedBy_ == ByUser) OnEdited(false);
}

bool TGridTyping::EditsText(const QKeyEvent& key) const {
    static constexpr QKeySequence::StandardKey editing[]{QKeySequence::Paste, QKeySequence::Cut,
                                                         QKeySequence::Undo, QKeySequence::Redo};
    if (key.key() == Qt::Key_Backspace || key.key() == Qt::Key_Delete) return !Text().isEmpty();
    return std::any_of(std::begin(editing), std::end(editing),
                       [&](auto sequence) { return key.matches(sequence); });
}
