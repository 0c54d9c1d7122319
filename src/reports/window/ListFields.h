// What stands in a line of a list or on a label, declared once for both: field ids, and how each
// gets its text from the records that the tables stand on.
//
//     TListFields felder;
//     felder.Add({{Feld::AnzL, Number(KatDB, Kat::AnzL)},
//                 {Feld::Xtra, [this] { return XtraText(); }},
//                 KatFelder(KatDB)});
//
// The tables must outlive the fields. ListGroups.h has the fields that many lists share.
#pragma once

#include "data/export/LabelFields.h"
#include "framework/basics/WKZeit.h"

#include <QVariant>

#include <concepts>
#include <functional>
#include <vector>

class TDataSet;

// How the window wants its values shown.
struct TListStyle {
    bool IsLabel = false;
    int NameLayout = 0;
    TWKZeit Anzeige; // time format, zero time, clock times or not

    QString ZeitText(int wert) const; // a moment, such as a start
};

// Makes a text: any function of the style or of nothing.
class TListValue {
public:
    template <std::invocable<const TListStyle&> Function>
    TListValue(Function text) : text_(std::move(text)) {}
    template <std::invocable Function>
    TListValue(Function text) : text_([text](const TListStyle&) { return text(); }) {}

    QString operator()(const TListStyle& style) const { return text_(style); }

private:
    std::function<QString(const TListStyle&)> text_;
};

// --- Fields of tables as texts. Null is empty ---

TListValue Text(TDataSet& table, const QString& field);
TListValue Number(TDataSet& table, const QString& field);   // 0 is shown
TListValue PositiveNumber(TDataSet& table, const QString& field); // 0 is not
TListValue MoneyText(TDataSet& table, const QString& field);      // on labels without the currency
TListValue CrossIfTrue(TDataSet& table, const QString& field);    // "X" or nothing
TListValue ZeitValue(TDataSet& table, const QString& field);      // in the window's time format
TListValue PersonName(TDataSet& table);                     // in its name layout
// By any rule of ReportValues.h: FormattedField(TeilnStDB, TeilnSt::Jgg, Int2FeldToRptStr).
TListValue FormattedField(TDataSet& table, const QString& field,
                          std::function<QString(const QVariant&)> format);

// The key of a record in another table.
using TListKey = std::function<QVariant()>;
TListKey KeyFromField(TDataSet& table, const QString& field);

// One field, or a group that functions of data/export offer and write together.
struct TListField {
    using TDefine = std::function<void(ILabelFieldDefs& defs)>;
    using TWrite = std::function<void(ILabelFields& to, const TListStyle& style, int index)>;

    TListField(TFeld feld, TListValue value); // without a caption labels don't offer it
    TListField(TDefine define, TWrite write);

    static constexpr int Group = -1;
    int FeldId = Group;
    TDefine Define;
    TWrite Write;
};

class TListFields {
public:
    // They are offered and written in this order. A single field takes the place of an earlier one
    // of its id, and of that field of any group: so derived windows change what their base has.
    void Add(const std::vector<TListField>& fields);

    void InsertFeldDefsInto(ILabelFieldDefs& defs) const;
    std::vector<int> FieldIds() const; // without those of groups
    // Index n is the nth field of each id on a label, or the nth column of a series.
    void Write(ILabelFields& to, const TListStyle& style, int index = 0) const;

private:
    class TGroupFieldFilter;
    std::vector<TListField> fields_;
};
