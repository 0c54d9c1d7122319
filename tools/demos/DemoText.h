// The text from which a demo is created: tables with a name, a head line and rows.
//
//     [Club]
//     ClubNr | Ort        | -PLZ
//     1      | Ahornbrück | 00110
//
// Columns are named after fields of the table. Cells are "yes" and "no", times from the zero time
// ("1:30:00"), or other values; empty ones aren't stored. Columns with a "-" aren't fields, but
// control the creation. Lines with "#" are comments.
//
// The table "English" contains texts and their translations.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <random>

class TDemoRow {
public:
    TDemoRow(const QStringList& columns, const QStringList& cells);

    QString Text(const QString& column) const; // name without "-"; throws if missing
    int Number(const QString& column) const { return Text(column).toInt(); }
    int Time(const QString& column) const;
    void Replace(const QMap<QString, QString>& words); // replaces only whole cells
    QList<int> Numbers(const QString& column) const;

    // Sets the fields of the edited record. For fields of a leg, pass its number as suffix.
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

// Random numbers that are the same in each build.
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
// Adds a record with the default values of `init`, which may be nullptr. Returns its first field,
// which is the next free number unless the row or the values set it.
int AddRecord(TKarteiTable& table, void (*init)(TDataSet&), const TDemoRow* row,
              TFieldValues values = {});
