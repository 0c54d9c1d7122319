#include "chips/card/ChipSatz.h"

#include "data/competition/QVWKDaten.h"
#include "data/export/XMLWriter.h"
#include "data/rules/times/RaceDay.h"
#include "framework/basics/ZNML.h"

static constexpr int TageDerWoche = 7;
static constexpr int MaxCodeNr = 9998;

TChipSatz::TChipSatz(int idNr, TWKZeitFormat rptZeitFormat, TWKZeitFormat calcZeitFormat,
                     QDate nzDatum, int nullzeit, bool absolut, const TChipOptions& chipOptions,
                     bool, int)
    : IdNr(idNr), ChipOptions(chipOptions) {
    Clear(rptZeitFormat, calcZeitFormat, nzDatum, nullzeit, absolut);
}

TChipSatz::TChipSatz(const TQVWKDaten& wk, int idNr, TWKZeitFormat rptZeitFormat, bool absolut)
    : TChipSatz(idNr, rptZeitFormat, wk.ChipOptions.WKCalcZeitFormat, wk.NzDatum.date(),
                wk.NullZeit, absolut, wk.ChipOptions) {}

void TChipSatz::Clear() {
    ClearCard();
    Sollposten.clear();
    ReservePosten.Clear();
    Start = Ziel = Zeit::Keine;
}

void TChipSatz::Clear(TWKZeitFormat rptZeitFormat, TWKZeitFormat calcZeitFormat, QDate nzDatum,
                      int nullzeit, bool absolut, bool, int) {
    Clear();
    RptZeitFormat = rptZeitFormat;
    calcZeitFormat_ = calcZeitFormat;
    nullTag_ = WochenTag(nzDatum);
    nullzeit_ = nullzeit;
    absolut_ = absolut;
}

void TChipSatz::ClearCard() {
    ChipNr = ChipVersion = DazeProdWeek = DazeProdYear = 0;
    LeseZeit = ManuellZeit = {};
    ClearStempel = CheckStempel = StartStempel = ZielStempel = {};
    for (TTeilnStempelList* list : {&Stempel, &FehlendeStempel, &Stempel99}) list->clear();
    IsFehlstempel = false;
}

// --- Times ---

int TChipSatz::GetWKZeitsc6(int absTag, int absZeit) const {
    return CalcWKZeitsc6(nullTag_, nullzeit_, absTag, absZeit);
}

int TChipSatz::CalcWKZeitsc6(int nullTag, int nullzeit, int absTag, int absZeit) const {
    if (absZeit >= Zeit::Keine) return absZeit;
    const bool isLong = ChipOptions.WKDauerSI == WKDauerUeber24h;
    if (absTag < 0) absTag = !isLong ? 0 : absZeit < nullzeit ? nullTag + 1 : nullTag;
    qint64 zeit = (qint64(absTag) - nullTag) * Zeit::Tag + absZeit - nullzeit;
    if (zeit < 0 && absTag != nullTag) zeit += TageDerWoche * Zeit::Tag;
    if (!isLong) zeit %= Zeit::Tag;
    return std::abs(zeit) >= Zeit::Keine ? -1 : static_cast<int>(zeit);
}

void TChipSatz::GetAbsStempelZeitsc6(int relZeit, int& absTag, int& absZeit) const {
    absTag = -1;
    absZeit = relZeit;
    if (relZeit >= Zeit::Keine) return;
    qint64 zeit = qint64(relZeit) + qint64(nullTag_) * Zeit::Tag + nullzeit_;
    while (zeit < 0) zeit += TageDerWoche * Zeit::Tag;
    absTag = static_cast<int>(zeit / Zeit::Tag);
    absZeit = static_cast<int>(zeit % Zeit::Tag);
}

TStempelRec TChipSatz::ToWKZeit(TStempelRec punch) const {
    if (punch.CodeNr < 0 || punch.CodeNr > MaxCodeNr) punch.CodeNr = 0;
    punch.CodeZeit = GetWKZeitsc6(punch.CodeTag, punch.CodeZeit);
    return punch;
}

// Converts a punch's competition time to weekday and time of day. Prefers the card's weekday to the
// one computed from the competition's date, which may be wrong.
TStempelRec TChipSatz::ToStored(TStempelRec punch) const {
    int tag = 0, zeit = 0;
    GetAbsStempelZeitsc6(punch.CodeZeit, tag, zeit);
    if (tag < 0) return {punch.CodeNr, -1, zeit};
    const bool keepsDay = GetWKZeitsc6(punch.CodeTag, zeit) == punch.CodeZeit;
    return {punch.CodeNr, keepsDay ? punch.CodeTag : tag % TageDerWoche, zeit};
}

void TChipSatz::SetStartZiel(int start, int ziel) {
    const auto rounded = [this](int wert) {
        TWKZeit zeit;
        zeit.Init(wert, calcZeitFormat_).RoundTime();
        return zeit.Wert;
    };
    Start = rounded(start);
    const bool fromCard = ChipOptions.PunchZielzeit && ChipOptions.ZielpostenTyp == 0;
    if (fromCard) ziel = HasZielStempelOfRun() ? ZielStempel.CodeZeit : Zeit::Keine;
    Ziel = rounded(ziel);
}

void TChipSatz::GetIstStartZiel(int& start, int& ziel) const {
    start = Start;
    ziel = Ziel;
}

int TChipSatz::GetZeitByWeekday(const TStempelRec& punch) const {
    const auto hasDay = [](const TStempelRec& record) {
        return record.CodeTag >= 0 && record.CodeZeit < Zeit::Keine;
    };
    const auto last = std::find_if(Stempel.rbegin(), Stempel.rend(), hasDay);
    if (last == Stempel.rend() || !hasDay(punch)) return punch.CodeZeit;
    const auto inWeek = [this](const TStempelRec& record) {
        int tag = 0, zeit = 0;
        GetAbsStempelZeitsc6(record.CodeZeit, tag, zeit);
        return record.CodeTag * Zeit::Tag + zeit;
    };
    // The punch was up to a week before the last punch, or up to half a day after it if a clock is
    // ahead.
    constexpr int Woche = TageDerWoche * Zeit::Tag, HalbTag = Zeit::Tag / 2;
    const int earlier = (inWeek(*last) + HalbTag - inWeek(punch) + Woche) % Woche - HalbTag;
    return last->CodeZeit - earlier;
}

QDateTime TChipSatz::GetMoment(const TStempelRec& punch) const {
    int tag = 0, zeit = 0;
    GetAbsStempelZeitsc6(punch.CodeZeit, tag, zeit);
    return LastMomentAllowingFastClock(punch.CodeTag, zeit, LeseZeit);
}

int TChipSatz::adjustCheckPunch(int codeZeit) const {
    constexpr int Spanne = 6 * Zeit::Stunde;
    if (codeZeit >= Zeit::Keine || Start >= Zeit::Keine || IsDaze()) return codeZeit;
    if (ChipVersion >= ChipTyp::SI6)
        return codeZeit - Start > Spanne ? codeZeit - Zeit::Tag : codeZeit;
    while (codeZeit - Start > Spanne) codeZeit -= 2 * Spanne;
    while (Start - codeZeit > Spanne) codeZeit += 2 * Spanne;
    return codeZeit;
}

// --- Taking a card over ---

void TChipSatz::ReadFromSIKarte(const TBaseControlCard& card) {
    ClearCard();
    ChipNr = card.ChipNr;
    ChipVersion = card.ChipVersion;
    LeseZeit = card.LeseZeit;
    ClearStempel = ToWKZeit(card.ClearStempel);
    CheckStempel = ToWKZeit(card.CheckStempel);
    StartStempel = ToWKZeit(card.StartStempel);
    ZielStempel = ToWKZeit(card.ZielStempel);
    for (const TStempelRec& punch : card.Stempel) Stempel.push_back({ToWKZeit(punch)});
}

// A Daze card has no separate finish punch, so ZielStempel becomes the punch at the finish code.
void TChipSatz::ReadFromECard(const TBaseControlCard& card) {
    ReadFromSIKarte(card);
    ChipVersion = ChipTyp::Daze;
    DazeProdWeek = card.DazeProdWeek;
    DazeProdYear = card.DazeProdYear;
    for (const TTeilnStempel& punch : Stempel) {
        if (punch.CodeNr == DazeCode::Ziel) ZielStempel = punch;
    }
}

bool TChipSatz::CheckDazeZielStempel() {
    const auto isZiel = [this](const TStempelRec& punch) {
        return punch.CodeZeit < Zeit::Keine && (ChipOptions.IsDazeZielCode(punch.CodeNr) ||
                                                ChipOptions.IsDazeZielCode1(punch.CodeNr));
    };
    if (!IsDaze() || !ChipOptions.HasDazeZielCode() || isZiel(ZielStempel)) return false;
    const auto last = std::find_if(Stempel.rbegin(), Stempel.rend(), isZiel);
    if (last == Stempel.rend()) return false;
    ZielStempel = *last;
    return true;
}

bool TChipSatz::IsEqual(const TChipSatz& other) const {
    const auto punches = [](const TChipSatz& chip) {
        std::vector<TStempelRec> all{chip.CheckStempel, chip.StartStempel, chip.ZielStempel};
        for (const TTeilnStempel& punch : chip.Stempel) {
            if (!punch.IsPlaceholder() && punch.CodeZeit != Zeit::Credited) all.push_back(punch);
        }
        for (TStempelRec& punch : all) punch = chip.ToStored(punch);
        return all;
    };
    return ChipNr == other.ChipNr && punches(*this) == punches(other);
}

// --- Texts ---

QString TChipSatz::CodeNrStr(int index) const {
    return QString::number(Stempel.at(index).CodeNr);
}

QString TChipSatz::CodeNrStrPNr(int index) const {
    const int pNr = Stempel.at(index).PNr;
    return pNr > 0 ? QString("%1(%2)").arg(pNr).arg(CodeNrStr(index)) : CodeNrStr(index);
}

QString TChipSatz::CodeZeitStr(int index) const {
    return StempelZeitStr(Stempel.at(index).CodeZeit);
}

QString TChipSatz::FehlCodeNrStr(int index) const {
    return QString::number(FehlendeStempel.at(index).CodeNr);
}

QString TChipSatz::FehlZeitStr(int index) const {
    return StempelZeitStr(FehlendeStempel.at(index).CodeZeit);
}

QString TChipSatz::StempelZeitStr(int zeit) const {
    if (zeit == Zeit::Keine) return {};
    if (zeit == Zeit::Credited) return MLText("Stempel_gewertet");
    if (zeit == Zeit::NotRecorded) return MLText("-----");
    TWKZeit text;
    text.Init(zeit, RptZeitFormat, nullzeit_, absolut_).ShowSIErrText = true;
    return text.RptText();
}

// If Start isn't set, the times in Stempel must count from the start.
QString TChipSatz::LoadExportXMLV3() const {
    TXMLWriter xml;
    for (const TTeilnStempel& punch : Stempel) {
        xml.Begin("SplitTime",
                  punch.IsPlaceholder() ? XMLAttributes{{"status", "Missing"}} : XMLAttributes{});
        xml.Value("ControlCode", QString::number(punch.CodeNr));
        if (punch.CodeZeit < Zeit::Keine) {
            const int zeit = punch.CodeZeit - (Start < Zeit::Keine ? Start : 0);
            xml.ValueIfAny("Time", WKZeitToSekStr(zeit, RptZeitFormat));
        }
        xml.End();
    }
    return xml.Text();
}
