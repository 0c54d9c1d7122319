// Reads Eventor's reply to a login. Writes one line with the ids of the organisations in which the
// person has a role, in ascending order.
#pragma once

#include "imports/XMLImportIOF.h"

#include <set>

class TXMLImportEventorAuthenticate : public TXMLImportIOF {
public:
    using TXMLImportIOF::TXMLImportIOF;

    void Finalize() override;

private:
    bool IsVersion3OrAbort(const TTag&) const override { return true; } // ignores unknown elements
    TChildReader BeginList(const TTag& root) override;
    TChild ReadUserChild(const TTag& tag);
    TChild ReadUserRoleChild(const TTag& tag);

    std::set<int> EvClubliste;
};
