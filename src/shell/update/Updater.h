// Downloads updates and passes them to the updater, a separate program that installs them.
#pragma once

#include "shell/update/UpdateList.h"

class QWidget;

inline constexpr char NoWriteAccessText[] =
    "Kein Schreibzugriff auf den Installationsordner moeglich.\\\\nVersuchen Sie es nochmal mit "
    "Administratorrechten.";

QString GetUpdaterExeFile();

// Downloads the updates, and installs the complete ones. A setup program is only run if it has the
// maker's signature ("<name>.sig" on the server). Shows each error, and returns true if there was
// none.
bool DownloadAndInstallUpdates(QWidget* owner, const std::vector<TUpdateItem>& items,
                               const QString& folder);
