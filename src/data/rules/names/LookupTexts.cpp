#include "data/rules/names/LookupTexts.h"

#include "data/schema/FieldNames.h"
#include "framework/basics/AllgemeinText.h"

static const QString Unknown = "???";

// Moves to the record with this key and returns text(), or notFound if there is no such record.
template <class TText>
static QString LookUp(TDataSet& table, const char* keyField, const QVariant& key,
                      const QString& notFound, TText text) {
    if (key.isNull()) return {};
    try {
        return table.Locate(keyField, key) ? text() : notFound;
    } catch (const std::exception&) {
        return Unknown;
    }
}

// Returns a field of the record with this key. Negative keys give an empty text.
static QString LookUpField(TDataSet& table, const char* keyField, const QVariant& key,
                           const char* field) {
    if (!key.isNull() && VarToIntDef(key, true) < 0) return {};
    return LookUp(table, keyField, key, Unknown,
                  [&] { return table.FieldByName(field).AsString(); });
}

QString FormatClubAbkOrt(const QString& ort, const QString& abk) {
    return abk.isEmpty() ? ort : abk + " " + ort;
}

QString FormatClubOrtAbk(const QString& ort, const QString& abk) {
    return abk.isEmpty() ? ort : ort + ", " + abk;
}

QString GetClubText(const QVariant& clubNr, TDataSet& clubDB, bool abkFirst) {
    if (!clubNr.isNull() && VarToIntDef(clubNr, true) < 0) return {};
    return LookUp(clubDB, Club::ClubNr, clubNr, Unknown, [&] {
        const QString ort = clubDB.FieldByName(Club::Ort).AsString();
        const QString abk = clubDB.FieldByName(Club::Abk).AsString();
        return abkFirst ? FormatClubAbkOrt(ort, abk) : FormatClubOrtAbk(ort, abk);
    });
}

QString GetKatKurz(const QVariant& katNr, TDataSet& katDB) {
    return LookUpField(katDB, Kat::KatNr, katNr, Kat::KatKurz);
}

QString GetKatLang(const QVariant& katNr, TDataSet& katDB) {
    return LookUpField(katDB, Kat::KatNr, katNr, Kat::KatLang);
}

QString GetKatTypName(const QVariant& idNr, TDataSet& katTypDB) {
    if (idNr.toInt() == 0) return {};
    return LookUpField(katTypDB, KatTyp::IdNr, idNr, KatTyp::Name);
}

QString GetAdressText(const QVariant& idNr, TDataSet& adressDB, bool withName) {
    return LookUp(adressDB, Adress::IdNr, idNr, {},
                  [&] { return FormatAdressText(adressDB, withName); });
}

QString FormatAdressText(TDataSet& adressDB, bool withName) {
    QStringList parts;
    if (withName) parts << Adress::Name << Adress::Vorname;
    parts << Adress::EMail << Adress::Strasse << Adress::Zus << Adress::PLZ << Adress::Ort;
    for (QString& part : parts) part = adressDB.FieldByName(part).AsString();
    return parts.join(", ");
}
