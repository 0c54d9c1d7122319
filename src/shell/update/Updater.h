// Downloads updates and hands them to the updater, a program of its own that installs them.
#pragma once

#include "shell/update/UpdateList.h"

class QWidget;

inline constexpr char NoWriteAccessText[] =
    "Kein Schreibzugriff auf den Installationsordner moeglich.\\\\nVersuchen Sie es nochmal mit "
    "Administratorrechten.";

QString GetUpdaterExeFile();

// Only what has arrived is handed over, and a setup only with the maker's signature, which lies
// beside it on the server as "<name>.sig". Each failure is told; true when there was none.
bool InstallUpdates(QWidget* owner, const std::vector<TUpdateItem>& items, const QString& folder);
