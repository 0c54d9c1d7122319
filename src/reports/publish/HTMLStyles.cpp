#include "reports/publish/HTMLStyles.h"

#include "framework/basics/AllgemeinText.h"

namespace {

const char HeaderCSS[] = "background-color: #ebffeb; color: black; padding: 5px 3px 2px 3px; ";

QString FontStyleAndColorCSS(const TZNFont& font) {
    TFontStyles styles;
    styles.setFlag(fsBold, font.Bold).setFlag(fsItalic, font.Italic);
    styles.setFlag(fsUnderline, font.Underline).setFlag(fsStrikeOut, font.StrikeOut);
    const QString color = font.Color.name().toUpper();
    return FontStyleCSS(styles) + (color == "#000000" ? QString() : "color: " + color + "; ");
}

} // namespace

const QStringList& StyleSheetLines() {
    static const QStringList lines{
        "body { color: #000000; background-color: #ffffff; ",
        "       font: 10pt/1.2 Arial, Helvetica, sans-serif; }",
        "table { table-layout:fixed; border-collapse: collapse; border-spacing: 0px; ",
        "        padding: 0; margin: 0; border: none; }",
        "th { background-color: #ebffeb; color: blue; font-weight: normal;",
        "     border: none; white-space:nowrap; text-align: left;",
        "     padding: 0px 3px 3px 3px; vertical-align: bottom;",
        "     font: 10pt/1.2 Arial, Helvetica, sans-serif; }",
        "td { padding-left: 3px; padding-right: 3px;",
        "     border: none; overflow:hidden; vertical-align: bottom;",
        "     white-space:normal; overflow-wrap:break-word; text-align: left;",
        "     font: 10pt/1.2 Arial, Helvetica, sans-serif; }",
        "nobr { white-space:normal; }",
        "a:link    { font-weight:bold; color:blue; text-decoration:none; }",
        "a:visited { font-weight:bold; color:purple; text-decoration:none; }",
        "a:focus   { font-weight:bold; color:green; text-decoration:none; }",
        "a:hover   { font-weight:bold; color:green; text-decoration:none; }",
        "a:active  { font-weight:bold; color:green; text-decoration:none; }",
        "#header { background-color: #ebffeb; color: black; padding: 5px 3px 2px 3px; }",
        "#reporttop { background-color: #FFFFE0; font-weight: bold; padding: 0;",
        "             border: none; margin: 0; width: 100%; }",
        "#reporttop td { vertical-align: bottom; }",
        "#ln { font-size: 5pt; }",
        "tr#ev { background-color: #FFFFE0; }",
        "tr#fix { background-color: #E0FFFF; }",
        "#rb { text-align: right; }",
        "#ce { text-align: center; }",
        "#navigation {",
        "    top: 0px; right: 0px; position: fixed; display: block;",
        "    max-height: 95%; overflow-y: auto; overflow-x: hidden;",
        "    margin: 8px; text-align: left; white-space:nowrap;",
        "    background-color: #ebffeb; padding: 5px 18px 5px 5px;",
        "    font: 10pt/1.2 Arial, Helvetica, sans-serif;",
        "    font-weight: bold; text-decoration: none;",
        "    border-radius: 3px 3px 3px 3px;",
        "    box-shadow: 2px 2px 2px #d0d0d0;",
        "    opacity: .9;",
        "      }",
        "#navigation td {padding-top: 0; padding-bottom: 0; white-space:nowrap;}",
        "#navigation table {display: none;}",
        "#navigation:hover table {display: block;}",
        "#navcaption {color: green; }",
        "@media print { #navigation { display:none; } }",
    };
    return lines;
}

QStringList PhoneStyleLines(int pageWidth) {
    return {
        // Includes the page's margins of 8 pixels on both sides.
        QString("@media screen and (max-width: %1px) {").arg(pageWidth + 16),
        "body { margin: 4px 4px 50px 4px; }",
        "#navigation { top: auto; bottom: 0px; }",
        QString("table[width] { width: 100%; min-width: %1px; }").arg(pageWidth * 11 / 20),
        "td, th { width: auto; font-size: 7.5pt; padding-left: 1px; padding-right: 1px;",
        "         overflow: visible; overflow-wrap: normal; }",
        "th { font-size: 6pt; }",
        "#rb { white-space: nowrap; }",
        "}",
    };
}

QString FontStyleCSS(TFontStyles styles) {
    QString css;
    if (styles & fsBold) css += "font-weight: bold; ";
    if (styles & fsItalic) css += "font-style: italic; ";
    if (styles & fsUnderline) css += "text-decoration: underline; ";
    if (styles & fsStrikeOut) css += "text-decoration: line-through; ";
    return css;
}

QString AlignmentCSS(int format) {
    return format == pmRight    ? "text-align: right; white-space: nowrap; overflow: visible; "
           : format == pmCenter ? "text-align: center; "
                                : "";
}

QString AlignmentId(int format) {
    return format == pmRight ? "rb" : format == pmCenter ? "ce" : "";
}

TCellStyle GetCellStyle(const TRptLabel& column, int layout, int position) {
    const bool isHeader = layout == 0;
    if (!isHeader && !column.Font) return {.Id = AlignmentId(column.Format)};
    const QString id = QString("c%1%2").arg(layout).arg(position);
    QString css = isHeader ? HeaderCSS : "";
    if (column.Font) css += FontStyleAndColorCSS(*column.Font);
    return {id, '#' + id + " { " + css + AlignmentCSS(column.Format) + '}'};
}
