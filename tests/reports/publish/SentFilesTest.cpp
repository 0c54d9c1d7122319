/*
 * Checks which remembered pages TSentFiles names as obsolete when the list of files changes
 * between uploads. Each upload builds a new TSentFiles on the same ini file, so one step compares
 * its list with what the step before it stored. The steps therefore depend on their order.
 */
#include "reports/upload/SentFiles.h"

#include "reports/model/WebServer.h"

#include <QTemporaryDir>
#include <gmock/gmock.h>

using testing::IsEmpty;
using testing::UnorderedElementsAre;

TEST(SentFiles, OnlyPagesThatAreGoneAreDeletedOnTheWeb) {
    const QTemporaryDir folder;
    const QString ini = folder.filePath("report.ini");
    const TWebServer club{.Servername = "club.example", .HostDirname = "/live"};
    // Plays one upload. The obsolete names are read before Remember stores the new state for the
    // next call.
    const auto obsolete = [&](const TWebServer& server, const QStringList& files) {
        const TSentFiles sent(ini, server, files);
        const QStringList names = sent.Obsolete();
        sent.Remember({});
        return names;
    };
    EXPECT_THAT(obsolete(club, {"/a/Erg_2026.html"}), IsEmpty());
    // Last year's results.
    EXPECT_THAT(
        obsolete(club, {"/a/Erg_0001.html", "/a/Erg_0002.html", "/a/Erg_0003.html", "/a/Erg.html"}),
        IsEmpty());
    // Erg_0003.html was in the list of the call before and is missing now.
    EXPECT_THAT(obsolete(club, {"/a/Erg_0001.html", "/a/Erg_0002.html", "/a/Erg.html"}),
                UnorderedElementsAre("Erg_0003.html"));
    EXPECT_THAT(obsolete(club, {"/a/Erg.html"}),
                UnorderedElementsAre("Erg_0001.html", "Erg_0002.html"));
    // Another server never had them.
    obsolete(club, {"/a/Erg_0001.html", "/a/Erg_0002.html", "/a/Erg.html"});
    // The directory is the same as for club, so the server name alone has to keep the two memories
    // apart.
    EXPECT_THAT(obsolete({.Servername = "other.example", .HostDirname = "/live"}, {"/a/Erg.html"}),
                IsEmpty());
}
