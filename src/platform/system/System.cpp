#include "platform/system/System.h"

#include "platform/files/Files.h"
#include "platform/system/SystemParts.h"

#include <QCoreApplication>
#include <QDesktopServices>
#include <QFileInfo>
#include <QLocale>
#include <QRegularExpression>
#include <QSysInfo>
#include <QUrl>

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace {

int beepCount = 0;
std::optional<UserLocale> userLocale;

QLocale SystemLocale() {
    const QLocale locale = QLocale::system();
    return locale.language() == QLocale::C ? QLocale(QLocale::German, QLocale::Germany) : locale;
}

void ReadCurrencyFormat(const QLocale& locale, UserLocale& result) {
    result.CurrencyString = locale.currencySymbol();
    const QString sample = locale.toCurrencyString(1.0);
    const bool signFirst = sample.indexOf(result.CurrencyString) < sample.indexOf('1');
    const bool apart =
        std::any_of(sample.begin(), sample.end(), [](QChar c) { return c.isSpace(); });
    result.CurrencyFormat = (signFirst ? 0 : 1) + (apart ? 2 : 0);
    result.CurrencyDecimals = static_cast<int>(sample.count('0'));
}

UserLocale ReadUserLocale() {
    const QLocale locale = SystemLocale();
    UserLocale result;
    result.DecimalSeparator = locale.decimalPoint();
    result.ThousandSeparator = locale.groupSeparator();
    result.ShortDateFormat = locale.dateFormat(QLocale::ShortFormat);
    // Years need four digits, since births and competitions are in two centuries.
    static const QRegularExpression shortYear("(?<!y)yy(?!y)");
    result.ShortDateFormat.replace(shortYear, "yyyy");
    result.ShortTimeFormat = locale.timeFormat(QLocale::ShortFormat);
    ReadCurrencyFormat(locale, result);
    result.Language = LanguageNumber(locale);
    return result;
}

} // namespace

QString ProgramFolder() {
    return WithSlash(QCoreApplication::applicationDirPath());
}

QString ComputerName() {
    return QSysInfo::machineHostName();
}

const UserLocale& GetUserLocale() {
    if (!userLocale) userLocale = ReadUserLocale();
    return *userLocale;
}

void SetUserLocaleForTests(const UserLocale& locale) {
    userLocale = locale;
}

bool IsAlreadyRunning() {
    static const bool isFirst = AcquireInstanceLock();
    return !isFirst;
}

void SystemBeep(Beep kind) {
    ++beepCount;
    PlayBeep(kind);
}

int BeepCount() {
    return beepCount;
}

bool OpenWithDesktop(const QString& fileOrAddress) {
    if (fileOrAddress.contains("://") || fileOrAddress.startsWith("mailto:", Qt::CaseInsensitive)) {
        return QDesktopServices::openUrl(QUrl(fileOrAddress));
    }
    const QString path = PathAsOnDisk(fileOrAddress);
    return QFileInfo::exists(path) &&
           QDesktopServices::openUrl(QUrl::fromLocalFile(QFileInfo(path).absoluteFilePath()));
}

void ExitWithoutCleanup(int exitCode) {
    std::_Exit(exitCode);
}
