#include "framework/formats/RptFontStyle.h"

TFontStyles ParseRptFontStyle(QString& text) {
    constexpr char16_t MarksEnd = 8; // all characters below it are marks; a tab is text
    TFontStyles styles;
    qsizetype count = 0;
    while (count < text.size() && text[count] < QChar(MarksEnd)) {
        const QChar mark = text[count++];
        if (mark == RptMark::Bold) styles |= fsBold;
        if (mark == RptMark::Italic) styles |= fsItalic;
        if (mark == RptMark::Underline) styles |= fsUnderline;
        if (mark == RptMark::StrikeOut) styles |= fsStrikeOut;
    }
    text.remove(0, count);
    return styles;
}

TZNFont WithAddedStyles(TZNFont font, TFontStyles styles) {
    font.Bold |= styles.testFlag(fsBold);
    font.Italic |= styles.testFlag(fsItalic);
    font.Underline |= styles.testFlag(fsUnderline);
    font.StrikeOut |= styles.testFlag(fsStrikeOut);
    return font;
}
