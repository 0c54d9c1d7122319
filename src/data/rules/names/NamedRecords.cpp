#include "data/rules/names/NamedRecords.h"

#include "data/rules/TableChanges.h"
#include "data/rules/names/ClubSearch.h"
#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/NameKey.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "tables/dataset/FieldText.h"
#include "tables/dataset/RecordReader.h"

static bool IsSameNonEmptyName(const QString& a, const QString& b) {
    return !a.isEmpty() && NameKey(a) == NameKey(b);
}

// --- Clubs ---

bool IsClubCalled(const TDataSet& clubDB, const QString& abk, const QString& ort) {
    const TField& ortField = clubDB.FieldByName(Club::Ort);
    const TField& abkField = clubDB.FieldByName(Club::Abk);
    const QString itsOrt = ortField.AsString(), itsAbk = abkField.AsString();
    const QString itsName = FormatClubAbkOrt(itsOrt, itsAbk);
    const QString name = FormatClubAbkOrt(ort, abk);
    const bool mayHaveAbk = abk.isEmpty() || itsAbk.isEmpty() || IsSameNonEmptyName(abk, itsAbk);
    // Some files have place and abbreviation as one text, cut to fit the field.
    return (mayHaveAbk && IsSameNonEmptyName(AsStored(ortField, ort), itsOrt)) ||
           IsSameNonEmptyName(AsStored(ortField, name), AsStored(ortField, itsName)) ||
           IsSameNonEmptyName(AsStored(ortField, name), itsOrt);
}

// Finds a club whose name was cut to fit the field. Names shorter than the field were never cut.
static std::optional<int> LocateClubByCutName(TDataSet& clubDB, const QString& abk,
                                              const QString& ort) {
    if (FormatClubAbkOrt(ort, abk).size() < clubDB.FieldByName(Club::Ort).Def().Size) return {};
    for (clubDB.First(); !clubDB.Eof(); clubDB.Next()) {
        if (IsClubCalled(clubDB, abk, ort)) return clubDB.FieldByName(Club::ClubNr).AsInteger();
    }
    return {};
}

std::optional<int> LocateNamedClub(TDataSet& clubDB, int clubNr, const QString& abk,
                                   const QString& ort) {
    const bool hasName = !abk.isEmpty() || !ort.isEmpty();
    if (clubNr >= 0 && clubDB.Locate(Club::ClubNr, clubNr) &&
        (!hasName || IsClubCalled(clubDB, abk, ort))) {
        return clubNr;
    }
    if (!hasName) return {};
    for (const QString& name : SpellingsOf(ort)) {
        if (LocateClubByOrtAbk(AsStored(clubDB.FieldByName(Club::Ort), name), abk, clubDB)) {
            return clubDB.FieldByName(Club::ClubNr).AsInteger();
        }
    }
    return LocateClubByCutName(clubDB, abk, ort);
}

int UnusedClubNr(TKarteiTable& clubDB, int wanted, const QSet<int>& avoidedUnlessWanted) {
    const auto isFree = [&](int clubNr) { return !clubDB.Locate(Club::ClubNr, clubNr); };
    if (wanted > 0 && wanted < BckClubNr && isFree(wanted)) return wanted;
    int clubNr = GetNextClubNr(clubDB);
    while (avoidedUnlessWanted.contains(clubNr) || !isFree(clubNr)) ++clubNr;
    return clubNr;
}

// --- Classes ---

bool IsKatCalledOneOf(const TDataSet& katDB, const QString& katKurz, const QString& katLang) {
    const TField& kurz = katDB.FieldByName(Kat::KatKurz);
    const TField& lang = katDB.FieldByName(Kat::KatLang);
    const QString stored = AsStored(kurz, katKurz);
    // If katKurz was cut, several classes may have this short name. Only their long names differ.
    const bool isAmbiguous =
        stored.size() < katKurz.size() && NameKey(lang.AsString()).startsWith(NameKey(stored));
    return (!isAmbiguous && IsSameNonEmptyName(stored, kurz.AsString())) ||
           IsSameNonEmptyName(AsStored(lang, katLang), lang.AsString()) ||
           IsSameNonEmptyName(AsStored(lang, katKurz), lang.AsString()) ||
           IsSameNonEmptyName(katLang, kurz.AsString());
}

static std::optional<int> FindUniqueKatByLongName(TDataSet& katDB, const QString& katLang) {
    std::optional<int> found;
    for (TRecordReader kat(katDB); kat.Next();) {
        if (!IsSameNonEmptyName(katLang, kat[Kat::KatLang].toString())) continue;
        if (found) return {};
        found = kat[Kat::KatNr].toInt();
    }
    return found;
}

std::optional<int> LocateNamedKat(TDataSet& katDB, int katNr, const QString& katKurz,
                                  const QString& katLang) {
    const bool hasName = !katKurz.isEmpty() || !katLang.isEmpty();
    if (katNr > 0 && katDB.Locate(Kat::KatNr, katNr) &&
        (!hasName || IsKatCalledOneOf(katDB, katKurz, katLang))) {
        return katNr;
    }
    const QString stored = AsStored(katDB.FieldByName(Kat::KatKurz), katKurz);
    for (const QString& name : SpellingsOf(stored) + SpellingsOf(katLang)) {
        if (!name.isEmpty() && katDB.Locate(Kat::KatKurz, name, loCaseInsensitive) &&
            IsKatCalledOneOf(katDB, katKurz, katLang)) {
            return katDB.FieldByName(Kat::KatNr).AsInteger();
        }
    }
    for (const QString& name : {katLang, katKurz}) {
        const std::optional<int> found =
            FindUniqueKatByLongName(katDB, AsStored(katDB.FieldByName(Kat::KatLang), name));
        if (found && katDB.Locate(Kat::KatNr, *found)) return found;
    }
    return {};
}

std::optional<int> LocateKatByKurz(TDataSet& katDB, const QString& katKurz) {
    const QString stored = AsStored(katDB.FieldByName(Kat::KatKurz), katKurz);
    if (stored.isEmpty() || !katDB.Locate(Kat::KatKurz, stored, loCaseInsensitive)) return {};
    return katDB.FieldByName(Kat::KatNr).AsInteger();
}

// Ignores the reserve class, whose number is higher than all others.
int UnusedKatNr(TKarteiTable& katDB, int wanted, const QSet<int>& avoidedUnlessWanted) {
    if (wanted > 0 && wanted != ReserveKatNr && !katDB.Locate(Kat::KatNr, wanted)) return wanted;
    QSet<int> taken = avoidedUnlessWanted;
    int highest = 0;
    for (TRecordReader kat(katDB); kat.Next();) {
        const int katNr = kat[Kat::KatNr].toInt();
        taken += katNr;
        if (katNr < ReserveKatNr) highest = std::max(highest, katNr);
    }
    int katNr = highest + 1;
    while (katNr == ReserveKatNr || taken.contains(katNr)) ++katNr;
    return katNr;
}

QVariant FindOrAppendKatTyp(TKarteiTable& katTypDB, const QString& name, QStringList& newNames) {
    const QString stored = AsStored(katTypDB.FieldByName(KatTyp::Name), name);
    if (stored.isEmpty()) return {};
    if (!katTypDB.Locate(KatTyp::Name, stored, loCaseInsensitive)) {
        katTypDB.Append();
        katTypDB.FieldByName(KatTyp::Name).SetValue(stored);
        PostWithNewIdNr(katTypDB);
        newNames += stored;
    }
    return katTypDB.FieldByName(KatTyp::IdNr).Value();
}
