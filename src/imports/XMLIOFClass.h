// Converts an IOF XML class list (3.0 or 2.0.3) to lines of the CSV layout "AM0011_V12" for
// archives or, if IsRelay is set, "QV0003_V12" for competitions. If the list lacks the number of
// legs or the legs with extra runners, these fields stay empty.
#pragma once

#include "imports/XMLImportIOF.h"

class TXMLImportIOFClass : public TXMLImportIOF {
public:
    explicit TXMLImportIOFClass(const QString& folder);

    bool IsRelay = false;
    // The "Creator" of lists whose class names end with notes in brackets. Archives get the names
    // without the notes. Read from "ClassNotesCreator" in the section "Import" of the main settings
    // file; usually empty.
    QString NotesCreator;

private:
    struct TClass {
        QString KatNr, KatKurz, KatLang, AlterVon, AlterBis, Geschlecht, KatTypName;
        QString Startgeld, Startgeld2; // fee of the class or team: normal, late
        QString Startgeld3;            // fee of each runner
        QString aktStartgeldTyp;       // type of the last fee that had one
        bool IsRaceStg = false;        // the fee being read is for each runner
        QString KatDoResult;           // "X" or "0"
        QString KatAnzTeiln;           // maximum number of runners in the first race
        int aktEtappe = 1;
        QString AnzL;     // number of legs, only in 2.0.3
        QStringList Xtra; // only in 3.0: "X" for each leg with extra runners, else "0"
    };

    bool IsVersion3OrAbort(const TTag& root) const override;
    TChildReader BeginListOrAbort(const TTag& root) override;
    TElement BeginClass(const TTag& tag, TChildReader children);

    // IOF XML 3.0
    TChild ReadListChild(const TTag& tag);
    TChild ReadClassChild(const TTag& tag);
    TChild ReadClassTypeChild(const TTag& tag);
    TElement ReadLeg(const TTag& tag);
    TChild ReadLegChild(const TTag& tag);
    TElement ReadRaceClass(const TTag& tag);
    TChild ReadRaceClassChild(const TTag& tag);
    TElement ReadFee(const TTag& tag, bool isPerRunner);
    TChild ReadFeeChild(const TTag& tag);
    void FillNormalOrLateFee(const QString& amount);

    // IOF XML 2.0.3
    TChild ReadListChildV2(const TTag& tag);
    TChild ReadClassChildV2(const TTag& tag);
    TChild ReadEntryFeeChild(const TTag& tag);

    void WriteRelayKatLine();
    void WriteArchivKatLine();

    TClass kat_;
};
