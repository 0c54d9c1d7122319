#include "platform/Help.h"

#include "platform/Files.h"

#include <QDir>
#include <QFileInfo>

#ifdef Q_OS_WIN
#include <windows.h>
#endif

namespace {

#ifdef Q_OS_WIN
// The viewer's window stays open beside the program until it is closed or the program ends.
bool OpenViewer(const QString& fileName, int page) {
    using THtmlHelp = HWND(WINAPI*)(HWND, LPCWSTR, UINT, DWORD_PTR);
    constexpr UINT showPageByNumber = 0x000F;
    static const HMODULE viewer = LoadLibraryW(L"hhctrl.ocx");
    if (!viewer) return false;
    const auto open =
        reinterpret_cast<THtmlHelp>(reinterpret_cast<void*>(GetProcAddress(viewer, "HtmlHelpW")));
    const QString path = QDir::toNativeSeparators(fileName);
    return open && open(GetDesktopWindow(), reinterpret_cast<LPCWSTR>(path.utf16()),
                        showPageByNumber, static_cast<DWORD_PTR>(page));
}
#else
bool OpenViewer(const QString&, int) {
    return false;
}
#endif

} // namespace

void ShowHelpPage(const QString& fileName, int page) {
    const QString path = FindPath(fileName);
    if (!QFileInfo::exists(path) || !OpenViewer(path, page)) {
        throw EFileError("Hilfe-Datei wurde nicht gefunden", fileName);
    }
}
