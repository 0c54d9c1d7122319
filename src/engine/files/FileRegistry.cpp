#include "engine/files/FileRegistry.h"

#include "base/Text.h"
#include "engine/support/errors/EngineError.h"
#include "engine/support/text/TextRoutines.h"

namespace kartei {

namespace {

std::shared_ptr<TKarteiFile> MakeFile(const std::string& name, bool inMemory) {
    const std::string path(TrimText(name));
    if (inMemory) return std::make_shared<TKarteiMemoryFile>(path);
    return std::make_shared<TKarteiPhysicalFile>(path);
}

void SetMode(TKarteiFile& file, const TKarteiFileRegistry::TOpenMode& mode) {
    file.Exclusive = mode.Exclusive;
    file.Temporary = mode.Temporary;
    file.Hidden = mode.Hidden;
}

bool FolderAnswers(const std::string& name) {
    return SysFolderAnswers(TFolderAnswer::Of(name));
}

} // namespace

TKarteiFileRegistry::TFilePtr TKarteiFileRegistry::TFileList::Find(const std::string& name) const {
    const auto found = Files.find(FileNameKey(name));
    return found == Files.end() ? nullptr : found->second;
}

bool TKarteiFileRegistry::FileExists(const std::string& name, bool inMemory) {
    if (!inMemory) {
        if (FolderAnswers(name) && SysFileExists(name)) return true;
        if (SysErrorToEngineError(SysLastError()) != KARTEI_OSUNKNOWN) return false;
        OSError();
        RaiseError(KARTEI_OSUNKNOWN, {.TableName = Utf8ToAnsi(name)});
    }
    const std::lock_guard lock(FMemoryFiles.Section);
    return FMemoryFiles.Find(name) != nullptr;
}

std::vector<std::string> TKarteiFileRegistry::GetFileNames(const std::string& mask, bool inMemory,
                                                           bool includePath,
                                                           bool includeExtensions) {
    if (!inMemory) return ListFileNames(mask, includeExtensions);
    const std::string pattern = FileNameKey(mask);
    std::vector<std::string> names;
    const std::lock_guard lock(FMemoryFiles.Section);
    for (const auto& [key, file] : FMemoryFiles.Files) {
        if (!WildcardMatch(key, pattern, false, 0, true)) continue;
        std::string name = includePath ? file->FileName : ExtractFileName(file->FileName);
        names.push_back(includeExtensions ? name : RemoveFileExtension(name));
    }
    return names;
}

std::string TKarteiFileRegistry::GetTempFileName(const std::string& folder,
                                                 const std::string& extension, bool inMemory) {
    for (;;) {
        const std::string name = AddTrailingSlash(folder) + RandomDigits() + extension;
        if (!FileExists(name, inMemory)) return name;
    }
}

int TKarteiFileRegistry::OpenFile(const std::string& name, const TOpenMode& mode, TFilePtr& file) {
    TFileList& list = List(mode.InMemory);
    const std::lock_guard lock(list.Section);
    TFilePtr found = list.Find(name);
    if (!found) {
        if (mode.InMemory) return KARTEI_OSENOENT;
        found = MakeFile(name, false);
    }
    if (found->UseCount() == 0)
        SetMode(*found, mode);
    else if ((found->Exclusive || mode.Exclusive) && !mode.IgnoresExclusive)
        return KARTEI_OSEACCES;
    if (const int error = found->Open()) return error;
    list.Files[FileNameKey(name)] = found;
    file = std::move(found);
    return 0;
}

int TKarteiFileRegistry::CreateFile(const std::string& name, const TOpenMode& mode,
                                    TFilePtr& file) {
    TFileList& list = List(mode.InMemory);
    const std::lock_guard lock(list.Section);
    TFilePtr found = list.Find(name);
    if (!found) found = MakeFile(name, mode.InMemory);
    if (found->UseCount() > 0) return KARTEI_OSEACCES;
    SetMode(*found, mode);
    found->Exclusive = true;
    if (const int error = found->CreateNew()) return error;
    list.Files[FileNameKey(name)] = found;
    file = std::move(found);
    return 0;
}

void TKarteiFileRegistry::CloseFile(const TFilePtr& file) {
    const bool inMemory = dynamic_cast<TKarteiMemoryFile*>(file.get());
    TFileList& list = List(inMemory);
    const std::lock_guard lock(list.Section);
    file->Close();
    if (file->UseCount() > 0 || (inMemory && !file->Temporary)) return;
    // After Clear(), another file may have this name. Leave that file in the list.
    if (list.Find(file->FileName) != file) return;
    list.Files.erase(FileNameKey(file->FileName));
    if (inMemory || !file->Temporary) return;
    TFolderAnswer::Of(file->FileName).RunWhenAnswering([name = file->FileName] {
        SysDeleteFile(name);
    });
}

int TKarteiFileRegistry::RenameFile(const std::string& name, bool inMemory,
                                    const std::string& newName) {
    TFileList& list = List(inMemory);
    const std::lock_guard lock(list.Section);
    const TFilePtr file = list.Find(name);
    const TFilePtr other = list.Find(newName);
    if ((other && other != file) || (file && file->UseCount() > 0)) return KARTEI_OSEACCES;
    if (!inMemory) return FolderAnswers(name) && SysRenameFile(name, newName) ? 0 : OSError();
    if (!file) return KARTEI_OSENOENT;
    list.Files.erase(FileNameKey(name));
    file->FileName = TrimText(newName);
    list.Files[FileNameKey(newName)] = file;
    return 0;
}

int TKarteiFileRegistry::DeleteFile(const std::string& name, bool inMemory) {
    TFileList& list = List(inMemory);
    const std::lock_guard lock(list.Section);
    const TFilePtr file = list.Find(name);
    if (file && file->UseCount() > 0) return KARTEI_OSEACCES;
    if (!inMemory) return FolderAnswers(name) && SysDeleteFile(name) ? 0 : OSError();
    return list.Files.erase(FileNameKey(name)) > 0 ? 0 : KARTEI_OSENOENT;
}

TKarteiPhysicalFile::TState TKarteiFileRegistry::ProbeOpenFiles() {
    const std::lock_guard lock(FPhysicalFiles.Section);
    // The folder of the last file that couldn't be read. Skips its other files: each attempt may
    // take long.
    std::string away;
    for (const auto& [key, file] : FPhysicalFiles.Files) {
        const std::string folder = ExtractFilePath(file->FileName);
        if (!away.empty() && folder == away) continue;
        const auto state = static_cast<TKarteiPhysicalFile&>(*file).ProbeHandle();
        if (state == TKarteiPhysicalFile::Dead) return state;
        if (state == TKarteiPhysicalFile::Away) away = folder;
    }
    return away.empty() ? TKarteiPhysicalFile::Fine : TKarteiPhysicalFile::Away;
}

void TKarteiFileRegistry::Clear() {
    for (TFileList* list : {&FPhysicalFiles, &FMemoryFiles}) {
        const std::lock_guard lock(list->Section);
        list->Files.clear();
    }
}

} // namespace kartei
