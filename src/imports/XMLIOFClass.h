// Reads an IOF XML list of classes, 3.0 or 2.0.3, into lines of the layout "AM0011_V12", as
// archives have them, or with IsRelay of the layout "QV0003_V12".
//
// What a list doesn't say about the legs of a relay class, their number or whether they have extra
// runners, stays empty in its line.
#pragma once

#include "imports/XMLImportIOF.h"

class TXMLImportIOFClass : public TXMLImportIOF {
public:
    explicit TXMLImportIOFClass(const QString& folder);

    bool IsRelay = false;
    // In lists of this creator the name of an archive's class ends before "(". It is
    // "ClassNotesCreator" in the section "Import" of the main settings file; empty: none.
    QString NotesCreator;

private:
    struct TClass {
        QString KatNr, KatKurz, KatLang, AlterVon, AlterBis, Geschlecht, KatTypName;
        QString Startgeld, Startgeld2; // of the class or team: in time, and late
        QString Startgeld3;            // of each runner
        QString aktStartgeldTyp;       // the last one that a fee has named
        bool IsRaceStg = false;        // the fee that is being read is one for each runner
        QString KatDoResult;           // "X" or "0"
        QString KatAnzTeiln;           // the most runners in the first race
        int aktEtappe = 1;
        QString AnzL;     // 2.0.3
        QStringList Xtra; // 3.0: the mark of each leg
    };

    bool IsVersion3(const TTag& root) const override;
    TChildReader BeginList(const TTag& root) override;
    TElement BeginClass(const TTag& tag, TChildReader children);

    // IOF XML 3.0
    TChild ReadListChild(const TTag& tag);
    TChild ReadClassChild(const TTag& tag);
    TChild ReadClassTypeChild(const TTag& tag);
    TElement ReadLeg(const TTag& tag);
    TChild ReadLegChild(const TTag& tag);
    TElement ReadRaceClass(const TTag& tag);
    TChild ReadRaceClassChild(const TTag& tag);
    TElement ReadFee(const TTag& tag, bool isRaceStg);
    TChild ReadFeeChild(const TTag& tag);
    void SetFeeAmount(const QString& amount);

    // IOF XML 2.0.3
    TChild ReadListChildV2(const TTag& tag);
    TChild ReadClassChildV2(const TTag& tag);
    TChild ReadEntryFeeChild(const TTag& tag);

    void WriteRelayLine();
    void WriteArchivLine();

    TClass kat_;
};
