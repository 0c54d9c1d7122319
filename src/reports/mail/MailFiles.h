// The files that a report has written for e-mails, with the clubs that receive them.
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

// Returns the files of each club, in the order of the report. A club without a file has an entry
// without a file name.
std::vector<TMailFile> MailFilesOfClubs(const TZNReportWriter& report, const TUploadFiles& files);

// Attaches a PDF file directly, and any other file in a zip archive created beside it. Throws
// EFileError if the file can't be read, or has been written again, perhaps for another club.
void AttachPdfOrNewZip(TMailMessage& message, const TMailFile& file);
