#include "reports/publish/HTMLGroups.h"

#include "data/export/FeldIds.h"
#include "framework/basics/ZNML.h"
#include "reports/publish/PublishedFields.h"

#include <algorithm>

namespace {

struct TGroupKind {
    TTeilnReportTyp Typ;
    const char* Navigation;
    int CaptionFeld, KeyFeld;
    bool KeyIsNumber; // links show the key after the caption: "OLG Altdorf - 12"
};

constexpr TGroupKind Kinds[] = {
    {trtKategorie, "Kategorie auswaehlen", Feld::KatLang, Feld::KatKurz, false},
    {trtClub, "Verein auswaehlen", Feld::Verein, Feld::ClubNr, true},
    {trtBahn, "Bahn auswaehlen", Feld::BahnBez, Feld::BahnNr, true},
    {trtNation, "Nation auswaehlen", Feld::Nat, Feld::Nat, false},
    {trtRegion, "Region auswaehlen", Feld::Region, Feld::Region, false},
};

const TGroupKind* GroupKindOf(const TZNReportWriter& report) {
    const auto kind = std::ranges::find(Kinds, report.TeilnReportTyp, &TGroupKind::Typ);
    return kind == std::end(Kinds) ? nullptr : kind;
}

} // namespace

bool HasGroupLinks(const TZNReportWriter& report) {
    return GroupKindOf(report) != nullptr;
}

QString GetNavigationCaption(const TZNReportWriter& report) {
    return MLText(GroupKindOf(report)->Navigation);
}

THTMLLink GetGroupLink(const TZNReportWriter& report, const QString& headerZeile) {
    const TGroupKind& kind = *GroupKindOf(report);
    const auto text = [&](int feldId) {
        return StripCount(TrimField(report.GetHeaderColumnText(headerZeile, feldId)));
    };
    THTMLLink link{text(kind.CaptionFeld), text(kind.KeyFeld)};
    if (kind.KeyIsNumber && !link.Target.isEmpty()) link.Caption += " - " + link.Target;
    if (link.Target.isEmpty()) link.Target = link.Caption;
    // A link without a caption shows its target, since it couldn't be clicked otherwise.
    if (link.Caption.isEmpty()) link.Caption = link.Target;
    return link;
}

QString StripCount(const QString& text) {
    const qsizetype open = text.lastIndexOf('(');
    if (open < 0 || !text.endsWith(')')) return text;
    QString count = text.mid(open + 1).chopped(1);
    if (const qsizetype slash = count.indexOf('/'); slash >= 0) count.remove(slash, 1);
    bool isNumber = false;
    count.toInt(&isNumber);
    return isNumber ? text.left(open).trimmed() : text;
}
