// Named values on their way to the engine and back: the parameters of an SQL statement or of a
// server's procedure, and the arguments of a function of the application.
#pragma once

#include "tables/dataset/FieldDef.h"

#include <QDateTime>
#include <QStringList>

#include <deque>

class QIODevice;
class TField;
class TKarteiDataSet;
namespace kartei {
class TKarteiExprToken;
struct TKarteiParamRecord;
} // namespace kartei

class TKarteiParam {
public:
    static constexpr int BcdDecimals = 4;

    QString Name;
    bool Bound = false; // somebody has given it a value, if only Null

    TFieldType DataType() const { return dataType_; }
    void SetDataType(TFieldType value); // clears it

    // Null is QVariant(). A parameter without a type gets that of its first value; later values are
    // converted when they go to the engine.
    const QVariant& Value() const { return value_; }
    void SetValue(const QVariant& value);
    bool IsNull() const { return !value_.isValid(); }
    void Clear() { value_.clear(); } // Bound stays

    // Null reads as "", 0, false and an invalid date. What can't be converted raises.
    QString AsString() const; // "Wahr" and "Falsch"
    QString AsMemo() const { return AsString(); }
    QByteArray AsBlob() const { return ValueAs(ftBlob).toByteArray(); } // a text is 8-bit
    bool AsBoolean() const { return ValueAs(ftBoolean).toBool(); }
    int AsInteger() const { return ValueAs(ftInteger).toInt(); }
    int AsSmallInt() const { return AsInteger(); }
    int AsWord() const { return AsInteger(); }
    qint64 AsLargeInt() const { return ValueAs(ftLargeint).toLongLong(); }
    double AsFloat() const { return ValueAs(ftFloat).toDouble(); }
    double AsCurrency() const; // to four decimals, as the next
    double AsBCD() const { return AsCurrency(); }
    QDate AsDate() const { return ValueAs(ftDate).toDate(); }
    QTime AsTime() const { return ValueAs(ftTime).toTime(); }
    QDateTime AsDateTime() const { return ValueAs(ftDateTime).toDateTime(); }

    // These set the type too.
    void SetAsString(const QString& value) { Set(ftString, value); }
    void SetAsMemo(const QString& value) { Set(ftMemo, value); }
    void SetAsBlob(const QByteArray& value) { Set(ftBlob, value); }
    void SetAsBoolean(bool value) { Set(ftBoolean, value); }
    void SetAsInteger(int value) { Set(ftInteger, value); }
    void SetAsSmallInt(int value) { Set(ftSmallint, value); }
    void SetAsWord(int value) { Set(ftWord, value); }
    void SetAsLargeInt(qint64 value) { Set(ftLargeint, value); }
    void SetAsFloat(double value) { Set(ftFloat, value); }
    void SetAsCurrency(double value) { Set(ftCurrency, value); }
    void SetAsBCD(double value) { Set(ftBCD, value); }
    void SetAsDate(QDate value) { Set(ftDate, value); }
    void SetAsTime(QTime value) { Set(ftTime, value); }
    void SetAsDateTime(const QDateTime& value) { Set(ftDateTime, value); }

    void AssignField(const TField& field); // type, value and name
    void AssignFieldValue(const TField& field, const QVariant& value);
    void AssignTo(TField& field) const;
    void AssignLines(const QStringList& lines); // as a memo
    // All its records as a BLOB, and back.
    void AssignDataSet(TKarteiDataSet& dataSet);
    void AssignTo(TKarteiDataSet& dataSet) const;

    // All of it is the BLOB. The device is open.
    void LoadFromStream(QIODevice& source, TFieldType blobType = ftBlob);
    void SaveToStream(QIODevice& destination) const;
    void LoadFromFile(const QString& fileName, TFieldType blobType = ftBlob);
    void SaveToFile(const QString& fileName) const;

    // The value as it lies in the engine's records; a text has its closing zero. They need a type.
    QByteArray GetData() const;
    int GetDataSize() const { return static_cast<int>(GetData().size()); }
    void SetData(const QByteArray& data);
    void ToToken(kartei::TKarteiExprToken& token) const;

    // Takes the type that the engine expects, unless that would change the value.
    void Expect(TFieldType dataType);

private:
    void Set(TFieldType dataType, const QVariant& value);
    QVariant ValueAs(TFieldType dataType) const;
    void CheckType() const;

    TFieldType dataType_ = ftUnknown;
    QVariant value_;
};

// Letter case doesn't count in the names. References hold while the list only grows at its end.
class TKarteiParams {
public:
    static constexpr int MaxCount = 1023; // that go to the engine

    int Count() const { return static_cast<int>(params_.size()); }
    // Where a name comes again, the first parameter of that name stands for the others.
    TKarteiParam& operator[](int index);
    const TKarteiParam& operator[](int index) const;
    TKarteiParam& CreateParam(TFieldType dataType, const QString& name);
    void Clear() { params_.clear(); }

    TKarteiParam* FindParam(const QString& name); // nullptr when there is none
    const TKarteiParam* FindParam(const QString& name) const;
    TKarteiParam& ParamByName(const QString& name); // raises then
    const TKarteiParam& ParamByName(const QString& name) const;
    // Several names are separated by ";" and have a QVariantList.
    QVariant GetParamValue(const QString& names) const;
    void SetParamValue(const QString& names, const QVariant& value);

    void AssignValues(const TKarteiParams& other); // of the names that both have
    bool IsEqual(const TKarteiParams& other) const;

    // The first ones. Raises for one without a type.
    kartei::TKarteiParamRecord Pack(int count = MaxCount) const;
    void Unpack(const kartei::TKarteiParamRecord& record); // in the place of what it had
    // Only the types, position by position (see TKarteiParam::Expect). Missing ones are added.
    void Expect(const kartei::TKarteiParamRecord& record);

private:
    std::deque<TKarteiParam> params_;
};
