#include "finish/lists/SightingText.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ProgramLocale.h"

TSightingText::TSightingText(const TQVWKDaten& wk) {
    TTableCursor spKatDB(wk.CreateWKTable(SpKat::Table));
    for (spKatDB.First(); !spKatDB.Eof(); spKatDB.Next()) {
        const QString name = spKatDB.FieldByName(SpKat::Text).AsString();
        if (!name.isEmpty()) controls_[spKatDB.FieldByName(SpKat::CodeNr).AsInteger()] = name;
    }
}

static QString TimeText(const TSighting& seen, const TListFormats& formats) {
    const QDateTime& moment = seen.Moment;
    if (seen.IsSure || !moment.isValid()) return formats.ZeitText(seen.WKZeit);
    return ProgramLocale().standaloneDayName(moment.date().dayOfWeek(), QLocale::ShortFormat) +
           moment.toString(" dd.MM. HH:mm ?");
}

// The name comes last, so that a narrow column cuts it off first.
QString TSightingText::operator()(const TSighting& seen, const TListFormats& formats) const {
    QString place = seen.opTyp == OpTyp::Check ? MLText("Check") : GetOpTypName(seen.opTyp);
    if (seen.opTyp == OpTyp::Control) {
        place += ' ' + QString::number(seen.CodeNr);
        const QString name = controls_.value(seen.CodeNr);
        if (!name.isEmpty()) place += " (" + name + ')';
    }
    return TimeText(seen, formats) + ' ' + place;
}
