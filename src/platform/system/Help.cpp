#include "platform/system/Help.h"

#include "platform/files/Files.h"
#include "platform/system/System.h"

// Writes a small page that redirects to the right place, since desktops ignore the part behind "#"
// when they open a file.
static QString WriteRedirectPage(const QString& path, int page) {
    QUrl place = QUrl::fromLocalFile(QFileInfo(path).absoluteFilePath());
    place.setFragment('h' + QString::number(page));
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::CacheLocation);
    QDir().mkpath(folder);
    const QString signpost = folder + "/Help.html";
    const QString html = "<!DOCTYPE html>\n<meta http-equiv=\"refresh\" content=\"0; url=" +
                         place.toString(QUrl::FullyEncoded).toHtmlEscaped() + "\">\n";
    ReplaceFile(signpost, html.toUtf8());
    return signpost;
}

bool ShowHelpPage(const QString& fileName, int page) {
    const QString path = PathAsOnDisk(fileName);
    if (!QFileInfo::exists(path)) throw EFileError("Hilfe-Datei wurde nicht gefunden", fileName);
    QString toOpen = path;
    try {
        if (page > 0) toOpen = WriteRedirectPage(path, page);
    } catch (const EFileError&) {
        // If the redirect page can't be written, opens the guide at its beginning.
    }
    return OpenWithDesktop(toOpen);
}
