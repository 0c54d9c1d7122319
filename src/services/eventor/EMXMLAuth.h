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
    // Returns true, so that unknown elements are skipped as in IOF XML 3.0.
    bool IsVersion3OrAbort(const TTag&) const override { return true; }
    TChildReader BeginListOrAbort(const TTag& root) override;
    TChild ReadUserChild(const TTag& tag);
    TChild ReadUserRoleChild(const TTag& tag);

    std::set<int> EvClubliste;
};
