#include "platform/files/Mounts.h"

#include "platform/files/Files.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>

#include <vector>

QString MountListFile = "/proc/self/mountinfo";

namespace {

// Programs that mount network folders through FUSE. None of them passes locks on to the server.
const char* const NetworkFuses[] = {"gvfsd-fuse", "kio-fuse",  "sshfs", "smbnetfs", "fusesmb",
                                    "rclone",     "curlftpfs", "davfs", "davfs2",   "s3fs"};

const char* const LocalLockOptions[] = {"nobrl", "nolock", "local_lock=all", "local_lock=posix"};

// In the mount list, blanks and backslashes are octal numbers such as \040.
QString Unescaped(QByteArray text) {
    for (qsizetype i = 0; (i = text.indexOf('\\', i)) >= 0; ++i) {
        text.replace(i, 4, QByteArray(1, static_cast<char>(text.mid(i + 1, 3).toInt(nullptr, 8))));
    }
    return QFile::decodeName(text);
}

bool IsNetworkFuse(const QString& type, const QString& source) {
    if (type != "fuse" && !type.startsWith("fuse.")) return false;
    // Sources on other computers: "//server/share", "server:/folder", "https://server".
    static const QRegularExpression elsewhere("^(//|[^/]+:(/|$))");
    const auto hasType = [&](const char* name) { return type.section('.', 1) == name; };
    return std::ranges::any_of(NetworkFuses, hasType) || source.contains(elsewhere);
}

TMount::TRisk RiskOf(const QString& type, const QString& source, const QStringList& options) {
    if (IsNetworkFuse(type, source)) return TMount::LocalLocks;
    const bool isSMB = type == "cifs" || type == "smb3";
    if (!isSMB && type != "nfs" && type != "nfs4") return TMount::None;
    const auto isSet = [&](const char* option) { return options.contains(option); };
    if (std::ranges::any_of(LocalLockOptions, isSet)) return TMount::LocalLocks;
    return isSMB && !isSet("nolease") ? TMount::Leases : TMount::None;
}

// Resolves links. Uses the nearest existing parent of a missing folder.
QString ExistingRealPath(const QString& folder) {
    QFileInfo info(QFileInfo(PathAsOnDisk(folder)).absoluteFilePath());
    while (!info.exists() && info.path() != info.filePath()) info = QFileInfo(info.path());
    return WithSlash(info.canonicalFilePath());
}

struct TMounted {
    QString Folder, Type, Source;
    QStringList Options;
};

// Each line has two numbers, device, root, folder, options, any tags, "-", type, source, options.
std::vector<TMounted> ReadMountList() {
    QFile list(MountListFile);
    if (!list.open(QIODevice::ReadOnly)) return {};
    std::vector<TMounted> mounts;
    for (const QByteArray& line : list.readAll().split('\n')) {
        const QByteArrayList fields = line.split(' ');
        const qsizetype dash = fields.indexOf("-");
        if (dash < 6 || dash + 3 >= fields.size()) continue;
        mounts.push_back({Unescaped(fields[4]), fields[dash + 1], Unescaped(fields[dash + 2]),
                          QString(fields[dash + 3]).split(',')});
    }
    return mounts;
}

} // namespace

TMount MountOf(const QString& folder) {
    const std::vector<TMounted> mounts = ReadMountList();
    if (mounts.empty()) return {};
    const QString path = ExistingRealPath(folder);
    TMount result;
    for (const auto& [place, type, source, options] : mounts) {
        // The innermost mount that contains the folder applies. If two mounts have the same place,
        // the later one applies.
        if (!path.startsWith(WithSlash(place)) || place.size() < result.Folder.size()) continue;
        result = {place, RiskOf(type, source, options)};
    }
    return result;
}

QStringList UserMounts() {
    QStringList folders;
    for (const TMounted& mount : ReadMountList()) {
        static const QRegularExpression usual("^/(mnt|media|run/media)(/|$)");
        if (mount.Folder.contains(usual)) folders += mount.Folder;
    }
    folders.removeDuplicates();
    return folders;
}
