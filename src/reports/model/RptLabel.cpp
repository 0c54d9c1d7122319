/*
 * Chooses the texts that name a column, and converts the column to and from its text in a layout
 * file. SplitSerienText separates a caption's number from its root. Once SerienIndex is above 0,
 * the captions are built from these two parts instead of OrgText. Neither part is stored, so the
 * split must be repeated for a column that has been read into a new object.
 */
#include "reports/model/RptLabel.h"

#include "framework/basics/ZNML.h"
#include "reports/model/StoredParts.h"

namespace {

// Returns the translated caption, such as "Posten 12". Takes the blank from the German text, since
// translations don't end with one.
QString SerienText(const TRptLabel& column) {
    const QString blank = column.OrgTextRoot.endsWith(' ') ? " " : "";
    return MLText(column.OrgTextRoot).trimmed() + blank + QString::number(column.SerienIndex);
}

} // namespace

// The user's own caption takes precedence over the default one.
QString TRptLabel::GetDisplayText() const {
    if (!LabelText.isEmpty()) return LabelText;
    return SerienIndex > 0 ? SerienText(*this) : MLText(OrgText);
}

// Unlike GetDisplayText, prefers the default caption, so a column keeps its name when the user
// changes its caption. The user's text and then the field id are used only if there is no default.
QString TRptLabel::GetDescription() const {
    if (FeldId == rfText) return MLText("Text");
    if (FeldId == rfLeer) return MLText("Leere Spalte");
    const QString text = SerienIndex > 0 ? SerienText(*this) : MLText(OrgText);
    if (!text.isEmpty()) return text;
    return LabelText.isEmpty() ? QString::number(FeldId) : LabelText;
}

bool TRptLabel::IsDefaultDisplaytext() const {
    return GetDescription().compare(GetDisplayText(), Qt::CaseInsensitive) == 0;
}

void TRptLabel::SplitSerienText() {
    // Removes the number because only "Posten" has a translation, not "Posten 12".
    const bool isNumbered = !OrgText.isEmpty() && OrgText.back().isDigit();
    // "Posten 12" gives the root "Posten " and the number 12. Without digits at the end, the whole
    // text becomes the root and SerienIndex becomes -1. A text of digits alone leaves OrgTextRoot
    // unchanged.
    const QString text = isNumbered ? OrgText : GetDescription();
    qsizetype root = text.size();
    while (root > 0 && text[root - 1].isDigit()) --root;
    if (root > 0) OrgTextRoot = text.left(root);
    bool isNumber;
    const int number = text.mid(root).toInt(&isNumber);
    SerienIndex = isNumber ? number : -1;
}

QString TRptLabel::WriteToIniString() const {
    const QString numbers = QString(",%1,%2,%3,%4,%5,")
                                .arg(FeldId)
                                .arg(ShowField ? 1 : 0)
                                .arg(XPos)
                                .arg(Breite)
                                .arg(Format);
    // The last comma is written even without a font. ReadFromIniString then finds nothing after it
    // and leaves Font empty.
    return QuoteText(OrgText) + ',' + QuoteText(LabelText) + numbers +
           (Font ? FontToStr(*Font) : QString());
}

bool TRptLabel::ReadFromIniString(const QString& text) {
    TStoredParts parts(text);
    OrgText = parts.ReadQuoted();
    LabelText = parts.ReadQuoted();
    // Starts with the present value because ReadNumber changes nothing when the text has ended, so
    // a shorter text keeps the remaining numbers.
    int show = ShowField;
    for (int* number : {&FeldId, &show, &XPos, &Breite, &Format}) parts.ReadNumber(*number);
    // The limits exceed any paper, but keep sums and the conversion to pixels from overflowing.
    constexpr int MaxBreite = 10'000, MaxXPos = 1'000'000;
    Breite = std::clamp(Breite, -1, MaxBreite);
    XPos = std::clamp(XPos, -1, MaxXPos);
    ShowField = show == 1;
    // Keeps the lowest eight bits, so 258 becomes 2.
    Format &= 0xFF;
    Font.reset();
    if (!parts.Rest().isEmpty()) StrToFont(parts.Rest(), Font.emplace());
    return parts.OK();
}
