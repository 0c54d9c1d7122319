#include "imports/XMLIOFClass.h"

#include "base/Abort.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/IniFile.h"

static constexpr int MaxEtappen = 6;

TXMLImportIOFClass::TXMLImportIOFClass(const QString& folder)
    : TXMLImportIOF(folder),
      NotesCreator(IniFile(AppCfg().GetIniDateiName()).ReadString("Import", "ClassNotesCreator")) {}

// --- The document ---

// The root "ClassData" exists only in version 2.0.3. "ClassList" without a version is 3.0.
bool TXMLImportIOFClass::IsVersion3OrAbort(const TTag& root) const {
    if (root.Is("ClassData")) return false;
    return root["iofVersion"].isEmpty() || TXMLImportIOF::IsVersion3OrAbort(root);
}

TXMLImportIOFClass::TChildReader TXMLImportIOFClass::BeginListOrAbort(const TTag& root) {
    if (!root.Is("ClassList") && !root.Is("ClassData")) Abort();
    XMLDocType = "ClassList";
    return IsIOFV3 ? &TXMLImportIOFClass::ReadListChild : &TXMLImportIOFClass::ReadListChildV2;
}

TXMLImportIOFClass::TElement TXMLImportIOFClass::BeginClass(const TTag& tag,
                                                            TChildReader children) {
    kat_ = {};
    kat_.Geschlecht = tag["sex"] == "B" ? "B" : Sex(tag); // both sexes
    kat_.AlterVon = tag[IsIOFV3 ? "minAge" : "lowAge"];
    kat_.AlterBis = tag[IsIOFV3 ? "maxAge" : "highAge"];
    const QString results = tag[IsIOFV3 ? "resultListMode" : "timePresentation"];
    if (!results.isEmpty()) {
        kat_.KatDoResult = IsTag(results, IsIOFV3 ? "Default" : "Y") ? "X" : "0";
    }
    if (IsIOFV3) {
        kat_.KatAnzTeiln = tag["maxNumberOfCompetitors"];
    } else {
        kat_.AnzL = tag["numberInTeam"];
    }
    return {.Children = children,
            .End = [this] { IsRelay ? WriteRelayKatLine() : WriteArchivKatLine(); }};
}

// --- IOF XML 3.0 ---

TXMLImportIOFClass::TChild TXMLImportIOFClass::ReadListChild(const TTag& tag) {
    if (tag.Is("Class")) return BeginClass(tag, &TXMLImportIOFClass::ReadClassChild);
    return {};
}

TXMLImportIOFClass::TChild TXMLImportIOFClass::ReadClassChild(const TTag& tag) {
    if (tag.Is("Id")) return FirstTextInto(kat_.KatNr);
    if (tag.Is("Name")) return FirstTextInto(kat_.KatLang);
    if (tag.Is("ShortName")) return FirstTextInto(kat_.KatKurz);
    if (tag.Is("ClassType")) return TElement{&TXMLImportIOFClass::ReadClassTypeChild};
    if (tag.Is("Leg")) return ReadLeg(tag);
    if (tag.Is("RaceClass")) return ReadRaceClass(tag);
    if (tag.Is("Fee")) return ReadFee(tag, IsRelay);
    if (tag.Is("TeamFee")) return ReadFee(tag, false);
    return {};
}

TXMLImportIOFClass::TChild TXMLImportIOFClass::ReadClassTypeChild(const TTag& tag) {
    if (tag.Is("Id")) return TElement();
    if (tag.Is("Name")) return TextInto(kat_.KatTypName);
    return {};
}

TXMLImportIOFClass::TElement TXMLImportIOFClass::ReadLeg(const TTag& tag) {
    const QString maxRunners = tag["maxNumberOfCompetitors"];
    kat_.Xtra += maxRunners.isEmpty() || maxRunners == "1" ? "0" : "X";
    return {&TXMLImportIOFClass::ReadLegChild};
}

TXMLImportIOFClass::TChild TXMLImportIOFClass::ReadLegChild(const TTag& tag) {
    if (tag.Is("Name")) return TElement();
    return {};
}

TXMLImportIOFClass::TElement TXMLImportIOFClass::ReadRaceClass(const TTag& tag) {
    const int race = StrToIntVal(tag["raceNumber"], false);
    kat_.aktEtappe = IsInRange(race, 1, MaxEtappen) ? race : 1;
    if (kat_.aktEtappe == 1) {
        kat_.KatAnzTeiln = FirstNonEmpty(tag["maxNumberOfCompetitors"], kat_.KatAnzTeiln);
    }
    return {&TXMLImportIOFClass::ReadRaceClassChild};
}

TXMLImportIOFClass::TChild TXMLImportIOFClass::ReadRaceClassChild(const TTag& tag) {
    if (tag.Is("Fee")) return ReadFee(tag, true);
    return {};
}

TXMLImportIOFClass::TElement TXMLImportIOFClass::ReadFee(const TTag& tag, bool isPerRunner) {
    kat_.IsRaceStg = isPerRunner;
    kat_.aktStartgeldTyp = FirstNonEmpty(tag["type"], kat_.aktStartgeldTyp);
    return {&TXMLImportIOFClass::ReadFeeChild};
}

TXMLImportIOFClass::TChild TXMLImportIOFClass::ReadFeeChild(const TTag& tag) {
    if (!tag.Is("Amount")) return {};
    return TElement{.Content = [this](const QString& amount) { FillNormalOrLateFee(amount); }};
}

void TXMLImportIOFClass::FillNormalOrLateFee(const QString& amount) {
    const QString& typ = kat_.aktStartgeldTyp;
    if (kat_.IsRaceStg) {
        if (!typ.isEmpty() && !IsTag(typ, "Normal")) return;
        kat_.Startgeld3 = FirstNonEmpty(kat_.Startgeld3, amount);
        // The fee of a single race isn't the class's fee. Only in lists from Eventor, the first
        // race has the class's fee.
        if (!IsTag(Creator, "Eventor") || kat_.aktEtappe != 1) return;
    }
    QString& fee =
        kat_.Startgeld.isEmpty() && !IsTag(typ, "Late") ? kat_.Startgeld : kat_.Startgeld2;
    fee = FirstNonEmpty(fee, amount);
}

// --- IOF XML 2.0.3. Skips unknown elements, since they may contain ids and names too ---

TXMLImportIOFClass::TChild TXMLImportIOFClass::ReadListChildV2(const TTag& tag) {
    if (tag.Is("Class")) return BeginClass(tag, &TXMLImportIOFClass::ReadClassChildV2);
    return tag.Is("IOFVersion") || tag.Is("ClassType") ? TElement() : SkipAndLog(tag);
}

TXMLImportIOFClass::TChild TXMLImportIOFClass::ReadClassChildV2(const TTag& tag) {
    if (tag.Is("ClassId")) return TextInto(kat_.KatNr);
    if (tag.Is("Name")) return TextInto(kat_.KatLang);
    if (tag.Is("ClassShortName")) return TextInto(kat_.KatKurz);
    if (tag.Is("EntryFee")) return TElement{&TXMLImportIOFClass::ReadEntryFeeChild};
    return tag.Is("ClassTypeId") ? TElement() : SkipAndLog(tag);
}

TXMLImportIOFClass::TChild TXMLImportIOFClass::ReadEntryFeeChild(const TTag& tag) {
    if (tag.Is("Amount"))
        return TextInto(kat_.Startgeld.isEmpty() ? kat_.Startgeld : kat_.Startgeld2);
    return SkipAndLog(tag);
}

// --- The lines ---

void TXMLImportIOFClass::WriteRelayKatLine() {
    const bool hasLegs = !kat_.Xtra.isEmpty();
    QStringList fields{{}, kat_.KatNr, kat_.KatKurz, kat_.KatLang};
    fields += hasLegs ? QString::number(kat_.Xtra.size()) : kat_.AnzL;
    for (int i = 0; i < MaxLegs; ++i) fields += kat_.Xtra.value(i, hasLegs ? "0" : "");
    const int fees = static_cast<int>(fields.size());
    fields << kat_.Startgeld << kat_.Startgeld3 << kat_.Startgeld2 << kat_.KatTypName << "";
    WriteFields(fields << "", {fees, fees + 1, fees + 2});
}

void TXMLImportIOFClass::WriteArchivKatLine() {
    const bool hasNotes = !NotesCreator.isEmpty() && IsTag(Creator, NotesCreator);
    QStringList fields{{}, kat_.KatNr, kat_.KatKurz};
    fields += hasNotes ? kat_.KatLang.section('(', 0, 0).trimmed() : kat_.KatLang;
    const int fee = static_cast<int>(fields.size());
    fields << FirstNonEmpty(kat_.Startgeld, kat_.Startgeld3) << kat_.KatDoResult;
    fields << kat_.Geschlecht << kat_.AlterVon << kat_.AlterBis << kat_.Startgeld2;
    fields << kat_.KatTypName << "" << kat_.KatAnzTeiln;
    WriteFields(fields << "", {fee});
}
