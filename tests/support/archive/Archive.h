// An archive of runners and clubs beside a test's competition, selected as the current archive.
//
//     Competition wk = Competition::With();
//     const Archive archiv(wk);
//     const int altdorf = archiv.AddClub("Altdorf", "OLG");
//     archiv.AddRunner("Zeller", "Kim", {{"ClubNr", altdorf}, {"KatNr", archiv.AddKat("H21")}});
//     EXPECT_EQ(archiv.Stored("ArTeiln", "Name;ClubNr"), "Zeller 1");
//
// The archive has the name of its folder and no records at first, not even class types. It lies in
// the competition's temporary folder, so the competition must outlive it.
#pragma once

#include "data/competition/ArchivDaten.h"
#include "data/schema/ArchivTables.h"
#include "framework/config/QVAppCfg.h"
#include "support/data/Competition.h"

#include <QFileInfo>

class Archive {
public:
    using TValues = Competition::TValues;

    explicit Archive(const Competition& beside, const QString& name = "Archiv")
        : Archive(QFileInfo(beside.Verz()).path() + '/' + name) {}
    // Creates the archive in any folder. A Competition must exist, since it keeps the engine
    // running.
    explicit Archive(const QString& verz) : Verz(verz) {
        CreateNeuesArchiv(Verz);
        TArchivDaten daten;
        daten.Create(Verz);
        daten.Bez = QFileInfo(Verz).fileName();
        daten.NzDatum = QDate(2024, 1, 1).startOfDay();
        daten.WriteWKCfg(0);
        Select();
    }

    const QString Verz;

    void Select() const {
        AppCfg().aktArchivDatenVerz = QFileInfo(Verz).path() + '/';
        AppCfg().LastArchivVerz = Verz;
    }
    TKarteiTable Table(const QString& name) const { return TKarteiTable(Verz, name); }

    // Adds a record with default values and, by default, the next number. Returns the number.
    int Add(const QString& tableName, const TValues& values) const {
        return AddMany(tableName, 1, [&](int) { return values; });
    }
    // Adds many records quickly. valuesOf gets the index from 0. Returns the last record's number.
    int AddMany(const QString& tableName, int count,
                const std::function<TValues(int)>& valuesOf) const {
        TKarteiTable table = Table(tableName);
        table.Open();
        const int first = GetNextIdNr(table, {}, 1);
        for (int i = 0; i < count; ++i) {
            table.Append();
            if (tableName == "ArTeiln") InitArTeilnRec(table);
            if (tableName == "ArKat") InitArKatRec(table);
            table.Fields(0).SetValue(first + i);
            Post(table, valuesOf(i));
        }
        return table.Fields(0).AsInteger();
    }
    int AddClub(const QString& ort, const QString& abk = {}, const TValues& values = {}) const {
        return Add("ArClub", With({{"Ort", ort}, {"Abk", abk}}, values));
    }
    int AddKat(const QString& kurz, const TValues& values = {}) const {
        return Add("ArKat",
                   With({{"KatKurz", kurz}, {"KatLang", kurz}, {"Startgeld", 20.0}}, values));
    }
    int AddRunner(const QString& name, const QString& vorname = {},
                  const TValues& values = {}) const {
        return Add("ArTeiln", With({{"Name", name}, {"Vorname", vorname}}, values));
    }

    // Changes a record. nr is the value of its first field.
    void Set(const QString& tableName, int nr, const TValues& values) const {
        TKarteiTable table = Table(tableName);
        GoTo(table, nr);
        table.Edit();
        Post(table, values);
    }
    QVariant Value(const QString& tableName, int nr, const QString& field) const {
        TKarteiTable table = Table(tableName);
        GoTo(table, nr);
        return table.FieldByName(field).Value();
    }
    int Count(const QString& tableName) const {
        TKarteiTable table = Table(tableName);
        table.Open();
        return table.RecordCount();
    }
    // Returns the fields of all records in order of their numbers: "1 Altdorf, 2 Bern".
    QString Stored(const QString& tableName, const QString& fields) const {
        TKarteiTable table = Table(tableName);
        QStringList records;
        for (table.Open(); !table.Eof(); table.Next()) {
            QStringList values;
            for (const TField* field : table.FieldList(fields)) values += field->AsString();
            records += values.join(' ');
        }
        return records.join(", ");
    }

private:
    static TValues With(TValues values, const TValues& more) {
        values.insert(values.end(), more.begin(), more.end());
        return values;
    }
    static void Post(TKarteiTable& table, const TValues& values) {
        for (const auto& [field, value] : values) table.FieldByName(field).SetValue(value);
        table.Post();
    }
    static void GoTo(TKarteiTable& table, int nr) {
        table.Open();
        ASSERT_TRUE(table.Locate(table.Fields(0).FieldName(), nr))
            << table.TableName().toStdString() << " has no record " << nr;
    }
};
