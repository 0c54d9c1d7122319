// A small file for each import format. It contains one existing record of the test's competition
// and archive, with one change. Each import tries all formats. If a new import has its own format,
// add a sample here.
#pragma once

#include <QByteArray>
#include <QString>

#include <span>

struct TImportSample {
    // The first line of a text file up to the delimiter; empty for files without a head line,
    // nullptr for IOF XML.
    const char* Label;
    const char* Kind; // of record, for failure messages
    QByteArray Content;
    // The expected change in each table that has the record: "Strasse: Gasse 1 -> Gasse 2".
    QString Change;
    // A list from another source, with another team that has the same number as the team in
    // `Content`. The import may add this team, but must not change existing records. Only team
    // lists of other programs have this sample.
    QByteArray Other = {};
};
std::span<const TImportSample> ImportSamples();
