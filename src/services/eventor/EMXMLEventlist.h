// Reads Eventor's list of events into a line for each of them.
#pragma once

#include "imports/XMLImportIOF.h"

// The texts are as the reply has them. There are six race ids.
namespace EvEventFeld {
enum { IdNr = 1, Bez, Datum, Zeit, Typ, RaceIdNr };
}

class TXMLImportEventorEvents : public TXMLImportIOF {
public:
    using TXMLImportIOF::TXMLImportIOF;

private:
    bool IsVersion3(const TTag&) const override { return true; } // what isn't known is ignored
    TChildReader BeginList(const TTag& root) override;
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
