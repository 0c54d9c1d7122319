// Describes a field: one that a table has, or one for a new table in memory.
//
// Values are passed as QVariant, and Null is QVariant(). The field's type decides the value's type:
//   ftString, ftFixedChar, ftWideString, ftGuid, ftMemo   QString
//   ftSmallint, ftInteger, ftWord, ftAutoInc              int
//   ftLargeint                                            qint64
//   ftFloat, ftCurrency, ftBCD                            double
//   ftBoolean                                             bool
//   ftDate, ftTime, ftDateTime                            QDate, QTime, QDateTime (local time)
//   ftBytes, ftVarBytes, ftBlob, ftGraphic                QByteArray
#pragma once

#include <QString>
#include <QVariant>

enum TFieldType : quint8 {
    ftUnknown,
    ftString,
    ftFixedChar, // keeps trailing blanks
    ftWideString,
    ftGuid,
    ftSmallint,
    ftInteger,
    ftWord,
    ftAutoInc, // the table numbers new records when they are stored
    ftLargeint,
    ftFloat,
    ftCurrency,
    ftBCD,
    ftBoolean,
    ftDate,
    ftTime,
    ftDateTime,
    ftBytes,
    ftVarBytes,
    ftMemo,
    ftBlob,
    ftGraphic,
};

bool IsTextField(TFieldType type);
bool IsNumberField(TFieldType type);
bool IsBlobField(TFieldType type); // ftMemo, ftBlob, ftGraphic

struct TFieldDef {
    QString Name;
    TFieldType DataType = ftUnknown;
    int Size = 0; // characters of a text, bytes of ftBytes, decimals of ftBCD; 0: no limit
    bool Required = false;
    bool ReadOnly = false;
    QString DisplayLabel = {}; // what users see instead of the name
    QString Origin = {};       // for a column of a query, such as "Teiln.Name"
    bool IsComputed = false;   // by the store from other fields; setting it has no effect
};

// Converts a value to what the field stores. An empty text becomes Null. A text field cuts trailing
// blanks and the characters beyond its size. Other fields parse a text in the format of
// ValueAsText(). Throws EConvertError if the value doesn't fit the type, and EDatabaseError if it
// is too large.
QVariant ToFieldValue(const TFieldDef& field, const QVariant& value);

// Formats a value in the same way on every PC: "12.5", "True", "2024-02-29 19:05:09.250". Null is
// empty. Texts for users have other formats.
QString ValueAsText(const QVariant& value);
