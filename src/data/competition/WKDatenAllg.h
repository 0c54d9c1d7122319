// A data folder that the program has open: a competition or an archive.
//
//     auto wk = std::make_unique<TQVWKDaten>();
//     wk->Create(folder);
//
// The chain is TUrWKDaten → TOLWKDaten (all orienteering competitions) → TQVWKDaten (relays);
// TArchivDaten derives from TUrWKDaten too.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <functional>
#include <memory>

class TUrWKDaten {
public:
    TUrWKDaten(const TUrWKDaten&) = delete;
    virtual ~TUrWKDaten() = default;

    // Opens the folder: reads the settings, converts older data after asking, and opens every table
    // as a test. If that fails, tells the user and throws EAbort. Don't use the object then.
    virtual void Create(const QString& wkVerz);

    QString App;              // "QV" relay competition, "AM" archive
    QString Bez;              // the name of the competition or archive
    QString RptZus1, RptZus2; // further header lines of reports
    bool RptPrintExtraLine = false;
    QString aktDBVersion; // data version of this program
    QString DBVersion;    // data version of the folder
    QStringList WKDBList; // all tables but the settings table
    QString aktWKVerz;    // without "/" at its end

    // Identifies the opened data. Record numbers kept outside of the folder, such as those of
    // selected rows, are only valid while this value is the same.
    virtual QString WKIdentity() const { return aktWKVerz; }

    // Returns whether the folder is on another computer. The answer is cached.
    bool IsRemote() const;

    // --- Settings: the single record of the table WKCfg ---

    // These functions show a failure to the user, and throw EAbort.

    virtual void ReadWKCfg();
    // Like ReadWKCfg(), but throws the original exception instead of showing a message. Call this
    // in transactions, where messages would keep other PCs waiting.
    void ReadWKCfgOrThrow();
    // Writes the settings of the window with the number `windowCode`, or all settings if it is 0.
    virtual void WriteWKCfg(int windowCode, int index = 0);
    virtual void SetWKCfgFields(TDataSet& table, int windowCode, int index) = 0;
    virtual void GetWKCfgFields(TDataSet& table) = 0;

    virtual int GetAktNullzeit(int etappe) = 0;
    virtual QStringList GetKatTypList() = 0; // type n is at index n - 1
    // Updates the stored start and finish times after a change of the chip settings.
    virtual void CheckStempelZeiten() {}

    // --- Tables ---

    // Binds the closed table to the folder.
    void LinkDB(TKarteiTable& table) const;
    TKarteiTable CreateWKTable(const QString& tableName) const {
        return TKarteiTable(aktWKVerz, tableName);
    }

    // --- Logs ---
    //
    // Logs are tables in a folder on this PC. `etappe` is the number of the stage, or 0 for a
    // competition without stages.

    QString GetAktLogVerz() const; // creates the folder if it is missing
    QString GetChipLogDBName(int etappe) const;
    QString GetFinishLogDBName(int etappe) const;
    QString GetPunchLogDBName(int etappe) const;

    // --- CSV exports ---

    // Returns the header line's first field and the delimiter (GetCSVDelimiter).
    QString InitCSVLabel(const QString& idCSV, int delimiter = -1, QChar delimiterChar = ' ') const;
    // Returns the beginning of all lines after the header: an empty field and the delimiter.
    QString InitCSVLine() const;

protected:
    TUrWKDaten() = default;

    virtual QString GetWKApp() const = 0;              // folders with another App are refused
    virtual QString GetFolderNotFoundText() const = 0; // shown if the folder is missing or refused
    virtual QString GetDatenUnvollstText() const = 0;  // shown if a table can't be opened
    virtual void SetDirectories();                     // refuses a folder that doesn't exist
    virtual void InitWKDBList() { WKDBList.clear(); }

    virtual void SetAktDBVersion() = 0;
    virtual bool IsKnownDBVersion() const;      // the data isn't newer than the program
    virtual bool HasAktDBVersionPrefix() const; // DBVersion begins with aktDBVersion
    virtual void CheckDBVersion();
    virtual bool ConfirmDBUpdate();
    // Converts the data step by step from DBVersion to aktDBVersion. Each step uses a TTableUpgrade
    // and sets DBVersion at its end. The caller shows exceptions to the user.
    virtual void UpdateDB() = 0;

    // Calls `work` with the settings record, in edit state if `edit` is set. If the table can't be
    // read or written, tells the user and throws EAbort.
    void RunWithWKCfgOrAbort(bool edit, const std::function<void(TDataSet& table)>& work);

private:
    void RunWithWKCfgOrAbort(TKarteiTable& table, bool edit,
                             const std::function<void(TDataSet& table)>& work);
    void RunWithCachedWKCfg(const std::function<void(TKarteiTable& table)>& read);
    void CheckWKTables();

    mutable std::pair<QString, bool> isRemote_; // folder, and whether it is remote
    std::shared_ptr<TKarteiTable> cachedWKCfg_; // open while another table of the folder is open
};
