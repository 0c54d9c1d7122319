#include "framework/controls/edits/ZNWKZeitEdit.h"

#include "framework/basics/ZNML.h"

#include <QRegularExpression>

TWKZeit TZNWKZeitEdit::ZeitOf(int wert) const {
    TWKZeit zeit;
    zeit.Init(wert, format_, nullzeit_ == Zeit::Keine ? 0 : nullzeit_, absolut_);
    zeit.ShowSIErrText = ShowSIErrText;
    return zeit;
}

int TZNWKZeitEdit::Wert() const {
    return IsTextChanged() ? Parse(text()).value_or(wert_) : wert_;
}

void TZNWKZeitEdit::SetWert(int wert) {
    wert_ = wert;
    ShowValue();
}

void TZNWKZeitEdit::SetWKZeitFormat(TWKZeitFormat format) {
    if (std::exchange(format_, format) != format) ShowValue();
}

void TZNWKZeitEdit::SetWKNullzeit(int nullzeit) {
    if (std::exchange(nullzeit_, nullzeit) != nullzeit) ShowValue();
}

void TZNWKZeitEdit::ConvertToWKNullzeit(int nullzeit) {
    const int former = nullzeit_;
    int wert = Wert();
    SetWKNullzeit(nullzeit);
    if (former == nullzeit || former == Zeit::Keine || wert >= Zeit::Keine) return;
    wert += former - nullzeit;
    SetWert(wert < 0 && !NegativErlaubt ? wert + Zeit::Tag : wert);
}

void TZNWKZeitEdit::SetWKZeitAbs(bool absolut) {
    if (std::exchange(absolut_, absolut) != absolut) ShowValue();
}

void TZNWKZeitEdit::ShowValue() {
    ShowValueText(ZeitOf(wert_).RptText());
}

bool TZNWKZeitEdit::CheckKey(QChar c) {
    if (c == '-') return NegativErlaubt;
    return (c >= '0' && c <= '9') || IsZeitSeparator(c);
}

// Returns whether the minutes or seconds of a time of day have only one digit. Such a time is
// ambiguous: 10.5 may mean 10.50.
static bool IsDigitMissing(const QString& text) {
    static const QRegularExpression lone("^\\d{1,2}(\\D\\d\\d)?\\D\\d(\\D|$)");
    return lone.match(text).hasMatch();
}

std::optional<int> TZNWKZeitEdit::Parse(const QString& text) const {
    if (absolut_ && IsDigitMissing(text.trimmed())) return {};
    TWKZeit zeit = ZeitOf(Zeit::Keine);
    if (!zeit.CheckFormat(text)) return {};
    if (zeit.Wert < 0 && !NegativErlaubt && !absolut_) return {};
    return zeit.Wert;
}

bool TZNWKZeitEdit::CheckText() {
    const auto wert = Parse(text());
    if (wert) wert_ = *wert;
    return wert.has_value();
}

// If the user has typed "10" for ten o'clock, or 103105, proposes the time with separators.
QString TZNWKZeitEdit::InvalidTextMessage() const {
    if (!absolut_) return TZNCustomEdit::InvalidTextMessage();
    QString zeit = text();
    if (zeit.size() <= 2) zeit += "00";
    for (qsizetype at = zeit.size() - 2; at > 0; at -= 2) zeit.insert(at, ':');
    const bool isMeant = std::ranges::none_of(text(), IsZeitSeparator) && Parse(zeit);
    return isMeant ? MLText("Bitte als %1 eingeben").arg(zeit)
                   : MLText("Keine Uhrzeit, Beispiel: %1").arg("10:51:07");
}
