#include "courses/import/XMLCondes.h"

#include "courses/import/BahnImportV3.h"
#include "data/rules/courses/BahnTeile.h"
#include "framework/basics/AllgemeinText.h"

namespace {

constexpr int VarField = 2; // of the line of a part
// The only branch of a section, such as a common end, is for each variant that others have.
constexpr auto EachVar = "*";

bool IsWholeNumber(const QString& text) {
    bool isNumber = false;
    text.toInt(&isNumber);
    return isNumber;
}

// Starts, finishes and crossing points have other names.
QStringList Codes(QStringList posten) {
    posten.removeIf(std::not_fn(IsWholeNumber));
    return posten;
}

QString Kilometres(qint64 metres) {
    return QString::number(static_cast<double>(metres) / MetresPerKm, 'f', 3);
}

QString Kilometres(const QString& metres) {
    return IsWholeNumber(metres) ? Kilometres(metres.toInt()) : QString();
}

// In 3.0 lengths may have decimals.
QString Rounded(const QString& metres) {
    bool isNumber = false;
    const double value = metres.toDouble(&isNumber);
    return isNumber ? QString::number(value, 'f', 0) : metres;
}

// Of a leg of a branch: "250", or as kilometres with three decimals.
int LegMetres(QString text) {
    const qsizetype mark = text.indexOf(text.contains('.') ? '.' : ',');
    if (mark >= 0) text.remove(mark, 1);
    return StrToIntVal(text, true);
}

} // namespace

void TXMLImportCondes::Clear() {
    TXMLImportCourseData::Clear();
    ReservePostenListe.Clear();
    families_.clear();
    codes_.clear();
}

void TXMLImportCondes::Finalize() {
    for (const auto& [code, reserve] : ReservePostenListe) {
        WriteFields({PosReservMark, QString::number(code), QString::number(reserve)});
    }
    TXMLImportCourseData::Finalize();
}

// --- What both versions read ---

TXMLImportCondes::TElement TXMLImportCondes::AppendedTo(QStringList& list) {
    return {.Content = [&list](const QString& text) { list += text; }};
}

// Course setters count from 0.
TXMLImportCondes::TElement TXMLImportCondes::CourseId() {
    return {.Content = [this](const QString& text) {
        Bahn.Nr = IsWholeNumber(text) ? QString::number(text.toLongLong() + 1) : text;
    }};
}

TXMLImportCondes::TElement TXMLImportCondes::StartCode() {
    return {.Content = [this](QString text) {
        Bahn.Start = text.removeIf([](QChar c) { return c < u'0' || c > u'9'; });
    }};
}

// --- IOF XML 2.0.3 ---

TXMLImportCondes::TChild TXMLImportCondes::InDataV2(const TTag& tag) {
    if (!tag.Is("Course")) return {};
    Bahn = {};
    return TElement{.Children = &TXMLImportCondes::InCourseV2, .End = [this] { WriteCourseV2(); }};
}

TXMLImportCondes::TChild TXMLImportCondes::InCourseV2(const TTag& tag) {
    if (tag.Is("CourseId")) return CourseId();
    if (tag.Is("CourseName")) return Into(Bahn.Name);
    if (tag.Is("ClassShortName")) {
        return TElement{.Content = [this](const QString& name) { AddKat(name, {}); }};
    }
    if (tag.Is("Class")) {
        KatzuBahn = {};
        const auto end = [this] { AddKat(KatzuBahn.ClassName, KatzuBahn.Legs.value(0)); };
        return TElement{.Children = &TXMLImportCondes::InClass, .End = end};
    }
    if (tag.Is("CourseVariation")) {
        Teilbahn = {};
        return TElement{.Children = &TXMLImportCondes::InVariation,
                        .End = [this] { AddVariation(); }};
    }
    if (tag.Is("CourseSection")) {
        sectionId_.clear();
        branches_ = 0;
        ++Bahn.Sections;
        return TElement{.Children = &TXMLImportCondes::InSection, .End = [this] {
                            if (branches_ == 1) Bahn.Teile.last()[VarField] = EachVar;
                        }};
    }
    // The variations only spell out what the sections say.
    if (tag.Is("CourseSectionList") && std::exchange(Bahn.IsSimple, false)) Bahn.Teile.clear();
    return CourseMeasure(tag);
}

TXMLImportCondes::TChild TXMLImportCondes::CourseMeasure(const TTag& tag) {
    if (tag.Is("CourseLength")) return Into(Bahn.Length);
    if (tag.Is("CourseClimb")) return Into(Bahn.Climb);
    if (tag.Is("StartPointCode")) return StartCode();
    if (tag.Is("DistanceToFinish")) return Into(Bahn.Finish);
    return {};
}

TXMLImportCondes::TChild TXMLImportCondes::InClass(const TTag& tag) {
    if (tag.Is("ClassShortName")) return Into(KatzuBahn.ClassName);
    if (tag.Is("Leg")) return AppendedTo(KatzuBahn.Legs);
    return {};
}

TXMLImportCondes::TChild TXMLImportCondes::InVariation(const TTag& tag) {
    if (tag.Is("CourseVariationId")) return Into(Teilbahn.Id);
    if (tag.Is("Name") || tag.Is("CourseVariationName")) return Into(Teilbahn.Name);
    if (tag.Is("ControlCode")) return AppendedTo(Teilbahn.Posten);
    return CourseMeasure(tag);
}

TXMLImportCondes::TChild TXMLImportCondes::InSection(const TTag& tag) {
    if (tag.Is("CourseSectionId")) return Into(sectionId_);
    if (!tag.Is("CourseBranch")) return {};
    Teilbahn = {};
    Bahn.MostBranches = std::max(Bahn.MostBranches, ++branches_);
    return TElement{.Children = &TXMLImportCondes::InBranch, .End = [this] { AddBranch(); }};
}

TXMLImportCondes::TChild TXMLImportCondes::InBranch(const TTag& tag) {
    if (tag.Is("CourseBranchId")) return Into(Teilbahn.Id);
    if (tag.Is("ControlCode")) return AppendedTo(Teilbahn.Posten);
    if (!tag.Is("LegLength")) return {};
    return TElement{.Content = [this](const QString& text) { Teilbahn.Length += LegMetres(text); }};
}

void TXMLImportCondes::AddKat(const QString& name, const QString& leg) {
    const QString entry = name + '|' + leg;
    if (!Bahn.Kats.contains(entry, Qt::CaseInsensitive)) Bahn.Kats += entry;
}

void TXMLImportCondes::AddVariation() {
    const QStringList head{Bahn.Nr,
                           QString::number(Bahn.Teile.size() + 1),
                           VarName(1),
                           FirstOf(Teilbahn.Name, Teilbahn.Id),
                           Kilometres(Bahn.Length),
                           Bahn.Climb};
    Bahn.Teile.append(head + Codes(Teilbahn.Posten));
}

void TXMLImportCondes::AddBranch() {
    const QString km = Teilbahn.Length > 0 ? Kilometres(Teilbahn.Length) : QString();
    const QStringList head{Bahn.Nr, sectionId_, Teilbahn.Id, {}, km, {}};
    Bahn.Teile.append(head + Codes(Teilbahn.Posten));
}

void TXMLImportCondes::WriteCourseV2() {
    WriteFields({{},
                 Bahn.Nr,
                 Bahn.Name,
                 Bahn.Start,
                 Bahn.Finish,
                 Bahn.IsSimple ? "X" : "0",
                 QString::number(Bahn.IsSimple ? Bahn.Teile.size() : Bahn.MostBranches),
                 QString::number(Bahn.IsSimple ? 1 : Bahn.Sections)});
    Bahn.Kats.sort(Qt::CaseInsensitive);
    WriteFields(Bahn.Kats);
    for (QStringList& teil : Bahn.Teile) {
        const bool isForEach = teil[VarField] == EachVar;
        for (int var = 1; var <= (isForEach ? Bahn.MostBranches : 1); ++var) {
            if (isForEach) teil[VarField] = VarName(var);
            WriteFields(teil);
        }
    }
    WriteLine(EndOfRecord);
}

// --- IOF XML 3.0 ---

static QString ControlType(const QString& attribute) {
    return attribute.isEmpty() ? "Control" : attribute;
}

TXMLImportCondes::TChild TXMLImportCondes::InRace(const TTag& tag) {
    if (tag.Is("Control") && IsTag(ControlType(tag["type"]), "Control")) {
        controlId_.clear();
        units_.clear();
        return TElement{.Children = &TXMLImportCondes::InControl, .End = [this] { AddControl(); }};
    }
    if (tag.Is("Course")) {
        Bahn = {};
        return TElement{.Children = &TXMLImportCondes::InCourse, .End = [this] { WriteCourse(); }};
    }
    if (tag.Is("ClassCourseAssignment")) {
        KatzuBahn = {};
        return TElement{.Children = &TXMLImportCondes::InAssignment,
                        .End = [this] { WriteAssignment(); }};
    }
    return {};
}

TXMLImportCondes::TChild TXMLImportCondes::InControl(const TTag& tag) {
    if (tag.Is("Id")) return Into(controlId_);
    if (tag.Is("PunchingUnitId")) return AppendedTo(units_);
    return {};
}

// One that is only called "A" has the code of its first unit.
void TXMLImportCondes::AddControl() {
    if (!IsWholeNumber(controlId_) && !units_.isEmpty()) codes_[controlId_] = units_.first();
    for (const QString& unit : units_) AddReservePosten(CodeOf(controlId_), unit);
}

TXMLImportCondes::TChild TXMLImportCondes::InCourse(const TTag& tag) {
    if (tag.Is("Id")) return CourseId();
    if (tag.Is("Name")) return Into(Bahn.Name);
    if (tag.Is("CourseFamily")) return Into(Bahn.Family);
    if (tag.Is("Length")) return Into(Bahn.Length);
    if (tag.Is("Climb")) return Into(Bahn.Climb);
    if (tag.Is("CourseControl")) return CourseControl(tag);
    return {};
}

TXMLImportCondes::TElement TXMLImportCondes::CourseControl(const TTag& tag) {
    controlId_.clear();
    isRandom_ = tag["randomOrder"] == "true";
    const QString type = ControlType(tag["type"]);
    if (IsTag(type, "Control")) return {&TXMLImportCondes::InCourseControl};
    if (IsTag(type, "Start")) return {&TXMLImportCondes::InStart};
    if (IsTag(type, "Finish")) return {&TXMLImportCondes::InFinish};
    return {};
}

TXMLImportCondes::TChild TXMLImportCondes::InCourseControl(const TTag& tag) {
    if (!tag.Is("Control")) return TElement();
    return TElement{.Content = [this](const QString& id) {
        const QString code = CodeOf(id);
        if (!controlId_.isEmpty()) return AddReservePosten(controlId_, code);
        controlId_ = code;
        (isRandom_ ? Bahn.RandomPosten : Bahn.Posten) += code;
        if (!IsWholeNumber(code) && !OhneNummer.contains(code)) OhneNummer += code;
    }};
}

TXMLImportCondes::TChild TXMLImportCondes::InStart(const TTag& tag) {
    return tag.Is("Control") ? StartCode() : TElement();
}

TXMLImportCondes::TChild TXMLImportCondes::InFinish(const TTag& tag) {
    return tag.Is("LegLength") ? Into(Bahn.Finish) : TElement();
}

TXMLImportCondes::TChild TXMLImportCondes::InAssignment(const TTag& tag) {
    if (tag.Is("ClassId")) return Into(KatzuBahn.ClassId);
    if (tag.Is("ClassName")) return Into(KatzuBahn.ClassName);
    if (tag.Is("AllowedOnLeg")) return AppendedTo(KatzuBahn.Legs);
    if (tag.Is("CourseName")) return Into(KatzuBahn.CourseName);
    if (tag.Is("CourseFamily")) return Into(KatzuBahn.Family);
    return {};
}

void TXMLImportCondes::AddReservePosten(const QString& code, const QString& reserve) {
    const int codeNr = code.toInt(), reserveNr = reserve.toInt();
    if (codeNr < 1 || reserveNr < 1 || codeNr == reserveNr) return;
    if (!ReservePostenListe.HasRp(codeNr, reserveNr))
        ReservePostenListe.AddObject(codeNr, reserveNr);
}

// A course without a family is one of its own.
void TXMLImportCondes::WriteCourse() {
    const QString family = FirstOf(Bahn.Family, Bahn.Name);
    families_[Bahn.Name] = family;
    const QStringList head{{},
                           Bahn.Nr,
                           Bahn.Name,
                           family,
                           Kilometres(Rounded(Bahn.Length)),
                           Rounded(Bahn.Climb),
                           Bahn.Start,
                           Rounded(Bahn.Finish)};
    WriteFields(head + Codes(Bahn.Posten + Bahn.RandomPosten));
}

void TXMLImportCondes::WriteAssignment() {
    const QString family = FirstOf(KatzuBahn.Family, families_.value(KatzuBahn.CourseName));
    WriteFields(QStringList{KatBahnMark, family, KatzuBahn.ClassId, KatzuBahn.ClassName} +
                KatzuBahn.Legs);
}
