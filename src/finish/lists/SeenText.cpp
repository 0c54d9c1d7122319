#include "finish/lists/SeenText.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ProgramLocale.h"

// The column has room for so much beside time and code. Names differ at their end as well.
static QString ShortName(const QString& name) {
    constexpr int Longest = 20, End = Longest / 2;
    if (name.size() <= Longest) return name;
    return name.left(Longest - End - 1).trimmed() + QChar(0x2026) + name.right(End).trimmed();
}

TSeenText::TSeenText(const TQVWKDaten& wk) {
    TOwnTable spKatDB(wk.CreateWKTable(SpKat::Table));
    for (spKatDB.First(); !spKatDB.Eof(); spKatDB.Next()) {
        const QString name = spKatDB.FieldByName(SpKat::Text).AsString();
        if (name.isEmpty()) continue;
        controls_[spKatDB.FieldByName(SpKat::CodeNr).AsInteger()] = ShortName(name);
    }
}

static QString TimeText(const TSeenPunch& seen, const TListStyle& style) {
    const QDateTime& moment = seen.Moment;
    if (seen.IsSure || !moment.isValid()) return style.ZeitText(seen.WKZeit);
    return ProgramLocale().standaloneDayName(moment.date().dayOfWeek(), QLocale::ShortFormat) +
           moment.toString(" dd.MM. HH:mm ?");
}

QString TSeenText::operator()(const TSeenPunch& seen, const TListStyle& style) const {
    QString place = seen.opTyp == OpTyp::Check ? MLText("Check") : GetOpTypName(seen.opTyp);
    if (seen.opTyp == OpTyp::Control) {
        place += ' ' + QString::number(seen.CodeNr);
        const QString name = controls_.value(seen.CodeNr);
        if (!name.isEmpty()) place += " (" + name + ')';
    }
    return TimeText(seen, style) + ' ' + place;
}
