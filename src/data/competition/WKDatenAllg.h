// A data folder that the program has open: a competition or an archive.
//
//     auto wk = std::make_unique<TQVWKDaten>();
//     wk->Create(folder);
//
// The chain is TUrWKDaten → TOLWKDaten (all orienteering competitions) → TQVWKDaten (relays);
// TArchivDaten derives from TUrWKDaten too. Folders that aren't open: WKFolders.h.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <functional>
#include <memory>

class TUrWKDaten {
public:
    TUrWKDaten(const TUrWKDaten&) = delete;
    virtual ~TUrWKDaten() = default;

    // Opens the folder: reads the settings, brings older data to the present version after asking,
    // and tries every table. Whatever is wrong is told and ends in EAbort; the object is of no use
    // then.
    virtual void Create(const QString& wkVerz);

    QString App; // "QV" relay competition, "AM" archive
    QString Bez; // its name
    QString RptZus1, RptZus2; // further header lines of reports
    bool RptPrintExtraLine = false;
    QString aktDBVersion; // of this program
    QString DBVersion;    // of the folder
    QStringList WKDBList; // its tables beside the settings table
    QString aktWKVerz;    // without "/" at its end

    // For what is remembered outside of the folder by numbers of its records, such as rows that
    // were selected: it counts only as long as this is the same.
    virtual QString WKIdentity() const { return aktWKVerz; }

    // On another computer. It is asked once: while the folder is away that takes long.
    bool IsRemote() const;

    // --- Settings: the one record of the table WKCfg. Failures are told and end in EAbort ---

    // As they are now, also those that another PC has just written. On a share this costs one short
    // read while any window has tables open, and more only when they have changed.
    virtual void ReadWKCfg();
    // The same within a transaction, where nothing can be told: failures are raised.
    void ReadWKCfgOrThrow();
    // context is the number of the calling window and writes its part; 0 writes everything.
    virtual void WriteWKCfg(int context, int index = 0);
    virtual void SetWKCfgFields(TDataSet& table, int context, int index) = 0;
    virtual void GetWKCfgFields(TDataSet& table) = 0;

    virtual int GetAktNullzeit(int etappe) = 0;
    virtual QStringList GetKatTypList() = 0; // type n at place n - 1
    // The stored start and finish times follow changed chip settings.
    virtual void CheckStempelZeiten() {}

    // --- Tables ---

    // Binds the closed table to the folder, in its own order.
    void LinkDB(TKarteiTable& table) const;
    TKarteiTable CreateWKTable(const QString& tableName) const {
        return TKarteiTable(aktWKVerz, tableName);
    }

    // --- Logs: tables in a folder on this PC. Stages count from 1; 0 is a competition without ---

    QString GetAktLogVerz() const; // made when missing
    QString GetChipLogDBName(int etappe) const;
    QString GetFinishLogDBName(int etappe) const;
    QString GetPunchLogDBName(int etappe) const;

    // --- CSV exports ---

    // The first field of the header line, with the delimiter: see GetCSVDelimiter.
    QString InitCSVLabel(const QString& idCSV, int delimiter = -1, QChar delimiterChar = ' ') const;
    // Every other line begins with an empty field.
    QString InitCSVLine() const;

protected:
    TUrWKDaten() = default;

    virtual QString GetWKApp() const = 0;             // a folder with another App is refused
    virtual QString GetNotFoundText() const = 0;      // it is missing, or refused
    virtual QString GetDatenUnvollstText() const = 0; // a table can't be opened
    virtual void SetDirectories();                    // refuses a folder that doesn't exist
    virtual void InitWKDBList() { WKDBList.clear(); }

    virtual void SetAktDBVersion() = 0;
    virtual bool IsKnownDBVersion() const;      // not newer than the program
    virtual bool HasAktDBVersionPrefix() const; // the program's, with something behind it
    virtual void CheckDBVersion();
    virtual bool ConfirmDBUpdate();
    // Runs the steps that lead from DBVersion to aktDBVersion, each with a TTableUpgrade, and sets
    // DBVersion after each. What it raises is told to the user.
    virtual void UpdateDB() = 0;

    // Works with the record of the settings table, in edit state if asked to. What goes wrong with
    // the table is told and ends in EAbort.
    void RunWithWKCfg(bool edit, const std::function<void(TDataSet& table)>& work);

private:
    void RunWithWKCfg(TKarteiTable& table, bool edit,
                      const std::function<void(TDataSet& table)>& work);
    void RunWithCachedWKCfg(const std::function<void(TKarteiTable& table)>& read);
    void CheckWKTables();

    mutable std::pair<QString, bool> isRemote_; // and of which folder
    std::shared_ptr<TKarteiTable> cachedWKCfg_; // open as long as another table of the folder is
};
