#include "reports/upload/SentFiles.h"

#include "platform/files/IniFile.h"
#include "reports/model/WebServer.h"
#include "reports/output/OutputFiles.h"

#include <QFileInfo>
#include <QSet>

static constexpr QChar Between = '|'; // in no file's name

// Each kind of output has its own server.
TSentFiles::TSentFiles(const QString& iniFile, const TWebServer& server, const QStringList& files)
    : iniFile_(iniFile),
      section_("Sent_" + QFileInfo(files.value(0)).suffix().toLower()),
      target_(server.Servername.trimmed() + ' ' + server.HostDirname.trimmed()) {
    for (const QString& file : files) names_ += QFileInfo(file).fileName();
    const IniFile ini(iniFile_);
    if (ini.ReadString(section_, "Target") == target_)
        former_ = ini.ReadString(section_, "Files").split(Between, Qt::SkipEmptyParts);
}

QStringList TSentFiles::Obsolete() const {
    static const QRegularExpression number("_(\\d{4})(?=\\.[^.]*$|$)");
    const QSet<QString> present(names_.begin(), names_.end());
    // The name without a number is that of the whole output, whose first page has the number 1.
    // Where none was sent the number is a year.
    const auto isOfThese = [&](const QString& name) {
        const QString whole = QString(name).remove(number);
        return whole != name && former_.contains(NumberedFileName(whole, 1)) &&
               (present.contains(whole) || present.contains(NumberedFileName(whole, 1)));
    };
    QStringList obsolete;
    for (const QString& name : former_) {
        if (!present.contains(name) && isOfThese(name)) obsolete += name;
    }
    return obsolete;
}

void TSentFiles::Remember(const QStringList& obsolete) const {
    IniFile ini(iniFile_);
    ini.WriteString(section_, "Target", target_);
    ini.WriteString(section_, "Files", (names_ + obsolete).join(Between));
    ini.Save();
}
