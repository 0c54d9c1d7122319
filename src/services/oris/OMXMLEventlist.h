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
    TChildReader BeginList(const TTag& root) override;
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
