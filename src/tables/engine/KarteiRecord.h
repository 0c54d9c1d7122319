// One record of an engine table, for the handlers of the engine's events: they see what is about to
// be stored or deleted, and may still change it.
//
//     events.OnTrigger = [](auto type, auto&, auto& cursor, int number, void* record, void* old) {
//         TKarteiRecord& team = TKarteiRecord::Of(cursor, number, record, old);
//         if (team.OldValue("KatNr") != team.GetFieldValue("KatNr")) …
//     };
#pragma once

#include "tables/engine/KarteiColumn.h"

#include <QStringList>

class TKarteiRecord {
public:
    // Each cursor has one, which the next call takes for another record. The old one, as it was
    // before the change, may be missing.
    static TKarteiRecord& Of(kartei::TKarteiCursor& cursor, int recordNumber, void* record,
                             void* oldRecord = nullptr);

    int FieldCount() const { return static_cast<int>(columns_.size()); }
    QStringList GetFieldNames() const;
    // An unknown name raises. Values are those of TFieldDef.
    QVariant GetFieldValue(const QString& fieldName) const;
    QVariant OldValue(const QString& fieldName) const; // Null without an old record
    void SetFieldValue(const QString& fieldName, const QVariant& value);

    bool Modified() const { return modified_; }
    int RecNo() const { return recordNumber_; }
    int RecordID() const;
    QString RecordHash() const; // 32 hexadecimal digits
    int RecordSize() const { return cursor_.RecordSize(); }

private:
    explicit TKarteiRecord(kartei::TKarteiCursor& cursor)
        : cursor_(cursor), columns_(ColumnsOf(cursor)) {}
    const TKarteiColumn& Column(const QString& fieldName) const;

    kartei::TKarteiCursor& cursor_;
    const std::vector<TKarteiColumn> columns_;
    int recordNumber_ = 0;
    std::uint8_t* record_ = nullptr; // the engine's
    std::uint8_t* oldRecord_ = nullptr;
    bool modified_ = false;
};
