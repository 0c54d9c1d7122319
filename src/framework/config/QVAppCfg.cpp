#include "framework/config/QVAppCfg.h"

#include "platform/system/System.h"

#include <QCoreApplication>
#include <QFileInfo>

#include <memory>

namespace {

std::unique_ptr<TQVAppCfg> appCfg;

QString CfgFile(const QString& name) {
    return AppCfg().GetAppSettingsSubVerz("Cfg") + name;
}

} // namespace

TQVAppCfg& AppCfg() {
    if (!appCfg) {
        auto created = std::make_unique<TQVAppCfg>();
        created->AppId = 1; // the program's number, which its layout files contain
        created->Create();
        appCfg = std::move(created);
    }
    return *appCfg;
}

void FreeAppCfg() {
    appCfg.reset();
}

QString GetAppVersionText() {
    return QCoreApplication::applicationName() + ' ' + QCoreApplication::applicationVersion();
}

QString GetFormIniDateiName(int code) {
    return CfgFile(QString("Form%1.ini").arg(code, 9, 10, QChar('0')));
}

QString GetReportIniDateiName(const QString& code) {
    return CfgFile("Report" + code + ".ini");
}

QString AddIniSuffix(const QString& fileName, const QString& suffix) {
    const qsizetype place = fileName.indexOf(".ini", 0, Qt::CaseInsensitive);
    return place < 0 ? fileName : QString(fileName).insert(place, suffix);
}

QString GetMLTranslatorIniName() {
    return CfgFile("MLTranslator.ini");
}

QString XMLTempFileFolder() {
    return AppCfg().GetAppSettingsSubVerz("Cfg");
}

QString GetHelpDateiName(int language) {
    return ProgramFolder() + "Quarvelle" + QString::number(language - 1) + ".html";
}

QChar GetCSVDelimiter(int index, QChar character) {
    if (index < 0) return GetCSVDelimiter(AppCfg().CSVDelimiter, AppCfg().CSVDelimiterChar);
    static const char Delimiters[] = {'\t', ';', ',', ' '};
    return index < 4 ? QChar(Delimiters[index]) : character;
}

QString GetCSVStringDelimiter() {
    const int index = AppCfg().CSVStringDelimiter;
    return index == 0 ? "\"" : index == 1 ? "'" : "";
}
