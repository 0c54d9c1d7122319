// List boxes. Their entries are QListWidgetItem; they are translated by who fills the list.
#pragma once

#include "framework/controls/edits/InputControl.h"
#include "framework/controls/forms/Event.h"

class TZNItemDelegate;

class TZNListbox : public TGuardedArea<QListWidget>, public TZNInputControl {
public:
    explicit TZNListbox(QWidget* parent = nullptr);

    int ItemIndent() const;
    void SetItemIndent(int indent); // of the texts

protected:
    TZNListbox(QWidget* parent, int itemHeight);

    bool Event(QEvent* e) override;
    void FocusInEvent(QFocusEvent* e) override;

    TZNItemDelegate* delegate_;
};

// A list whose entries may have a check box. The detail "*" marks one yellow.
class TZNAdvancedListbox : public TZNListbox {
public:
    explicit TZNAdvancedListbox(QWidget* parent = nullptr);

    QListWidgetItem* AddItem(const QString& caption, const QString& detail = {});
    QListWidgetItem* AddCheckItem(const QString& caption, bool checked, const QString& detail = {});
    bool IsChecked(int index) const;
    void SetChecked(int index, bool checked);

    int ZNItemAtPos(int x, int y) const; // -1 when there is none

    TEvent<int> OnItemCheckClick; // the user has changed this check box

protected:
    bool Event(QEvent* e) override;
};
