#include "framework/basics/FontText.h"

#include <QStringList>

#include <array>

namespace {

struct NamedColor {
    const char* Name;
    QRgb Color;
};
// If two names have the same colour, ColorToText() returns the first.
constexpr std::array<NamedColor, 32> Names{{
    {"clBlack", 0x000000},         {"clMaroon", 0x800000},      {"clGreen", 0x008000},
    {"clOlive", 0x808000},         {"clNavy", 0x000080},        {"clPurple", 0x800080},
    {"clTeal", 0x008080},          {"clGray", 0x808080},        {"clSilver", 0xC0C0C0},
    {"clRed", 0xFF0000},           {"clLime", 0x00FF00},        {"clYellow", 0xFFFF00},
    {"clBlue", 0x0000FF},          {"clFuchsia", 0xFF00FF},     {"clAqua", 0x00FFFF},
    {"clWhite", 0xFFFFFF},         {"clMoneyGreen", 0xC0DCC0},  {"clSkyBlue", 0xA6CAF0},
    {"clCream", 0xFFFBF0},         {"clMedGray", 0xA0A0A4},     {"clLtGray", 0xC0C0C0},
    {"clDkGray", 0x808080},        {"clWindowText", 0x000000},  {"clBtnText", 0x000000},
    {"clMenuText", 0x000000},      {"clCaptionText", 0x000000}, {"clWindow", 0xFFFFFF},
    {"clBtnFace", 0xF0F0F0},       {"clGrayText", 0x6D6D6D},    {"clHighlight", 0x0078D7},
    {"clHighlightText", 0xFFFFFF}, {"clInfoBk", 0xFFFFE1},
}};

} // namespace

QColor BGRToColor(int value) {
    return QColor(value & 0xFF, (value >> 8) & 0xFF, (value >> 16) & 0xFF);
}

int ColorToBGR(const QColor& color) {
    return color.blue() << 16 | color.green() << 8 | color.red();
}

QString ColorToText(const QColor& color) {
    for (const NamedColor& named : Names) {
        if (QColor(named.Color).rgb() == color.rgb()) return named.Name;
    }
    return QString("$%1").arg(ColorToBGR(color), 8, 16, QChar('0')).toUpper();
}

bool TextToColor(const QString& text, QColor& color) {
    const QString name = text.trimmed();
    for (const NamedColor& named : Names) {
        if (name.compare(QLatin1String(named.Name), Qt::CaseInsensitive) == 0) {
            color = QColor(named.Color);
            return true;
        }
    }
    bool ok;
    const uint value = name.startsWith('$') ? name.mid(1).toUInt(&ok, 16) : name.toUInt(&ok);
    if (ok) color = BGRToColor(static_cast<int>(value & 0xFFFFFF));
    return ok;
}

QFont TZNFont::ToQFont() const {
    QFont font(Name, Size);
    font.setBold(Bold);
    font.setItalic(Italic);
    font.setUnderline(Underline);
    font.setStrikeOut(StrikeOut);
    font.setFixedPitch(Pitch == fpFixed);
    font.setStyleStrategy(QFont::PreferAntialias);
    return font;
}

TZNFont CreateArialFont() {
    TZNFont font;
    font.Name = "ARIAL";
    font.Size = 11;
    font.Pitch = fpVariable;
    return font;
}

QString FontToStr(const TZNFont& font) {
    return QStringList{font.Name,
                       QString::number(font.Size),
                       FontStyleToStr(font),
                       QString::number(font.Pitch),
                       ColorToText(font.Color),
                       "0"}
        .join(',');
}

void StrToFont(const QString& text, TZNFont& font) {
    const QStringList parts = text.split(',');
    const auto number = [&](int index, int& value) {
        bool ok;
        const int parsed = parts.value(index).toInt(&ok);
        if (ok) value = parsed;
    };
    if (!parts[0].isEmpty()) font.Name = parts[0];
    number(1, font.Size);
    font.Size = std::clamp(font.Size, -1000, 1000); // damaged values would overflow later
    if (parts.size() > 2) StrToFontStyle(parts[2], font);
    number(3, font.Pitch);
    TextToColor(parts.value(4), font.Color);
}

QString FontStyleToStr(const TZNFont& font) {
    QString style;
    if (font.Bold) style += 'B';
    if (font.Italic) style += 'I';
    if (font.Underline) style += 'U';
    if (font.StrikeOut) style += 'S';
    return style;
}

void StrToFontStyle(const QString& style, TZNFont& font) {
    font.Bold = style.contains('B', Qt::CaseInsensitive);
    font.Italic = style.contains('I', Qt::CaseInsensitive);
    font.Underline = style.contains('U', Qt::CaseInsensitive);
    font.StrikeOut = style.contains('S', Qt::CaseInsensitive);
}
