#pragma once

#include <QString>

// Folders end with "/".
QString ProgramFolder(); // of the executable and its resources
// For settings that follow the user to other PCs. Created if missing.
QString RoamingAppDataFolder();
QString ParentOfDataFolders();   // root of the default settings and data folders
QString CommonStartMenuFolder(); // start menu of all users; empty if there is none

// Returns whether the path is on another computer, or its root doesn't exist.
bool IsNetworkOrUnreachablePath(const QString& path);

QString ComputerName();

struct UserLocale {
    QString DecimalSeparator;
    QString ThousandSeparator;
    QString ShortDateFormat; // in Qt's notation: "dd.MM.yyyy"
    QString ShortTimeFormat; // "HH:mm"
    QString CurrencyString;
    int CurrencyFormat; // 0 "$1", 1 "1$", 2 "$ 1", 3 "1 $"
    int CurrencyDecimals;
    int Language; // Windows number of language and country: 1031 is German, Germany
};
const UserLocale& GetUserLocale(); // reads the formats only at the first call
void SetUserLocaleForTests(const UserLocale& locale);

// Returns whether another process runs this program from the same path.
bool IsAlreadyRunning();

enum class Beep { Default, Error, Warning, Information, Question };
void SystemBeep(Beep kind = Beep::Default);
int BeepCount(); // for tests

// Opens a program, document or address as the desktop does. Returns false if nothing can open it.
bool OpenWithDesktop(const QString& fileOrAddress);

[[noreturn]] void ExitWithoutCleanup(int exitCode);
