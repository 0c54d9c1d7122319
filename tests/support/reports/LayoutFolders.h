// Temporary settings and program folders, with the layout files that a test adds.
#pragma once

#include "framework/config/QVAppCfg.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"

#include <QDir>
#include <QTemporaryDir>

class LayoutFolders {
public:
    LayoutFolders() {
        FreeAppCfg();
        AppCfg().AppSettingsVerz = dir_.path() + "/Settings/";
        AppCfg().AppInstallVerz = dir_.path() + "/Program/";
        AppCfg().LastPublishVerz = "/lists/";
        AppCfg().LastExportVerz = "/exports/";
        QDir().mkpath(AppCfg().GetAppSettingsSubVerz("Report"));
        QDir().mkpath(AppCfg().GetAppDefaultVerz());
    }
    ~LayoutFolders() { FreeAppCfg(); }

    // Return the paths of the user's and of the shipped layout file: "L000000007.znrpt".
    QString User(const QString& name) const {
        return AppCfg().GetAppSettingsSubVerz("Report") + name;
    }
    QString Shipped(const QString& name) const { return AppCfg().GetAppDefaultVerz() + name; }

private:
    QTemporaryDir dir_;
};
