// A settings folder and a program folder of a test's own, with the layout files it puts there.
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

    // The user's layout file, and what ships: "L000000007.znrpt".
    QString User(const QString& name) const {
        return AppCfg().GetAppSettingsSubVerz("Report") + name;
    }
    QString Shipped(const QString& name) const { return AppCfg().GetAppDefaultVerz() + name; }

private:
    QTemporaryDir dir_;
};
