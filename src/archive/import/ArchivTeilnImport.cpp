#include "archive/import/ArchivTeilnImport.h"

#include "data/schema/FieldNames.h"
#include "entries/import/TeamImport.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/TextOrder.h"
#include "framework/tabledb/DBFieldTexts.h"
#include "tables/dataset/RecordReader.h"

// --- Finding ---

struct TArchivTeilnFinder::TIdent {
    const char* Index; // called like its first field
    QStringList Fields;
    int FirstOfLine;
    const char* Missing;
    const char* Unknown;
    const char* Ambiguous;
};

const TArchivTeilnFinder::TIdent& TArchivTeilnFinder::IdentOf(const QString& identField) {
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

TArchivTeilnFinder::TArchivTeilnFinder(TKarteiTable& teilnDB, const QString& identField)
    : teilnDB_(teilnDB), ident_(IdentOf(identField)) {
    teilnDB_.SetIndexName({});
    if (ident_.FirstOfLine == ArTeilnFeld::DBIdNr) {
        for (TRecordReader runner(teilnDB_, ident_.Fields); runner.Next();) {
            Spellings({runner.Value(0).toString()});
        }
    }
    teilnDB_.SetIndexName(ident_.Index);
}

// As the table would hold it.
QStringList TArchivTeilnFinder::KeyOf(const TImportLine& line) const {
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

// Under which the index may have the key. It is one of them from now on.
std::vector<QStringList> TArchivTeilnFinder::Spellings(const QStringList& key) {
    const QString& id = key.front();
    if (ident_.FirstOfLine != ArTeilnFeld::DBIdNr || id.toUpper() == id.toLower()) return {key};
    QStringList& known = dbIdNrs_[id.toUpper()];
    if (!known.contains(id)) known += id;
    std::vector<QStringList> spellings;
    for (const QString& spelling : known) spellings.push_back({spelling});
    return spellings;
}

std::optional<int> TArchivTeilnFinder::Find(const TImportLine& line, bool mustExist) {
    const QStringList key = KeyOf(line);
    QSet<int> same, alike;
    for (const QStringList& spelling : Spellings(key)) {
        const QVariantList values(spelling.begin(), spelling.end());
        teilnDB_.SetRange(values, values);
        TRecordReader runner(teilnDB_, ident_.Fields + QStringList{ArTeiln::IdNr});
        while (same.size() < 2 && runner.Next()) {
            // The index ignores accents too, but Müller isn't Muller.
            const auto fits = [&](Qt::CaseSensitivity sensitivity) {
                for (int i = 0; i < key.size(); ++i) {
                    if (key[i].compare(runner.Value(i).toString(), sensitivity) != 0) return false;
                }
                return true;
            };
            const int idNr = runner.Value(static_cast<int>(key.size())).toInt();
            if (fits(Qt::CaseSensitive)) same += idNr;
            if (fits(Qt::CaseInsensitive)) alike += idNr;
        }
    }
    const QSet<int>& found = same.isEmpty() ? alike : same;
    if (found.size() > 1) Reject(ident_.Ambiguous);
    if (!found.isEmpty()) return *found.begin();
    if (mustExist) Reject(ident_.Unknown);
    return {};
}

// --- Writing ---

void SetArTeilnFields(TDataSet& teilnDB, const TImportLine& line) {
    namespace Feld = ArTeilnFeld;
    static constexpr std::pair<const char*, int> numbers[]{
        {ArTeiln::ChipNr, Feld::ChipNr}, {ArTeiln::ChipNrDaze, Feld::ChipNrDaze},
        {ArTeiln::ClubNr, Feld::ClubNr}, {ArTeiln::KatNr, Feld::KatNr},
        {ArTeiln::Rang, Feld::Rang},     {ArTeiln::Num1, Feld::Num1},
        {ArTeiln::Num2, Feld::Num1 + 1}, {ArTeiln::Num3, Feld::Num1 + 2},
    };
    static constexpr std::pair<const char*, int> texts[]{
        {ArTeiln::DBIdNr, Feld::DBIdNr},   {ArTeiln::IOFIdNr, Feld::IOFIdNr},
        {ArTeiln::Name, Feld::Name},       {ArTeiln::Vorname, Feld::Vorname},
        {ArTeiln::Text1, Feld::Text1},     {ArTeiln::Text2, Feld::Text1 + 1},
        {ArTeiln::Text3, Feld::Text1 + 2},
    };
    for (const auto& [name, field] : numbers) SetIntFeldFromStr(teilnDB, name, line.Text(field));
    for (const auto& [name, field] : texts) teilnDB.FieldByName(name).SetValue(line.Text(field));
    const int jgg = line.Int(Feld::Jgg);
    teilnDB.FieldByName(ArTeiln::Jgg).SetValue(jgg < 0 ? QVariant() : ExpandYear2(jgg));
    teilnDB.FieldByName(ArTeiln::Maennlich).SetValue(!line.IsF(Feld::Sex));
    teilnDB.FieldByName(ArTeiln::MietChip).SetValue(line.IsX(Feld::MietChip));
    SetCurrencyFieldFromText(teilnDB, ArTeiln::RangPunkte, line.Text(Feld::RangPunkte), false);
}

// --- Afterwards ---

TArchivDoubletten::TArchivDoubletten(TDataSet& teilnDB) {
    enum { fChipNr, fChipNrDaze, fDBIdNr, fName, fVorname };
    std::vector<int> chipNrs, chipNrsDaze;
    QHash<QString, int> ids, names; // how often each has come so far
    TRecordReader runner(teilnDB, {ArTeiln::ChipNr, ArTeiln::ChipNrDaze, ArTeiln::DBIdNr,
                                   ArTeiln::Name, ArTeiln::Vorname});
    while (runner.Next()) {
        chipNrs.push_back(runner.Value(fChipNr).toInt());
        chipNrsDaze.push_back(runner.Value(fChipNrDaze).toInt());
        const QString id = runner.Value(fDBIdNr).toString();
        const QString name =
            (runner.Value(fName).toString() + ' ' + runner.Value(fVorname).toString()).trimmed();
        if (!id.isEmpty() && ++ids[id.toCaseFolded()] > 1) DBIdNr += id;
        if (!name.isEmpty() && ++names[name.toCaseFolded()] == 2) Name += name;
    }
    ChipNr = Duplicates(std::move(chipNrs));
    ChipNrDaze = Duplicates(std::move(chipNrsDaze));
    std::ranges::stable_sort(DBIdNr, IsTextBefore);
    std::ranges::stable_sort(Name, IsTextBefore);
}
