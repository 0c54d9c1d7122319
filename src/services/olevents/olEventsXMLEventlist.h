// Reads the list of events of olEvents, and writes a line for each event.
#pragma once

#include "imports/XMLImportIOF.h"

// The fields of an event's line. They contain the texts as olEvents has sent them.
namespace olEvEventFeld {
enum { IdNr = 1, Club, Bez, Datum, Zeit, Typ };
}

class TXMLImportolEvEvents : public TXMLImportIOF {
public:
    using TXMLImportIOF::TXMLImportIOF;

private:
    bool IsVersion3OrAbort(const TTag&) const override { return true; }
    TChildReader BeginListOrAbort(const TTag& root) override;
    TChild ReadListChild(const TTag& tag);
    TChild ReadEventChild(const TTag& tag);
    TChild ReadStartTimeChild(const TTag& tag);
    TChild ReadOrganiserChild(const TTag& tag);

    struct TEvent {
        QString IdNr, Club, Bez, NzDatum, NullZeit, Typ;
    } event_;
};
