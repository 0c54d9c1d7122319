// Converts the distribution in IOF XML course data into the standard layout of VerteilungImport.h.
#pragma once

#include "courses/import/XMLCourseData.h"

class TXMLImportCourseDistribution : public TXMLImportCourseData {
public:
    using TXMLImportCourseData::TXMLImportCourseData;

private:
    TElement BeginTeam(TChildReader children);
    TElement BeginLeg(TChildReader children);
    void WriteLeg();

    // IOF XML 3.0
    TChild ReadRaceChild(const TTag& tag) override;
    TChild ReadTeamChild(const TTag& tag);
    TChild ReadMemberChild(const TTag& tag);
    // IOF XML 2.0.3, which has two forms of distributions
    TChild ReadDataChildV2(const TTag& tag) override;
    TChild ReadTeamCourseCombinationChild(const TTag& tag);
    TChild ReadCourseAssignmentChild(const TTag& tag);
    TChild ReadTeamCombinationChild(const TTag& tag);
    TChild ReadLegChild(const TTag& tag);

    QString Team; // bib number
    QString Leg, LegOrder, CourseVariationId, CourseName, CourseFamily;
};
