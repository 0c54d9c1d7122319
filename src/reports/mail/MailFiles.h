// The files that a report has written for e-mails, and whose each is.
#pragma once

#include <QDateTime>
#include <QString>

#include <vector>

class TUploadFiles;
class TZNReportWriter;
struct TMailMessage;

struct TMailFile {
    int ClubNr;
    QString FileName; // empty: the club's group has none
    QDateTime Written;
};

// In the order of the report; a club whose group has several files stands once for each.
std::vector<TMailFile> GetMailFiles(const TZNReportWriter& report, const TUploadFiles& files);

// A PDF file as it is, any other as a zip archive that stays beside it. Raises EFileError, also
// when the file has been written again: its name may be another club's by now.
void AttachFile(TMailMessage& message, const TMailFile& file);
