#include "imports/KatMatch.h"

#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "imports/NumberedRecords.h"

TKatKey::TKatKey(const TImportLine& line, TDataSet& katDB, bool keepsNames) {
    enum { fKatNr = 2, fKatKurz, fKatLang };
    KatNr = line.Int(fKatNr);
    if (KatNr < 1) Reject("Kategoriennummer fehlt");
    const bool hasNames = keepsNames && katDB.Locate(Kat::KatNr, KatNr);
    const auto name = [&](const char* field, const QString& text) {
        QString stored = AsStored(katDB.FieldByName(field), text);
        if (stored.isEmpty() && hasNames) stored = katDB.FieldByName(field).AsString();
        IsRenamed |= stored.isEmpty();
        return stored.isEmpty() ? ImportName(KatNr) : stored;
    };
    KatKurz = name(Kat::KatKurz, line.Text(fKatKurz));
    KatLang = name(Kat::KatLang, line.Text(fKatLang));
}

static std::optional<int> OwnerOf(TDataSet& katDB, const QString& katKurz) {
    if (IsKatKurzFree(katDB, katKurz)) return {};
    return katDB.FieldByName(Kat::KatNr).AsInteger();
}

// The longer one is cut to the field, and may then be taken as well.
static QString OtherKatKurz(TDataSet& katDB, const TKatKey& kat, std::optional<int> self) {
    const QString prefix = ImportName(kat.KatNr);
    for (const QString& name : {QString(prefix + ' ' + kat.KatKurz), prefix}) {
        const QString stored = AsStored(katDB.FieldByName(Kat::KatKurz), name);
        const std::optional<int> owner = OwnerOf(katDB, stored);
        if (!owner || owner == self) return stored;
    }
    Reject("Kurzbezeichnung schon vorhanden");
}

std::optional<int> MatchKat(TDataSet& katDB, const TImportHandler& settings, TKatKey& kat) {
    const int action = settings.ImportAction;
    if (action != iaNeu && action != iaUpdate && action != iaAddUpdate) {
        Reject("Kategorie wurde nicht importiert");
    }
    const std::optional<int> nameOwner = OwnerOf(katDB, kat.KatKurz);
    std::optional<int> numberOwner;
    if (katDB.Locate(Kat::KatNr, kat.KatNr)) numberOwner = kat.KatNr;

    std::optional<int> found;
    if (action != iaNeu)
        found = settings.ImportIdentField == Kat::KatKurz ? nameOwner : numberOwner;
    if (!found && action == iaUpdate) Reject("Kategorie unbekannt");
    if (numberOwner && numberOwner != found) Reject("Kategoriennummer schon vorhanden");
    if (nameOwner && nameOwner != found) {
        kat.KatKurz = OtherKatKurz(katDB, kat, found);
        kat.IsRenamed = true;
    }
    if (found) katDB.Locate(Kat::KatNr, *found);
    return found;
}

QVariant FindOrAppendKatTyp(TKarteiTable& katTypDB, const QString& name, QStringList& newNames) {
    const QString stored = AsStored(katTypDB.FieldByName(KatTyp::Name), name);
    if (stored.isEmpty()) return {};
    if (!katTypDB.Locate(KatTyp::Name, stored, loCaseInsensitive)) {
        katTypDB.Append();
        katTypDB.FieldByName(KatTyp::Name).SetValue(stored);
        PostNumbered(katTypDB);
        newNames += stored;
    }
    return katTypDB.FieldByName(KatTyp::IdNr).Value();
}
