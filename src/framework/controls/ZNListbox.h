// List boxes of QListWidgetItems. Code that fills a list must translate the entries itself.
#pragma once

#include "framework/controls/edits/InputControl.h"
#include "framework/controls/forms/Event.h"

class TZNItemDelegate;

class TZNListbox : public TGuardedArea<QListWidget>, public TZNInputControl {
public:
    explicit TZNListbox(QWidget* parent = nullptr);

    int ItemIndent() const;
    void SetItemIndent(int indent); // of the texts, in pixels

protected:
    TZNListbox(QWidget* parent, int itemHeight);

    bool Event(QEvent* e) override;
    void FocusInEvent(QFocusEvent* e) override;

    TZNItemDelegate* delegate_;
};

// A list whose entries can have a check box. Entries with the `detail` "*" are marked yellow.
class TZNAdvancedListbox : public TZNListbox {
public:
    explicit TZNAdvancedListbox(QWidget* parent = nullptr);

    QListWidgetItem* AddItem(const QString& caption, const QString& detail = {});
    QListWidgetItem* AddCheckItem(const QString& caption, bool checked, const QString& detail = {});
    bool IsChecked(int index) const;
    void SetChecked(int index, bool checked);

    int ZNItemAtPos(int x, int y) const; // -1 if there is no entry

    TEvent<int> OnItemCheckClick; // the user has changed the check box of this entry

protected:
    bool Event(QEvent* e) override;
};
