// Reads the list of events of ORIS into a line for each of them.
#pragma once

#include "imports/XMLImportIOF.h"

// The texts are as the reply has them; it has no zero time.
namespace OrisEventFeld {
enum { IdNr = 1, Bez, Datum, Nullzeit, Typ, SportId, SportIdNr };
}

class TXMLImportOrisEvents : public TXMLImportIOF {
public:
    using TXMLImportIOF::TXMLImportIOF;

    // The reply is the successful answer to the question for events. One that says otherwise and
    // has data all the same is refused.
    bool IsEventList() const;

private:
    bool IsVersion3(const TTag&) const override { return true; } // what isn't known is ignored
    TChildren BeginList(const TTag& root) override;
    TChild InReply(const TTag& tag);
    TChild InData(const TTag& tag);
    TChild InEvent(const TTag& tag);
    TChild InSport(const TTag& tag);
    TChild InDiscipline(const TTag& tag);
    void WriteRecord();

    QString DocFormat, DocStatus;
    struct TEvent {
        QString IdNr, Bez, NzDatum, WKTyp, SportId, SportIdNr;
    } event_;
};
