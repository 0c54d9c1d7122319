// Combo boxes for settings that many windows share. They fill themselves; the number of the entry
// is the value that settings files hold.
#pragma once

#include "framework/basics/WKZeit.h"
#include "framework/controls/edits/ZNCombobox.h"

class TZNSettingCombo : public TZNCombobox {
public:
    void TranslateItems(); // again, after a change of language; the selection stays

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
    // Clock times need hours. A format without them becomes the one with, and false is returned.
    bool CheckAbsolutFormat();
};

class TZNWKZeitAbsCombo : public TZNSettingCombo {
public:
    explicit TZNWKZeitAbsCombo(QWidget* parent = nullptr);

    bool WKZeitAbs() const { return currentIndex() == 1; } // clock times
    void SetWKZeitAbs(bool absolut) { setCurrentIndex(absolut ? 1 : 0); }
};

class TZNNameLayoutCombo : public TZNSettingCombo {
public:
    explicit TZNNameLayoutCombo(QWidget* parent = nullptr);

    int NameLayout() const { return currentIndex(); } // TNameLayout
    void SetNameLayout(int layout);                   // any other number is the first
};

// How look-up lists are sorted.
class TZNSortModeCombo : public TZNSettingCombo {
public:
    explicit TZNSortModeCombo(QWidget* parent = nullptr);

    bool SortByDisplay() const { return currentIndex() == 0; } // else by number
    void SetSortByDisplay(bool byDisplay) { setCurrentIndex(byDisplay ? 0 : 1); }
};
