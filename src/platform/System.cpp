/*
 * Answers what the program asks of the operating system: folders, network paths, regional
 * settings, sounds, opening files and whether another instance runs. Where Windows and the other
 * systems differ, Q_OS_WIN picks the branch. The regional settings and the answer about another
 * instance are found out on first use and kept for the life of the process.
 */
#include "platform/System.h"

#include "base/Digest.h"
#include "platform/Files.h"

#include <QApplication>
#include <QDesktopServices>
#include <QDir>
#include <QFileInfo>
#include <QLocale>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QStorageInfo>
#include <QSysInfo>
#include <QUrl>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <optional>

#ifdef Q_OS_WIN
#include <shlobj.h>
#include <windows.h>
#else
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>
#endif

namespace {

int beepCount = 0;
std::optional<UserLocale> userLocale;

#ifdef Q_OS_WIN
QString KnownFolder(const KNOWNFOLDERID& id) {
    PWSTR path = nullptr;
    const bool found = SHGetKnownFolderPath(id, KF_FLAG_CREATE, nullptr, &path) == S_OK;
    const QString result = found ? WithSlash(QString::fromWCharArray(path)) : QString();
    // Needed after a failure as well; CoTaskMemFree accepts null.
    CoTaskMemFree(path);
    return result;
}
#else
// The system's numbers for language and country where the system itself has names.
const struct {
    const char* Name;
    int Number;
} LanguageNumbers[] = {
    {"de_DE", 1031}, {"de_AT", 3079}, {"de_CH", 2055}, {"en_US", 1033}, {"en_GB", 2057},
    {"en_AU", 3081}, {"en_CA", 4105}, {"en_NZ", 5129}, {"en_IE", 6153}, {"sv_SE", 1053},
    {"sv_FI", 2077}, {"fi_FI", 1035}, {"nb_NO", 1044}, {"nn_NO", 2068}, {"da_DK", 1030},
    {"fr_FR", 1036}, {"fr_CH", 4108}, {"fr_BE", 2060}, {"it_IT", 1040}, {"it_CH", 2064},
    {"es_ES", 3082}, {"pt_PT", 2070}, {"pt_BR", 1046}, {"nl_NL", 1043}, {"nl_BE", 2067},
    {"cs_CZ", 1029}, {"sk_SK", 1051}, {"pl_PL", 1045}, {"hu_HU", 1038}, {"sl_SI", 1060},
    {"hr_HR", 1050}, {"ro_RO", 1048}, {"bg_BG", 1026}, {"el_GR", 1032}, {"tr_TR", 1055},
    {"et_EE", 1061}, {"lv_LV", 1062}, {"lt_LT", 1063}, {"ru_RU", 1049}, {"uk_UA", 1058},
};
// Stands in for names that the table lacks, to match the fallback of SystemLocale: de_LU gives
// 1031, like de_DE.
const int GermanNumber = 1031;

// File systems whose files lie on another computer.
const char* const NetworkFileSystems[] = {"nfs",  "nfs4",      "cifs",       "smb3",  "smbfs",
                                          "afs",  "ncpfs",     "9p",         "davfs", "fuse.sshfs",
                                          "ceph", "glusterfs", "fuse.davfs2"};
#endif

QLocale SystemLocale() {
    const QLocale locale = QLocale::system();
    // The C locale, as with no language set, belongs to no country and has no currency of its own,
    // so German for Germany takes its place.
    return locale.language() == QLocale::C ? QLocale(QLocale::German, QLocale::Germany) : locale;
}

int LanguageNumber(const QLocale& locale) {
#ifdef Q_OS_WIN
    // The user's own setting counts here, whatever locale was passed in.
    return static_cast<int>(GetUserDefaultLCID());
#else
    for (const auto& language : LanguageNumbers) {
        if (locale.name() == language.Name) return language.Number;
    }
    return GermanNumber;
#endif
}

// Where the sign stands, and how many decimals money has, is read from a sample.
void TakeCurrency(const QLocale& locale, UserLocale& result) {
    result.CurrencyString = locale.currencySymbol();
    const QString sample = locale.toCurrencyString(1.0);
    const bool signFirst = sample.indexOf(result.CurrencyString) < sample.indexOf('1');
    const bool apart =
        std::any_of(sample.begin(), sample.end(), [](QChar c) { return c.isSpace(); });
    // Adds 1 when the sign follows the number and 2 when a space parts them: "1,00 €" gives 3 and
    // "$1.00" gives 0.
    result.CurrencyFormat = (signFirst ? 0 : 1) + (apart ? 2 : 0);
    // The sample is one unit, so its zeros are all decimals: two in "1,00 €", none in "¥1".
    result.CurrencyDecimals = static_cast<int>(sample.count('0'));
}

UserLocale ReadUserLocale() {
    const QLocale locale = SystemLocale();
    UserLocale result;
    result.DecimalSeparator = locale.decimalPoint();
    result.ThousandSeparator = locale.groupSeparator();
    result.ShortDateFormat = locale.dateFormat(QLocale::ShortFormat);
    // Competitions and births lie in two centuries.
    static const QRegularExpression shortYear("(?<!y)yy(?!y)");
    // Only a yy with no further y beside it is replaced: dd.MM.yy becomes dd.MM.yyyy, and a format
    // with four stays as it is.
    result.ShortDateFormat.replace(shortYear, "yyyy");
    result.ShortTimeFormat = locale.timeFormat(QLocale::ShortFormat);
    TakeCurrency(locale, result);
    result.Language = LanguageNumber(locale);
    return result;
}

#ifndef Q_OS_WIN
// The lock goes with the process, and programs that this one starts don't inherit it.
bool TakeMark() {
    // The digest makes a file name out of the program's path, so copies in different folders don't
    // take each other for a second instance.
    TMD5Digest digest;
    MD5String(QCoreApplication::applicationFilePath().toStdString(), digest);
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation);
    QDir().mkpath(folder);
    const QString name = folder + "/" + QString::fromStdString(DigestToHex(digest)) + ".running";
    // Never closed, because closing it would give up the lock.
    const int file = open(QFile::encodeName(name).constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    // Only a lock held elsewhere counts as another instance. When the file can't be opened or
    // locking fails for another reason, this one passes for the first.
    return file < 0 || flock(file, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}
#else
bool TakeMark() {
    // A backslash has a meaning of its own in the names of such objects, so the path goes in
    // without its slashes.
    const QString name = QCoreApplication::applicationFilePath().remove('/').remove('\\');
    // The handle stays open until the process ends, which keeps the name taken. The call succeeds
    // for an existing name too; only the error code tells the difference.
    CreateFileMappingW(INVALID_HANDLE_VALUE, nullptr, PAGE_READWRITE, 0, 50,
                       reinterpret_cast<LPCWSTR>(name.utf16()));
    return GetLastError() != ERROR_ALREADY_EXISTS;
}
#endif

} // namespace

QString ProgramFolder() {
    return WithSlash(QCoreApplication::applicationDirPath());
}

QString RoamingAppDataFolder() {
#ifdef Q_OS_WIN
    return KnownFolder(FOLDERID_RoamingAppData);
#else
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation);
    // The folder may not exist yet; on Windows KF_FLAG_CREATE sees to that.
    QDir().mkpath(folder);
    return WithSlash(folder);
#endif
}

QString DataRootFolder() {
#ifdef Q_OS_WIN
    // The first three characters are the drive with its slash.
    return RoamingAppDataFolder().left(3);
#else
    return WithSlash(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation));
#endif
}

QString CommonProgramsFolder() {
#ifdef Q_OS_WIN
    return KnownFolder(FOLDERID_CommonPrograms);
#else
    return {};
#endif
}

QString TempFolder() {
    return WithSlash(QDir::tempPath());
}

bool IsNetworkPath(const QString& path) {
    QString folder = NormalizePath(path);
    if (folder.startsWith("//")) return true;
    if (folder.isEmpty()) return false;
#ifdef Q_OS_WIN
    // GetDriveTypeW wants the root alone, with a backslash at its end; a relative path is first
    // completed with the current drive.
    const QString root = QFileInfo(folder).absoluteFilePath().left(3).replace('/', '\\');
    const UINT type = GetDriveTypeW(reinterpret_cast<LPCWSTR>(root.utf16()));
    // A drive that is missing or can't be determined counts as a network one as well.
    return type == DRIVE_REMOTE || type == DRIVE_UNKNOWN || type == DRIVE_NO_ROOT_DIR;
#else
    // QStorageInfo needs a path that exists, so for a file yet to be made the walk goes up to the
    // nearest folder that does, at the latest "/".
    folder = QFileInfo(folder).absoluteFilePath();
    while (!QFileInfo::exists(folder) && folder != "/") folder = QFileInfo(folder).path();
    const QByteArray type = QStorageInfo(folder).fileSystemType();
    return std::find(std::begin(NetworkFileSystems), std::end(NetworkFileSystems), type) !=
           std::end(NetworkFileSystems);
#endif
}

QString ComputerName() {
    return QSysInfo::machineHostName();
}

const UserLocale& GetUserLocale() {
    // Read only once, so a change in the system's settings shows after the next start.
    if (!userLocale) userLocale = ReadUserLocale();
    return *userLocale;
}

void SetUserLocaleForTests(const UserLocale& locale) {
    userLocale = locale;
}

bool IsAlreadyRunning() {
    // Static because a second TakeMark would run into the mark of this very process and take it
    // for another instance.
    static const bool isFirst = TakeMark();
    return !isFirst;
}

void SystemBeep(Beep kind) {
    ++beepCount;
#ifdef Q_OS_WIN
    // The value of the kind is the index, so the order must follow that of Beep.
    static const UINT Sounds[] = {MB_OK, MB_ICONERROR, MB_ICONWARNING, MB_ICONINFORMATION,
                                  MB_ICONQUESTION};
    MessageBeep(Sounds[static_cast<int>(kind)]);
#else
    QApplication::beep(); // there is one sound
#endif
}

int BeepCount() {
    return beepCount;
}

bool OpenWithDesktop(const QString& fileOrAddress) {
    // What has "://" in it or starts with "mailto:" goes out as an address; anything else is taken
    // for a file, which must exist.
    if (fileOrAddress.contains("://") || fileOrAddress.startsWith("mailto:", Qt::CaseInsensitive)) {
        return QDesktopServices::openUrl(QUrl(fileOrAddress));
    }
    const QString path = FindPath(fileOrAddress);
    return QFileInfo::exists(path) &&
           QDesktopServices::openUrl(QUrl::fromLocalFile(QFileInfo(path).absoluteFilePath()));
}

void EndProcess(int exitCode) {
    // Ends at once, without destructors or atexit routines, so whatever has to be saved must be
    // saved before.
    std::_Exit(exitCode);
}
