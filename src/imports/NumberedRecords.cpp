#include "imports/NumberedRecords.h"

#include "data/rules/ClubSearch.h"
#include "data/rules/LookupTexts.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "framework/basics/ZNML.h"
#include "tables/dataset/RecordReader.h"

#include <set>

QString ImportName(int nr) {
    return "IMP" + QString::number(nr);
}

// --- Those that a line only mentions ---

void FindOrAppend(TDataSet& table, const char* keyField, int nr, TImportCounts& counts,
                  const QString& reason, const std::function<void()>& append) {
    if (table.Locate(keyField, nr)) {
        ++counts.Updates;
    } else if (nr >= 0 && TryImport(reason, append).isEmpty()) {
        ++counts.Inserts;
    } else {
        ++counts.Fehler;
        Reject(reason);
    }
}

QStringList AppendNamedClub(TDataSet& clubDB, TInitRecord initClub, const TImportLine& line,
                            int first) {
    enum { fAbk = 1, fOrt, fNat, fClubOrt, fRegion };
    const int clubNr = line.Int(first);
    QString abk = AsStored(clubDB.FieldByName(Club::Abk), line.Text(first + fAbk));
    QString ort = AsStored(clubDB.FieldByName(Club::Ort), line.Text(first + fOrt));
    const bool isRenamed = ort.isEmpty() || LocateClubByOrtAbk(ort, abk, clubDB) ||
                           (clubNr != VakantClubNr && ort == MLText("Vakant"));
    if (isRenamed) {
        if (ort.isEmpty()) ort = abk;
        abk = ImportName(clubNr);
        if (ort.isEmpty()) ort = abk;
    }
    clubDB.Append();
    initClub(clubDB);
    const std::pair<const char*, QVariant> values[]{
        {Club::ClubNr, clubNr},
        {Club::Abk, abk},
        {Club::Ort, ort},
        {Club::Nat, line.Text(first + fNat)},
        {Club::ClubOrt, line.Text(first + fClubOrt)},
        {Club::Region, line.Text(first + fRegion)},
    };
    for (const auto& [field, value] : values) clubDB.FieldByName(field).SetValue(value);
    clubDB.Post();
    if (!isRenamed) return {};
    return {QString::number(clubNr) + ' ' + FormatClubOrtAbk(ort, abk)};
}

bool IsKatKurzFree(TDataSet& katDB, const QString& katKurz) {
    const QString stored = AsStored(katDB.FieldByName(Kat::KatKurz), katKurz);
    return !stored.isEmpty() && !katDB.Locate(Kat::KatKurz, stored, loCaseInsensitive);
}

// --- Their members ---

void Renumber(TKarteiTable& members, int from, int to) {
    while (from != to && members.FindKey({from})) {
        members.Edit();
        members.IndexFields(0).SetValue(to);
        members.Post();
    }
}

QStringList LostNumbers(TDataSet& members, TDataSet& table, int least) {
    const QString field = table.Fields(0).FieldName();
    std::set<int> numbers;
    for (TRecordReader member(members, QStringList{field}); member.Next();) {
        const QVariant number = member.Value(0);
        if (!number.isNull() && number.toInt() >= least) numbers.insert(number.toInt());
    }
    QStringList lost;
    for (const int number : numbers) {
        if (!table.Locate(field, number)) lost += QString::number(number);
    }
    return lost;
}
