// Linux has no sharing modes, so each user of a file locks one byte far behind its end, shared or
// exclusively. These locks belong to one handle (F_OFD_SETLK): a process loses classic locks as
// soon as it closes any handle of the file.
//
// Clients of network folders cache contents, sizes and names for a while. The engine locks tables
// in a separate lock file, which doesn't refresh this cache. So files on the network are read and
// written without the cache (O_DIRECT), and the server is asked for names and sizes.

#include "engine/files/PrivateFile.h"
#include "engine/files/SysFileParts.h"
#include "engine/support/errors/ErrorCodes.h"

#include <cerrno>
#include <cstdio>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <linux/magic.h>
#include <optional>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>
#include <tuple>
#include <unistd.h>
#include <utility>

namespace kartei {

namespace {

static_assert(sizeof(off_t) == 8);

const int MaxAttempts = 10; // to open a file that others rename, delete or create meanwhile

bool SetErrnoAndFail(int error) {
    errno = error;
    return false;
}

// A file handle that closes itself unless it is released. Closing doesn't change errno.
class TOpenedFile {
public:
    explicit TOpenedFile(int file = -1) : FFile(file) {}
    TOpenedFile(TOpenedFile&& other) : FFile(other.Release()) {}
    ~TOpenedFile() {
        const int error = errno;
        if (FFile >= 0) close(FFile);
        errno = error;
    }

    explicit operator bool() const { return FFile >= 0; }
    int Get() const { return FFile; }
    int Release() { return std::exchange(FFile, -1); }

private:
    int FFile;
};

std::string FolderOf(const std::string& path) {
    const std::string folder = ExtractFilePath(path);
    return folder.empty() ? "." : folder;
}

bool StatOnServer(int file, const std::string& path, int flags, struct statx& info) {
    return statx(file, path.c_str(), flags | AT_STATX_FORCE_SYNC, STATX_BASIC_STATS, &info) == 0;
}

// Asks the server of a network folder whether the file exists, since cached names may be outdated.
// Asks for the folder first: an NFS client drops cached names only when the folder has changed.
// Doesn't follow links: otherwise, an SMB client wouldn't ask again for a missing file.
bool RefreshNameInSystemCache(const std::string& path, struct statx& info) {
    StatOnServer(AT_FDCWD, FolderOf(path), 0, info);
    return StatOnServer(AT_FDCWD, path, AT_SYMLINK_NOFOLLOW, info);
}

void RefreshNameInSystemCache(const std::string& path) {
    struct statx info;
    RefreshNameInSystemCache(path, info);
}

enum TProtocol { Local, NFS, SMB };

TProtocol ProtocolOf(const std::string& folder) {
    struct statfs info;
    // Treat a folder that doesn't answer as a network folder, since it may be one.
    if (statfs(folder.c_str(), &info) != 0)
        return SysErrorToEngineError(errno) == KARTEI_OSUNKNOWN ? SMB : Local;
    const auto type = static_cast<std::uint32_t>(info.f_type);
    if (type == CIFS_SUPER_MAGIC || type == SMB2_SUPER_MAGIC) return SMB;
    return type == NFS_SUPER_MAGIC ? NFS : Local;
}

// Opens a file with its own handle on the file server. Users who share a handle lose their locks
// when one of them closes the file.
TOpenedFile OpenOwnHandle(const std::string& path, int flags) {
    const TProtocol protocol = ProtocolOf(FolderOf(path));
    flags |= O_CLOEXEC;
    // If a file is opened twice in a row with the same flags, an SMB client reuses the first
    // handle. Then one user who closes the file releases the other's locks, too. To get a new
    // handle, opens the file with other flags in between.
    const bool needsOther = protocol == SMB && !(flags & O_EXCL);
    const TOpenedFile other(needsOther ? open(path.c_str(), flags) : -1);
    if (needsOther && !other) return TOpenedFile();
    return TOpenedFile(open(path.c_str(), flags | (protocol == Local ? 0 : O_DIRECT), 0666));
}

bool SetLock(int file, short type, std::int64_t offset, std::int64_t length) {
    struct flock lock = {};
    lock.l_type = type;
    lock.l_whence = SEEK_SET;
    lock.l_start = offset;
    lock.l_len = length;
    while (fcntl(file, F_OFD_SETLK, &lock) != 0) {
        if (errno != EINTR)
            return errno == EAGAIN || errno == EACCES ? SetErrnoAndFail(EBUSY) : false;
    }
    return true;
}

bool OthersHoldLock(int file, std::int64_t offset, std::int64_t length) {
    struct flock lock = {};
    lock.l_type = F_WRLCK;
    lock.l_whence = SEEK_SET;
    lock.l_start = offset;
    lock.l_len = length;
    return fcntl(file, F_OFD_GETLK, &lock) != 0 || lock.l_type != F_UNLCK;
}

bool LockExclusively(int file, std::int64_t offset, std::int64_t length) {
    if (SetLock(file, F_WRLCK, offset, length)) return true;
    if (errno != EBADF) return false;
    // A file that is opened for reading can't be locked exclusively. So take a shared lock, and
    // give it up if others hold a lock too. If two users try at once, at least one gives up.
    if (!SetLock(file, F_RDLCK, offset, length)) return false;
    if (!OthersHoldLock(file, offset, length)) return true;
    SetLock(file, F_UNLCK, offset, length);
    return SetErrnoAndFail(EBUSY);
}

bool LockOpenByte(int file, bool exclusive) {
    return exclusive ? LockExclusively(file, SysOpenByte, 1)
                     : SetLock(file, F_RDLCK, SysOpenByte, 1);
}

// Returns false if the file was renamed, deleted or replaced before its lock was taken.
bool IsStillNamed(int file, const std::string& path) {
    struct statx name;
    const bool isKnown = RefreshNameInSystemCache(path, name) && !S_ISLNK(name.stx_mode);
    struct stat opened, named;
    if (fstat(file, &opened) != 0) return false;
    if (isKnown && opened.st_ino == name.stx_ino &&
        opened.st_dev == makedev(name.stx_dev_major, name.stx_dev_minor))
        return true;
    return stat(path.c_str(), &named) == 0 && opened.st_ino == named.st_ino &&
           opened.st_dev == named.st_dev;
}

bool IsPlainFile(int file) {
    struct stat info;
    return fstat(file, &info) == 0 && (S_ISREG(info.st_mode) || SetErrnoAndFail(EACCES));
}

TOpenedFile Open(const std::string& path, int access, bool exclusive) {
    for (int attempt = 1;; ++attempt) {
        TOpenedFile file = OpenOwnHandle(path, access);
        if (!file || !IsPlainFile(file.Get()) || !LockOpenByte(file.Get(), exclusive)) {
            if (errno != ESTALE || attempt == MaxAttempts) return TOpenedFile();
            RefreshNameInSystemCache(path); // another PC has deleted the file
        } else if (IsStillNamed(file.Get(), path) || attempt == MaxAttempts) {
            return file;
        }
    }
}

// Opens the file and keeps others from opening it, which needs the right to write. If this right is
// missing, opens the file for reading, and others can still open it.
TOpenedFile OpenToRenameOrDelete(const std::string& path) {
    TOpenedFile file = Open(path, O_RDWR, true);
    const bool needsRight = !file && (errno == EACCES || errno == EROFS);
    return needsRight ? Open(path, O_RDONLY, true) : std::move(file);
}

bool IsMarkedReadOnly(const struct stat& info) {
    return !(info.st_mode & (S_IWUSR | S_IWGRP | S_IWOTH));
}

bool IsMarkedReadOnly(const std::string& path) {
    struct stat info;
    return stat(path.c_str(), &info) == 0 && IsMarkedReadOnly(info);
}

// What MoveWithoutReplacing() does on disks without RENAME_NOREPLACE. SecondName gives the file the
// new name and then removes the old one. This always notices an existing file, but a crash can
// leave both names. LookFirst first checks whether the new name exists.
enum TFallback { SecondName, LookFirst };

bool MoveWithoutReplacing(const std::string& path, const std::string& newPath, TFallback fallback) {
    if (renameat2(AT_FDCWD, path.c_str(), AT_FDCWD, newPath.c_str(), RENAME_NOREPLACE) == 0) {
        return true;
    }
    if (errno != EINVAL && errno != ENOSYS) return false;
    if (fallback == SecondName) {
        if (link(path.c_str(), newPath.c_str()) == 0) return unlink(path.c_str()) == 0;
        if (errno == EEXIST) return false;
    }
    if (access(newPath.c_str(), F_OK) == 0) return SetErrnoAndFail(EEXIST);
    return rename(path.c_str(), newPath.c_str()) == 0;
}

// Locks the file before it gets its final name, so that nobody else can open it first.
TOpenedFile CreateNew(const std::string& path) {
    const std::string newPath = path + ".~" + RandomDigits();
    {
        TOpenedFile file = OpenOwnHandle(newPath, O_RDWR | O_CREAT | O_EXCL);
        if (file && LockOpenByte(file.Get(), true) &&
            MoveWithoutReplacing(newPath, path, SecondName))
            return file;
    } // closes the file, since some disks can't delete open files
    const int error = errno;
    unlink(newPath.c_str());
    errno = error;
    return TOpenedFile();
}

bool MoveByCopy(int file, const std::string& path, const std::string& newPath) {
    const TOpenedFile target = CreateNew(newPath);
    if (!target) return false;
    char buffer[65536];
    std::int64_t position = 0;
    int count = 0;
    do {
        count = SysReadFile(file, position, buffer, sizeof buffer);
        if (count < 0 || SysWriteFile(target.Get(), position, buffer, count) < 0) break;
        position += count;
    } while (count > 0);
    if (count == 0 && SysFlushFile(target.Get()) && unlink(path.c_str()) == 0) return true;
    const int error = errno;
    unlink(newPath.c_str());
    return SetErrnoAndFail(error);
}

// Returns the folder's entry that has this name in any letter case, or else the name itself.
std::string NameAsOnDisk(const std::string& folder, const std::string& name) {
    DIR* const entries = opendir(folder.empty() ? "." : folder.c_str());
    if (!entries) return name;
    const std::string key = FileNameKey(name);
    std::string found;
    while (const dirent* entry = readdir(entries)) {
        if (FileNameKey(entry->d_name) != key) continue;
        if (found.empty() || entry->d_name < found) found = entry->d_name;
    }
    closedir(entries);
    return found.empty() ? name : found;
}

std::string SpellPathAsOnDisk(const std::string& wanted) {
    if (wanted.empty() || access(wanted.c_str(), F_OK) == 0) return wanted;
    const std::size_t end = wanted.find_last_not_of('/') + 1;
    if (end == 0 || (errno != ENOENT && errno != ENOTDIR)) return wanted;
    const std::size_t start = wanted.rfind('/', end - 1) + 1;
    const std::string folder = SpellPathAsOnDisk(wanted.substr(0, start));
    return folder + NameAsOnDisk(folder, wanted.substr(start, end - start)) + wanted.substr(end);
}

// Like PathAsOnDisk(), but doesn't rely on cached names, which may include a deleted file.
std::string UncachedPathAsOnDisk(const std::string& path) {
    const std::string wanted = BackToForwardSlashes(path);
    RefreshNameInSystemCache(wanted);
    return SpellPathAsOnDisk(wanted);
}

const mode_t ReadAndWrite = S_IRUSR | S_IWUSR | S_IRGRP | S_IWGRP | S_IROTH | S_IWOTH;

// Returns the owner and group of the first file, and each access right that any of the files has.
std::optional<struct stat> MergedRightsOf(const std::vector<std::string>& names) {
    std::optional<struct stat> rights;
    for (const std::string& name : names) {
        struct stat info;
        if (lstat(PathAsOnDisk(name).c_str(), &info) != 0) continue;
        if (!S_ISREG(info.st_mode)) continue;
        if (!rights) rights = info;
        rights->st_mode |= info.st_mode;
    }
    return rights;
}

} // namespace

std::string PathAsOnDisk(const std::string& path) {
    const std::string wanted = BackToForwardSlashes(path);
    return access(wanted.c_str(), F_OK) == 0 ? wanted : UncachedPathAsOnDisk(wanted);
}

TSysFile SysOpenFile(const std::string& name, bool readOnly, bool exclusive, bool, bool) {
    return Open(PathAsOnDisk(name), readOnly ? O_RDONLY : O_RDWR, exclusive).Release();
}

TSysFile SysCreateFile(const std::string& name, bool, bool) {
    const std::string path = PathAsOnDisk(name);
    for (int attempt = 1; attempt <= MaxAttempts; ++attempt) {
        TOpenedFile existing = Open(path, O_RDWR, true);
        if (existing) {
            if (IsMarkedReadOnly(path)) return SetErrnoAndFail(EACCES), InvalidSysFile;
            return ftruncate(existing.Get(), 0) == 0 ? existing.Release() : InvalidSysFile;
        }
        if (errno != ENOENT) break;
        TOpenedFile created = CreateNew(path);
        if (created || errno != EEXIST) return created.Release();
    }
    return InvalidSysFile;
}

TSysFile SysCreatePrivateFile(const std::string& name) {
    return open(name.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, S_IRUSR | S_IWUSR);
}

bool SysCloseFile(TSysFile file) {
    return close(static_cast<int>(file)) == 0;
}

int SysReadFile(TSysFile file, std::int64_t position, void* buffer, int count) {
    int done = 0;
    while (done < count) {
        const ssize_t bytes = pread(static_cast<int>(file), static_cast<char*>(buffer) + done,
                                    count - done, position + done);
        if (bytes == 0 || (bytes < 0 && errno == ENODATA)) break;
        if (bytes > 0)
            done += static_cast<int>(bytes);
        else if (errno != EINTR)
            return -1;
    }
    return done;
}

int SysWriteFile(TSysFile file, std::int64_t position, const void* buffer, int count) {
    int done = 0;
    while (done < count) {
        const ssize_t bytes =
            pwrite(static_cast<int>(file), static_cast<const char*>(buffer) + done, count - done,
                   position + done);
        if (bytes >= 0)
            done += static_cast<int>(bytes);
        else if (errno != EINTR)
            return -1;
    }
    return done;
}

std::int64_t SysFileSize(TSysFile file) {
    struct statx info;
    if (!StatOnServer(static_cast<int>(file), "", AT_EMPTY_PATH, info)) return -1;
    const auto size = static_cast<std::int64_t>(info.stx_size);
    if (!(fcntl(static_cast<int>(file), F_GETFL) & O_DIRECT)) return size;

    // If another PC has shortened a file that is open for writing here, the SMB client still
    // reports the old size. So search for the end by reading single bytes.
    std::int64_t minimum = 0, maximum = size;
    for (std::int64_t length = size; minimum < maximum;
         length = maximum - (maximum - minimum) / 2) {
        char last;
        const int count = SysReadFile(file, length - 1, &last, 1);
        if (count < 0) return -1;
        if (count > 0)
            minimum = length;
        else
            maximum = length - 1;
    }
    return minimum;
}

bool SysTruncateFile(TSysFile file, std::int64_t size) {
    return ftruncate(static_cast<int>(file), size) == 0;
}

bool SysFlushFile(TSysFile file) {
    // After a program was killed while writing, the SMB client reports an error to the next flush,
    // so flush again. The error's number is internal to the kernel.
    const int restartError = 512;
    for (int attempt = 1; fsync(static_cast<int>(file)) != 0; ++attempt) {
        if (errno == EINVAL) break; // the file system has nothing to flush
        if ((errno != EINTR && errno != restartError) || attempt == MaxAttempts) return false;
    }
    return true;
}

bool SysIsReplaced(TSysFile file, const std::string& name) {
    const int own = static_cast<int>(file);
    struct statx info;
    if (statx(own, "", AT_EMPTY_PATH | AT_STATX_DONT_SYNC, STATX_NLINK, &info) != 0) return false;
    // Some file systems always report 0 links, so also check whether the file still has its name.
    return info.stx_nlink == 0 && !IsStillNamed(own, PathAsOnDisk(name)) &&
           !SetErrnoAndFail(ESTALE);
}

bool SysIsDiskPulledOut(TSysFile file, const std::string& name) {
    struct stat opened, named;
    return fstat(static_cast<int>(file), &opened) != 0 ||
           stat(PathAsOnDisk(name).c_str(), &named) != 0 || opened.st_dev != named.st_dev;
}

bool SysLockFile(TSysFile file, std::int64_t offset, std::int64_t length) {
    return LockExclusively(static_cast<int>(file), offset, length);
}

bool SysUnlockFile(TSysFile file, std::int64_t offset, std::int64_t length) {
    return SetLock(static_cast<int>(file), F_UNLCK, offset, length);
}

bool SysFileExists(const std::string& name) {
    struct stat info;
    return stat(UncachedPathAsOnDisk(name).c_str(), &info) == 0 &&
           (!S_ISDIR(info.st_mode) || SetErrnoAndFail(ENOENT));
}

int SysFileReadOnly(const std::string& name) {
    struct stat info;
    if (stat(BackToForwardSlashes(name).c_str(), &info) != 0 &&
        stat(UncachedPathAsOnDisk(name).c_str(), &info) != 0)
        return -1;
    return IsMarkedReadOnly(info) ? 1 : 0;
}

bool SysDeleteFile(const std::string& name) {
    const std::string path = PathAsOnDisk(name);
    const TOpenedFile file = OpenToRenameOrDelete(path);
    if (!file) return false;
    return IsMarkedReadOnly(path) ? SetErrnoAndFail(EACCES) : unlink(path.c_str()) == 0;
}

bool SysRenameFile(const std::string& name, const std::string& newName) {
    const std::string path = PathAsOnDisk(name);
    const std::string found = UncachedPathAsOnDisk(newName);
    const TOpenedFile file = OpenToRenameOrDelete(path);
    if (!file) return false;
    if (found == path) { // differs at most in letter case
        const std::string newPath = ExtractFilePath(path) + ExtractFileName(newName);
        return rename(path.c_str(), newPath.c_str()) == 0;
    }
    if (access(found.c_str(), F_OK) == 0) return SetErrnoAndFail(EEXIST);
    return MoveWithoutReplacing(path, found, LookFirst) ||
           (errno == EXDEV && MoveByCopy(file.Get(), path, found));
}

std::vector<std::string> SysFileNames(const std::string& folder) {
    namespace fs = std::filesystem;
    std::vector<std::string> names;
    std::error_code error, ignored;
    for (fs::directory_iterator i(folder.empty() ? "." : folder, error), end; !error && i != end;
         i.increment(error)) {
        std::string name = i->path().filename();
        if (!name.starts_with('.') && i->is_regular_file(ignored)) names.push_back(std::move(name));
    }
    return names;
}

bool SysRenameAndReplace(const std::string& name, const std::string& newName) {
    return rename(name.c_str(), PathAsOnDisk(newName).c_str()) == 0;
}

bool SysFlushFolder(const std::string& folder) {
    const TOpenedFile file(open(PathAsOnDisk(folder).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    // Users who may not list a folder can't flush it, which isn't an error.
    return file ? SysFlushFile(file.Get()) : errno == EACCES;
}

bool SysIsOnNetwork(const std::string& folder) {
    return ProtocolOf(PathAsOnDisk(folder)) != Local;
}

void SysCopyMergedRights(const std::string& name, const std::vector<std::string>& models,
                         bool keepOwnRights) {
    const std::optional<struct stat> rights = MergedRightsOf(models);
    if (!rights) return;
    // Refuses symbolic and hard links, through which another user could make this program change a
    // foreign file's rights.
    const TOpenedFile file(open(PathAsOnDisk(name).c_str(), O_RDWR | O_NOFOLLOW | O_CLOEXEC));
    struct stat own;
    if (!file || fstat(file.Get(), &own) != 0 || own.st_nlink != 1) return;

    const mode_t mode =
        (rights->st_mode | S_IRUSR | S_IWUSR | (keepOwnRights ? own.st_mode : 0)) & ReadAndWrite;
    if (mode != (own.st_mode & ReadAndWrite)) fchmod(file.Get(), mode);
    const uid_t owner = geteuid() == 0 ? rights->st_uid : own.st_uid; // only root can change owners
    const bool isGroupChosen = keepOwnRights && (own.st_mode & S_IWGRP);
    const gid_t group = isGroupChosen ? own.st_gid : rights->st_gid;
    if (owner != own.st_uid || group != own.st_gid) std::ignore = fchown(file.Get(), owner, group);
}

bool SysFolderAnswers(TFolderAnswer& folder) {
    return folder.Answers() || SetErrnoAndFail(ETIMEDOUT);
}

int SysLastError() {
    return errno;
}

bool SysIsInUse(int systemError) {
    return systemError == EBUSY;
}

TKarteiErrorCode SysErrorToEngineError(int systemError) {
    switch (systemError) {
    case ENOENT:
    case ENOTDIR:
        return KARTEI_OSENOENT;
    case EMFILE:
    case ENFILE:
        return KARTEI_OSEMFILE;
    case EACCES:
    case EPERM:
    case EEXIST:
    case EISDIR:
    case EBUSY:
    case ETXTBSY:
    case EROFS:
        return KARTEI_OSEACCES;
    case EBADF:
        return KARTEI_OSEBADF;
    case ENOMEM:
        return KARTEI_OSENOMEM;
    case ENODEV:
    case ENXIO:
        return KARTEI_OSENODEV;
    case EXDEV:
        return KARTEI_OSENOTSAM;
    default:
        return KARTEI_OSUNKNOWN;
    }
}

} // namespace kartei
