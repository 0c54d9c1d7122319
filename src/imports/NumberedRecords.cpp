#include "imports/NumberedRecords.h"

#include "data/schema/FieldNames.h"
#include "tables/dataset/RecordReader.h"

#include <set>

QString ImportName(int nr) {
    return "IMP" + QString::number(nr);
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
