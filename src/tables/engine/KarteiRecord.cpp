#include "tables/engine/KarteiRecord.h"

#include "base/Errors.h"
#include "tables/dataset/AnsiText.h"

using kartei::TKarteiCursor;

TKarteiRecord& TKarteiRecord::Of(TKarteiCursor& cursor, int recordNumber, void* record,
                                 void* oldRecord) {
    std::shared_ptr<void>& kept = cursor.CallbackRecordObject;
    if (!kept) kept = std::shared_ptr<TKarteiRecord>(new TKarteiRecord(cursor));
    TKarteiRecord& result = *static_cast<TKarteiRecord*>(kept.get());
    result.recordNumber_ = recordNumber;
    result.record_ = static_cast<std::uint8_t*>(record);
    result.oldRecord_ = static_cast<std::uint8_t*>(oldRecord);
    result.modified_ = false;
    return result;
}

const TKarteiColumn& TKarteiRecord::Column(const QString& fieldName) const {
    for (const TKarteiColumn& column : columns_) {
        if (column.Def.Name.compare(fieldName, Qt::CaseInsensitive) == 0) return column;
    }
    throw EDatabaseError(QString("%1: Das Feld '%2' wurde nicht gefunden")
                             .arg(FromAnsi(cursor_.TableName()), fieldName)
                             .toStdString());
}

QStringList TKarteiRecord::GetFieldNames() const {
    QStringList names;
    for (const TKarteiColumn& column : columns_) names.append(column.Def.Name);
    return names;
}

QVariant TKarteiRecord::GetFieldValue(const QString& fieldName) const {
    return Column(fieldName).Value(cursor_, record_);
}

QVariant TKarteiRecord::OldValue(const QString& fieldName) const {
    const TKarteiColumn& column = Column(fieldName);
    return oldRecord_ ? column.Value(cursor_, oldRecord_) : QVariant();
}

void TKarteiRecord::SetFieldValue(const QString& fieldName, const QVariant& value) {
    const TKarteiColumn& column = Column(fieldName);
    column.SetValue(cursor_, record_, ToFieldValue(column.Def, value));
    modified_ = true;
}

int TKarteiRecord::RecordID() const {
    return TKarteiCursor::RecordHeader(record_).ID;
}

QString TKarteiRecord::RecordHash() const {
    return HashText(TKarteiCursor::RecordHeader(record_).Hash);
}
