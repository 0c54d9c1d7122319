/*
 * Drives a display board through a library that is loaded at run time and can be exchanged while
 * windows are using it. LoadDisplayDriver looks up the entry points by name, and the Display
 * functions convert their arguments and call them through CallDriver. If an entry is missing, the
 * call does nothing, so callers need not ask whether a driver is loaded. TBoardConnection counts
 * its holders, so that a new library is initialized as often as the old one was. All of this
 * shares the one TDriver object.
 */
#include "speaker/board/OLSpDisplayDriv.h"

#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "platform/system/Library.h"
#include "platform/system/LoadedLibrary.h"
#include "tables/dataset/AnsiText.h"

namespace {

// ReplaceLibrary looks up these names only. A name that is called but not listed here stays null,
// and its calls are silently skipped.
constexpr const char* EntryNames[]{"InitDevice",
                                   "CloseDevice",
                                   "ShowClockTime",
                                   "StartClockTime",
                                   "ClearClock",
                                   "DrawDisplay",
                                   "ClearDisplay",
                                   "ShowDescription",
                                   "ShowRunner",
                                   "ShowRunnerTime",
                                   "StartRunnerTime",
                                   "StopRunnerTime",
                                   "ShowRunnerPlace",
                                   "ShowFinishedNumber",
                                   "ShowNexttoBeatRunner",
                                   "ShowLeadingRunner",
                                   "ShowRunnerPrewarning",
                                   "ShowList",
                                   "ShowCurrentList",
                                   "ClearList",
                                   "ListPgUp",
                                   "ListPgDn"};

struct TDriver {
    TLoadedLibrary Library;
    // The keys don't own their text, so names must be string literals, which live as long as the
    // program.
    std::map<std::string_view, QFunctionPointer> Entries;
    // The number of connections now held, counted even if no library is loaded.
    int Holders = 0;
    int Number = 0;
};

TDriver& Driver() {
    static TDriver driver;
    return driver;
}

// Returns the name in the system's encoding, so that the library can open the file.
std::string FileName(const QString& fileName) {
    // The result is a std::string, which the EncodeArgument template passes on unchanged. A
    // QString would go through ToAnsi instead.
    return QFile::encodeName(ToSystemPath(fileName)).toStdString();
}

std::string EncodeArgument(const QString& text) {
    return ToAnsi(text);
}

template <class Value>
Value EncodeArgument(const Value& value) {
    return value;
}

const char* ToDriverArgument(const std::string& text) {
    // The pointer is valid only until the driver call returns, when the temporary string is
    // destroyed. A driver that needs the text longer must copy it.
    return text.c_str();
}

quint8 ToDriverArgument(quint8 byte) {
    return byte;
}

// Derives the function's type from the arguments: text becomes const char*, a byte stays quint8.
// DisplayShowDescription thus calls a function taking three const char* and one quint8. The
// compiler can't compare this with the library, so number, order and types must match its function
// exactly.
template <class... Args>
void CallDriver(const char* name, const Args&... args) {
    const QFunctionPointer entry = Driver().Entries[name];
    if (!entry) return;
    try {
        reinterpret_cast<void (*)(decltype(ToDriverArgument(EncodeArgument(args)))...)>(entry)(
            ToDriverArgument(EncodeArgument(args))...);
    } catch (...) {
        // Ignores the error: a failing board must not disturb the window that feeds it.
    }
}

void ReplaceLibrary(const TLoadedLibrary& library) {
    TDriver& driver = Driver();
    // Closes the device through the old entries, so this must come before they are replaced. With
    // 2 holders, CloseDevice runs twice here and InitDevice twice below, which keeps each
    // library's calls in pairs.
    for (int i = 0; i < driver.Holders; ++i) CallDriver("CloseDevice");
    driver.Library = library;
    ++driver.Number;
    for (const char* name : EntryNames) driver.Entries[name] = library.Resolve(name);
    for (int i = 0; i < driver.Holders; ++i) CallDriver("InitDevice");
}

} // namespace

QString ShippedDisplayDLLName() {
    return AppCfg().GetAppMiscVerz() + "QVDisplay" + LibraryExtension();
}

QString ReadDisplayDLLName(const QString& iniFileName) {
    const QString name = IniFile(iniFileName).ReadString(DisplayDriverSection, DisplayDLLKey);
    // Without an entry in the ini file, the shipped driver is used.
    return name.isEmpty() ? ShippedDisplayDLLName() : ToForwardSlashes(name);
}

bool LoadDisplayDriver(QWidget* owner, const QString& fileName) {
    // A missing file leaves the present driver in use.
    if (!QFileInfo(PathAsOnDisk(fileName)).isFile()) {
        ShowFehler(owner, MLText("Datei nicht gefunden") + ": \n" + ToSystemPath(fileName));
        return false;
    }
    const TLoadedLibrary library(fileName);
    // Loading the same library again neither restarts the board nor raises the change count. A
    // different result replaces the driver even if loading failed, and the error is shown
    // afterwards.
    if (library != Driver().Library) ReplaceLibrary(library);
    if (!library) {
        ShowFehler(owner, MLText("Treiber fuer das Anzeigegeraet nicht gefunden") + ": " +
                              ToSystemPath(fileName));
    }
    return bool(library);
}

int DisplayDriverChangeCount() {
    // Rises with each replaced library, so a caller can compare it with an earlier value to notice
    // a change.
    return Driver().Number;
}

void TBoardConnection::Acquire() {
    // A repeated call has no effect, so each connection counts as one holder at most.
    if (std::exchange(isHeld_, true)) return;
    ++Driver().Holders;
    CallDriver("InitDevice");
}

void TBoardConnection::Release() {
    // Releasing a connection that isn't held changes nothing, so Holders can't fall below zero
    // here.
    if (!std::exchange(isHeld_, false)) return;
    --Driver().Holders;
    CallDriver("CloseDevice");
}

// --- The functions of the board ---

void DisplayDrawDisplay(quint8 mode) {
    CallDriver("DrawDisplay", mode);
}

void DisplayClearDisplay(quint8 mode) {
    CallDriver("ClearDisplay", mode);
}

void DisplayShowClockTime(const QString& time) {
    CallDriver("ShowClockTime", time);
}

void DisplayStartClockTime(const QString& time) {
    CallDriver("StartClockTime", time);
}

void DisplayClearClock() {
    CallDriver("ClearClock");
}

void DisplayShowDescription(const QString& kat, const QString& leg, const QString& control,
                            quint8 kind) {
    CallDriver("ShowDescription", kat, leg, control, kind);
}

void DisplayShowRunnerTime(const QString& time, const QString& behind) {
    CallDriver("ShowRunnerTime", time, behind);
}

void DisplayStartRunnerTime(const QString& time, const QString& behind, TWKZeitFormat format) {
    // The cast makes the format one byte, the type with which the driver's function is called.
    CallDriver("StartRunnerTime", time, behind, quint8(format));
}

void DisplayStopRunnerTime() {
    CallDriver("StopRunnerTime");
}

void DisplayShowFinishedNumber(const QString& kat, const QString& leg, const QString& count) {
    CallDriver("ShowFinishedNumber", kat, leg, count);
}

void DisplayShowLeadingRunner(const QString& place, const QString& startNr, const QString& time,
                              const QString& behind, const QString& name, const QString& team,
                              const QString& nation) {
    CallDriver("ShowLeadingRunner", place, startNr, time, behind, name, team, nation);
}

void DisplayShowRunnerPrewarning(const QString& startNr, const QString& leg, const QString& time,
                                 const QString& name, const QString& team) {
    CallDriver("ShowRunnerPrewarning", startNr, leg, time, name, team);
}

void DisplayShowList(const QString& fileName, quint8 mode) {
    // The path goes through FileName, not ToAnsi, because the library must open the file under
    // this name.
    CallDriver("ShowList", FileName(fileName), mode);
}

void DisplayShowCurrentList(const QString& fileName, quint8 mode) {
    CallDriver("ShowCurrentList", FileName(fileName), mode);
}

void DisplayClearList(quint8 mode) {
    CallDriver("ClearList", mode);
}

void DisplayListPgUp() {
    CallDriver("ListPgUp");
}

void DisplayListPgDn() {
    CallDriver("ListPgDn");
}
