// The base of readers of IOF XML lists, version 3.0 or 2.0.3. It can read clubs and runners. A
// derived reader has a function for each element with children. The function says what to do with
// one of these children:
//
//     TChild TMyReader::ReadClassChild(const TTag& tag) {
//         if (tag.Is("Id")) return TextInto(katNr_);
//         if (tag.Is("Fee")) return TElement{&TMyReader::ReadFeeChild};
//         return {};
//     }
//
// In version 3.0 an unknown element is ignored, and the protocol names it. In version 2.0.3 the
// children of an unknown element are read as if they were its parent's, so that "Family" is found
// inside "PersonName".
#pragma once

#include "framework/basics/XMLAllg.h"

#include <array>
#include <functional>
#include <optional>

class TXMLImportIOF : public TXMLImport {
public:
    using TXMLImport::TXMLImport;

    void Clear() override;
    void DoStartTag(const QString& tag, const XMLAttributes& attributes) override;
    void DoEmptyTag(const QString& tag, const XMLAttributes& attributes) override;
    void DoEndTag(const QString& tag) override;
    void DoContent(const QString& text) override;

protected:
    struct TTag {
        const QString& Name;
        const XMLAttributes& Attributes;
        bool Is(const char* name) const { return IsTag(Name, name); }
        QString operator[](const char* attribute) const {
            return XMLAttrValue(Attributes, attribute);
        }
    };
    struct TElement;
    using TChild = std::optional<TElement>; // std::nullopt if the child is unknown
    // A member function of this reader or of a derived reader.
    struct TChildReader {
        TChildReader() : Read(nullptr) {}
        template <class Reader>
        TChildReader(TChild (Reader::*read)(const TTag& tag))
            : Read(static_cast<decltype(Read)>(read)) {}
        TChild (TXMLImportIOF::*Read)(const TTag& tag);
    };
    // What the reader does inside an element.
    struct TElement {
        TChildReader Children = {}; // if not set, the children are skipped silently
        std::function<void(const QString& text)> Content = {};
        std::function<void()> End = {};
    };
    static TElement TextInto(QString& field);
    static TElement FirstTextInto(QString& field);  // only if `field` is empty
    static TElement TextAppendedTo(QString& field); // separated by a space
    TElement
    SkipAndLog(const TTag& tag); // skips the element with its children; the protocol names it

    // Aborts if the version isn't supported. A root with attributes is version 3.0.
    virtual bool IsVersion3OrAbort(const TTag& root) const;
    // Returns the function that reads the root's children. Must abort if the root belongs to
    // another kind of list.
    virtual TChildReader BeginListOrAbort(const TTag& root) = 0;

    bool IsOris() const { return IsTag(Creator, "ORIS"); }
    static QString FirstNonEmpty(const QString& a, const QString& b, const QString& c = {});
    static QStringList
    AdressFieldValues(const TXMLAdresse& adresse); // the ten address fields of a line
    static QString Sex(const TTag& tag);           // "M", "F" or empty

    // --- Clubs and addresses ---

    struct TClub {
        QString Nr, Name, ShortName, MediaName, Nat, Region, CzeAbk;
        bool IsNamed() const { return !(Nr + Name + ShortName + MediaName).isEmpty(); }
        int AdrNr = 0; // number of the address being read, from 1
        std::array<TXMLAdresse, 3> Adressen;
    };
    void CorrectOrisClub(); // call it before the club is written

    // IOF XML 3.0
    TChild ReadOrganisationChild(const TTag& tag);
    TChild ReadAddressChild(const TTag& tag);
    TElement ReadContact(const TTag& tag);
    // IOF XML 2.0.3
    TChild ReadClubChild(const TTag& tag);
    TChild ReadAddressOrTele(const TTag& tag);

    TClub club_;
    TXMLAdresse* adresse_ = &ignoredAdresse_; // the address being read
    bool KeepsLastContact = false;            // in 2.0.3 a fourth address replaces the third

    // --- Runners ---

    struct TPerson {
        QString Family, Given, Sex, Jgg, DBIdNr, IOFIdNr;
        QString Card, DazeCard, SICard; // Card: the punching system isn't known yet
        TXMLAdresse Adresse;
    };
    TElement ReadPerson(const TTag& tag);   // in both versions
    TChild ReadCCardChild(const TTag& tag); // 2.0.3

    TPerson* person_ = nullptr; // the runner being read

private:
    void BeginDocument(const TTag& root);
    void ReadClubNation(const TTag& tag);
    void SetAdresseBeingRead(int adrNr);
    void BeginClubAdresseV2();
    TChild ReadOrganisationExtension(const TTag& tag);
    TChild ReadRoleChild(const TTag& tag);
    TChild ReadRolePersonChild(const TTag& tag);
    TChild ReadRoleNameChild(const TTag& tag);
    TChild ReadContactChild(const TTag& tag);
    TElement ReadBirthDate();
    TChild ReadBirthDateChild(const TTag& tag);
    TChild ReadPersonChild(const TTag& tag);
    TChild ReadPersonChildV2(const TTag& tag);
    TChild ReadPersonNameChild(const TTag& tag);

    std::vector<TElement> openElements_; // from the root to the innermost element
    TXMLAdresse ignoredAdresse_;         // receives addresses beyond the third
};
