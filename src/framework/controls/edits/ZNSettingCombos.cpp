#include "framework/controls/edits/ZNSettingCombos.h"

#include "framework/basics/ZNML.h"

TZNSettingCombo::TZNSettingCombo(QWidget* parent, int width, const QStringList& nativeTexts)
    : TZNCombobox(parent), nativeTexts_(nativeTexts) {
    for (const QString& text : nativeTexts) addItem(MLText(text));
    SetDesignWidth(width);
}

void TZNSettingCombo::TranslateItems() {
    for (int i = 0; i < nativeTexts_.size(); ++i) setItemText(i, MLText(nativeTexts_[i]));
}

TZNWKZeitFormatCombo::TZNWKZeitFormatCombo(QWidget* parent)
    : TZNSettingCombo(parent, 101,
                      {"MMM:SS", "SS:MM:SS", "MMM", "SS:MM", "MMM:SS,Z", "SS:MM:SS,Z", "MMM:SS,HH",
                       "SS:MM:SS,HH"}) {
    SetWKZeitFormat(SSMMSS);
}

bool TZNWKZeitFormatCombo::CheckAbsolutFormat() {
    // Formats with hours have odd numbers. Each one follows the same format without hours.
    if (WKZeitFormat() % 2 != 0) return true;
    SetWKZeitFormat(static_cast<TWKZeitFormat>(WKZeitFormat() + 1));
    return false;
}

TZNWKZeitAbsCombo::TZNWKZeitAbsCombo(QWidget* parent)
    : TZNSettingCombo(parent, 123, {"Relativ zur Nullzeit", "Absolute Uhrzeit"}) {
    SetWKZeitAbs(true);
}

TZNNameLayoutCombo::TZNNameLayoutCombo(QWidget* parent)
    : TZNSettingCombo(parent, 125, {"Vorname Nachname", "Nachname Vorname", "Nachname, Vorname"}) {}

void TZNNameLayoutCombo::SetNameLayout(int layout) {
    setCurrentIndex(layout >= 0 && layout < count() ? layout : 0);
}

TZNSortModeCombo::TZNSortModeCombo(QWidget* parent)
    : TZNSettingCombo(parent, 125, {"Alphabetisch (manchmal langsam)", "Nach Id-Nr. (schnell)"}) {}
