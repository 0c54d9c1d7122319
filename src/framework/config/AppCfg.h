// The user's settings: the folders they lie in, and the main settings file.
//
// "Path.ini" in the user's application data names the settings folder. In it lie "Cfg" with the
// main settings file and one file for each window, "Logs", "Report" and "Backup". Folders end with
// "/".
#pragma once

#include "framework/basics/WKZeit.h"
#include "framework/config/Setting.h"

#include <QString>

#include <initializer_list>
#include <vector>

// Others read and change the fields and call the writers. Each writer opens the file for its part
// and replaces it in one step; a failure raises EFileError and leaves the old file.
class TAppCfg {
public:
    TAppCfg(); // every field has its default
    virtual ~TAppCfg();
    TAppCfg(const TAppCfg&) = delete;
    TAppCfg& operator=(const TAppCfg&) = delete;

    // Finds the settings folder, makes what is missing of it, and reads the main settings file.
    // Without data folders there the default ones are made.
    void Create(bool doReadAppCfg = true);

    void ReadAppCfg(); // from the present settings folder
    void WriteAppCfg();
    void WriteAppCfgStdFormat() { Write({sgStdFormat}); }
    void WriteAppCfgWKVerz() { Write({sgFolders, sgLastWK}); }
    void WriteAppCfgDaze() { Write({sgDaze}); }
    virtual void UpdateWKVerz(const QString& neuWKVerz); // the last event folder
    void WriteAppSettingsVerz();                         // into "Path.ini"

    // --- Folders and files; none is made by asking for it unless it says so ---

    QString GetAppUserDatenRootVerz() const; // of "Path.ini"; made when missing
    QString GetAppRootIniDateiname() const;
    QString GetIniDateiName() const; // the main settings file
    QString GetAppSettingsSubVerz(const QString& subVerz) const;
    QString GetAppDefaultVerz() const; // shipped layouts
    QString GetAppMiscVerz() const;
    QString GetAppSettingsDefaultVerz() const;
    QString GetWKDefaultVerz() const;
    QString GetArchivDefaultVerz() const;
    QString GetAutoBackupVerz() const;
    // Named after the last event or archive folder and the time.
    QString GetAutoBackupFile(const QString& verz, bool isArchiv) const;
    static bool IsAutoBackupFile(const QString& file);
    QString GetAutoTempVerz() const; // named after the time

    void CheckAppSettingsSubFolders(); // makes what is missing
    // The first settings file or folder that can't be written; empty when all can.
    QString FindUnwritableSettings() const;
    bool CopyAppSettings(const QString& newFolder) const;
    bool CopySampleBackups() const; // the shipped ones, into the backup folder

    // Takes the help file of the user's language; false when there is only the one of language 3.
    virtual bool AssignHelpFile();
    virtual QString GetSpecialIniText() const { return {}; } // part of the names of report settings

    QString AppInstallVerz;
    QString AppSettingsVerz;
    QString HelpFile;
    bool VerzRegKeyFound; // "Path.ini" names a settings folder: not the first start
    bool AppIsAddon = false;
    bool LastCfgChangeOK = false; // a settings dialog changed something
    int AppId = 0;
    int AppVersion = 0;

    int Sprache;
    int ErgAnzTyp, ErgAnz;
    bool HideMainLeftDockPanel;
    bool UseWindowsFont;
    int dazeLeseGeraet;

    bool UseReportStdFormat, UseWorkStdFormat; // one format for all reports, for all work windows
    TWKZeitFormat ReportStdZeitFormat, WorkStdZeitFormat;
    bool ReportStdZeitAbs, WorkStdZeitAbs;
    int ReportStdNameLayout, WorkStdNameLayout;

    bool ExcelFormat;
    int CSVDelimiter; // see GetCSVDelimiter
    QChar CSVDelimiterChar;
    int CSVStringDelimiter;

    // Root folders, and the last event and archive in them: the present ones, and the last ones on
    // this computer and on others.
    QString aktDatenVerz, LastDatenVerzLokal, LastDatenVerzRemote;
    QString aktArchivDatenVerz, LastArchivDatenVerzLokal, LastArchivDatenVerzRemote;
    QString LastWKVerz, LastWKVerzLokal, LastWKVerzRemote;
    // The last event couldn't be opened. The file keeps it and its root folder for the next start,
    // until people choose another one.
    bool PreservesStoredLastWK = false;
    QString LastArchivVerz, LastArchivVerzLokal, LastArchivVerzRemote;

    QString LastArchivBackupFile, LastWKBackupFile, LastArchivRestoreFile, LastWKRestoreFile;
    QString LastImportVerz, LastExportVerz, LastPublishVerz, LastRPFVerz;

    QString LastWebservername, LastWebHostDirname, LastWebUsername, LastWebPassword;
    bool LastWebUseSSL;
    QString LastSMTPServername, LastSMTPAbsender, LastSMTPUsername, LastSMTPPassword;
    int LastSMTPPort;
    bool LastSMTPUseSSL;

protected:
    void AddSettings(std::initializer_list<TSetting> settings);
    void Write(std::initializer_list<TSettingGroup> groups);

private:
    QString SettingsPathKey(const IniFile& ini) const;

    std::vector<TSetting> settings_; // point to the fields
};
