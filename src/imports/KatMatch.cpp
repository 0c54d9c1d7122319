#include "imports/KatMatch.h"

#include "data/rules/names/NameKey.h"
#include "data/rules/names/NamedRecords.h"
#include "data/schema/FieldNames.h"
#include "imports/NumberedRecords.h"

TKatKey::TKatKey(const TImportLine& line, const TDataSet& katDB) {
    KatNr = line.Int(fKatNr) > 0 ? line.Int(fKatNr) : -1;
    KatKurz = AsStored(katDB.FieldByName(Kat::KatKurz), line.Text(fKatKurz));
    KatLang = AsStored(katDB.FieldByName(Kat::KatLang), line.Text(fKatLang));
    if (KatNr < 0 && KatKurz.isEmpty() && KatLang.isEmpty()) Reject("Kategoriennummer fehlt");
}

std::optional<int> TKatMatch::Locate(TKatKey& kat) const {
    const int action = settings_.ImportAction;
    if (action != iaNeu && action != iaUpdate && action != iaAddUpdate) {
        Reject("Kategorie wurde nicht importiert");
    }
    const std::optional<int> found = LocateKat(kat);
    if (!found && action == iaUpdate) Reject("Kategorie unbekannt");
    kat.KatNr = KatNrToStoreOrReject(kat, found);
    if (found && katDB_.Locate(Kat::KatNr, *found)) MergeStoredNames(kat);
    if (!found) FillMissingNames(kat);
    if (const std::optional<int> owner = LocateKatByKurz(katDB_, kat.KatKurz);
        owner && owner != found) {
        kat.KatKurz = ReplacementKatKurzOrReject(kat, found);
        kat.IsRenamed = true;
    }
    if (found) katDB_.Locate(Kat::KatNr, *found);
    return found;
}

std::optional<int> TKatMatch::LocateKat(const TKatKey& kat) const {
    if (settings_.ImportIdentField == Kat::KatKurz) {
        return LocateNamedKat(katDB_, -1, kat.KatKurz, isOwnList_ ? QString() : kat.KatLang);
    }
    if (!isOwnList_ || kat.KatNr < 0) {
        return LocateNamedKat(katDB_, kat.KatNr, kat.KatKurz, kat.KatLang);
    }
    return katDB_.Locate(Kat::KatNr, kat.KatNr) ? std::optional(kat.KatNr) : std::nullopt;
}

// If this program has exported the list, users may have changed class numbers in it. So a class
// that was found by its name gets the number from the list.
int TKatMatch::KatNrToStoreOrReject(const TKatKey& kat, std::optional<int> foundKatNr) const {
    if (!foundKatNr) return UnusedKatNr(katDB_, kat.KatNr, reserved_);
    if (!isOwnList_ || kat.KatNr < 0 || kat.KatNr == foundKatNr) return *foundKatNr;
    if (katDB_.Locate(Kat::KatNr, kat.KatNr)) Reject("Kategoriennummer schon vorhanden");
    return kat.KatNr;
}

// Keeps a stored name if the line has none. If another program has made the list, also keeps a
// stored name that the line only spells differently.
void TKatMatch::MergeStoredNames(TKatKey& kat) const {
    const QString kurz = katDB_.FieldByName(Kat::KatKurz).AsString();
    const QString lang = katDB_.FieldByName(Kat::KatLang).AsString();
    const auto isSame = [](const QString& a, const QString& b) { return NameKey(a) == NameKey(b); };
    if (!isOwnList_) {
        const bool hasOneName = kat.KatKurz.isEmpty() || isSame(kat.KatKurz, kat.KatLang);
        if (isSame(kat.KatLang, lang) || (hasOneName && isSame(kat.KatLang, kurz))) {
            kat.KatLang = lang;
        }
        if (isSame(kat.KatKurz, kurz) || (hasOneName && isSame(kat.KatKurz, lang))) {
            kat.KatKurz = kurz;
        }
    }
    if (kat.KatKurz.isEmpty()) kat.KatKurz = kurz;
    if (kat.KatLang.isEmpty()) kat.KatLang = lang;
}

// Many lists have only one name for each class. Uses it as short and long name.
void TKatMatch::FillMissingNames(TKatKey& kat) const {
    if (kat.KatKurz.isEmpty()) {
        kat.KatKurz = AsStored(katDB_.FieldByName(Kat::KatKurz), kat.KatLang);
    }
    if (kat.KatLang.isEmpty()) kat.KatLang = kat.KatKurz;
    if (!kat.KatKurz.isEmpty()) return;
    kat.KatKurz = kat.KatLang = PlaceholderName(kat.KatNr);
    kat.IsRenamed = true;
}

// Returns a name such as "IMP12 H21", or "IMP12" if that is taken. Rejects the class if both are.
QString TKatMatch::ReplacementKatKurzOrReject(const TKatKey& kat,
                                              std::optional<int> ownKatNr) const {
    const QString prefix = PlaceholderName(kat.KatNr);
    for (const QString& name : {QString(prefix + ' ' + kat.KatKurz), prefix}) {
        const QString stored = AsStored(katDB_.FieldByName(Kat::KatKurz), name);
        const std::optional<int> owner = LocateKatByKurz(katDB_, stored);
        if (!owner || owner == ownKatNr) return stored;
    }
    Reject("Kurzbezeichnung schon vorhanden");
}
