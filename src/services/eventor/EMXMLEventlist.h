// Converts each event in Eventor's list to an import line.
#pragma once

#include "imports/XMLImportIOF.h"

// The fields of an event's line. RaceIdNr is the first of six ids of the event's races.
namespace EvEventFeld {
enum { IdNr = 1, Bez, Datum, Zeit, Typ, RaceIdNr };
}

class TXMLImportEventorEvents : public TXMLImportIOF {
public:
    using TXMLImportIOF::TXMLImportIOF;

private:
    // Reads files as version 3, so that unknown elements are skipped.
    bool IsVersion3OrAbort(const TTag&) const override { return true; }
    TChildReader BeginListOrAbort(const TTag& root) override;
    TChild ReadListChild(const TTag& tag);
    TChild ReadEventChild(const TTag& tag);
    TChild ReadStartDateChild(const TTag& tag);
    TChild ReadEventRaceChild(const TTag& tag);
    void WriteRecord();

    struct TEvent {
        QString IdNr, Bez, NzDatum, NullZeit, WKTyp;
        QStringList RaceIdNr;
    } event_;
};
