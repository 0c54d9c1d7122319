// One field of a dataset and its value in the active record.
//
// A reference to a field stays valid until the dataset is deleted, even if it is closed and
// reopened.
#pragma once

#include "tables/dataset/FieldDef.h"

#include <QDateTime>

#include <functional>
#include <memory>

class TDataSet;

enum TFieldKind : quint8 {
    fkData,       // stored in the table
    fkCalculated, // set by OnCalcFields
    fkLookup,     // read from another dataset
};

class TField {
public:
    TField(const TField&) = delete;

    TDataSet& DataSet() const { return dataSet_; }
    const QString& FieldName() const { return def_.Name; }
    const QString& DisplayLabel() const; // FieldName unless another text was set
    void SetDisplayLabel(const QString& text) { label_ = text; }
    TFieldType DataType() const { return def_.DataType; }
    TFieldKind FieldKind() const { return kind_; }
    int Size() const { return def_.Size; }
    // The position in the stored record, from 1. 0 if the field isn't stored.
    int FieldNo() const { return fieldNo_; }
    bool Required() const { return def_.Required; }
    bool ReadOnly() const { return def_.ReadOnly; }
    const QString& Origin() const { return def_.Origin; }
    const TFieldDef& Def() const { return def_; }

    // Null is read as "", 0 or false. Throws EConvertError if the value can't be converted.
    QVariant Value() const;
    bool IsNull() const;
    QString AsString() const;
    int AsInteger() const;
    qint64 AsLargeInt() const;
    double AsFloat() const;
    bool AsBoolean() const;
    QDateTime AsDateTime() const; // invalid for Null

    // The record must be being edited or inserted. ToFieldValue converts the value.
    void SetValue(const QVariant& value);
    void Clear() { SetValue(QVariant()); }

    // Returns the value before the edit, or Null for a new record.
    QVariant OldValue() const;

    // Checks a value before it is stored. Throws to refuse the value.
    std::function<void(TField& field, const QVariant& value)> OnValidate;

private:
    friend class TDataSet;
    struct TLookup {
        TDataSet& DataSet;
        QString KeyFields; // separated by ";"
        QString LookupKeyFields;
        QString ResultField;
    };
    TField(TDataSet& dataSet, TFieldDef def, TFieldKind kind)
        : dataSet_(dataSet), def_(std::move(def)), kind_(kind) {}
    QVariant ValueAs(TFieldType type) const;

    TDataSet& dataSet_;
    TFieldDef def_;
    TFieldKind kind_;
    QString label_;
    int fieldNo_ = 0;
    int calcNo_ = -1; // index in TDataSet::TRecord::Calculated

    std::unique_ptr<TLookup> lookup_; // only for fkLookup
};
