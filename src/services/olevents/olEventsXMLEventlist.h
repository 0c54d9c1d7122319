// Reads the list of events of olEvents into a line for each of them.
#pragma once

#include "imports/XMLImportIOF.h"

// The texts are as the reply has them.
namespace olEvEventFeld {
enum { IdNr = 1, Club, Bez, Datum, Zeit, Typ };
}

class TXMLImportolEvEvents : public TXMLImportIOF {
public:
    using TXMLImportIOF::TXMLImportIOF;

private:
    bool IsVersion3(const TTag&) const override { return true; }
    TChildReader BeginList(const TTag& root) override;
    TChild ReadListChild(const TTag& tag);
    TChild ReadEventChild(const TTag& tag);
    TChild ReadStartTimeChild(const TTag& tag);
    TChild ReadOrganiserChild(const TTag& tag);

    struct TEvent {
        QString IdNr, Club, Bez, NzDatum, NullZeit, Typ;
    } event_;
};
