// The fields of a list's lines or labels. Each field has an id and a function that creates its text
// from the tables' current records.
//
//     TListFields felder;
//     felder.Add({{Feld::AnzL, Number(KatDB, Kat::AnzL)},
//                 {Feld::Xtra, [this] { return XtraText(); }},
//                 KatFelder(KatDB)});
//
// The tables must outlive the fields. ListGroups.h defines the fields that many lists share.
#pragma once

#include "data/export/LabelFields.h"
#include "framework/basics/WKZeit.h"

#include <QVariant>

#include <concepts>
#include <functional>
#include <vector>

class TDataSet;

struct TListFormats {
    bool IsLabel = false;
    int NameLayout = 0;
    TWKZeit Anzeige; // time format, zero time, and whether clock times are shown

    QString ZeitText(int wert) const; // formats a moment, such as a start
};

// A function that creates the text of a field, with or without a TListFormats parameter.
class TListValue {
public:
    template <std::invocable<const TListFormats&> Function>
    TListValue(Function text) : text_(std::move(text)) {}
    template <std::invocable Function>
    TListValue(Function text) : text_([text](const TListFormats&) { return text(); }) {}

    QString operator()(const TListFormats& formats) const { return text_(formats); }

private:
    std::function<QString(const TListFormats&)> text_;
};

// --- Fields of tables as texts. Null becomes an empty text ---

TListValue Text(TDataSet& table, const QString& field);
TListValue Number(TDataSet& table, const QString& field);         // shows 0
TListValue PositiveNumber(TDataSet& table, const QString& field); // empty if it is 0
TListValue MoneyText(TDataSet& table, const QString& field);      // without the currency on labels
TListValue CrossIfTrue(TDataSet& table, const QString& field);    // "X" or nothing
TListValue ZeitValue(TDataSet& table, const QString& field);      // in the window's time format
TListValue PersonName(TDataSet& table);                           // in the window's name format
// `format` is a function of ReportValues.h, such as Int2FeldToRptStr.
TListValue FormattedField(TDataSet& table, const QString& field,
                          std::function<QString(const QVariant&)> format);

// Returns the key for looking up a record in another table, such as a team's class.
using TListKey = std::function<QVariant()>;
TListKey KeyReaderForField(TDataSet& table, const QString& field);

// A field, or a group of fields that functions of data/export define and write together.
struct TListField {
    using TDefine = std::function<void(ILabelFieldDefs& defs)>;
    using TWrite =
        std::function<void(ILabelFields& to, const TListFormats& formats, int occurrence)>;

    TListField(TFeld feld, TListValue value); // a field without a caption isn't offered for labels
    TListField(TDefine define, TWrite write);

    static constexpr int Group = -1;
    int FeldId = Group;
    TDefine Define;
    TWrite Write;
};

class TListFields {
public:
    // A field outside groups replaces all fields with the same id, also those of groups. So derived
    // windows can change the fields of their base class.
    void Add(const std::vector<TListField>& fields);

    void InsertFeldDefsInto(ILabelFieldDefs& defs) const;
    std::vector<int> FieldIds() const; // without the fields of groups
    // If a label has a field several times, `occurrence` n writes into the nth one, and 0 into all.
    void Write(ILabelFields& to, const TListFormats& formats, int occurrence = 0) const;

private:
    class TGroupFieldFilter;
    std::vector<TListField> fields_;
};
