// What a report has sent to its web server. The numbered page of a class that is gone is deleted in the
// folder, and has to go there too.
#pragma once

#include <QStringList>

struct TWebServer;

class TSentFiles {
public:
    // The files are those of the upload that begins now. It is remembered in the report's settings.
    TSentFiles(const QString& iniFile, const TWebServer& server, const QStringList& files);

    // Names of pages that earlier uploads have sent to the same folder, and that this one would have
    // replaced if it still had them.
    QStringList Obsolete() const;
    void Remember(const QStringList& obsolete) const; // with those that are still to be deleted

private:
    const QString iniFile_, section_, target_;
    QStringList names_;
    QStringList former_;
};
