// The common base of the two readers of IOF XML course data.
#pragma once

#include "imports/XMLImportIOF.h"

class TXMLImportCourseData : public TXMLImportIOF {
public:
    using TXMLImportIOF::TXMLImportIOF;

    void Clear() override;
    int DayCount() const { return RaceCourseNr; } // number of days in the file

    QStringList PostenWithoutNumber; // controls whose code can't occur in a punch

protected:
    virtual TChild ReadRaceChild(const TTag& tag) = 0; // version 3.0; only the first race is read
    virtual TChild ReadDataChildV2(const TTag& tag) = 0;

private:
    TChildReader BeginList(const TTag& root) override;
    TChild ReadDataChild(const TTag& tag);

    int RaceCourseNr = 0;
};

// Returns the course name without the name of its family in front: "H21-AB" of family "H21" becomes
// "AB". Returns the whole name if it equals that of the family.
QString GetVariantenName(const QString& courseName, const QString& family);
