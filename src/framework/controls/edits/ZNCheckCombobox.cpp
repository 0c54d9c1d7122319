#include "framework/controls/edits/ZNCheckCombobox.h"

#include "framework/basics/ZNML.h"
#include "framework/controls/look/ItemDelegate.h"

TZNCheckCombobox::TZNCheckCombobox(QWidget* parent) : TZNCombobox(parent) {
    delegate_->ShowSelection = false;
    // Installs this filter last, so that Qt runs it first: the combo box's own filters would close
    // the list on a click.
    view()->installEventFilter(this);
    view()->viewport()->installEventFilter(this);
}

void TZNCheckCombobox::ClearCheckItems() {
    clear();
    AddCheckItem(MLText("Alle"), true);
}

void TZNCheckCombobox::AddCheckItem(const QString& text, bool checked) {
    AddCheckItemDetail(text, {}, checked);
}

void TZNCheckCombobox::AddCheckItemDetail(const QString& text, const QString& detail,
                                          bool checked) {
    addItem(text);
    setItemData(count() - 1, detail, TZNItemDelegate::DetailRole);
    SetChecked(count() - 1, checked);
}

bool TZNCheckCombobox::IsChecked(int index) const {
    return itemData(index, Qt::CheckStateRole).toInt() == Qt::Checked;
}

void TZNCheckCombobox::SetChecked(int index, bool checked) {
    setItemData(index, checked ? Qt::Checked : Qt::Unchecked, Qt::CheckStateRole);
    update();
}

void TZNCheckCombobox::ToggleItem(int index) {
    if (index < 0) return;
    SetChecked(index, !IsChecked(index));
    // "Alle" and single entries exclude each other.
    if (index != 0) {
        SetChecked(0, false);
    } else if (IsChecked(0)) {
        for (int i = 1; i < count(); ++i) SetChecked(i, false);
    }
    OnItemCheckClick(index);
}

QString TZNCheckCombobox::GetDisplayText() const {
    QStringList texts;
    for (int i = 0; i < count(); ++i) {
        if (IsChecked(i) && !itemText(i).isEmpty()) texts += itemText(i);
    }
    return texts.join("; ");
}

void TZNCheckCombobox::initStyleOption(QStyleOptionComboBox* option) const {
    TZNCombobox::initStyleOption(option);
    option->currentText = GetDisplayText();
}

// Keys only open the list, because there is no single current entry.
void TZNCheckCombobox::KeyPressEvent(QKeyEvent* e) {
    const int key = e->key();
    if (key == Qt::Key_Space || key == Qt::Key_Down || key == Qt::Key_Up || key == Qt::Key_F4) {
        showPopup();
    } else {
        e->ignore();
    }
}

bool TZNCheckCombobox::EventFilter(QObject* watched, QEvent* e) {
    if (watched == view()->viewport() && e->type() == QEvent::MouseButtonRelease) {
        const auto place = static_cast<QMouseEvent*>(e)->position().toPoint();
        ToggleItem(view()->indexAt(place).row());
        return true;
    }
    if (watched == view() && e->type() == QEvent::KeyPress &&
        static_cast<QKeyEvent*>(e)->key() == Qt::Key_Space) {
        ToggleItem(view()->currentIndex().row());
        return true;
    }
    return TZNCombobox::EventFilter(watched, e);
}
