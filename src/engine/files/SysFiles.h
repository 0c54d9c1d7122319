// The thin layer between the engine and the system's files.
//
// Names are UTF-8, and letter case makes no difference. The functions don't throw: on failure they
// return false, -1 or InvalidSysFile, and SysLastError() returns the reason.
//
// Files are shared as on Windows, also between PCs and systems: a file that is open anywhere can't
// be created anew, renamed, deleted or opened exclusively.
#pragma once

#include "base/FolderAnswer.h"
#include "engine/files/PathNames.h"
#include "engine/support/errors/ErrorCodes.h"

#include <cstdint>
#include <string>
#include <vector>

namespace kartei {

using TSysFile = std::intptr_t;
const TSysFile InvalidSysFile = -1;

TSysFile SysOpenFile(const std::string& name, bool readOnly, bool exclusive, bool temporary = false,
                     bool hidden = false);
// Creates the file or empties an existing one, and opens it exclusively.
TSysFile SysCreateFile(const std::string& name, bool temporary = false, bool hidden = false);
bool SysCloseFile(TSysFile file);

// Return the number of bytes read or written: less than `count` only at the end of the file, -1 if
// the system fails.
int SysReadFile(TSysFile file, std::int64_t position, void* buffer, int count);
int SysWriteFile(TSysFile file, std::int64_t position, const void* buffer, int count);
std::int64_t SysFileSize(TSysFile file);
bool SysTruncateFile(TSysFile file, std::int64_t size);
bool SysFlushFile(TSysFile file);
// Returns whether the open file was deleted or replaced, for example by a program that synchronises
// folders. Everything written to the file is lost then.
bool SysIsReplaced(TSysFile file, const std::string& name);
// Returns whether the file's disk was pulled out, even if it is in again. Linux still answers reads
// of the open file from its cache.
bool SysIsDiskPulledOut(TSysFile file, const std::string& name);

// Locks a range of bytes against all other users of the file. Never waits. Ranges may reach up to
// 2^63 - 2, but must not include SysOpenByte. Ranges of one handle must not overlap, and only
// locked ranges may be unlocked; TKarteiFile ensures this.
bool SysLockFile(TSysFile file, std::int64_t offset, std::int64_t length);
bool SysUnlockFile(TSysFile file, std::int64_t offset, std::int64_t length);

// Each user of a file locks this byte while the file is open. It isn't the last possible byte:
// there, programs on a Samba server wouldn't see the locks of other PCs.
const std::int64_t SysOpenByte = std::int64_t{1} << 62;

bool SysFileExists(const std::string& name);  // false for a folder
int SysFileReadOnly(const std::string& name); // 1 marked read-only, 0 not, -1 missing
bool SysDeleteFile(const std::string& name);
bool SysRenameFile(const std::string& name, const std::string& newName); // never replaces a file
bool SysFlushFolder(const std::string& folder); // writes the folder's list of files to the disk
bool SysIsOnNetwork(const std::string& folder);

// Gives the file each access right that any file in `models` has. With keepOwnRights, it also keeps
// its present rights. Changes only what the system allows this user to change.
void SysCopyMergedRights(const std::string& name, const std::vector<std::string>& models,
                         bool keepOwnRights);

// Returns the path with the letter case that it has on disk, or unchanged if it doesn't exist.
std::string PathAsOnDisk(const std::string& path);
// Returns the names, without the folder, of the files that match, except hidden ones. The last part
// of `mask` may contain "*".
std::vector<std::string> ListFileNames(const std::string& mask, bool withExtensions);
std::vector<std::string> ListFilePaths(const std::string& mask); // the same, with the folder

// Call this before system calls that would hang if the folder doesn't answer. Returns false after a
// time-out, and sets SysLastError().
bool SysFolderAnswers(TFolderAnswer& folder);

int SysLastError(); // the calling thread's
TKarteiErrorCode SysErrorToEngineError(int systemError);
// Passes the thread's last system error to the next RaiseError(), and returns the engine's code for
// it.
TKarteiErrorCode OSError();
bool SysIsInUse(int systemError); // the file or range is in use, but may soon be free

std::string SysCurrentDir();
std::string SysTempDir(); // both end with "/"

} // namespace kartei
