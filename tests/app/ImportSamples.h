// A small file for each format that imports read. It names one record of a kind of the test
// program's competition and archive, with one change. An import is tried with all of its formats;
// one with a format of its own needs a line here.
#pragma once

#include <QByteArray>
#include <QString>

#include <span>

struct TImportSample {
    // How the first line of a text file begins, without the delimiter; empty for one without head.
    // Null: IOF XML.
    const char* Label;
    const char* Kind; // of record, for the test's messages
    QByteArray Content;
    // What it changes: "Strasse: Gasse 1 -> Gasse 2". The same in each table that has the record.
    QString Change;
    // The same from another source, whose numbers begin anew: it means none of our records. Only
    // lists of teams from elsewhere have it, of which nothing but the news counts.
    QByteArray Other = {};
};
std::span<const TImportSample> ImportSamples();
