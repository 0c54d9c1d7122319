// The root folders of competitions and archives, and the deletion of a competition or archive.
//
// The settings contain a root folder on this PC and one in the network, each with the competition
// or archive last open there, so that users can switch between them.
#pragma once

#include "framework/config/AppCfg.h"

class QWidget;

// The settings and texts that differ between competitions and archives.
struct TDataKind {
    struct TVerzSettings {
        QString TAppCfg::*DatenVerz; // the root folder
        QString TAppCfg::*LastVerz;  // the competition or archive in it
    };
    const char* WKApp; // see TidyAndTestWKOfApp
    TVerzSettings Akt, Lokal, Remote;
    const char *NoneFoundText, *NotSelectedText, *OverwriteQuestion;

    bool IsArchiv() const;
};
extern const TDataKind WettkampfKind;
extern const TDataKind ArchivKind;

// Stores `verz` as the current folder, and as the last network folder or the last local one.
void SaveLastVerz(const TDataKind& art, const QString& datenVerz, const QString& verz);

// Returns whether the folder holds data of another kind than `art`. Also works if the settings
// can't be read. First tidies the folder like TidyAndInspectWKFolder().
bool TidyAndTestForOtherKind(const TDataKind& art, const QString& verz);
constexpr auto VerzExistsText = "Ordner besteht bereits. Bitte geben Sie einen neuen Ordner ein.";

// Asks before settings on a network drive are changed, since they apply to all users. Throws EAbort
// if the user declines.
void ConfirmChangeOnServer(QWidget* owner, const QString& verz);

// Closes all tables of the program by opening a new session of the engine.
void CloseAllTables();

// Returns whether any program, including this one, has a table of the folder open. Damaged tables
// don't count, since no program can work with them.
bool HasOpenTables(const QString& verz);
// Returns whether other programs have tables of the folder open.
bool CloseAllTablesAndTestInUse(const QString& verz);
constexpr auto NeedsExclusiveText =
    "Fuer diese Aufgabe wird exclusiver Zugriff auf die Daten benoetigt.\\\\nBeenden Sie alle "
    "anderen Programme, die auf diesen Wettkampf zugreifen.";

// Returns an unused name for the subfolder that keeps the files replaced by a repair.
QString UnusedRepairVerz(const QString& verz);

// Deletes a folder's tables and settings before a new competition is created there. With the old
// settings, the new results would go to the former competition's online event.
void DeleteTablesAndIniFiles(const QString& verz);

struct TDeletionResult {
    QStringList NotDeleted; // folders that still hold files of the program
    QStringList UserFiles;  // the user's own files in the competition's folder
};
// Deletes a competition or archive with its logs. No program may have it open. Keeps the user's own
// files, and logs of other competitions in the same log folder (LogVerzWKs.h).
TDeletionResult DeleteWKVerz(const TDataKind& art, const QString& verz);
