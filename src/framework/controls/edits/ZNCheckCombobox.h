// A combo box for choosing several entries, or all of them by its first entry "Alle".
#pragma once

#include "framework/controls/edits/ZNCombobox.h"

class TZNCheckCombobox : public TZNCombobox {
public:
    explicit TZNCheckCombobox(QWidget* parent = nullptr);

    void ClearCheckItems(); // leaves "Alle", checked
    void AddCheckItem(const QString& text, bool checked);
    void AddCheckItemDetail(const QString& text, const QString& detail, bool checked);
    bool IsChecked(int index) const;
    void SetChecked(int index, bool checked); // this one only
    bool IsNull() const override { return GetDisplayText().isEmpty(); }

    QString GetDisplayText() const; // the checked entries: "1; 2; 5"

    TEvent<int> OnItemCheckClick; // the user has changed this check box

protected:
    void initStyleOption(QStyleOptionComboBox* option) const override;
    void KeyPressEvent(QKeyEvent* e) override;
    bool EventFilter(QObject* watched, QEvent* e) override;

private:
    void ToggleItem(int index);
};
