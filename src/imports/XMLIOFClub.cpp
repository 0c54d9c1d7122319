#include "imports/XMLIOFClub.h"

#include "base/Abort.h"

using TReader = TXMLImportIOFClub;

TReader::TChildren TReader::BeginList(const TTag& root) {
    if (!root.Is("ClubList") && !root.Is("OrganisationList")) Abort();
    XMLDocType = "ClubList";
    return &TReader::InList;
}

TReader::TChild TReader::InList(const TTag& tag) {
    if (!tag.Is(IsIOFV3 ? "Organisation" : "Club")) return {};
    club_ = {};
    return TElement{.Children = IsIOFV3 ? &TReader::InOrganisation : &TReader::InClub,
                    .End = [this] { WriteRecord(); }};
}

void TReader::WriteRecord() {
    constexpr int FreeFields = 4;
    FinishClub();
    const QString name = FirstOf(club_.Name, club_.ShortName, club_.MediaName);
    QStringList fields{{}, club_.Nr, {}, name, club_.Nat, {}, club_.Region};
    fields += QStringList(FreeFields);
    for (const TXMLAdresse& adresse : club_.Adressen) fields += AdressFields(adresse);
    WriteFields(fields << "");
}
