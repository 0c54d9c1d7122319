#include "base/Digest.h"
#include "base/FolderAnswer.h"
#include "platform/files/Files.h"
#include "platform/system/SystemParts.h"

#include <QApplication>
#include <QDir>
#include <QFileInfo>
#include <QLocale>
#include <QStandardPaths>
#include <QStorageInfo>

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace {

// The Windows numbers of languages and countries, for which this system has only names.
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
const int GermanNumber = 1031;

const char* const NetworkFileSystems[] = {"nfs",  "nfs4",      "cifs",       "smb3",  "smbfs",
                                          "afs",  "ncpfs",     "9p",         "davfs", "fuse.sshfs",
                                          "ceph", "glusterfs", "fuse.davfs2"};

} // namespace

// --- Folders ---

QString RoamingAppDataFolder() {
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation);
    QDir().mkpath(folder);
    return WithSlash(folder);
}

QString ParentOfDataFolders() {
    return WithSlash(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation));
}

QString CommonStartMenuFolder() {
    return {};
}

bool IsNetworkOrUnreachablePath(const QString& path) {
    QString folder = ToForwardSlashes(path);
    if (folder.startsWith("//")) return true;
    if (folder.isEmpty()) return false;
    // The PC's own disks always answer, so this is a network folder.
    if (!DoesFolderAnswer(WithSlash(folder).toStdString())) return true;
    folder = QFileInfo(folder).absoluteFilePath();
    while (!QFileInfo::exists(folder) && folder != "/") folder = QFileInfo(folder).path();
    const QByteArray type = QStorageInfo(folder).fileSystemType();
    return std::find(std::begin(NetworkFileSystems), std::end(NetworkFileSystems), type) !=
           std::end(NetworkFileSystems);
}

// --- Parts ---

const char* const SystemLineEnd = "\n";

int LanguageNumber(const QLocale& locale) {
    for (const auto& language : LanguageNumbers) {
        if (locale.name() == language.Name) return language.Number;
    }
    return GermanNumber;
}

// The lock ends with the process, and child processes don't inherit it.
bool AcquireInstanceLock() {
    TMD5Digest digest;
    MD5String(QCoreApplication::applicationFilePath().toStdString(), digest);
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation);
    QDir().mkpath(folder);
    const QString name = folder + "/" + QString::fromStdString(DigestToHex(digest)) + ".running";
    const int file = open(QFile::encodeName(name).constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    return file < 0 || flock(file, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

void PlayBeep(Beep) {
    QApplication::beep(); // the system has only one sound
}
