#include "courses/import/XMLCourseDistribution.h"

#include "courses/import/VerteilungImport.h"

TXMLImportCourseDistribution::TElement TXMLImportCourseDistribution::TeamWith(TChildren children) {
    Team.clear();
    return {children};
}

TXMLImportCourseDistribution::TElement TXMLImportCourseDistribution::LegWith(TChildren children) {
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

TXMLImportCourseDistribution::TChild TXMLImportCourseDistribution::InRace(const TTag& tag) {
    if (tag.Is("TeamCourseAssignment")) return TeamWith(&TXMLImportCourseDistribution::InTeam);
    return {};
}

TXMLImportCourseDistribution::TChild TXMLImportCourseDistribution::InTeam(const TTag& tag) {
    if (tag.Is("BibNumber")) return Into(Team);
    if (tag.Is("TeamMemberCourseAssignment"))
        return LegWith(&TXMLImportCourseDistribution::InMember);
    return {};
}

TXMLImportCourseDistribution::TChild TXMLImportCourseDistribution::InMember(const TTag& tag) {
    if (tag.Is("Leg")) return Into(Leg);
    if (tag.Is("LegOrder")) return Into(LegOrder);
    if (tag.Is("CourseName")) return Into(CourseName);
    if (tag.Is("CourseFamily")) return Into(CourseFamily);
    return {};
}

// --- IOF XML 2.0.3 ---

TXMLImportCourseDistribution::TChild TXMLImportCourseDistribution::InDataV2(const TTag& tag) {
    if (tag.Is("TeamCourseCombination"))
        return TeamWith(&TXMLImportCourseDistribution::InTeamCourseCombination);
    if (tag.Is("TeamCombination"))
        return TeamWith(&TXMLImportCourseDistribution::InTeamCombination);
    return {};
}

TXMLImportCourseDistribution::TChild
TXMLImportCourseDistribution::InTeamCourseCombination(const TTag& tag) {
    if (tag.Is("StartNumber")) return Into(Team);
    if (tag.Is("CourseAssignment"))
        return LegWith(&TXMLImportCourseDistribution::InCourseAssignment);
    return {};
}

TXMLImportCourseDistribution::TChild
TXMLImportCourseDistribution::InCourseAssignment(const TTag& tag) {
    if (tag.Is("Leg")) return Into(Leg);
    if (tag.Is("TeamOrder")) return Into(LegOrder);
    if (tag.Is("CourseVariationId")) return Into(CourseVariationId);
    if (tag.Is("CourseVariationName")) return Into(CourseName);
    return {};
}

TXMLImportCourseDistribution::TChild
TXMLImportCourseDistribution::InTeamCombination(const TTag& tag) {
    if (tag.Is("StartNo")) return Into(Team);
    if (tag.Is("Leg")) return LegWith(&TXMLImportCourseDistribution::InLeg);
    return {};
}

TXMLImportCourseDistribution::TChild TXMLImportCourseDistribution::InLeg(const TTag& tag) {
    if (tag.Is("LegNo")) return Into(Leg);
    if (tag.Is("CourseVariationId")) return Into(CourseVariationId);
    if (tag.Is("Name")) return Into(CourseName);
    return {};
}
