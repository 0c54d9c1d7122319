// The open relay competition: its settings, and the upgrade of older data.
#pragma once

#include "data/competition/ChipOptions.h"
#include "data/competition/OLWKDaten.h"
#include "framework/controls/forms/Messages.h"

#include <QHash>

#include <functional>

class TZNGraphicButton;

// Asks the main window to open the window with the radio controls.
struct TOpenFunkpostenMsg : TZNMessageOf<0x414> {};

class TQVWKDaten : public TOLWKDaten {
public:
    bool WasUpdateAI = false; // the last upgrade changed a chip setting
    QDateTime NzDatum;        // the day of the competition
    int NullZeit = 0;         // the zero time, from which all stored times count
    TChipOptions ChipOptions;
    bool NotstartAmEnde = false; // teams that used a mass restart are ranked last

    // Writes only the fields that were changed here, since another PC may have changed others.
    void SetWKCfgFields(TDataSet& table, int windowCode, int index) override;
    void GetWKCfgFields(TDataSet& table) override;

    // For dialogs that show settings for a while before they change some of them:
    //
    //     shown_ = wk.Settings();             // in InitData, after ReadWKCfg
    //
    //     wk.ReadWKCfg();                     // in SaveData
    //     wk.NullZeit = fld_Nullzeit->Wert(); …
    //     wk.MergeChangesOfOtherPCs(shown_);  // settings that the user didn't change
    //     wk.WriteWKCfg(HelpContext);
    using TSettings = QHash<QString, QVariant>;            // by field name
    TSettings Settings() const { return storedSettings_; } // as last read
    void MergeChangesOfOtherPCs(const TSettings& shown);

    // Reads the settings. Returns a number that changes with the zero time, day, chip system and
    // chip options. Stored times depend on these settings, so windows compare the number before
    // they store a time. Begin a transaction on the teams first: it keeps other PCs from changing
    // the zero time.
    int RefreshAndGetTimeBasisVersion();
    int LastTimeBasisVersion() const { return timeBasisVersion_; }

    // Includes the date, since another competition may be copied into the same folder.
    QString WKIdentity() const override { return aktWKVerz + ' ' + NzDatum.toString("yyyy-MM-dd"); }
    int GetAktNullzeit(int) override { return NullZeit; }
    QStringList GetKatTypList() override;
    QString LoadExportXMLV3WK() const; // IOF XML 3.0: the event with its date and zero time

    // --- Chip system. Its windows set the callbacks at program start ---

    // `item` is the button whose icon the dialog shows, or null.
    void EditChipOptions(QWidget* owner, const TZNGraphicButton* item, bool allowNullzeit,
                         bool opensFunkposten);
    // Shows the chip settings dialog if the settings aren't confirmed yet.
    void CheckChipOptions(const TZNGraphicButton* item, bool opensFunkposten);
    void CheckStempelZeiten() override { CheckStempelZeiten(ChipOptions); }
    void CheckStempelZeiten(const TChipOptions& former); // after a change of the chip settings

    struct TChipDialogResult {
        QString Caption;         // of the dialog
        bool DoCheckFps = false; // radio controls for start or finish must be defined
    };
    // Shows the dialog of the competition's chip system.
    static std::function<TChipDialogResult(QWidget* owner, const TZNGraphicButton* item,
                                           bool allowNullzeit)>
        OnEditChipOptions;
    // Computes start and finish times again from read cards, radio controls and the finish log.
    static std::function<void(TQVWKDaten& wk, const TChipOptions& former)> OnCheckStempelZeiten;

protected:
    QString GetWKApp() const override { return "QV"; }
    void InitWKDBList() override;
    bool IsKnownDBVersion() const override { return DBVersion <= "V120AF"; } // see UpgradeByOneStep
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

// Returns the open competition, or null.
TQVWKDaten* AktWK();
void SetAktWK(std::unique_ptr<TQVWKDaten> wk); // destroys the former one
