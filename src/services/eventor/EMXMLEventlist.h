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
    TChildren BeginList(const TTag& root) override;
    TChild InList(const TTag& tag);
    TChild InEvent(const TTag& tag);
    TChild InStartDate(const TTag& tag);
    TChild InEventRace(const TTag& tag);
    void WriteRecord();

    struct TEvent {
        QString IdNr, Bez, NzDatum, NullZeit, WKTyp;
        QStringList RaceIdNr;
    } event_;
};
