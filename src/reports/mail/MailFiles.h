// The files that a report has written for e-mails, with the receiving clubs.
#pragma once

#include <QDateTime>
#include <QString>

#include <vector>

class TUploadFiles;
class TZNReportWriter;
struct TMailMessage;

struct TMailFile {
    int ClubNr;
    QString FileName; // empty if there is no file for the club's group
    QDateTime Written;
};

// Returns the files of each club, in the order of the report. A club without files also has an
// entry.
std::vector<TMailFile> MailFilesOfClubs(const TZNReportWriter& report, const TUploadFiles& files);

// Attaches a PDF file as it is. Packs any other file into a new zip archive in the same folder, and
// attaches the archive. Throws EFileError if the file can't be read, or if another report may have
// overwritten it.
void AttachPdfOrNewZip(TMailMessage& message, const TMailFile& file);
