#include "courses/import/XMLCondes.h"

#include "courses/import/BahnImportV3.h"
#include "data/rules/courses/BahnTeile.h"
#include "framework/basics/AllgemeinText.h"

namespace {

constexpr int VarField = 2; // index in the line of a part
// The variant of a section with only one branch, such as a common end. All runners run it.
constexpr auto EachVar = "*";

bool IsWholeNumber(const QString& text) {
    bool isNumber = false;
    text.toInt(&isNumber);
    return isNumber;
}

// Removes starts, finishes and crossing points, whose ids are no numbers.
QStringList NumericCodes(QStringList posten) {
    posten.removeIf(std::not_fn(IsWholeNumber));
    return posten;
}

QString Kilometres(qint64 metres) {
    return QString::number(static_cast<double>(metres) / MetresPerKm, 'f', 3);
}

QString Kilometres(const QString& metres) {
    return IsWholeNumber(metres) ? Kilometres(metres.toInt()) : QString();
}

// Rounds to whole metres, since IOF XML 3.0 allows decimals.
QString Rounded(const QString& metres) {
    bool isNumber = false;
    const double value = metres.toDouble(&isNumber);
    return isNumber ? QString::number(value, 'f', 0) : metres;
}

// Accepts metres ("250") or kilometres with three decimals.
int ParseMetresOrKilometres(QString text) {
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

TXMLImportCondes::TElement TXMLImportCondes::TextAppendedToList(QStringList& list) {
    return {.Content = [&list](const QString& text) { list += text; }};
}

// Adds 1, since course setting programs count from 0.
TXMLImportCondes::TElement TXMLImportCondes::ReadCourseId() {
    return {.Content = [this](const QString& text) {
        Bahn.Nr = IsWholeNumber(text) ? QString::number(text.toLongLong() + 1) : text;
    }};
}

TXMLImportCondes::TElement TXMLImportCondes::ReadStartCode() {
    return {.Content = [this](QString text) {
        Bahn.Start = text.removeIf([](QChar c) { return c < u'0' || c > u'9'; });
    }};
}

// --- IOF XML 2.0.3 ---

TXMLImportCondes::TChild TXMLImportCondes::ReadDataChildV2(const TTag& tag) {
    if (!tag.Is("Course")) return {};
    Bahn = {};
    return TElement{.Children = &TXMLImportCondes::ReadCourseChildV2,
                    .End = [this] { WriteCourseFromV2(); }};
}

TXMLImportCondes::TChild TXMLImportCondes::ReadCourseChildV2(const TTag& tag) {
    if (tag.Is("CourseId")) return ReadCourseId();
    if (tag.Is("CourseName")) return TextInto(Bahn.Name);
    if (tag.Is("ClassShortName")) {
        return TElement{.Content = [this](const QString& name) { AddKat(name, {}); }};
    }
    if (tag.Is("Class")) {
        KatzuBahn = {};
        const auto end = [this] { AddKat(KatzuBahn.ClassName, KatzuBahn.Legs.value(0)); };
        return TElement{.Children = &TXMLImportCondes::ReadClassChild, .End = end};
    }
    if (tag.Is("CourseVariation")) {
        Teilbahn = {};
        return TElement{.Children = &TXMLImportCondes::ReadVariationChild,
                        .End = [this] { AddVariation(); }};
    }
    if (tag.Is("CourseSection")) {
        sectionId_.clear();
        branches_ = 0;
        ++Bahn.Sections;
        return TElement{.Children = &TXMLImportCondes::ReadSectionChild, .End = [this] {
                            if (branches_ == 1) Bahn.Teile.last()[VarField] = EachVar;
                        }};
    }
    // If the file lists a course by variations and by sections, uses only the sections.
    if (tag.Is("CourseSectionList") && std::exchange(Bahn.IsSimple, false)) Bahn.Teile.clear();
    return ReadCourseOrVariationChild(tag);
}

TXMLImportCondes::TChild TXMLImportCondes::ReadCourseOrVariationChild(const TTag& tag) {
    if (tag.Is("CourseLength")) return TextInto(Bahn.Length);
    if (tag.Is("CourseClimb")) return TextInto(Bahn.Climb);
    if (tag.Is("StartPointCode")) return ReadStartCode();
    if (tag.Is("DistanceToFinish")) return TextInto(Bahn.Finish);
    return {};
}

TXMLImportCondes::TChild TXMLImportCondes::ReadClassChild(const TTag& tag) {
    if (tag.Is("ClassShortName")) return TextInto(KatzuBahn.ClassName);
    if (tag.Is("Leg")) return TextAppendedToList(KatzuBahn.Legs);
    return {};
}

TXMLImportCondes::TChild TXMLImportCondes::ReadVariationChild(const TTag& tag) {
    if (tag.Is("CourseVariationId")) return TextInto(Teilbahn.Id);
    if (tag.Is("Name") || tag.Is("CourseVariationName")) return TextInto(Teilbahn.Name);
    if (tag.Is("ControlCode")) return TextAppendedToList(Teilbahn.Posten);
    return ReadCourseOrVariationChild(tag);
}

TXMLImportCondes::TChild TXMLImportCondes::ReadSectionChild(const TTag& tag) {
    if (tag.Is("CourseSectionId")) return TextInto(sectionId_);
    if (!tag.Is("CourseBranch")) return {};
    Teilbahn = {};
    Bahn.MaxBranches = std::max(Bahn.MaxBranches, ++branches_);
    return TElement{.Children = &TXMLImportCondes::ReadBranchChild, .End = [this] { AddBranch(); }};
}

TXMLImportCondes::TChild TXMLImportCondes::ReadBranchChild(const TTag& tag) {
    if (tag.Is("CourseBranchId")) return TextInto(Teilbahn.Id);
    if (tag.Is("ControlCode")) return TextAppendedToList(Teilbahn.Posten);
    if (!tag.Is("LegLength")) return {};
    return TElement{.Content = [this](const QString& text) {
        Teilbahn.Length += ParseMetresOrKilometres(text);
    }};
}

void TXMLImportCondes::AddKat(const QString& name, const QString& leg) {
    const QString entry = name + '|' + leg;
    if (!Bahn.Kats.contains(entry, Qt::CaseInsensitive)) Bahn.Kats += entry;
}

void TXMLImportCondes::AddVariation() {
    const QStringList head{Bahn.Nr,
                           QString::number(Bahn.Teile.size() + 1),
                           VarName(1),
                           FirstNonEmpty(Teilbahn.Name, Teilbahn.Id),
                           Kilometres(Bahn.Length),
                           Bahn.Climb};
    Bahn.Teile.append(head + NumericCodes(Teilbahn.Posten));
}

void TXMLImportCondes::AddBranch() {
    const QString km = Teilbahn.Length > 0 ? Kilometres(Teilbahn.Length) : QString();
    const QStringList head{Bahn.Nr, sectionId_, Teilbahn.Id, {}, km, {}};
    Bahn.Teile.append(head + NumericCodes(Teilbahn.Posten));
}

void TXMLImportCondes::WriteCourseFromV2() {
    WriteFields({{},
                 Bahn.Nr,
                 Bahn.Name,
                 Bahn.Start,
                 Bahn.Finish,
                 Bahn.IsSimple ? "X" : "0",
                 QString::number(Bahn.IsSimple ? Bahn.Teile.size() : Bahn.MaxBranches),
                 QString::number(Bahn.IsSimple ? 1 : Bahn.Sections)});
    Bahn.Kats.sort(Qt::CaseInsensitive);
    WriteFields(Bahn.Kats);
    for (QStringList& teil : Bahn.Teile) {
        const bool isForEach = teil[VarField] == EachVar;
        for (int var = 1; var <= (isForEach ? Bahn.MaxBranches : 1); ++var) {
            if (isForEach) teil[VarField] = VarName(var);
            WriteFields(teil);
        }
    }
    WriteLine(EndOfRecord);
}

// --- IOF XML 3.0 ---

static QString ControlTypeOrDefault(const QString& attribute) {
    return attribute.isEmpty() ? "Control" : attribute;
}

TXMLImportCondes::TChild TXMLImportCondes::ReadRaceChild(const TTag& tag) {
    if (tag.Is("Control") && IsTag(ControlTypeOrDefault(tag["type"]), "Control")) {
        controlId_.clear();
        units_.clear();
        return TElement{.Children = &TXMLImportCondes::ReadControlChild,
                        .End = [this] { AddUnitsAsReservePosten(); }};
    }
    if (tag.Is("Course")) {
        Bahn = {};
        return TElement{.Children = &TXMLImportCondes::ReadCourseChild,
                        .End = [this] { WriteBahnImportLine(); }};
    }
    if (tag.Is("ClassCourseAssignment")) {
        KatzuBahn = {};
        return TElement{.Children = &TXMLImportCondes::ReadAssignmentChild,
                        .End = [this] { WriteKatBahnImportLine(); }};
    }
    return {};
}

TXMLImportCondes::TChild TXMLImportCondes::ReadControlChild(const TTag& tag) {
    if (tag.Is("Id")) return TextInto(controlId_);
    if (tag.Is("PunchingUnitId")) return TextAppendedToList(units_);
    return {};
}

// If the id of a control is no number, such as "A", the control gets the code of its first unit.
void TXMLImportCondes::AddUnitsAsReservePosten() {
    if (!IsWholeNumber(controlId_) && !units_.isEmpty()) codes_[controlId_] = units_.first();
    for (const QString& unit : units_) AddReservePosten(CodeOf(controlId_), unit);
}

TXMLImportCondes::TChild TXMLImportCondes::ReadCourseChild(const TTag& tag) {
    if (tag.Is("Id")) return ReadCourseId();
    if (tag.Is("Name")) return TextInto(Bahn.Name);
    if (tag.Is("CourseFamily")) return TextInto(Bahn.Family);
    if (tag.Is("Length")) return TextInto(Bahn.Length);
    if (tag.Is("Climb")) return TextInto(Bahn.Climb);
    if (tag.Is("CourseControl")) return ReadCourseControl(tag);
    return {};
}

TXMLImportCondes::TElement TXMLImportCondes::ReadCourseControl(const TTag& tag) {
    controlId_.clear();
    isRandom_ = tag["randomOrder"] == "true";
    const QString type = ControlTypeOrDefault(tag["type"]);
    if (IsTag(type, "Control")) return {&TXMLImportCondes::ReadCourseControlChild};
    if (IsTag(type, "Start")) return {&TXMLImportCondes::ReadStartChild};
    if (IsTag(type, "Finish")) return {&TXMLImportCondes::ReadFinishChild};
    return {};
}

TXMLImportCondes::TChild TXMLImportCondes::ReadCourseControlChild(const TTag& tag) {
    if (!tag.Is("Control")) return TElement();
    return TElement{.Content = [this](const QString& id) {
        const QString code = CodeOf(id);
        if (!controlId_.isEmpty()) return AddReservePosten(controlId_, code);
        controlId_ = code;
        (isRandom_ ? Bahn.RandomPosten : Bahn.Posten) += code;
        if (!IsWholeNumber(code) && !PostenWithoutNumber.contains(code))
            PostenWithoutNumber += code;
    }};
}

TXMLImportCondes::TChild TXMLImportCondes::ReadStartChild(const TTag& tag) {
    return tag.Is("Control") ? ReadStartCode() : TElement();
}

TXMLImportCondes::TChild TXMLImportCondes::ReadFinishChild(const TTag& tag) {
    return tag.Is("LegLength") ? TextInto(Bahn.Finish) : TElement();
}

TXMLImportCondes::TChild TXMLImportCondes::ReadAssignmentChild(const TTag& tag) {
    if (tag.Is("ClassId")) return TextInto(KatzuBahn.ClassId);
    if (tag.Is("ClassName")) return TextInto(KatzuBahn.ClassName);
    if (tag.Is("AllowedOnLeg")) return TextAppendedToList(KatzuBahn.Legs);
    if (tag.Is("CourseName")) return TextInto(KatzuBahn.CourseName);
    if (tag.Is("CourseFamily")) return TextInto(KatzuBahn.Family);
    return {};
}

void TXMLImportCondes::AddReservePosten(const QString& code, const QString& reserve) {
    const int codeNr = code.toInt(), reserveNr = reserve.toInt();
    if (codeNr < 1 || reserveNr < 1 || codeNr == reserveNr) return;
    if (!ReservePostenListe.HasRp(codeNr, reserveNr))
        ReservePostenListe.AddObject(codeNr, reserveNr);
}

// A course without a family becomes a family of its own.
void TXMLImportCondes::WriteBahnImportLine() {
    const QString family = FirstNonEmpty(Bahn.Family, Bahn.Name);
    families_[Bahn.Name] = family;
    const QStringList head{{},
                           Bahn.Nr,
                           Bahn.Name,
                           family,
                           Kilometres(Rounded(Bahn.Length)),
                           Rounded(Bahn.Climb),
                           Bahn.Start,
                           Rounded(Bahn.Finish)};
    WriteFields(head + NumericCodes(Bahn.Posten + Bahn.RandomPosten));
}

void TXMLImportCondes::WriteKatBahnImportLine() {
    const QString family = FirstNonEmpty(KatzuBahn.Family, families_.value(KatzuBahn.CourseName));
    WriteFields(QStringList{KatBahnMark, family, KatzuBahn.ClassId, KatzuBahn.ClassName} +
                KatzuBahn.Legs);
}
