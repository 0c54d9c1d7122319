// Base of the two readers of IOF XML course data.
#pragma once

#include "imports/XMLImportIOF.h"

class TXMLImportCourseData : public TXMLImportIOF {
public:
    using TXMLImportIOF::TXMLImportIOF;

    void Clear() override;
    int DayCount() const { return RaceCourseNr; }

    QStringList PostenWithoutNumber; // controls whose code can't occur in a punch

protected:
    virtual TChild ReadRaceChild(const TTag& tag) = 0; // version 3.0; only the first race is read
    virtual TChild ReadDataChildV2(const TTag& tag) = 0;

private:
    TChildReader BeginListOrAbort(const TTag& root) override;
    TChild ReadDataChild(const TTag& tag);

    int RaceCourseNr = 0;
};

// Removes the family's name in front: "H21-AB" becomes "AB". Keeps a name that equals the family's.
QString GetVariantenName(const QString& courseName, const QString& family);
