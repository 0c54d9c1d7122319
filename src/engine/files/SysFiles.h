// The thin layer between the engine and the system's files, the same on Windows and elsewhere.
//
// Names are UTF-8 and found whatever their letter case. Nothing raises: a failure gives false, -1
// or InvalidSysFile, and SysLastError tells why. Files have no position; every read and write names
// its own.
//
// Openers on all PCs keep each other out as on Windows: a file that anybody has open can't be
// created anew, renamed, deleted or opened exclusively.
#pragma once

#include "base/FolderAnswer.h"
#include "engine/files/PathNames.h"

#include <cstdint>
#include <string>
#include <vector>

namespace kartei {

using TSysFile = std::intptr_t;
const TSysFile InvalidSysFile = -1;

TSysFile SysOpenFile(const std::string& name, bool readOnly, bool exclusive, bool temporary = false,
                     bool hidden = false);
// Replaces an existing file, and has the new one exclusively.
TSysFile SysCreateFile(const std::string& name, bool temporary = false, bool hidden = false);
bool SysCloseFile(TSysFile file);

// The bytes moved, fewer only at the end of the file; -1 when the system fails.
int SysReadFile(TSysFile file, std::int64_t position, void* buffer, int count);
int SysWriteFile(TSysFile file, std::int64_t position, const void* buffer, int count);
std::int64_t SysFileSize(TSysFile file);
bool SysTruncateFile(TSysFile file, std::int64_t size);
bool SysFlushFile(TSysFile file);
// Another file has the name by now, or none: what is written here is lost. A service that keeps the
// folders of two PCs alike does that. Asks no server. Windows lets nobody replace an open file.
bool SysIsReplaced(TSysFile file, const std::string& name);

// Locks a range of bytes against all other openers without ever waiting. Ranges may lie anywhere up
// to 2^63 - 2, but not on SysOpenByte. Ranges locked through the same handle must not overlap, and
// only what was locked may be unlocked: TKarteiFile sees to all this, since not every system does.
bool SysLockFile(TSysFile file, std::int64_t offset, std::int64_t length);
bool SysUnlockFile(TSysFile file, std::int64_t offset, std::int64_t length);

// Belongs to the opening of files. Not the very last one: a lock there that comes through Samba is
// not seen by programs on the server itself.
const std::int64_t SysOpenByte = std::int64_t{1} << 62;

bool SysFileExists(const std::string& name);  // false for a folder
int SysFileReadOnly(const std::string& name); // 1 marked read-only, 0 not, -1 missing
bool SysDeleteFile(const std::string& name);
bool SysRenameFile(const std::string& name, const std::string& newName); // never replaces a file
bool SysFlushFolder(const std::string& folder); // the names in it, on to the disk itself
bool SysIsOnNetwork(const std::string& folder);

// Whoever may read or write one of the models may do so with the file, and with keepOwn also those
// who may now. As far as the system lets this user change that; without models nothing happens.
void SysTakeRights(const std::string& name, const std::vector<std::string>& models, bool keepOwn);

// The path as it stands on disk when it differs only in letter case, else unchanged.
std::string FindPath(const std::string& path);
// Names, without the folder, of the files that match the last part of the mask ("*" stands for any
// run of letters); hidden ones are left out.
std::vector<std::string> ListFileNames(const std::string& mask, bool withExtensions);
std::vector<std::string> ListFilePaths(const std::string& mask); // the same, with the folder

// Before a call that would hang where nobody answers. SysLastError tells of a time-out then.
bool SysAnswers(TFolderAnswer& folder);

int SysLastError(); // the calling thread's
int SysErrorToEngineError(int systemError);
// Notes the calling thread's last system error for the next RaiseError and returns its engine code.
int OSError();
bool SysIsInUse(int systemError); // others have the file or the range: it may soon be free

std::string SysCurrentDir();
std::string SysTempDir(); // both end with "/"

} // namespace kartei
