// Fonts and colours as layout files and settings store them.
#pragma once

#include <QColor>
#include <QFont>
#include <QString>

// Colours stored as numbers are blue-green-red: 16513268 is #F4F8FB.
QColor BGRToColor(int value);
int ColorToBGR(const QColor& color);
// Returns "clRed", "clWindowText" or "$00FBF8F4".
QString ColorToText(const QColor& color);
bool TextToColor(const QString& text, QColor& color); // false: unreadable, `color` is unchanged

enum TFontPitch { fpDefault = 0, fpVariable = 1, fpFixed = 2 };

struct TZNFont {
    QString Name = "Tahoma";
    int Size = 8; // points
    bool Bold = false;
    bool Italic = false;
    bool Underline = false;
    bool StrikeOut = false;
    int Pitch = fpDefault;
    QColor Color = Qt::black;

    bool operator==(const TZNFont&) const = default;
    QFont ToQFont() const; // antialiased
};

TZNFont CreateArialFont(); // the default font of reports

// Returns a text such as "ARIAL,11,BI,1,clBlack,0".
QString FontToStr(const TZNFont& font);
// Parts that are missing or unreadable keep their old value in the font.
void StrToFont(const QString& text, TZNFont& font);
QString FontStyleToStr(const TZNFont& font); // "BIUS"
void StrToFontStyle(const QString& style, TZNFont& font);
