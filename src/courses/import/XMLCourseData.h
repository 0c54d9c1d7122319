// What the two readers of IOF XML course data share.
#pragma once

#include "imports/XMLImportIOF.h"

class TXMLImportCourseData : public TXMLImportIOF {
public:
    using TXMLImportIOF::TXMLImportIOF;

    void Clear() override;
    int DayCount() const { return RaceCourseNr; } // that the file has

    QStringList PostenWithoutNumber; // controls of its courses that no punch can have

protected:
    virtual TChild ReadRaceChild(const TTag& tag) = 0; // 3.0: only the first race is read
    virtual TChild ReadDataChildV2(const TTag& tag) = 0;

private:
    TChildReader BeginList(const TTag& root) override;
    TChild ReadDataChild(const TTag& tag);

    int RaceCourseNr = 0;
};

// Of a course in IOF XML 3.0, without that of its family in front: "H21-AB" of "H21" is "AB". One
// that is named as its family keeps that name.
QString GetVariantenName(const QString& courseName, const QString& family);
