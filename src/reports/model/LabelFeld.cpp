#include "reports/model/LabelFeld.h"

#include "framework/basics/ZNML.h"
#include "reports/model/StoredParts.h"

QString TLabelFeld::GetDescription() const {
    if (FeldId == lfText) return MLText("Text");
    const QString name = MLText(Feldname);
    return name.isEmpty() ? QString::number(FeldId) : name;
}

QString TLabelFeld::FixedTextToDraw() const {
    return FixedText.isEmpty() && Feldname != "Text" ? MLText(Feldname) : FixedText;
}

QString TLabelFeld::WritetoIniString() const {
    const bool isFixed = FeldId == lfText || FeldId == lfLinie;
    const QString numbers =
        QString(",%1,%2,%3,%4,%5,").arg(FeldId).arg(XPos).arg(YPos).arg(Breite).arg(Format);
    return Feldname + ',' + QuoteText(isFixed ? FixedText : QString()) + numbers +
           (Font ? FontToStr(*Font) : QString());
}

bool TLabelFeld::ReadFromIniString(const QString& text) {
    // Searches for a comma with a quotation mark, since the name may contain commas itself.
    const qsizetype nameEnd = text.indexOf(",\"");
    if (nameEnd < 0) return false;

    TLabelFeld feld;
    feld.Feldname = text.left(nameEnd);
    TStoredParts parts(text.mid(nameEnd + 1));
    feld.FixedText = parts.ReadQuoted();
    for (int* number : {&feld.FeldId, &feld.XPos, &feld.YPos, &feld.Breite, &feld.Format}) {
        parts.ReadNumber(*number);
    }
    if (!parts.OK()) return false;
    if (!parts.Rest().isEmpty()) StrToFont(parts.Rest(), feld.Font.emplace());
    *this = feld;
    return true;
}
