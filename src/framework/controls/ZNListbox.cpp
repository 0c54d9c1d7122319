#include "framework/controls/ZNListbox.h"

#include "framework/controls/look/ItemDelegate.h"

namespace {
constexpr int ItemHeight = 15;
constexpr int CheckItemHeight = 17;
} // namespace

TZNListbox::TZNListbox(QWidget* parent) : TZNListbox(parent, ItemHeight) {}

TZNListbox::TZNListbox(QWidget* parent, int itemHeight)
    : TGuardedArea(parent),
      TZNInputControl(this),
      delegate_(new TZNItemDelegate(this, itemHeight)) {
    setUniformItemSizes(true);
    setEditTriggers(NoEditTriggers);
}

int TZNListbox::ItemIndent() const {
    return delegate_->Indent;
}

void TZNListbox::SetItemIndent(int indent) {
    delegate_->Indent = indent;
    viewport()->update();
}

bool TZNListbox::Event(QEvent* e) {
    HandleControlEvent(e);
    return TGuardedArea::Event(e);
}

void TZNListbox::FocusInEvent(QFocusEvent* e) {
    TGuardedArea::FocusInEvent(e);
    BringToFront();
}

// --- With check boxes and details ---

TZNAdvancedListbox::TZNAdvancedListbox(QWidget* parent) : TZNListbox(parent, CheckItemHeight) {
    delegate_->ShowDetails = false;
    delegate_->OnCheck = [this](int index) {
        SetChecked(index, !IsChecked(index));
        OnItemCheckClick(index);
    };
}

QListWidgetItem* TZNAdvancedListbox::AddItem(const QString& caption, const QString& detail) {
    auto* added = new QListWidgetItem(caption, this);
    added->setData(TZNItemDelegate::DetailRole, detail);
    return added;
}

QListWidgetItem* TZNAdvancedListbox::AddCheckItem(const QString& caption, bool checked,
                                                  const QString& detail) {
    auto* added = AddItem(caption, detail);
    added->setCheckState(checked ? Qt::Checked : Qt::Unchecked);
    return added;
}

bool TZNAdvancedListbox::IsChecked(int index) const {
    const auto* entry = item(index);
    return entry && entry->checkState() == Qt::Checked;
}

void TZNAdvancedListbox::SetChecked(int index, bool checked) {
    if (auto* entry = item(index)) entry->setCheckState(checked ? Qt::Checked : Qt::Unchecked);
}

int TZNAdvancedListbox::ZNItemAtPos(int x, int y) const {
    return indexAt(viewport()->mapFrom(this, QPoint(x, y))).row();
}

bool TZNAdvancedListbox::Event(QEvent* e) {
    const bool handled = TZNListbox::Event(e);
    if (e->type() == QEvent::Paint) DrawStateFrame();
    return handled;
}
