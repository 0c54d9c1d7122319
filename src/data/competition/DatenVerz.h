// The root folders in which competitions and archives lie, and their deletion.
//
// A root is on this PC or in the network. The settings remember both, with the competition or
// archive that was last open there, so that people can switch between them.
#pragma once

#include "framework/config/AppCfg.h"

class QWidget;

// Where the settings keep the folders of the one kind or of the other, and what people call it.
struct TDataKind {
    struct TVerzSettings {
        QString TAppCfg::*DatenVerz; // the root folder
        QString TAppCfg::*LastVerz;  // the competition or archive in it
    };
    const char* WKApp; // see IsWKOfApp
    TVerzSettings Akt, Lokal, Remote;
    const char *NoneFoundText, *NotSelectedText, *OverwriteQuestion;

    bool IsArchiv() const;
};
extern const TDataKind WettkampfKind;
extern const TDataKind ArchivKind;

// The folder is the present one from now on, and the last one on this PC or in the network.
void SaveLastVerz(const TDataKind& art, const QString& datenVerz, const QString& verz);

// The folder holds data of another kind, be their settings readable or not.
bool HasDataOfOtherKind(const TDataKind& art, const QString& verz);
constexpr auto VerzExistsText = "Ordner besteht bereits. Bitte geben Sie einen neuen Ordner ein.";

// Settings in the network are everybody's: the user has to agree, or it aborts.
void ConfirmNetworkChange(QWidget* owner, const QString& verz);

// Ends the engine's session, and with it all tables of the program, and begins a new one.
void CloseAllTables();

// Anybody has a table of the folder open, be it this program. Damaged tables don't count: nobody
// can work with them.
bool HasOpenTables(const QString& verz);
// The same after all tables of the program have been closed.
bool IsInUseAfterClosingTables(const QString& verz);
// What people are told then.
constexpr auto NeedsExclusiveText =
    "Fuer diese Aufgabe wird exclusiver Zugriff auf die Daten benoetigt.\\\\nBeenden Sie alle "
    "anderen Programme, die auf diesen Wettkampf zugreifen.";

// A new sub-folder for the files that a repair replaces. People delete it, or the whole
// competition.
QString UnusedRepairVerz(const QString& verz);

// Deletes the tables of a folder that gets a new competition, and its links to online services: it
// would send its results to the former event.
void DeleteTables(const QString& verz);

// Deletes a competition or an archive with its logs, for which nobody may use it. What people keep
// in its folder stays. So do logs that another one uses too (LogVerzWKs.h), and of an archive's
// name all tables: those are a competition's.
struct TDeletionResult {
    QStringList NotDeleted; // folders that still hold something of the program's own
    QStringList UserFiles;  // what people keep in the competition's folder
};
TDeletionResult DeleteWKVerz(const TDataKind& art, const QString& verz);
