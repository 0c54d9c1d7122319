#include "archive/import/ArchivTeilnImport.h"

#include "data/schema/FieldNames.h"
#include "entries/import/TeamImport.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/TextOrder.h"
#include "framework/tabledb/DBFieldTexts.h"
#include "imports/StatedFields.h"
#include "tables/dataset/RecordReader.h"

// --- Finding ---

struct TArchivTeilnFinder::TIdent {
    const char* Index; // also the name of its first field
    QStringList Fields;
    int FirstOfLine;
    const char* Missing;
    const char* Unknown;
    const char* Ambiguous;
};

const TArchivTeilnFinder::TIdent& TArchivTeilnFinder::IdentOrDefault(const QString& identField) {
    static const TIdent idents[]{
        {ArTeiln::ByDBIdNr,
         {ArTeiln::DBIdNr},
         ArTeilnFeld::DBIdNr,
         "Datenbank Id fehlt",
         "Datenbank Id nicht gefunden",
         "Datenbank Id nicht eindeutig"},
        {ArTeiln::ByName,
         {ArTeiln::Name, ArTeiln::Vorname},
         ArTeilnFeld::Name,
         "Name fehlt",
         "Name nicht gefunden",
         "Name nicht eindeutig"},
        {ArTeiln::ByChipNr,
         {ArTeiln::ChipNr},
         ArTeilnFeld::ChipNr,
         "Chipnummer fehlt",
         "Chip nicht gefunden",
         "Chipnummer nicht eindeutig"},
        {ArTeiln::ByChipNrDaze,
         {ArTeiln::ChipNrDaze},
         ArTeilnFeld::ChipNrDaze,
         "Chipnummer fehlt",
         "Chip nicht gefunden",
         "Chipnummer nicht eindeutig"},
    };
    for (const TIdent& ident : idents) {
        if (identField == ident.Index) return ident;
    }
    return idents[0];
}

TArchivTeilnFinder::TArchivTeilnFinder(TKarteiTable& teilnDB, const QString& identField,
                                       bool needsName)
    : teilnDB_(teilnDB), ident_(IdentOrDefault(identField)), needsName_(needsName) {
    teilnDB_.SetIndexName({});
    if (ident_.FirstOfLine == ArTeilnFeld::DBIdNr) {
        for (TRecordReader runner(teilnDB_); runner.Next();) {
            RememberDBIdSpelling(runner[ArTeiln::DBIdNr].toString());
        }
    }
    teilnDB_.SetIndexName(ident_.Index);
}

QStringList TArchivTeilnFinder::KeyOrReject(const TImportLine& line) const {
    QStringList key;
    int place = ident_.FirstOfLine;
    for (const QString& name : ident_.Fields) {
        const TField& field = teilnDB_.FieldByName(name);
        if (field.DataType() == ftString) {
            key += AsStored(field, line.Text(place));
        } else if (line.Int(place) > 0) {
            key += QString::number(line.Int(place));
        }
        ++place;
    }
    if (key.join(QString()).isEmpty()) Reject(ident_.Missing);
    return key;
}

void TArchivTeilnFinder::RememberDBIdSpelling(const QString& id) {
    QStringList& spellings = dbIdSpellings_[id.toUpper()];
    if (!spellings.contains(id)) spellings += id;
}

// Returns a database id in all letter cases that have occurred so far, since the index
// distinguishes them. Returns other keys unchanged.
std::vector<QStringList> TArchivTeilnFinder::KeysToSearch(const QStringList& key) const {
    if (ident_.FirstOfLine != ArTeilnFeld::DBIdNr) return {key};
    std::vector<QStringList> keys;
    for (const QString& id : dbIdSpellings_.value(key.front().toUpper())) keys.push_back({id});
    return keys;
}

// Both names must agree, or one name and the year of birth, since people may change their surname.
// One name alone isn't enough: brothers and sisters may share a card.
bool TArchivTeilnFinder::MayBeSamePerson(const TImportLine& line, const TPerson& runner) const {
    const auto fits = [&](int field, const char* name, const QString& stored) {
        const QString text = AsStored(teilnDB_.FieldByName(name), line.Text(field));
        return text.isEmpty() || text.compare(stored, Qt::CaseInsensitive) == 0;
    };
    const bool hasName = fits(ArTeilnFeld::Name, ArTeiln::Name, runner.Name);
    const bool hasVorname = fits(ArTeilnFeld::Vorname, ArTeiln::Vorname, runner.Vorname);
    const int jgg = line.Int(ArTeilnFeld::Jgg);
    return (hasName && hasVorname) ||
           ((hasName || hasVorname) && jgg >= 0 && runner.Jgg == ExpandYear2(jgg));
}

// Distinguishes a father and son with the same name.
static bool HasOtherJgg(const TImportLine& line, int jgg) {
    const int stated = line.Int(ArTeilnFeld::Jgg);
    return stated >= 0 && jgg > 0 && jgg != ExpandYear2(stated);
}

static QStringList ClubOf(const TImportLine& line) {
    return line.Texts(ArTeilnFeld::ClubNr, ArTeilnFeld::KatNr - ArTeilnFeld::ClubNr);
}

void TArchivTeilnFinder::RememberMatch(int idNr, const TImportLine& line) {
    matches_.insert(idNr, {ClubOf(line), line.Int(ArTeilnFeld::ChipNr)});
}

bool TArchivTeilnFinder::IsTakenByNamesake(const TImportLine& line, int idNr) const {
    const auto taken = matches_.find(idNr);
    if (taken == matches_.end() || taken->Club == ClubOf(line)) return false;
    return taken->ChipNr <= 0 || taken->ChipNr != line.Int(ArTeilnFeld::ChipNr);
}

std::optional<int> TArchivTeilnFinder::Find(const TImportLine& line, bool mustExist) {
    const QStringList key = KeyOrReject(line);
    if (ident_.FirstOfLine == ArTeilnFeld::DBIdNr) RememberDBIdSpelling(key.front());
    QSet<int> exactMatches, looseMatches;
    for (const QStringList& searched : KeysToSearch(key)) {
        const QVariantList values(searched.begin(), searched.end());
        teilnDB_.SetRange(values, values);
        TRecordReader runner(teilnDB_, ident_.Fields);
        while (exactMatches.size() < 2 && runner.Next()) {
            // The index ignores accents, but Müller and Muller are different names.
            const auto fits = [&](Qt::CaseSensitivity sensitivity) {
                for (int i = 0; i < key.size(); ++i) {
                    if (key[i].compare(runner.Value(i).toString(), sensitivity) != 0) return false;
                }
                return true;
            };
            const TPerson person{runner[ArTeiln::Name].toString(),
                                 runner[ArTeiln::Vorname].toString(), runner[ArTeiln::Jgg].toInt()};
            const int idNr = runner[ArTeiln::IdNr].toInt();
            const bool isOther = HasOtherJgg(line, person.Jgg) || IsTakenByNamesake(line, idNr);
            if (ident_.FirstOfLine == ArTeilnFeld::Name && isOther) continue;
            if (needsName_ && !MayBeSamePerson(line, person)) continue;
            if (fits(Qt::CaseSensitive)) exactMatches += idNr;
            if (fits(Qt::CaseInsensitive)) looseMatches += idNr;
        }
    }
    const QSet<int>& found = exactMatches.isEmpty() ? looseMatches : exactMatches;
    if (found.size() > 1) Reject(ident_.Ambiguous);
    if (!found.isEmpty()) return *found.begin();
    if (mustExist) Reject(ident_.Unknown);
    return {};
}

// --- Writing ---

static constexpr std::pair<const char*, int> Numbers[]{
    {ArTeiln::ChipNrDaze, ArTeilnFeld::ChipNrDaze},
    {ArTeiln::Rang, ArTeilnFeld::Rang},
    {ArTeiln::Num1, ArTeilnFeld::Num1},
    {ArTeiln::Num2, ArTeilnFeld::Num1 + 1},
    {ArTeiln::Num3, ArTeilnFeld::Num1 + 2},
};
static constexpr std::pair<const char*, int> Texts[]{
    {ArTeiln::DBIdNr, ArTeilnFeld::DBIdNr},   {ArTeiln::IOFIdNr, ArTeilnFeld::IOFIdNr},
    {ArTeiln::Name, ArTeilnFeld::Name},       {ArTeiln::Vorname, ArTeilnFeld::Vorname},
    {ArTeiln::Text1, ArTeilnFeld::Text1},     {ArTeiln::Text2, ArTeilnFeld::Text1 + 1},
    {ArTeiln::Text3, ArTeilnFeld::Text1 + 2},
};

void SetArTeilnFields(TDataSet& teilnDB, const TImportLine& line) {
    namespace Feld = ArTeilnFeld;
    const TStatedFields stated(teilnDB, line);
    for (const auto& [name, field] : Numbers) stated.WriteNumber(name, field);
    for (const auto& [name, field] : Texts) stated.WriteText(name, field);
    if (line.IsNumberStated(Feld::Jgg)) {
        const int jgg = line.Int(Feld::Jgg);
        teilnDB.FieldByName(ArTeiln::Jgg).SetValue(jgg < 0 ? QVariant() : ExpandYear2(jgg));
    }
    stated.WriteMaennlich(ArTeiln::Maennlich, Feld::Sex);
    if (line.OverwritesField(Feld::RangPunkte)) {
        SetCurrencyFieldFromText(teilnDB, ArTeiln::RangPunkte, line.Text(Feld::RangPunkte), false);
    }
    // Keeps a card that the club rents out, since lists of federations don't contain it.
    if (!line.IsFromOwnExport() && teilnDB.FieldByName(ArTeiln::MietChip).AsBoolean()) return;
    stated.WriteNumber(ArTeiln::ChipNr, Feld::ChipNr);
    stated.WriteYesOrNo(ArTeiln::MietChip, Feld::MietChip);
}

bool EmptiesArTeilnFields(const TDataSet& teilnDB, const TImportLine& line) {
    namespace Feld = ArTeilnFeld;
    const auto empties = [&](const char* name, int field, int count = 1) {
        return line.OverwritesField(field) && line.Texts(field, count).join(QString()).isEmpty() &&
               !teilnDB.FieldByName(name).AsString().isEmpty();
    };
    const auto emptiesOne = [&](const auto& pair) { return empties(pair.first, pair.second); };
    return std::ranges::any_of(Numbers, emptiesOne) || std::ranges::any_of(Texts, emptiesOne) ||
           empties(ArTeiln::ChipNr, Feld::ChipNr) || empties(ArTeiln::Jgg, Feld::Jgg) ||
           empties(ArTeiln::RangPunkte, Feld::RangPunkte) ||
           // Names are checked too, since the club or class may be given without its number.
           empties(ArTeiln::ClubNr, Feld::ClubNr, 3) || empties(ArTeiln::KatNr, Feld::KatNr, 3);
}

// --- Afterwards ---

TArchivDoubletten::TArchivDoubletten(TDataSet& teilnDB) {
    std::vector<int> chipNrs, chipNrsDaze;
    QHash<QString, int> ids, names; // occurrences so far
    for (TRecordReader runner(teilnDB); runner.Next();) {
        chipNrs.push_back(runner[ArTeiln::ChipNr].toInt());
        chipNrsDaze.push_back(runner[ArTeiln::ChipNrDaze].toInt());
        const QString id = runner[ArTeiln::DBIdNr].toString();
        const QString name =
            (runner[ArTeiln::Name].toString() + ' ' + runner[ArTeiln::Vorname].toString())
                .trimmed();
        if (!id.isEmpty() && ++ids[id.toCaseFolded()] > 1) DBIdNr += id;
        if (!name.isEmpty() && ++names[name.toCaseFolded()] == 2) Name += name;
    }
    ChipNr = Duplicates(std::move(chipNrs));
    ChipNrDaze = Duplicates(std::move(chipNrsDaze));
    std::ranges::stable_sort(DBIdNr, IsTextBefore);
    std::ranges::stable_sort(Name, IsTextBefore);
}
