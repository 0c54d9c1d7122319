#include "data/competition/QVWKDaten.h"

#include "data/competition/KatTypen.h"
#include "data/export/XMLWriter.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "data/schema/QVUpgrade.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBTables.h"
#include "framework/work/WorkServices.h"

#include <variant>

static std::unique_ptr<TQVWKDaten> aktWK;

namespace {

// Gives the framework's windows access to the open competition.
class TAktWKDaten : public IWKDaten {
public:
    void LinkDB(TKarteiTable& table) override { aktWK->LinkDB(table); }
    void ReadWKCfg() override { aktWK->ReadWKCfg(); }
    int RefreshAndGetTimeBasisVersion() override { return aktWK->RefreshAndGetTimeBasisVersion(); }
    int GetAktNullzeit(int etappe) const override { return aktWK->GetAktNullzeit(etappe); }
    TWKZeitFormat GetCalcZeitFormat() const override { return aktWK->ChipOptions.WKCalcZeitFormat; }
};

} // namespace

TQVWKDaten* AktWK() {
    return aktWK.get();
}

void SetAktWK(std::unique_ptr<TQVWKDaten> wk) {
    static TAktWKDaten forWindows;
    SetAktWKDaten(nullptr);
    aktWK = std::move(wk);
    if (aktWK) SetAktWKDaten(&forWindows);
}

void TQVWKDaten::InitWKDBList() {
    WKDBList = {Teiln::Table,     TeilnSt::Table, Adress::Table,   Club::Table,
                Kat::Table,       KatTyp::Table,  Chip::Table,     SIStation::Table,
                SIPunch::Table,   Bahnen::Table,  BahnTeil::Table, PosBes::Table,
                PosReserv::Table, SpKat::Table,   SpPunch::Table,  FinishLog::Table};
}

// --- Settings ---

namespace {

// A field of the settings table, and the member with its value.
struct TCfgField {
    QString Name;
    std::variant<QString*, int*, bool*, double*, QDateTime*, TWKZeitFormat*, TChipSystem*> Value;
    int IfNull = 0;
};

std::vector<TCfgField> CfgFields(TQVWKDaten& wk) {
    TChipOptions& chip = wk.ChipOptions;
    std::vector<TCfgField> fields{
        {WKCfg::WKApp, &wk.App},
        {WKCfg::WKDBVersion, &wk.DBVersion},
        {WKCfg::WKBez, &wk.Bez},
        {WKCfg::WKNzDatum, &wk.NzDatum},
        {WKCfg::WKNullzeit, &wk.NullZeit},
        {WKCfg::WKRptZus1, &wk.RptZus1},
        {WKCfg::WKRptZus2, &wk.RptZus2},
        {WKCfg::WKRptPrintExtraLine, &wk.RptPrintExtraLine},
        {WKCfg::WKChipSystem, &wk.ChipSystem},
        {WKCfg::WKDauerSI, &chip.WKDauerSI},
        {WKCfg::WKCalcZeitFormat, &chip.WKCalcZeitFormat},
        {WKCfg::WKPunchZielzeit, &chip.PunchZielzeit},
        {WKCfg::WKZielPostenTyp, &chip.ZielpostenTyp},
        {WKCfg::WKDazeZielCodeNr1, &chip.DazeZielCodeNr[0], -1},
        {WKCfg::WKDazeZielCodeNr2, &chip.DazeZielCodeNr[1], -1},
        {WKCfg::WKDazeZielCodeNr3, &chip.DazeZielCodeNr[2], -1},
        {WKCfg::WKChipOptionsOK, &chip.ChipOptionsOK},
        {WKCfg::WKMietChipPreis, &wk.MietChipPreis},
        {WKCfg::WKStlDefVakant, &wk.StlDefVakant},
        {WKCfg::WKStlDefVakantUnit, &wk.StlDefVakantUnit},
        {WKCfg::WKStlStartNr1, &wk.StlStartNr1},
        {WKCfg::WKStlVakant, &wk.StlVakant},
        {WKCfg::WKStlStartNrKat, &wk.StlStartNrKat},
        {WKCfg::WKInsCodeList, &wk.InsCodeList},
        {WKCfg::WKLastInsCode, &wk.LastInscode, -1},
        {WKCfg::WKStgAdd, &wk.StgAdd},
        {WKCfg::WKStgAddUnit, &wk.StgAddUnit},
        {WKCfg::WKMldLateDatum, &wk.MldLateDatum},
        {WKCfg::WKNotstartAmEnde, &wk.NotstartAmEnde},
    };
    for (int k = 0; k < 5; ++k) {
        const QString number = QString::number(k + 1);
        fields.push_back({"WKSondergeldName" + number, &wk.SondergeldName[k]});
        fields.push_back({"WKSondergeldPreis" + number, &wk.SondergeldPreis[k]});
    }
    return fields;
}

// The settings that a window writes, by the window's number. Other windows write all settings.
struct TCfgPart {
    int WindowCode;
    QStringList Fields; // beginnings of field names
};
const TCfgPart CfgParts[]{
    {2010, {WKCfg::WKStgAdd}}, // also WKStgAddUnit
    {2060, {WKCfg::WKMietChipPreis, "WKSondergeld"}},
    {2140, {WKCfg::WKStgAdd, WKCfg::WKMldLateDatum}},
    {4010, {WKCfg::WKStlDefVakant}}, // also WKStlDefVakantUnit
    {4070, {WKCfg::WKStlVakant, "WKStlStartNr"}},
    {5500, {WKCfg::WKNotstartAmEnde}},
    {6030, {"WKDazeZielCodeNr"}},
    {10220,
     {WKCfg::WKNzDatum, WKCfg::WKNullzeit, WKCfg::WKDauerSI, WKCfg::WKCalcZeitFormat,
      WKCfg::WKPunchZielzeit, WKCfg::WKZielPostenTyp, "WKDazeZielCodeNr", WKCfg::WKChipOptionsOK}},
    {10230,
     {WKCfg::WKNzDatum, WKCfg::WKNullzeit, WKCfg::WKDauerSI, WKCfg::WKCalcZeitFormat,
      WKCfg::WKPunchZielzeit, WKCfg::WKZielPostenTyp, WKCfg::WKChipOptionsOK}},
};

bool IsFieldStoredByWindow(int windowCode, const QString& field) {
    const auto part = std::find_if(std::begin(CfgParts), std::end(CfgParts),
                                   [&](const TCfgPart& p) { return p.WindowCode == windowCode; });
    if (part == std::end(CfgParts)) return true;
    return std::any_of(part->Fields.begin(), part->Fields.end(),
                       [&](const QString& begin) { return field.startsWith(begin); });
}

void ReadValue(const QVariant& value, QString& target) {
    target = value.toString();
}
void ReadValue(const QVariant& value, int& target) {
    target = value.toInt();
}
void ReadValue(const QVariant& value, bool& target) {
    target = value.toBool();
}
void ReadValue(const QVariant& value, double& target) {
    target = value.toDouble();
}
void ReadValue(const QVariant& value, QDateTime& target) {
    target = value.toDateTime();
}
void ReadValue(const QVariant& value, TWKZeitFormat& target) {
    const int format = value.toInt();
    target = format >= MMMSS && format <= SSMMSSHH ? static_cast<TWKZeitFormat>(format) : SSMMSS;
}
void ReadValue(const QVariant& value, TChipSystem& target) {
    target = value.toInt() == 0 ? TChipSystem::Daze : TChipSystem::SportIdent;
}

QVariant ToStoredValue(const QDateTime& value) {
    return value.isValid() ? QVariant(value) : QVariant();
}
QVariant ToStoredValue(TWKZeitFormat value) {
    return int(value);
}
QVariant ToStoredValue(TChipSystem value) {
    return int(value);
}
template <class TValue>
QVariant ToStoredValue(const TValue& value) {
    return value;
}

QVariant ValueOf(const TCfgField& field) {
    return std::visit([](const auto* value) { return ToStoredValue(*value); }, field.Value);
}

} // namespace

void TQVWKDaten::GetWKCfgFields(TDataSet& table) {
    for (const TCfgField& field : CfgFields(*this)) {
        // Older settings tables lack some fields, which get the values of a new competition.
        const TField* const stored = table.FindField(field.Name);
        QVariant value = stored ? stored->Value() : GetWKCfgDefault(field.Name);
        if (value.isNull() && field.IfNull != 0) value = field.IfNull;
        std::visit([&](auto* target) { ReadValue(value, *target); }, field.Value);
        storedSettings_[field.Name] = ValueOf(field);
    }
    ChipOptions.PunchStartzeit = false;
    ChipOptions.StPAlleKat = true;

    TTimeBasis timeBasis{NullZeit, NzDatum.date(), ChipSystem, ChipOptions};
    timeBasis.Options.ChipOptionsOK = true; // confirming the options doesn't change any time
    if (timeBasis != std::exchange(timeBasis_, timeBasis)) ++timeBasisVersion_;
}

void TQVWKDaten::SetWKCfgFields(TDataSet& table, int windowCode, int) {
    for (const TCfgField& field : CfgFields(*this)) {
        if (!IsFieldStoredByWindow(windowCode, field.Name)) continue;
        const QVariant value = ValueOf(field);
        const auto read = storedSettings_.constFind(field.Name);
        if (read != storedSettings_.cend() && *read == value) continue;
        table.FieldByName(field.Name).SetValue(value);
    }
}

void TQVWKDaten::MergeChangesOfOtherPCs(const TSettings& shown) {
    for (const TCfgField& field : CfgFields(*this)) {
        if (ValueOf(field) != shown.value(field.Name)) continue;
        const QVariant storedValue = storedSettings_.value(field.Name);
        std::visit([&](auto* target) { ReadValue(storedValue, *target); }, field.Value);
    }
}

int TQVWKDaten::RefreshAndGetTimeBasisVersion() {
    ReadWKCfg();
    return timeBasisVersion_;
}

QStringList TQVWKDaten::GetKatTypList() {
    TKarteiTable katTypDB = CreateWKTable(KatTyp::Table);
    return ReadKatTypList(katTypDB);
}

QString TQVWKDaten::LoadExportXMLV3WK() const {
    TXMLWriter xml;
    xml.Begin("Event");
    xml.Value("Name", Bez);
    xml.Begin("StartTime");
    xml.Value("Date", DateToXMLStr(NzDatum.date()));
    xml.Value("Time", TimeToXMLStr(QTime(0, 0).addMSecs(NullZeit * 10)));
    xml.End();
    xml.End();
    return xml.Text();
}

// --- Older data ---

// Returns false if the field Gesagt is missing, so that the data is converted again. Programs with
// data version V120AD may drop the field when they copy or repair a competition.
bool TQVWKDaten::HasAktDBVersionPrefix() const {
    TKarteiTable runners = CreateWKTable(TeilnSt::Table);
    const TOutcome outcome = RunUnattended(LockWait, [&] { runners.Open(); });
    return TOLWKDaten::HasAktDBVersionPrefix() && (!outcome || runners.FindField(TeilnSt::Gesagt));
}

bool TQVWKDaten::ConfirmDBUpdate() {
    // No question is needed: programs from V120AD on can still open the converted competition.
    if (DBVersion >= "V120AD") return true;
    if (!DBVersion.startsWith("V110") || DBVersion == "V110BL") {
        return TOLWKDaten::ConfirmDBUpdate();
    }
    ShowMeldung(nullptr, "Veraltete Version der Wettkampfdaten",
                "Oeffnen Sie diesen Wettkampf mit der letzten Version von QV V.11.0, um ihn auf "
                "die richtige Datenbank-Version zu aktualisieren!");
    return false;
}

void TQVWKDaten::UpdateDB() {
    WasUpdateAI = false;
    while (!HasAktDBVersionPrefix()) {
        const QString next = UpgradeByOneStep(aktWKVerz, DBVersion);
        if (next.isEmpty()) break;
        WasUpdateAI |= DBVersion == "V110BL";
        DBVersion = next;
    }
    if (!WasUpdateAI) return;
    UpgradeLogDBs();
    ReadWKCfg(); // with the converted chip settings
    ShowMeldung(nullptr, "Neue Einstellung fuer das Chip-System",
                "Ueberpruefen Sie bitte die Genauigkeit der Zeitmessung!");
}

// --- Chip system ---

std::function<TQVWKDaten::TChipDialogResult(QWidget*, const TZNGraphicButton*, bool)>
    TQVWKDaten::OnEditChipOptions;
std::function<void(TQVWKDaten&, const TChipOptions&)> TQVWKDaten::OnCheckStempelZeiten;

void TQVWKDaten::EditChipOptions(QWidget* owner, const TZNGraphicButton* item, bool allowNullzeit,
                                 bool opensFunkposten) {
    if (!OnEditChipOptions) return;
    const TChipDialogResult answer = OnEditChipOptions(owner, item, allowNullzeit);
    if (!opensFunkposten || !answer.DoCheckFps) return;
    ShowMeldung(owner, answer.Caption,
                "Bitte definieren Sie die Funkposten fuer Start und/oder Ziel!");
    SendMsg(MainForm(), TOpenFunkpostenMsg());
}

// The window of `item` owns the message. Otherwise the main window would come to the front and stay
// there.
void TQVWKDaten::CheckChipOptions(const TZNGraphicButton* item, bool opensFunkposten) {
    if (ChipOptions.ChipOptionsOK) return;
    QWidget* const owner = item ? item->window() : MainForm();
    ShowMeldung(owner, Bez, "Bitte ueberpruefen Sie die Einstellungen fuer das Chip-System.");
    EditChipOptions(owner, item, true, opensFunkposten);
}

void TQVWKDaten::CheckStempelZeiten(const TChipOptions& former) {
    if (OnCheckStempelZeiten) OnCheckStempelZeiten(*this, former);
}
