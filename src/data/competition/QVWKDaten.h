// The open relay competition: its settings, and the upgrade of older data.
//
// Its rules are functions and small classes over its tables:
//     QVTables.h       layouts, new records, a new competition
//     RaceLegs.h       start, finish, leg and total times; places are in Ranking.h
//     RaceReader.h     the whole race as plain values
//     Strecken.h       legs and extra runners of a team
//     BahnKombi.h      forking combinations, course lengths
//     ReserveTeiln.h   reserve teams, teams of additional chips
// Exports have headers of their own too.
#pragma once

#include "data/competition/ChipOptions.h"
#include "data/competition/OLWKDaten.h"
#include "framework/controls/forms/Messages.h"

#include <QHash>

#include <functional>

class TZNGraphicButton;

// Sent to the main window: it opens the window with the radio controls.
struct TOpenFunkpostenMsg : TZNMessageOf<0x414> {};

class TQVWKDaten : public TOLWKDaten {
public:
    bool WasUpdateAI = false; // the upgrade changed a chip setting
    QDateTime NzDatum;        // the day of the competition
    int NullZeit = 0;         // its zero time: all stored times count from it
    TChipOptions ChipOptions;
    bool NotstartAmEnde = false; // teams that used a mass start are ranked after the others

    // Only what differs from what was read last: the rest may be of another PC by now.
    void SetWKCfgFields(TDataSet& table, int context, int index) override;
    void GetWKCfgFields(TDataSet& table) override;

    // For dialogs, in which somebody sees the settings for a while and changes a few:
    //
    //     shown_ = wk.Settings();               // in InitData, after ReadWKCfg
    //
    //     wk.ReadWKCfg();                       // in SaveData
    //     wk.NullZeit = fld_Nullzeit->Wert(); …
    //     wk.MergeChangesOfOtherPCs(shown_);                // the rest is as other PCs have set it
    //     meanwhile wk.WriteWKCfg(HelpContext);
    using TSettings = QHash<QString, QVariant>;  // by the names of their fields
    TSettings Settings() const { return storedSettings_; } // as they were read last
    void MergeChangesOfOtherPCs(const TSettings& shown);

    // Reads the settings, and tells by another number than before that stored times, or what is
    // made of cards, mean something else now: zero time, day, chip system or chip options have
    // changed. Whoever shows or types times keeps the number, and asks again before he stores:
    //
    //     if (AktWK()->ReadTimeBasisVersion() != shown_) … show the times anew, and let them be
    //     checked
    //
    // Within a transaction on the teams the answer holds until its end.
    int ReadTimeBasisVersion();
    int LastTimeBasisVersion() const {
        return timeBasisVersion_;
    } // as they were read last, by whomever

    // Another competition may be copied into the folder.
    QString WKIdentity() const override { return aktWKVerz + ' ' + NzDatum.toString("yyyy-MM-dd"); }
    int GetAktNullzeit(int) override { return NullZeit; }
    QStringList GetKatTypList() override;
    QString LoadExportXMLV3WK() const; // IOF XML 3.0: the event with its date and zero time

    // --- Chip system. Its windows put themselves into the hooks at program start ---

    // item is the button whose picture the dialog takes; it may be null.
    void EditChipOptions(QWidget* owner, const TZNGraphicButton* item, bool allowNullzeit,
                         bool allowCheckFp);
    // Asks for the settings as long as nobody has confirmed them.
    void CheckChipOptions(const TZNGraphicButton* item, bool allowCheckFps);
    void CheckStempelZeiten() override { CheckStempelZeiten(ChipOptions); }
    void CheckStempelZeiten(const TChipOptions& former); // after the chip settings have changed

    struct TChipDialogResult {
        QString Caption;         // of the dialog
        bool DoCheckFps = false; // radio controls for start or finish must be defined
    };
    // Shows the settings dialog of the competition's chip system.
    static std::function<TChipDialogResult(QWidget* owner, const TZNGraphicButton* item,
                                           bool allowNullzeit)>
        OnEditChipOptions;
    // Derives start and finish times again from read cards, radio controls and finish log.
    static std::function<void(TQVWKDaten& wk, const TChipOptions& former)> OnCheckStempelZeiten;

protected:
    QString GetWKApp() const override { return "QV"; }
    void InitWKDBList() override;
    bool IsKnownDBVersion() const override { return DBVersion <= "V120AF"; } // see RunUpgradeStep
    bool HasAktDBVersionPrefix() const override;
    bool ConfirmDBUpdate() override;
    void UpdateDB() override;

private:
    TSettings storedSettings_;

    struct TTimeBasis {
        int NullZeit = 0;
        QDate Tag;
        TChipSystem ChipSystem = TChipSystem::Daze;
        TChipOptions Options;
        bool operator==(const TTimeBasis&) const = default;
    };
    TTimeBasis timeBasis_;
    int timeBasisVersion_ = 0;
};

// The competition that the program works with; null while none is open.
TQVWKDaten* AktWK();
void SetAktWK(std::unique_ptr<TQVWKDaten> wk); // the former one ends
