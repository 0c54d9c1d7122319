// Reads from IOF XML course data which course each runner of a team has, into lines of the standard
// layout (VerteilungImport.h).
#pragma once

#include "courses/import/XMLCourseData.h"

class TXMLImportCourseDistribution : public TXMLImportCourseData {
public:
    using TXMLImportCourseData::TXMLImportCourseData;

private:
    TElement TeamWith(TChildren children);
    TElement LegWith(TChildren children);
    void WriteLeg();

    // IOF XML 3.0
    TChild InRace(const TTag& tag) override;
    TChild InTeam(const TTag& tag);
    TChild InMember(const TTag& tag);
    // IOF XML 2.0.3, which has two forms for it
    TChild InDataV2(const TTag& tag) override;
    TChild InTeamCourseCombination(const TTag& tag);
    TChild InCourseAssignment(const TTag& tag);
    TChild InTeamCombination(const TTag& tag);
    TChild InLeg(const TTag& tag);

    QString Team; // its start number
    QString Leg, LegOrder, CourseVariationId, CourseName, CourseFamily;
};
