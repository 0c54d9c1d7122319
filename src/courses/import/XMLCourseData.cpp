#include "courses/import/XMLCourseData.h"

#include "base/Abort.h"

void TXMLImportCourseData::Clear() {
    TXMLImportIOF::Clear();
    RaceCourseNr = 0;
    PostenWithoutNumber.clear();
}

TXMLImportCourseData::TChildReader TXMLImportCourseData::BeginListOrAbort(const TTag& root) {
    if (!root.Is("CourseData")) Abort();
    XMLDocType = "CourseData";
    return IsIOFV3 ? &TXMLImportCourseData::ReadDataChild : &TXMLImportCourseData::ReadDataChildV2;
}

TXMLImportCourseData::TChild TXMLImportCourseData::ReadDataChild(const TTag& tag) {
    if (tag.Is("RaceCourseData") && ++RaceCourseNr == 1)
        return TElement{&TXMLImportCourseData::ReadRaceChild};
    return {};
}

QString GetVariantenName(const QString& courseName, const QString& family) {
    if (family.isEmpty() || !courseName.startsWith(family)) return courseName;
    QString name = courseName.mid(family.size()).trimmed();
    if (name.startsWith('-') || name.startsWith('_')) name = name.mid(1).trimmed();
    return name.isEmpty() ? courseName : name;
}
