// Reads Eventor's list of events, and writes a line for each event.
#pragma once

#include "imports/XMLImportIOF.h"

// The fields of an event's line, with the texts of Eventor's reply. RaceIdNr is the first of six
// fields with the ids of the event's races.
namespace EvEventFeld {
enum { IdNr = 1, Bez, Datum, Zeit, Typ, RaceIdNr };
}

class TXMLImportEventorEvents : public TXMLImportIOF {
public:
    using TXMLImportIOF::TXMLImportIOF;

private:
    // As in IOF XML 3.0, skips unknown elements.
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
