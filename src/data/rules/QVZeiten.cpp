#include "data/rules/QVZeiten.h"

#include "data/rules/LookupTexts.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/Wertung.h"
#include "framework/basics/ZNML.h"

// What a time is calculated from: a field reads Null as 0, which would be a time.
static int Zahl(const TField* field) {
    const QVariant value = field ? field->Value() : QVariant();
    if (value.isNull()) {
        const QString name = field ? field->FieldName() : "?";
        throw EDatabaseError(("Die Zeit fehlt: " + name).toStdString());
    }
    return value.toInt();
}

TQVZeiten::TQVZeiten(int nullZeit, TDataSet& teilnDB, TDataSet& katDB, TDataSet* teilnStDB)
    : nullZeit_(nullZeit),
      katDB_(katDB),
      teilnStDB_(teilnStDB),
      teilnKatNr_(teilnDB.FieldByName(Teiln::KatNr)),
      katNr_(katDB.FieldByName(Kat::KatNr)),
      anzL_(katDB.FieldByName(Kat::AnzL)),
      startZ1_(katDB.FindField(Kat::StartZ1)),
      strafZeit_(teilnDB.FindField(Teiln::StrafZeit)),
      gutZeit_(teilnDB.FindField(Teiln::GutZeit)) {
    if (teilnStDB) {
        xtraZiel_ = teilnStDB->FindField(TeilnSt::Ziel);
        xtraNCKen_ = teilnStDB->FindField(TeilnSt::NCKen);
    }
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
        legs_[static_cast<std::size_t>(lNr) - 1] = {
            .Start = teilnDB.FindField(Teiln::Start(lNr)),
            .Ziel = teilnDB.FindField(Teiln::Ziel(lNr)),
            .NCKen = teilnDB.FindField(Teiln::NCKen(lNr)),
            .NotStart = katDB.FindField(Kat::NotStartZ1(lNr)),
            .Restart = katDB.FindField(Kat::RestartZ(lNr)),
        };
    }
}

bool TQVZeiten::FindKat() {
    const int katNr = Zahl(&teilnKatNr_);
    const QVariant present = katNr_.Value();
    return (!present.isNull() && present.toInt() == katNr) || katDB_.Locate(Kat::KatNr, katNr);
}

// --- Legs ---

int TQVZeiten::CalcStartzeit(int lNr) try {
    if (!FindKat() || lNr > Zahl(&anzL_)) return Zeit::Keine;
    if (lNr == 1) return Zahl(startZ1_);
    const int start = Zahl(Leg(lNr).Start);
    if (start >= Zeit::Keine && start != Zeit::Notstart) return Zeit::Keine;
    // The mark stands above every time, and also above "no mass start".
    return std::min(start, Zahl(Leg(lNr).NotStart));
} catch (const std::exception&) {
    return Zeit::Keine;
}

TWKZeit TQVZeiten::CalcZielzeit(int lNr, bool absolut, TWKZeitFormat format) {
    TWKZeit ziel;
    ziel.Init(Zeit::Keine, format, nullZeit_, absolut);
    try {
        const bool isXtra = lNr > MaxLegs;
        const int wert = Zahl(isXtra ? xtraZiel_ : Leg(lNr).Ziel);
        ziel.ncKen = Zahl(isXtra ? xtraNCKen_ : Leg(lNr).NCKen);
        ziel.Wert = wert;
    } catch (const std::exception&) {
        // No time.
    }
    return ziel;
}

TWKZeit TQVZeiten::CalcEinzelzeit(int lNr, TWKZeitFormat format) {
    const TWKZeit ziel = CalcZielzeit(lNr, false, format);
    // An extra runner starts as the runner of his leg does.
    const bool isXtra = lNr > MaxLegs && teilnStDB_;
    const int start = CalcStartzeit(isXtra ? GetTeilnStLNr(*teilnStDB_) : lNr);
    const int zeit = SubWKZeit(ziel.Wert, start);
    return TWKZeit().Init(zeit > 0 ? zeit : Zeit::Keine, ziel.ncKen, format);
}

bool TQVZeiten::IsImNotstart(int lNr) {
    const int start = CalcStartzeit(lNr);
    const TField* const notStart = start < Zeit::Keine ? Leg(lNr).NotStart : nullptr;
    return notStart && notStart->Value() == QVariant(start);
}

// --- The whole team ---

// Of the first leg that has a result code. Whoever doesn't start later has given up as a team.
int TQVZeiten::TeamNCKen(int legCount) const {
    for (int lNr = 1; lNr <= legCount; ++lNr) {
        const int nc = Zahl(Leg(lNr).NCKen);
        if (nc != 0) return nc == Wertung::NichtAngetreten && lNr > 1 ? Wertung::Aufgegeben : nc;
    }
    return 0;
}

// Up to the first leg that started in its mass start; the sum of the leg times finds the others.
bool TQVZeiten::HasAllZiele(int legCount, bool& notstartOK) const {
    for (int lNr = 1; lNr <= legCount && !notstartOK; ++lNr) {
        const TLegFields& leg = Leg(lNr);
        if (Zahl(leg.Ziel) == Zeit::Keine) return false;
        notstartOK = lNr > 1 && Zahl(leg.Start) > Zahl(leg.NotStart);
    }
    return true;
}

int TQVZeiten::SumEinzelzeiten(int legCount, TWKZeitFormat format) {
    int sum = 0;
    for (int lNr = 1; lNr <= legCount; ++lNr) {
        sum = AddWKZeit(sum, CalcEinzelzeit(lNr, format).Wert);
    }
    return sum;
}

// A credit may bring the total below 0.
int TQVZeiten::MitStrafeUndGutschrift(int zeit) const {
    const int straf = Zahl(strafZeit_);
    if (straf < Zeit::Keine) zeit = AddWKZeit(zeit, straf);
    const int gut = Zahl(gutZeit_);
    if (gut < Zeit::Keine) zeit = SubWKZeit(zeit, gut);
    return zeit;
}

TWKZeit TQVZeiten::CalcGesamtzeit(int calcLNr, bool& notstartOK, TWKZeitFormat format) {
    TWKZeit gesamt;
    gesamt.Init(Zeit::Keine, format);
    notstartOK = false;
    try {
        if (calcLNr <= 0 || !FindKat() || Zahl(&katNr_) == ReserveKatNr) return gesamt;
        const int anzL = Zahl(&anzL_);
        const int legCount = std::min(calcLNr, anzL);
        gesamt.ncKen = TeamNCKen(legCount);
        if (gesamt.ncKen != 0 || !HasAllZiele(legCount, notstartOK)) return gesamt;

        // Waiting for a restart or a mass start doesn't count, so the legs are added up.
        const int zeit = HatRestart() || notstartOK
                             ? SumEinzelzeiten(legCount, format)
                             : SubWKZeit(Zahl(Leg(legCount).Ziel), Zahl(startZ1_));
        if (zeit <= 0 || zeit >= Zeit::Keine) return gesamt;
        gesamt.Wert = legCount == anzL ? MitStrafeUndGutschrift(zeit) : zeit;
    } catch (const std::exception&) {
        // No time.
    }
    return gesamt;
}

// --- Restarts ---

bool TQVZeiten::IsRestartLeg(int lNr) const try {
    return Zahl(Leg(lNr).Restart) < Zeit::Keine;
} catch (const std::exception&) {
    return false;
}

bool TQVZeiten::HatRestart() const {
    const int anzL = anzL_.Value().toInt();
    for (int lNr = 2; lNr <= anzL; ++lNr) {
        if (IsRestartLeg(lNr)) return true;
    }
    return false;
}

int TQVZeiten::CalcSpKatZeit(int zeit, int lNr, int lastRestartStrecke,
                             int restartLeaderzeit) const {
    const int start = Zahl(startZ1_);
    if (std::max({nullZeit_, zeit, start}) >= Zeit::Keine) return Zeit::Keine;
    if (lastRestartStrecke > 0 && lNr >= lastRestartStrecke && restartLeaderzeit < Zeit::Keine) {
        const int restart = Zahl(Leg(lastRestartStrecke).Restart);
        if (restart < Zeit::Keine) return zeit - restart + restartLeaderzeit;
    }
    return zeit - start;
}

// --- Texts ---

int GetTeilnStLNr(TDataSet& teilnStDB) {
    const int lNr = teilnStDB.FieldByName(TeilnSt::LNr).AsInteger();
    return teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean() ? SplitLNr(lNr).Leg : lNr;
}

QString GetTeamBezText(TDataSet& teilnDB, TDataSet& clubDB) {
    const QString bez = teilnDB.FieldByName(Teiln::StBez).AsString();
    const QString club = GetClubText(teilnDB.FieldByName(Teiln::ClubNr).Value(), clubDB, true);
    return FormatTeamBez(club, bez);
}

QString GetStaffelText(TDataSet& teilnDB, TDataSet& clubDB) {
    const QString startNr = teilnDB.FieldByName(Teiln::StartNr).AsString();
    return (startNr + "  " + GetTeamBezText(teilnDB, clubDB)).trimmed();
}

QString FormatTeamBez(const QString& club, const QString& stBez) {
    return club.isEmpty() || stBez.isEmpty() ? club + stBez : club + ' ' + stBez;
}

static constexpr int ZielCode = 999;

QString GetZielstempelText(int pos, int code) {
    if (code == ZielCode) return MLText("Zielstempel");
    if (code <= 0) return {};
    return pos > 0 ? QString("%1 (%2)").arg(pos).arg(code) : QString::number(code);
}

void ParseZielstempelText(const QString& text, int& pos, int& code) {
    if (text == MLText("Zielstempel")) {
        pos = code = ZielCode;
        return;
    }
    const qsizetype bracket = text.indexOf('(');
    pos = bracket < 0 ? 0 : StrToIntVal(text.left(bracket).trimmed(), true);
    const QString codeText = text.mid(bracket + 1).section(')', 0, 0);
    code = StrToIntVal(codeText.trimmed(), false);
}
