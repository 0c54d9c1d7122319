// The user's settings: the folders that contain them, and the main settings file.
//
// "Path.ini" in the user's application data names the settings folder. Its subfolders are "Cfg"
// with the main settings file and one file for each window, "Logs", "Report" and "Backup". Names of
// folders end with "/".
#pragma once

#include "framework/basics/WKZeit.h"
#include "framework/config/Setting.h"

#include <QString>

#include <initializer_list>
#include <vector>

// The settings are public fields. Each Write… function stores its part of them in one step. On
// failure, it throws EFileError and leaves the old file.
class TAppCfg {
public:
    TAppCfg(); // every field has its default
    virtual ~TAppCfg();
    TAppCfg(const TAppCfg&) = delete;
    TAppCfg& operator=(const TAppCfg&) = delete;

    // Finds the settings folder, creates its missing parts, and reads the main settings file. If no
    // data folders are set, creates the default ones.
    void Create(bool doReadAppCfg = true);

    void ReadAppCfg();
    void WriteAppCfg();
    void WriteAppCfgStdFormat() { Write({sgStdFormat}); }
    void WriteAppCfgWKVerz() { Write({sgFolders, sgLastWK}); }
    void WriteAppCfgDaze() { Write({sgDaze}); }
    virtual void UpdateWKVerz(const QString& neuWKVerz); // stores the last event folder
    void WriteAppSettingsVerz();                         // stores AppSettingsVerz in "Path.ini"

    // --- Folders and files. The functions don't create them unless a comment says so ---

    QString GetAppUserDatenRootVerz() const; // folder of "Path.ini"; created if missing
    QString GetAppRootIniDateiname() const;
    QString GetIniDateiName() const; // the main settings file
    QString GetAppSettingsSubVerz(const QString& subVerz) const;
    QString GetAppDefaultVerz() const; // contains the shipped layouts
    QString GetAppMiscVerz() const;
    QString GetAppSettingsDefaultVerz() const;
    QString GetWKDefaultVerz() const;
    QString GetArchivDefaultVerz() const;
    QString GetAutoBackupVerz() const;
    // Returns a file in `verz`, named after the last event or archive and the current time.
    QString GetAutoBackupFile(const QString& verz, bool isArchiv) const;
    static bool IsAutoBackupFile(const QString& file);
    QString GetAutoTempVerz() const; // a new name made of the current time

    void CheckAppSettingsSubFolders(); // creates missing folders
    // Returns the first settings file or folder that can't be written, or an empty text.
    QString FindUnwritableSettings() const;
    bool CopyAppSettings(const QString& newFolder) const;
    bool CopySampleBackups() const; // copies the shipped backups into the backup folder

    // Sets HelpFile to the help in the user's language. If there is none, sets the English help and
    // returns false.
    virtual bool AssignHelpFile();
    // Returns a suffix for the settings files of reports with IsSpecialFormat (BaseReport.h).
    virtual QString GetSpecialIniText() const { return {}; }

    QString AppInstallVerz;
    QString AppSettingsVerz;
    QString HelpFile;
    bool VerzRegKeyFound; // "Path.ini" names an existing folder; false at the first start
    bool AppIsAddon = false;
    bool LastCfgChangeOK = false; // a settings dialog changed something
    int AppId = 0;
    int AppVersion = 0;

    int Sprache;
    int ErgAnzTyp, ErgAnz;
    bool HideMainLeftDockPanel;
    bool UseWindowsFont;
    int dazeLeseGeraet;

    // Whether all reports, or all work windows, use the same format.
    bool UseReportStdFormat, UseWorkStdFormat;
    TWKZeitFormat ReportStdZeitFormat, WorkStdZeitFormat;
    bool ReportStdZeitAbs, WorkStdZeitAbs;
    int ReportStdNameLayout, WorkStdNameLayout;

    bool ExcelFormat;
    int CSVDelimiter; // see GetCSVDelimiter
    QChar CSVDelimiterChar;
    int CSVStringDelimiter;

    // Root folders of the events and archives, and the last opened event and archive. "akt" marks
    // the current root folder, "Lokal" the last one on this computer, "Remote" the last one on
    // another.
    QString aktDatenVerz, LastDatenVerzLokal, LastDatenVerzRemote;
    QString aktArchivDatenVerz, LastArchivDatenVerzLokal, LastArchivDatenVerzRemote;
    QString LastWKVerz, LastWKVerzLokal, LastWKVerzRemote;
    // Set if the last competition couldn't be opened. Its folder then stays in the settings file
    // until the user chooses another one.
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

    std::vector<TSetting> settings_; // with pointers to the fields above
};
