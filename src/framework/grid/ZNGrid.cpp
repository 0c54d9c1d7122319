#include "framework/grid/ZNGrid.h"

TZNGrid::TZNGrid(QWidget* parent) : TGuarded(parent) {
    setLayout(new QStackedLayout);
}

TZNGridView* TZNGrid::CreateView(const QString& name) {
    return new TZNGridView(this, name);
}

TZNGridView* TZNGrid::AddView(const QString& name) {
    TZNGridView* view = CreateView(name);
    views_.push_back(view);
    layout()->addWidget(view);
    return view;
}

int TZNGrid::AddLevel(const QString& name, const QString& caption, TZNGridView* view) {
    levels_.push_back({name, caption, view});
    if (activeLevel_ < 0) CommitAndActivateLevel(0);
    return LevelCount() - 1;
}

void TZNGrid::CommitAndActivateLevel(int index) {
    TZNGridView* view = levels_.at(static_cast<std::size_t>(index)).View;
    TZNGridView* before = ActiveView();
    if (before && before != view && !before->CommitAndCloseEditor()) return;
    const bool hadFocus = before && before->isAncestorOf(QApplication::focusWidget());
    activeLevel_ = index;
    static_cast<QStackedLayout*>(layout())->setCurrentWidget(view);
    setFocusProxy(view);
    if (view == before) return;
    if (hadFocus) view->setFocus();
    OnActiveViewChanged();
}

TZNGridView* TZNGrid::ActiveView() const {
    return activeLevel_ < 0 ? nullptr : levels_[static_cast<std::size_t>(activeLevel_)].View;
}
