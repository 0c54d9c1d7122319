/*
 * Turns each club element of a list into one output line. The inherited readers fill club_ while
 * the element is open, and its End handler writes the line.
 */
#include "imports/XMLIOFClub.h"

#include "base/Abort.h"

TXMLImportIOFClub::TChildReader TXMLImportIOFClub::BeginListOrAbort(const TTag& root) {
    if (!root.Is("ClubList") && !root.Is("OrganisationList")) Abort();
    XMLDocType = "ClubList";
    return &TXMLImportIOFClub::ReadListChild;
}

TXMLImportIOFClub::TChild TXMLImportIOFClub::ReadListChild(const TTag& tag) {
    if (!tag.Is(IsIOFV3 ? "Organisation" : "Club")) return {};
    club_ = {};
    return TElement{.Children = IsIOFV3 ? &TXMLImportIOFClub::ReadOrganisationChild
                                        : &TXMLImportIOFClub::ReadClubChild,
                    .End = [this] { WriteRecord(); }};
}

void TXMLImportIOFClub::WriteRecord() {
    // These empty fields follow the first seven, so the first address starts at field 7 + 4 + 1 =
    // 12.
    constexpr int FreeFields = 4;
    CorrectOrisClub();
    const QString name = FirstNonEmpty(club_.Name, club_.ShortName, club_.MediaName);
    QStringList fields{{}, club_.Nr, {}, name, club_.Nat, {}, club_.Region};
    fields += QStringList(FreeFields);
    for (const TXMLAdresse& adresse : club_.Adressen) fields += AdressFieldValues(adresse);
    WriteFields(fields << "");
}
