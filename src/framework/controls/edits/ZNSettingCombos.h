// Combo boxes for settings that many windows have. Settings files store the index of the selected
// entry.
#pragma once

#include "framework/basics/WKZeit.h"
#include "framework/controls/edits/ZNCombobox.h"

class TZNSettingCombo : public TZNCombobox {
public:
    void TranslateItems(); // call it after a change of language; keeps the selection

protected:
    TZNSettingCombo(QWidget* parent, int width, const QStringList& nativeTexts);

private:
    QStringList nativeTexts_;
};

class TZNWKZeitFormatCombo : public TZNSettingCombo {
public:
    explicit TZNWKZeitFormatCombo(QWidget* parent = nullptr);

    TWKZeitFormat WKZeitFormat() const { return static_cast<TWKZeitFormat>(currentIndex()); }
    void SetWKZeitFormat(TWKZeitFormat format) { setCurrentIndex(format); }
    // Returns whether the format has hours, as a time of day needs. If not, selects the same format
    // with hours.
    bool CheckAbsolutFormat();
};

class TZNWKZeitAbsCombo : public TZNSettingCombo {
public:
    explicit TZNWKZeitAbsCombo(QWidget* parent = nullptr);

    bool WKZeitAbs() const { return currentIndex() == 1; } // whether times are shown as time of day
    void SetWKZeitAbs(bool absolut) { setCurrentIndex(absolut ? 1 : 0); }
};

class TZNNameLayoutCombo : public TZNSettingCombo {
public:
    explicit TZNNameLayoutCombo(QWidget* parent = nullptr);

    int NameLayout() const { return currentIndex(); } // a TNameLayout
    void SetNameLayout(int layout);                   // an unknown number selects the first entry
};

// The sort order of look-up lists.
class TZNSortModeCombo : public TZNSettingCombo {
public:
    explicit TZNSortModeCombo(QWidget* parent = nullptr);

    bool SortByDisplay() const { return currentIndex() == 0; } // otherwise by number
    void SetSortByDisplay(bool byDisplay) { setCurrentIndex(byDisplay ? 0 : 1); }
};
