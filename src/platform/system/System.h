// What the program asks of the system it runs on.
#pragma once

#include <QString>

// Folders end with "/".
QString ProgramFolder();        // of the executable; resources lie beside it
QString RoamingAppDataFolder(); // settings that follow the user; created when missing
QString DataRootFolder();       // root of the default settings and data folders
QString CommonProgramsFolder(); // start menu of all users; empty where there is none

// A folder on another computer, or one whose root doesn't exist.
bool IsNetworkPath(const QString& path);

QString ComputerName();

// The user's formats, taken once at the first call.
struct UserLocale {
    QString DecimalSeparator;
    QString ThousandSeparator;
    QString ShortDateFormat; // in Qt's letters: "dd.MM.yyyy"
    QString ShortTimeFormat; // "HH:mm"
    QString CurrencyString;
    int CurrencyFormat; // 0 "$1", 1 "1$", 2 "$ 1", 3 "1 $"
    int CurrencyDecimals;
    int Language; // the system's number for language and country: 1031 is German, Germany
};
const UserLocale& GetUserLocale();
void SetUserLocaleForTests(const UserLocale& locale);

// True when this program runs already from the same path. The first caller holds the mark until its
// process ends, however it ends.
bool IsAlreadyRunning();

enum class Beep { Default, Error, Warning, Information, Question };
void SystemBeep(Beep kind = Beep::Default);
int BeepCount(); // how often it was asked for; tests count with it

// A program, document or address through the desktop; false when nothing opens it.
bool OpenWithDesktop(const QString& fileOrAddress);

// Ends the process at once without running any closing code.
[[noreturn]] void EndProcess(int exitCode);
