// Named values for the engine: the parameters of an SQL statement or of a server's procedure, and
// the arguments of the application's own functions.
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
    bool Bound = false; // a value has been set, even if it is Null

    TFieldType DataType() const { return dataType_; }
    void ClearAndSetDataType(TFieldType value); // clears the value

    // Null is QVariant(). A parameter without a type gets the type of its first value. Later values
    // are converted to this type when the engine gets them.
    const QVariant& Value() const { return value_; }
    void SetValue(const QVariant& value);
    bool IsNull() const { return !value_.isValid(); }
    void Clear() { value_.clear(); } // Bound stays

    // Null is read as "", 0, false or an invalid date. Throws if the value can't be converted.
    QString AsString() const; // "Wahr" or "Falsch" for a Boolean
    QString AsMemo() const { return AsString(); }
    // Converts a text to 8-bit text.
    QByteArray AsBlob() const { return ValueAs(ftBlob).toByteArray(); }
    bool AsBoolean() const { return ValueAs(ftBoolean).toBool(); }
    int AsInteger() const { return ValueAs(ftInteger).toInt(); }
    int AsSmallInt() const { return AsInteger(); }
    int AsWord() const { return AsInteger(); }
    qint64 AsLargeInt() const { return ValueAs(ftLargeint).toLongLong(); }
    double AsFloat() const { return ValueAs(ftFloat).toDouble(); }
    double AsCurrency() const; // rounded to four decimals
    double AsBCD() const { return AsCurrency(); }
    QDate AsDate() const { return ValueAs(ftDate).toDate(); }
    QTime AsTime() const { return ValueAs(ftTime).toTime(); }
    QDateTime AsDateTime() const { return ValueAs(ftDateTime).toDateTime(); }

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
    // Store all records of the dataset as a BLOB, and load them again.
    void AssignRecordsAsBlob(TKarteiDataSet& dataSet);
    void AssignTo(TKarteiDataSet& dataSet) const;

    // Read or write an open device from its beginning.
    void LoadFromStream(QIODevice& source, TFieldType blobType = ftBlob);
    void SaveToStream(QIODevice& destination) const;
    void LoadFromFile(const QString& fileName, TFieldType blobType = ftBlob);
    void SaveToFile(const QString& fileName) const;

    // The value in the format of the engine's records. Texts end with a zero byte. The type must be
    // set.
    QByteArray GetData() const;
    int GetDataSize() const { return static_cast<int>(GetData().size()); }
    void SetData(const QByteArray& data);
    void ToToken(kartei::TKarteiExprToken& token) const;

    // Changes the parameter's type to the one that the engine expects, unless this changes the
    // value.
    void AdoptTypeIfLossless(TFieldType dataType);

private:
    void Set(TFieldType dataType, const QVariant& value);
    QVariant ValueAs(TFieldType dataType) const;
    void CheckType() const;

    TFieldType dataType_ = ftUnknown;
    QVariant value_;
};

// Names are case-insensitive. References stay valid while parameters are only appended.
class TKarteiParams {
public:
    static constexpr int MaxCount = 1023; // the engine accepts no more

    int Count() const { return static_cast<int>(params_.size()); }
    // Returns the first parameter with the same name as the parameter at `index`.
    TKarteiParam& operator[](int index);
    const TKarteiParam& operator[](int index) const;
    TKarteiParam& CreateParam(TFieldType dataType, const QString& name);
    void Clear() { params_.clear(); }

    TKarteiParam* FindParam(const QString& name);
    const TKarteiParam* FindParam(const QString& name) const;
    TKarteiParam& ParamByName(const QString& name); // throws if there is none
    const TKarteiParam& ParamByName(const QString& name) const;
    // `names` may contain several names, separated by ";". The value is then a QVariantList.
    QVariant GetParamValue(const QString& names) const;
    void SetParamValue(const QString& names, const QVariant& value);

    void AssignValues(const TKarteiParams& other); // only of parameters that exist in both lists
    bool IsEqual(const TKarteiParams& other) const;

    // Packs the first `count` parameters. Throws if one of them has no type.
    kartei::TKarteiParamRecord Pack(int count = MaxCount) const;
    void Unpack(const kartei::TKarteiParamRecord& record); // replaces all parameters
    // Adopts only the types, by position (see TKarteiParam::AdoptTypeIfLossless), and adds missing
    // parameters.
    void AdoptTypesAndAddMissing(const kartei::TKarteiParamRecord& record);

private:
    std::deque<TKarteiParam> params_;
};
