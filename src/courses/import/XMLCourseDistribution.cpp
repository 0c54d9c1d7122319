#include "courses/import/XMLCourseDistribution.h"

#include "courses/import/VerteilungImport.h"

using TReader = TXMLImportCourseDistribution;

TReader::TElement TReader::TeamWith(TChildren children) {
    Team.clear();
    return {children};
}

TReader::TElement TReader::LegWith(TChildren children) {
    Leg = CourseVariationId = CourseName = CourseFamily = {};
    LegOrder = "1";
    return {.Children = children, .End = [this] { WriteLeg(); }};
}

void TReader::WriteLeg() {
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

TReader::TChild TReader::InRace(const TTag& tag) {
    if (tag.Is("TeamCourseAssignment")) return TeamWith(&TReader::InTeam);
    return {};
}

TReader::TChild TReader::InTeam(const TTag& tag) {
    if (tag.Is("BibNumber")) return Into(Team);
    if (tag.Is("TeamMemberCourseAssignment")) return LegWith(&TReader::InMember);
    return {};
}

TReader::TChild TReader::InMember(const TTag& tag) {
    if (tag.Is("Leg")) return Into(Leg);
    if (tag.Is("LegOrder")) return Into(LegOrder);
    if (tag.Is("CourseName")) return Into(CourseName);
    if (tag.Is("CourseFamily")) return Into(CourseFamily);
    return {};
}

// --- IOF XML 2.0.3 ---

TReader::TChild TReader::InDataV2(const TTag& tag) {
    if (tag.Is("TeamCourseCombination")) return TeamWith(&TReader::InTeamCourseCombination);
    if (tag.Is("TeamCombination")) return TeamWith(&TReader::InTeamCombination);
    return {};
}

TReader::TChild TReader::InTeamCourseCombination(const TTag& tag) {
    if (tag.Is("StartNumber")) return Into(Team);
    if (tag.Is("CourseAssignment")) return LegWith(&TReader::InCourseAssignment);
    return {};
}

TReader::TChild TReader::InCourseAssignment(const TTag& tag) {
    if (tag.Is("Leg")) return Into(Leg);
    if (tag.Is("TeamOrder")) return Into(LegOrder);
    if (tag.Is("CourseVariationId")) return Into(CourseVariationId);
    if (tag.Is("CourseVariationName")) return Into(CourseName);
    return {};
}

TReader::TChild TReader::InTeamCombination(const TTag& tag) {
    if (tag.Is("StartNo")) return Into(Team);
    if (tag.Is("Leg")) return LegWith(&TReader::InLeg);
    return {};
}

TReader::TChild TReader::InLeg(const TTag& tag) {
    if (tag.Is("LegNo")) return Into(Leg);
    if (tag.Is("CourseVariationId")) return Into(CourseVariationId);
    if (tag.Is("Name")) return Into(CourseName);
    return {};
}
