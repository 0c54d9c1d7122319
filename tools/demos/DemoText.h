// The text from which a demonstration is made: tables with a name, a head line and rows.
//
//     [Club]
//     ClubNr | Ort        | -PLZ
//     1      | Ahornbrück | 00110
//
// A column bears the name of a table's field, and its cells are stored there as they stand: "yes"
// and "no", times as "1:30:00" from the zero time, nothing where one is empty. Columns with a "-"
// are no fields, but tell the maker something. Lines that begin with "#" are remarks.
//
// The table "English" has words and what stands in their place everywhere.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <random>

class TDemoRow {
public:
    TDemoRow(const QStringList& columns, const QStringList& cells);

    QString Text(const QString& column) const; // named without its "-"; raises when there is none
    int Number(const QString& column) const { return Text(column).toInt(); }
    int Time(const QString& column) const;
    void Replace(const QMap<QString, QString>& words); // whole cells
    QList<int> Numbers(const QString& column) const;

    // Into the record that is being edited. The suffix is the leg of fields that each leg has.
    void Put(TDataSet& table, const QString& suffix = {}) const;

private:
    QMap<QString, QString> cells_;
};

class TDemoText {
public:
    explicit TDemoText(const QStringList& fileNames);

    bool Has(const QString& table) const { return tables_.contains(table); }
    bool IsEnglish() const { return Has("English"); }
    QList<TDemoRow> operator[](const QString& table) const { return tables_.value(table); }

private:
    void Read(const QString& fileName);

    QMap<QString, QList<TDemoRow>> tables_;
};

// Chance that is the same in every build.
class TDice {
public:
    explicit TDice(unsigned seed) : engine_(seed) {}

    double Between(double low, double high) { return low + (high - low) * engine_() / 0x1p32; }
    int Below(qsizetype count) { return static_cast<int>(engine_() % count); }

private:
    std::mt19937 engine_;
};

using TFieldValues = std::initializer_list<std::pair<QString, QVariant>>;
void PutValues(TDataSet& table, TFieldValues values);
// A new record with the defaults of init, which may be null. Returns its first field, which is the
// next number unless the row or the values have one.
int AddRecord(TKarteiTable& table, void (*init)(TDataSet&), const TDemoRow* row,
              TFieldValues values = {});
