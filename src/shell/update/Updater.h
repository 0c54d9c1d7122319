// Downloads updates and passes them to the updater, a separate program that installs them.
#pragma once

#include "shell/update/UpdateList.h"

class QWidget;

inline constexpr char NoWriteAccessText[] =
    "Kein Schreibzugriff auf den Installationsordner moeglich.\\\\nVersuchen Sie es nochmal mit "
    "Administratorrechten.";

QString GetUpdaterExeFile();

// Installs the updates that can be downloaded. Rejects a setup program without the maker's
// signature ("<name>.sig" on the server). Shows errors, and returns whether all updates were
// installed.
bool DownloadAndInstallUpdates(QWidget* owner, const std::vector<TUpdateItem>& items,
                               const QString& folder);
