// A combo box in which several entries can be checked. The first entry, "Alle", stands for all.
#pragma once

#include "framework/controls/edits/ZNCombobox.h"

class TZNCheckCombobox : public TZNCombobox {
public:
    explicit TZNCheckCombobox(QWidget* parent = nullptr);

    void ClearCheckItems(); // keeps only "Alle", and checks it
    void AddCheckItem(const QString& text, bool checked);
    void AddCheckItemDetail(const QString& text, const QString& detail, bool checked);
    bool IsChecked(int index) const;
    void SetChecked(int index, bool checked); // doesn't change other entries
    bool IsNull() const override { return GetDisplayText().isEmpty(); }

    QString GetDisplayText() const; // the checked entries: "1; 2; 5"

    TEvent<int> OnItemCheckClick; // the user has changed the check box of this entry

protected:
    void initStyleOption(QStyleOptionComboBox* option) const override;
    void KeyPressEvent(QKeyEvent* e) override;
    bool EventFilter(QObject* watched, QEvent* e) override;

private:
    void ToggleItem(int index);
};
