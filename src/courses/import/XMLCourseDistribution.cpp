#include "courses/import/XMLCourseDistribution.h"

#include "courses/import/VerteilungImport.h"

TXMLImportCourseDistribution::TElement
TXMLImportCourseDistribution::BeginTeam(TChildReader children) {
    Team.clear();
    return {children};
}

TXMLImportCourseDistribution::TElement
TXMLImportCourseDistribution::BeginLeg(TChildReader children) {
    Leg = CourseVariationId = CourseName = CourseFamily = {};
    LegOrder = "1";
    return {.Children = children, .End = [this] { WriteLeg(); }};
}

void TXMLImportCourseDistribution::WriteLeg() {
    QStringList fields(VerteilungFeld::Family, QString());
    const auto set = [&](int field, const QString& text) { fields[field - 1] = text; };
    set(VerteilungFeld::StartNr, Team);
    set(VerteilungFeld::Leg, Leg);
    set(VerteilungFeld::LegOrder, LegOrder);
    set(VerteilungFeld::Kombi, IsIOFV3 ? CourseName : CourseVariationId + '/' + CourseName);
    set(VerteilungFeld::Family, CourseFamily);
    WriteFields(fields);
}

// --- IOF XML 3.0 ---

TXMLImportCourseDistribution::TChild TXMLImportCourseDistribution::ReadRaceChild(const TTag& tag) {
    if (tag.Is("TeamCourseAssignment"))
        return BeginTeam(&TXMLImportCourseDistribution::ReadTeamChild);
    return {};
}

TXMLImportCourseDistribution::TChild TXMLImportCourseDistribution::ReadTeamChild(const TTag& tag) {
    if (tag.Is("BibNumber")) return TextInto(Team);
    if (tag.Is("TeamMemberCourseAssignment"))
        return BeginLeg(&TXMLImportCourseDistribution::ReadMemberChild);
    return {};
}

TXMLImportCourseDistribution::TChild
TXMLImportCourseDistribution::ReadMemberChild(const TTag& tag) {
    if (tag.Is("Leg")) return TextInto(Leg);
    if (tag.Is("LegOrder")) return TextInto(LegOrder);
    if (tag.Is("CourseName")) return TextInto(CourseName);
    if (tag.Is("CourseFamily")) return TextInto(CourseFamily);
    return {};
}

// --- IOF XML 2.0.3 ---

TXMLImportCourseDistribution::TChild
TXMLImportCourseDistribution::ReadDataChildV2(const TTag& tag) {
    if (tag.Is("TeamCourseCombination"))
        return BeginTeam(&TXMLImportCourseDistribution::ReadTeamCourseCombinationChild);
    if (tag.Is("TeamCombination"))
        return BeginTeam(&TXMLImportCourseDistribution::ReadTeamCombinationChild);
    return {};
}

TXMLImportCourseDistribution::TChild
TXMLImportCourseDistribution::ReadTeamCourseCombinationChild(const TTag& tag) {
    if (tag.Is("StartNumber")) return TextInto(Team);
    if (tag.Is("CourseAssignment"))
        return BeginLeg(&TXMLImportCourseDistribution::ReadCourseAssignmentChild);
    return {};
}

TXMLImportCourseDistribution::TChild
TXMLImportCourseDistribution::ReadCourseAssignmentChild(const TTag& tag) {
    if (tag.Is("Leg")) return TextInto(Leg);
    if (tag.Is("TeamOrder")) return TextInto(LegOrder);
    if (tag.Is("CourseVariationId")) return TextInto(CourseVariationId);
    if (tag.Is("CourseVariationName")) return TextInto(CourseName);
    return {};
}

TXMLImportCourseDistribution::TChild
TXMLImportCourseDistribution::ReadTeamCombinationChild(const TTag& tag) {
    if (tag.Is("StartNo")) return TextInto(Team);
    if (tag.Is("Leg")) return BeginLeg(&TXMLImportCourseDistribution::ReadLegChild);
    return {};
}

TXMLImportCourseDistribution::TChild TXMLImportCourseDistribution::ReadLegChild(const TTag& tag) {
    if (tag.Is("LegNo")) return TextInto(Leg);
    if (tag.Is("CourseVariationId")) return TextInto(CourseVariationId);
    if (tag.Is("Name")) return TextInto(CourseName);
    return {};
}
