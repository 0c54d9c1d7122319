// What a field of a table holds. Stores describe their tables with it, and new tables in memory are
// made from it.
//
// A value travels as a QVariant; Null is QVariant(). By type of the field it is:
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
    ftFixedChar, // keeps the blanks at its end
    ftWideString,
    ftGuid,
    ftSmallint,
    ftInteger,
    ftWord,
    ftAutoInc, // numbered by the table when a new record is stored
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
    QString DisplayLabel = {}; // what people read instead of the name
    QString Origin = {};       // of a query's column: "Teiln.Name"
    bool IsComputed = false;   // by the store, from the others; setting it changes nothing
};

// The value as the field keeps it. A text loses its blanks at the end and what goes beyond the
// field's characters; an empty one is Null in every field. Texts are read as ValueAsText writes
// them. What is no value of the type raises EConvertError, a number too large for it
// EDatabaseError.
QVariant ToFieldValue(const TFieldDef& field, const QVariant& value);

// The same on every PC: "12.5", "True", "2024-02-29 19:05:09.250"; Null is empty. What people read
// goes through the program's value formats instead.
QString ValueAsText(const QVariant& value);
