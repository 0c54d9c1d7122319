// A relay competition in a temporary folder, opened as the program does it.
//
//     Competition wk = Competition::With("H21 3 legs, D21 2 legs");
//     const int altdorf = wk.AddTeam("H21", "Altdorf", {"Meier", "Huber", "Moser"});
//     wk.Set("Teiln", altdorf, {{"Ziel1", 30 * Zeit::Minute}});
//     EXPECT_EQ(wk.Count("Teiln"), 1);
//
// It is AktWK() while the object lives. The zero time is 10:00, and all classes start then.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "data/schema/QVTables.h"
#include "framework/basics/ZNML.h"
#include "framework/tabledb/DBEngine.h"
#include "framework/tabledb/DBKeys.h"
#include "support/engine/TempFolder.h"
#include "support/framework/Print.h"

#include <QCoreApplication>
#include <gtest/gtest.h>

#include <filesystem>
#include <map>
#include <memory>

class Competition {
public:
    using TValues = std::vector<std::pair<QString, QVariant>>;

    static Competition With(const QString& classes = {}) {
        Competition wk;
        for (const QString& text : classes.split(", ", Qt::SkipEmptyParts)) {
            const QStringList words = text.split(' '); // "H21 3 legs"
            wk.Add("Kat", {{"KatKurz", words[0]}, {"AnzL", words[1].toInt()}, {"StartZ1", 0}});
        }
        return wk;
    }
    Competition(Competition&&) = default;
    ~Competition() {
        if (folder_) SetAktWK(nullptr);
    }

    TQVWKDaten& Daten() const { return *AktWK(); }
    QString Verz() const { return Daten().aktWKVerz; }
    TKarteiTable Table(const QString& name) const { return TKarteiTable(Verz(), name); }

    // Adds a record with default values and the next number. Returns the number.
    int Add(const QString& tableName, const TValues& values) const {
        using TInitRec = void (*)(TDataSet&);
        static const QHash<QString, TInitRec> initRec{
            {"Teiln", InitTeilnRec},
            {"TeilnSt", InitTeilnStRec},
            {"Kat", InitKatRec},
            {"Club", InitClubRec},
            {"Bahnen", InitBahnenRec},
            {"BahnTeil", InitBahnTeilRec},
            {"SpKat", InitSpKatRec},
            {"SpPunch", InitSpPunchRec},
            {"FinishLog", InitFinishLogRec},
            {"SIPunch", InitSIPunchRec},
        };
        TKarteiTable table = Table(tableName);
        table.Open();
        table.Append();
        if (const TInitRec init = initRec.value(tableName)) init(table);
        if (table.Fields(0).FieldName() == "IdNr") {
            SetNextIdOnInsert(table);
        } else if (table.Fields(0).DataType() != ftAutoInc) {
            table.Fields(0).SetValue(GetNextIdNr(table, {}, 1)); // no automatic number
        }
        for (const auto& [field, value] : values) table.FieldByName(field).SetValue(value);
        table.Post();
        return table.Fields(0).AsInteger();
    }
    // Adds a team with its runners, one for each leg.
    int AddTeam(const QString& katKurz, const QString& name,
                const QStringList& runners = {}) const {
        const int teiln =
            Add("Teiln", {{"KatNr", Find("Kat", "KatKurz", katKurz)}, {"StBez", name}});
        for (int i = 0; i < runners.size(); ++i) {
            Add("TeilnSt", {{"StIdNr", teiln}, {"LNr", i + 1}, {"Name", runners[i]}});
        }
        return teiln;
    }

    // Changes a record. nr is the value of its first field.
    void Set(const QString& tableName, int nr, const TValues& values) const {
        TKarteiTable table = Table(tableName);
        GoTo(table, nr);
        table.Edit();
        for (const auto& [field, value] : values) table.FieldByName(field).SetValue(value);
        table.Post();
    }
    QVariant Value(const QString& tableName, int nr, const QString& field) const {
        TKarteiTable table = Table(tableName);
        GoTo(table, nr);
        return table.FieldByName(field).Value();
    }
    // Returns the number of the first record with that value, or -1.
    int Find(const QString& tableName, const QString& field, const QVariant& value) const {
        TKarteiTable table = Table(tableName);
        table.Open();
        return table.Locate(field, value) ? table.Fields(0).AsInteger() : -1;
    }
    int Count(const QString& tableName) const {
        TKarteiTable table = Table(tableName);
        table.Open();
        return table.RecordCount();
    }

private:
    Competition() : engine_(SharedEngine()), folder_(std::make_unique<TTempFolder>()) {
        const QString verz = QString::fromStdString(*folder_ / "Pokal");
        CopyNewTables(verz);
        auto wk = std::make_unique<TQVWKDaten>();
        wk->Create(verz);
        wk->Bez = "Pokal";
        wk->NzDatum = QDate(2024, 5, 12).startOfDay();
        wk->NullZeit = 10 * Zeit::Stunde;
        wk->WriteWKCfg(0);
        SetAktWK(std::move(wk));
    }

    // Copies empty tables, since creating them takes long. They are created once in each process.
    static void CopyNewTables(const QString& verz) {
        // The key is the sort order of texts and the language of the predefined records.
        static std::map<std::pair<int, QString>, std::unique_ptr<TTempFolder>> folders;
        std::unique_ptr<TTempFolder>& folder = folders[{DBLocaleId, MLText("Gebuehr Nr.")}];
        if (!folder) {
            folder = std::make_unique<TTempFolder>();
            CreateNeuenWK(QString::fromStdString(*folder / "Neu"));
        }
        const std::string target = verz.toStdString() + '/';
        std::filesystem::create_directories(target);
        for (const auto& file : std::filesystem::directory_iterator(*folder / "Neu")) {
            const std::string name = file.path().filename().string();
            if (name.ends_with(".dat") || name.ends_with(".idx") || name.ends_with(".blb"))
                std::filesystem::copy_file(file.path(), target + name);
        }
    }

    // Returns the engine that all competitions of a test share.
    static std::shared_ptr<TKarteiEngine> SharedEngine() {
        static std::weak_ptr<TKarteiEngine> shared;
        std::shared_ptr<TKarteiEngine> engine = shared.lock();
        if (!engine) {
            QCoreApplication::setApplicationName("QV12");
            engine = std::make_shared<TKarteiEngine>();
            InitDBEngine();
            GetDefaultSession().SetLockWaitTime(1); // no test releases a lock during the wait
            GetDefaultSession().SetForceBufferFlush(false);
            shared = engine;
        }
        return engine;
    }
    static void GoTo(TKarteiTable& table, int nr) {
        table.Open();
        ASSERT_TRUE(table.Locate(table.Fields(0).FieldName(), nr))
            << table.TableName().toStdString() << " has no record " << nr;
    }

    std::shared_ptr<TKarteiEngine> engine_;
    std::unique_ptr<TTempFolder> folder_;
};
