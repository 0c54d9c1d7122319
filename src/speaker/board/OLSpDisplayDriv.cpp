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
    std::map<std::string_view, QFunctionPointer> Entries;
    int Holders = 0;
    int Number = 0;
};

TDriver& Driver() {
    static TDriver driver;
    return driver;
}

// As the system takes it, so that the library can open the file.
std::string FileName(const QString& fileName) {
    return QFile::encodeName(ForPeople(fileName)).toStdString();
}

std::string Encoded(const QString& text) {
    return ToAnsi(text);
}

template <class Value>
Value Encoded(const Value& value) {
    return value;
}

const char* Passed(const std::string& text) {
    return text.c_str();
}

quint8 Passed(quint8 byte) {
    return byte;
}

template <class... Args>
void Call(const char* name, const Args&... args) {
    const QFunctionPointer entry = Driver().Entries[name];
    if (!entry) return;
    try {
        reinterpret_cast<void (*)(decltype(Passed(Encoded(args)))...)>(entry)(
            Passed(Encoded(args))...);
    } catch (...) {
        // A board that fails must not disturb the window that feeds it.
    }
}

void ChangeLibrary(const TLoadedLibrary& library) {
    TDriver& driver = Driver();
    for (int i = 0; i < driver.Holders; ++i) Call("CloseDevice");
    driver.Library = library;
    ++driver.Number;
    for (const char* name : EntryNames) driver.Entries[name] = library.Resolve(name);
    for (int i = 0; i < driver.Holders; ++i) Call("InitDevice");
}

} // namespace

QString ShippedDisplayDLLName() {
    return AppCfg().GetAppMiscVerz() + "QVDisplay" + LibraryExtension();
}

QString ReadDisplayDLLName(const QString& iniFileName) {
    const QString name = IniFile(iniFileName).ReadString(DisplayDriverSection, DisplayDLLKey);
    return name.isEmpty() ? ShippedDisplayDLLName() : NormalizePath(name);
}

bool LoadDisplayDriver(QWidget* owner, const QString& fileName) {
    if (!QFileInfo(FindPath(fileName)).isFile()) {
        ShowFehler(owner, MLText("Datei nicht gefunden") + ": \n" + ForPeople(fileName));
        return false;
    }
    const TLoadedLibrary library(fileName);
    if (library != Driver().Library) ChangeLibrary(library);
    if (!library) {
        ShowFehler(owner, MLText("Treiber fuer das Anzeigegeraet nicht gefunden") + ": " +
                              ForPeople(fileName));
    }
    return bool(library);
}

int DisplayDriverNumber() {
    return Driver().Number;
}

void TDisplayHold::Hold() {
    if (std::exchange(isHeld_, true)) return;
    ++Driver().Holders;
    Call("InitDevice");
}

void TDisplayHold::Release() {
    if (!std::exchange(isHeld_, false)) return;
    --Driver().Holders;
    Call("CloseDevice");
}

// --- The functions of the board ---

void DisplayDrawDisplay(quint8 mode) {
    Call("DrawDisplay", mode);
}

void DisplayClearDisplay(quint8 mode) {
    Call("ClearDisplay", mode);
}

void DisplayShowClockTime(const QString& time) {
    Call("ShowClockTime", time);
}

void DisplayStartClockTime(const QString& time) {
    Call("StartClockTime", time);
}

void DisplayClearClock() {
    Call("ClearClock");
}

void DisplayShowDescription(const QString& kat, const QString& leg, const QString& control,
                            quint8 kind) {
    Call("ShowDescription", kat, leg, control, kind);
}

void DisplayShowRunnerTime(const QString& time, const QString& behind) {
    Call("ShowRunnerTime", time, behind);
}

void DisplayStartRunnerTime(const QString& time, const QString& behind, TWKZeitFormat format) {
    Call("StartRunnerTime", time, behind, quint8(format));
}

void DisplayStopRunnerTime() {
    Call("StopRunnerTime");
}

void DisplayShowFinishedNumber(const QString& kat, const QString& leg, const QString& count) {
    Call("ShowFinishedNumber", kat, leg, count);
}

void DisplayShowLeadingRunner(const QString& place, const QString& startNr, const QString& time,
                              const QString& behind, const QString& name, const QString& team,
                              const QString& nation) {
    Call("ShowLeadingRunner", place, startNr, time, behind, name, team, nation);
}

void DisplayShowRunnerPrewarning(const QString& startNr, const QString& leg, const QString& time,
                                 const QString& name, const QString& team) {
    Call("ShowRunnerPrewarning", startNr, leg, time, name, team);
}

void DisplayShowList(const QString& fileName, quint8 mode) {
    Call("ShowList", FileName(fileName), mode);
}

void DisplayShowCurrentList(const QString& fileName, quint8 mode) {
    Call("ShowCurrentList", FileName(fileName), mode);
}

void DisplayClearList(quint8 mode) {
    Call("ClearList", mode);
}

void DisplayListPgUp() {
    Call("ListPgUp");
}

void DisplayListPgDn() {
    Call("ListPgDn");
}
