#include "reports/mail/MailFiles.h"

#include "data/export/FeldIds.h"
#include "platform/files/Zip.h"
#include "platform/network/MailMessage.h"
#include "reports/model/ZNReportWriter.h"

#include <QDir>

static QDateTime LastModifiedOf(const QString& fileName) {
    return QFileInfo(PathAsOnDisk(fileName)).lastModified();
}

std::vector<TMailFile> MailFilesOfClubs(const TZNReportWriter& report, const TUploadFiles& files) {
    std::vector<TMailFile> result;
    for (int i = 0; i < std::ssize(report.ZeilenListe); ++i) {
        const TReportZeile& zeile = report.ZeilenListe[i];
        if (zeile.zTyp != ztHeader) continue;
        bool isNumber = false;
        const int clubNr =
            report.GetHeaderColumnText(zeile.Zeilentext, Feld::ClubNr).toInt(&isNumber);
        if (!isNumber || clubNr < 0) continue;
        const std::size_t before = result.size();
        for (const TUploadFile& file : files) {
            if (file.HeaderIndex == i)
                result.push_back({clubNr, file.FileName, LastModifiedOf(file.FileName)});
        }
        if (result.size() == before) result.push_back({clubNr, {}, {}});
    }
    return result;
}

void AttachPdfOrNewZip(TMailMessage& message, const TMailFile& file) {
    if (LastModifiedOf(file.FileName) != file.Written)
        throw EFileError("Datei wurde inzwischen geaendert oder geloescht", file.FileName);
    QFileInfo attached(ToForwardSlashes(file.FileName));
    if (attached.suffix().toLower() != "pdf") {
        attached.setFile(attached.dir(), attached.completeBaseName() + ".zip");
        TZipWriter zip;
        zip.AddFile(file.FileName);
        zip.Save(attached.filePath());
    }
    message.AttachmentName = attached.fileName();
    message.Attachment = ReadWholeFile(attached.filePath());
}
