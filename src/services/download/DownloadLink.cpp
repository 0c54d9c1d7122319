#include "services/download/DownloadLink.h"

#include "framework/basics/ZNML.h"

QString DownloadTitle(TDownloadKind kind) {
    constexpr const char* Titles[]{"Kategorien herunterladen", "Meldungen herunterladen",
                                   "Laeufernamen herunterladen", "Archiv-Vereine herunterladen",
                                   "Archiv-Teilnehmer herunterladen"};
    return Titles[kind];
}

QStringList TDownloadLink::SourceLinesForProtocol(TDownloadKind kind) const {
    return kind == dkKat ? QStringList{EventLine()} : QStringList();
}

QString TDownloadLink::EventLine() const {
    return MLText(QString("Wettkampf ") + Service.Name) + ": " + EventText();
}
