// Converts each event in ORIS's list to an import line.
#pragma once

#include "imports/XMLImportIOF.h"

// The fields of an event's line. Nullzeit is empty, because ORIS sends none.
namespace OrisEventFeld {
enum { IdNr = 1, Bez, Datum, Nullzeit, Typ, SportId, SportIdNr };
}

class TXMLImportOrisEvents : public TXMLImportIOF {
public:
    using TXMLImportIOF::TXMLImportIOF;

    // Returns whether the reply is a successful answer to a request for events.
    bool IsEventList() const;

private:
    // Reads files as version 3, so that unknown elements are skipped.
    bool IsVersion3OrAbort(const TTag&) const override { return true; }
    TChildReader BeginListOrAbort(const TTag& root) override;
    TChild ReadReplyChild(const TTag& tag);
    TChild ReadDataChild(const TTag& tag);
    TChild ReadEventChild(const TTag& tag);
    TChild ReadSportChild(const TTag& tag);
    TChild ReadDisciplineChild(const TTag& tag);
    void WriteRecord();

    QString DocFormat, DocStatus;
    struct TEvent {
        QString IdNr, Bez, NzDatum, WKTyp, SportId, SportIdNr;
    } event_;
};
