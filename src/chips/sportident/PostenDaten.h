// The settings of a SportIdent station, and their names.
#pragma once

#include <QDateTime>
#include <QString>

class QComboBox;

// Values of ModeId.
namespace SIMode {
constexpr int Maintenance = 1;
constexpr int Posten = 2;
constexpr int Start = 3;
constexpr int Ziel = 4;
constexpr int Readout = 5;
constexpr int ClearOld = 6;
constexpr int Clear = 7;
constexpr int Check = 10;
constexpr int Drucker = 11;
constexpr int TimedStart = 12;
constexpr int TimedFinish = 13;
constexpr int AirMaintenance = 17;
constexpr int Dongle = 20;
constexpr int BeaconPosten = 50;
constexpr int BeaconStart = 51;
constexpr int BeaconZiel = 52;
} // namespace SIMode

int GetSIModeOpTyp(int mode); // the kind of punches in this mode, see OpTyp

// Which station executes a command.
namespace SIAccess {
constexpr char Direct = 'M'; // the station connected by cable
constexpr char Master = 'S'; // the station lying on the connected one
} // namespace SIAccess

struct TPostenPeriod {
    bool IsValid = false;
    int SC = 0;              // the byte that contains SCTraining
    bool SCTraining = false; // true: basic mode, false: competition mode
    int ModeId = 0;
    int CodeNr = 0;
    bool CPCAutoSend = false;
    bool CPCExtendedProtocol = false;
    QDateTime Weckzeit; // when the station was programmed
    QDateTime EndeZeit; // when it goes to sleep
};

struct TPostenDaten {
    TPostenPeriod wPeriod;
    bool IsBS7Posten = false; // series 7 or later; others can't be read
    bool CfgValid = false;
    int Boardnumber = 0;     // serial number
    int Model = 0;           // see TSITreiber::GetHWName
    int BoardVersionAlt = 0; // the series: 7, 8
    QString SoftVersion;     // "656"
    QDateTime ProdDate;
    int BattKap = 0, BattVerbrauch = 0; // mAh
    QDateTime BattDatum;
    int BMS = 0;                   // memory in KB
    int BackupPointer = -1;        // the first free address
    bool IsBackupOverflow = false; // the memory was full, old entries are overwritten
    bool Is192ExtMode = false;     // cards of type 6 store 192 punches

    // Always empty, since nobody knows where stations store these values.
    int MCnumber = 0, StationStatus = 0, SCA = 0, Cfg0 = 0, Cfg1 = 0, HWCfg = 0;
    bool ActiveOn = false, RSPower = false, ExtTimer = false, RFModule = false, RTClock = false;
};

// Return translated texts.
QString GetSIStationModeName(int mode);
QString GetSIModusText(bool training);

// For the combo box in which the user chooses SIAccess::Master or SIAccess::Direct.
void FillSIMSModeCombo(QComboBox& combo);
char GetSIMSModeChar(const QComboBox& combo);
void SetSIMasterDirectCombo(QComboBox& combo, char mode); // with a tooltip
