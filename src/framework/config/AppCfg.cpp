/*
 * Connects the fields of TAppCfg with keys in the main settings file and works out the paths of
 * the program's folders. The constructor builds a table of rows, each with section, key, field,
 * group and possibly a default, and reading and writing run through this table. Create() comes
 * first: it sets the install and settings folders on which most path functions build, then reads
 * the file and fills in empty data folders. Later, Write() stores the rows of chosen groups and
 * leaves the other keys as they are in the file.
 */
#include "framework/config/AppCfg.h"

#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/DefaultFolders.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QFileInfo>

#include <algorithm>

namespace {

constexpr int DefaultCSVDelimiter = 1; // ";"

// Create() and CheckAppSettingsSubFolders() make all of these. The copy and write checks below use
// their own, shorter lists.
const char* const SubFolders[] = {"Cfg", "Logs", "Report", "Backup"};
const char DataFolder[] = "TessarivandelV12/";

QString AppFolderName() {
    return QCoreApplication::applicationName();
}

QString LastPart(const QString& folder) {
    // cleanPath() removes the slash at the end, without which fileName() would be empty:
    // "D:/Events/Cup/" gives "Cup".
    return QFileInfo(QDir::cleanPath(folder)).fileName();
}

bool CanWriteFolder(const QString& folder) {
    const QFileInfo info(folder);
    // On Windows, isWritable() by default looks only at the file attributes and not at the access
    // rights, so it isn't enough alone.
    return info.isDir() && info.isWritable() && IsVerzFree(folder);
}

// Set by Create() and cleared by WriteAppSettingsVerz(). Empty if the stored folder was found.
QString missingSettingsVerz;

} // namespace

QString SettingsVerzMissingAtStart() {
    return missingSettingsVerz;
}

TAppCfg::TAppCfg() {
    // These must match the column numbers of the table, because a language is chosen by its
    // column.
    constexpr int Deutsch = 2, English = 3; // columns of the text table
    const bool isGerman = QLocale::system().language() == QLocale::German;
    // clang-format off
    AddSettings({
        {"General", "Language", &Sprache, sgGeneral, isGerman ? Deutsch : English},
        {"General", "ResultType", &ErgAnzTyp, sgGeneral},
        {"General", "ResultNum", &ErgAnz, sgGeneral},
        {"General", "HideMainLeftDockPanel", &HideMainLeftDockPanel, sgReadOnly, true},
        {"General", "UseWindowsFont", &UseWindowsFont, sgGeneral},
        {"General", "DazeReadDevice", &dazeLeseGeraet, sgDaze},

        {"GeneralReport", "UseReportStdFormat", &UseReportStdFormat, sgStdFormat},
        {"GeneralReport", "TimeFormat", EnumField(ReportStdZeitFormat, SSMMSSHH), sgStdFormat, 1},
        {"GeneralReport", "TimeAbs", &ReportStdZeitAbs, sgStdFormat, true},
        {"GeneralReport", "NameLayout", &ReportStdNameLayout, sgStdFormat},
        {"GeneralWork", "UseWorkStdFormat", &UseWorkStdFormat, sgStdFormat},
        {"GeneralWork", "TimeFormat", EnumField(WorkStdZeitFormat, SSMMSSHH), sgStdFormat, 1},
        {"GeneralWork", "TimeAbs", &WorkStdZeitAbs, sgStdFormat, true},
        {"GeneralWork", "NameLayout", &WorkStdNameLayout, sgStdFormat},

        {"Files", "ExcelFormat", &ExcelFormat, sgGeneral, true},
        {"Files", "CSVDelim", &CSVDelimiter, sgGeneral, DefaultCSVDelimiter},
        {"Files", "CSVDelimChar", &CSVDelimiterChar, sgGeneral, "\\"},
        {"Files", "CSVStringDelim", &CSVStringDelimiter, sgGeneral},
        {"Files", "DataFolder", &aktDatenVerz, sgLastWK, {}, sfEnciphered},
        {"Files", "ArchiveDataFolder", &aktArchivDatenVerz, sgFolders, {}, sfEnciphered},
        {"Files", "LastLocalDataFolder", &LastDatenVerzLokal, sgFolders, {}, sfEnciphered},
        {"Files", "LastLocalArchiveDataFolder", &LastArchivDatenVerzLokal, sgFolders, {}, sfEnciphered},
        {"Files", "LastRemoteDataFolder", &LastDatenVerzRemote, sgFolders, {}, sfEnciphered},
        {"Files", "LastRemoteArchiveDataFolder", &LastArchivDatenVerzRemote, sgFolders, {}, sfEnciphered},
        {"Files", "Event", &LastWKVerz, sgLastWK, {}, sfEnciphered},
        {"Files", "Archive", &LastArchivVerz, sgFolders, {}, sfEnciphered},
        {"Files", "LastLocalEvent", &LastWKVerzLokal, sgFolders, {}, sfEnciphered},
        {"Files", "LastLocalArchive", &LastArchivVerzLokal, sgFolders, {}, sfEnciphered},
        {"Files", "LastRemoteEvent", &LastWKVerzRemote, sgFolders, {}, sfEnciphered},
        {"Files", "LastRemoteArchive", &LastArchivVerzRemote, sgFolders, {}, sfEnciphered},
        {"Files", "ArchiveBackup", &LastArchivBackupFile, sgFolders, {}, sfPath},
        {"Files", "EventBackup", &LastWKBackupFile, sgFolders, {}, sfPath},
        {"Files", "ArchiveRestore", &LastArchivRestoreFile, sgFolders, {}, sfPath},
        {"Files", "EventRestore", &LastWKRestoreFile, sgFolders, {}, sfPath},
        {"Files", "Import", &LastImportVerz, sgGeneral, {}, sfPath},
        {"Files", "Export", &LastExportVerz, sgGeneral, {}, sfPath},
        {"Files", "Publish", &LastPublishVerz, sgGeneral, {}, sfPath},
        {"Files", "RPFSave", &LastRPFVerz, sgGeneral, {}, sfPath},

        {"Web", "LastURL", &LastWebservername, sgGeneral},
        {"Web", "LastHostDir", &LastWebHostDirname, sgGeneral},
        {"Web", "LastUser", &LastWebUsername, sgGeneral},
        {"Web", "LastPassword", &LastWebPassword, sgGeneral, {}, sfSecret},
        {"Web", "LastUseSSL", &LastWebUseSSL, sgGeneral, true},
        {"Web", "SMTPHost", &LastSMTPServername, sgGeneral},
        {"Web", "SMTPPort", &LastSMTPPort, sgGeneral, 25},
        {"Web", "SMTPUseSSL", &LastSMTPUseSSL, sgGeneral, true},
        {"Web", "SMTPFrom", &LastSMTPAbsender, sgGeneral},
        {"Web", "SMTPUser", &LastSMTPUsername, sgGeneral},
        {"Web", "SMTPPassword", &LastSMTPPassword, sgGeneral, {}, sfSecret},
    });
    // clang-format on
}

TAppCfg::~TAppCfg() = default;

// Rows hold pointers to fields, which is why the object can't be copied. A derived class should
// call this in the body of its constructor, when its own fields exist, because the defaults are
// written into them at once.
void TAppCfg::AddSettings(std::initializer_list<TSetting> settings) {
    for (const TSetting& setting : settings) SetDefault(setting);
    // The list lives only during the call, so its rows are copied.
    settings_.insert(settings_.end(), settings);
}

void TAppCfg::Create(bool doReadAppCfg) {
    AppInstallVerz = ProgramFolder();
    const IniFile root(GetAppRootIniDateiname());
    AppSettingsVerz = WithSlash(root.ReadString("Paths", SettingsPathKey(root)));
    // A missing settings folder may be on a disconnected drive, so it isn't created again.
    VerzRegKeyFound = IsFolder(AppSettingsVerz);
    missingSettingsVerz = VerzRegKeyFound ? QString() : AppSettingsVerz;
    if (!VerzRegKeyFound) {
        // The replacement isn't written to "Path.ini". Once the drive is back, the next start uses
        // the stored folder again.
        AppSettingsVerz = GetAppSettingsDefaultVerz();
        for (const char* name : SubFolders) EnsureProvisionalFolder(GetAppSettingsSubVerz(name));
    }
    // Also needed for a folder that was found, as single subfolders may be missing.
    CheckAppSettingsSubFolders();

    if (doReadAppCfg) ReadAppCfg();
    // Fills only empty fields, so it has to run after ReadAppCfg(). A stored data folder that is
    // missing now is neither replaced nor created.
    const auto makeDefault = [](QString& folder, const QString& standard) {
        if (!folder.isEmpty()) return;
        folder = standard;
        EnsureProvisionalFolder(folder);
    };
    makeDefault(aktDatenVerz, GetWKDefaultVerz());
    makeDefault(aktArchivDatenVerz, GetArchivDefaultVerz());
}

void TAppCfg::ReadAppCfg() {
    IniFile ini(GetIniDateiName());
    for (const TSetting& setting : settings_) ReadSetting(ini, setting);
    // Users who entered a server before the SSL switch existed keep working without SSL.
    if (!ini.ValueExists("Web", "LastUseSSL")) LastWebUseSSL = LastWebservername.isEmpty();
    // Has to follow the loop, which reads the server name. Without the key, a stored server gives
    // false and an empty name gives true.
    if (!ini.ValueExists("Web", "SMTPUseSSL")) LastSMTPUseSSL = LastSMTPServername.isEmpty();
    // A stored -1 becomes 1 here, and 0 for the string delimiter below.
    if (CSVDelimiter < 0) CSVDelimiter = DefaultCSVDelimiter;
    if (CSVStringDelimiter < 0) CSVStringDelimiter = 0;
    LastCfgChangeOK = false;
    try {
        // So reading can also change the file. All fields are loaded by now, and a failure to save
        // doesn't affect them.
        for (const TSetting& setting : settings_) EncipherPlainText(ini, setting);
        ini.Save();
    } catch (const EFileError&) {
        // The next Write() reports the error.
    }
}

void TAppCfg::Write(std::initializer_list<TSettingGroup> groups) {
    // The file is read again first, so keys of groups that aren't named keep their stored values.
    IniFile ini(GetIniDateiName());
    for (const TSetting& setting : settings_) {
        // This holds back both keys of the group, "DataFolder" and "Event", whichever function
        // calls Write().
        if (PreservesStoredLastWK && setting.Group == sgLastWK) continue;
        if (std::find(groups.begin(), groups.end(), setting.Group) != groups.end()) {
            WriteSetting(ini, setting);
        }
    }
    ini.Save();
}

void TAppCfg::WriteAppCfg() {
    // sgStdFormat is left to WriteAppCfgStdFormat(). Rows with sgReadOnly, such as
    // "HideMainLeftDockPanel", are read but stored by none of the write functions of this class.
    Write({sgGeneral, sgFolders, sgLastWK, sgDaze, sgLiveResults});
}

void TAppCfg::UpdateWKVerz(const QString& neuWKVerz) {
    // PreservesStoredLastWK must be false for the folder to reach the file. Otherwise it changes
    // only in memory.
    LastWKVerz = neuWKVerz;
    WriteAppCfgWKVerz();
}

// One "Path.ini" can hold two settings folders under different keys. Create() and
// WriteAppSettingsVerz() both ask here, so that they use the same one.
QString TAppCfg::SettingsPathKey(const IniFile& ini) const {
    return ini.ReadBool("ZN", "ZNCfgExtra", false) ? "SettingsPathZNV121_D12" : "SettingsPath";
}

void TAppCfg::WriteAppSettingsVerz() {
    IniFile ini(GetAppRootIniDateiname());
    ini.WriteString("Paths", SettingsPathKey(ini), ToSystemPath(WithSlash(AppSettingsVerz)));
    ini.Save();
    // Reached only if Save() succeeds. The settings themselves aren't moved, see
    // CopyAppSettings().
    missingSettingsVerz.clear();
}

QString TAppCfg::GetAppUserDatenRootVerz() const {
    // Spelled with an underscore, unlike DataFolder. A change to either name would cut the program
    // off from the files of existing users.
    const QString folder = RoamingAppDataFolder() + "Tessarivandel_V12/" + AppFolderName() + '/';
    QDir().mkpath(folder);
    return folder;
}

QString TAppCfg::GetAppRootIniDateiname() const {
    return GetAppUserDatenRootVerz() + "Path.ini";
}

QString TAppCfg::GetIniDateiName() const {
    // The file is named after the program file, so a renamed program uses other settings.
    // completeBaseName() cuts only the last suffix: "App.v2.exe" gives "App.v2.ini".
    const QFileInfo program(QCoreApplication::applicationFilePath());
    return GetAppSettingsSubVerz("Cfg") + program.completeBaseName() + ".ini";
}

QString TAppCfg::GetAppSettingsSubVerz(const QString& subVerz) const {
    // "D:/Set" and "Cfg" give "D:/Set/Cfg/".
    return WithSlash(WithSlash(AppSettingsVerz) + subVerz);
}

QString TAppCfg::GetAppDefaultVerz() const {
    return AppInstallVerz + "Default/";
}

QString TAppCfg::GetAppMiscVerz() const {
    return AppInstallVerz + "Misc/";
}

QString TAppCfg::GetAppSettingsDefaultVerz() const {
    return ParentOfDataFolders() + DataFolder + AppFolderName() + '/';
}

QString TAppCfg::GetWKDefaultVerz() const {
    // Built on the default settings folder, even if the user has moved AppSettingsVerz elsewhere.
    return VisibleFolderFor(GetAppSettingsDefaultVerz() + "EventData/");
}

QString TAppCfg::GetArchivDefaultVerz() const {
    // The application's name isn't part of this path, so programs with different names share the
    // default archive folder.
    return VisibleFolderFor(ParentOfDataFolders() + DataFolder + "ArchiveData/");
}

QString TAppCfg::GetAutoBackupVerz() const {
    return GetAppSettingsSubVerz("Backup");
}

QString TAppCfg::GetAutoBackupFile(const QString& verz, bool isArchiv) const {
    const QString name = LastPart(isArchiv ? LastArchivVerz : LastWKVerz);
    // IsAutoBackupFile() recognizes these names by the stamp and the suffix, so change both
    // functions together.
    return WithSlash(verz) + name + '_' + GetDateTimeStamp() + ".znb";
}

bool TAppCfg::IsAutoBackupFile(const QString& file) {
    // Matches only the end of the name, with 8 and 9 digits: "Cup_12345678_123456789.znb" fits,
    // "Cup.znb" doesn't. Upper and lower case matter.
    static const QRegularExpression name(R"(_\d{8}_\d{9}\.znb$)");
    return name.match(file).hasMatch();
}

QString TAppCfg::GetAutoTempVerz() const {
    // The name is exact to the second, so two calls within one second return the same folder.
    return GetAutoBackupVerz() + QDateTime::currentDateTime().toString("yyyyMMdd_HHmmss") + '/';
}

void TAppCfg::CheckAppSettingsSubFolders() {
    // mkpath() leaves existing folders alone. Its result isn't checked here;
    // FindUnwritableSettings() finds what is missing among the folders it tests.
    for (const char* name : SubFolders) QDir().mkpath(GetAppSettingsSubVerz(name));
}

QString TAppCfg::FindUnwritableSettings() const {
    for (const QString& file : {GetAppRootIniDateiname(), GetIniDateiName()}) {
        if (!IsFileFree(file)) return file;
    }
    // "Backup" isn't tested, so a problem there isn't returned.
    for (const char* name : {"Cfg", "Logs", "Report"}) {
        const QString folder = GetAppSettingsSubVerz(name);
        if (!CanWriteFolder(folder)) return folder;
    }
    return {};
}

bool TAppCfg::CopyAppSettings(const QString& newFolder) const {
    try {
        // "Logs" stays behind. After a failure, folders that were already copied remain in the new
        // place. AppSettingsVerz doesn't change, so the caller has to set it and call
        // WriteAppSettingsVerz().
        for (const char* name : {"Cfg", "Report", "Backup"}) {
            const QString target = WithSlash(newFolder) + name + '/';
            if (!QDir().mkpath(target)) return false;
            CopyVerzFiles(GetAppSettingsSubVerz(name), target);
        }
        return true;
    } catch (const EError&) {
        return false;
    }
}

bool TAppCfg::CopySampleBackups() const {
    try {
        const QString samples = GetAutoBackupVerz() + "Samples/";
        if (!QDir().mkpath(samples)) return false;
        const QString shipped = SamplesFolder();
        // A missing folder of samples isn't an error: the target is then created but gets no
        // files, and the result is true.
        if (QDir(shipped).exists()) CopyVerzFiles(shipped, samples);
        return true;
    } catch (const EError&) {
        return false;
    }
}

bool TAppCfg::AssignHelpFile() {
    // Depends on Sprache, so the settings should be read before.
    HelpFile = PathAsOnDisk(GetHelpDateiName(Sprache));
    if (QFileInfo::exists(HelpFile)) return true;
    // 3 is the column of English. Whether this file exists isn't checked, and the result is false
    // either way.
    HelpFile = PathAsOnDisk(GetHelpDateiName(3));
    return false;
}
