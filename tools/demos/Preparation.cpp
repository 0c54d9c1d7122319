#include "Preparation.h"

#include "People.h"
#include "chips/punches/OnlineStempel.h"
#include "courses/rules/BahnDefs.h"
#include "courses/rules/Verteilung.h"
#include "data/rules/Strecken.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/rules/courses/BahnTeile.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "online/controls/Funkposten.h"
#include "startlists/rules/StartNrDraw.h"

namespace {

// One team or chip in this many.
constexpr int UnpaidTeams = 5;
constexpr int RentedChips = 11;

void CreateCompetition(const TDemoRow& head, const QString& verz) {
    CreateNeuenWK(verz);
    auto wk = std::make_unique<TQVWKDaten>();
    wk->Create(verz);
    wk->Bez = head.Text("Bez");
    wk->RptZus1 = head.Text("Zusatz");
    wk->NzDatum = QDate::fromString(head.Text("Datum"), Qt::ISODate).startOfDay();
    wk->NullZeit = head.Time("Nullzeit");
    wk->ChipSystem = TChipSystem::SportIdent;
    wk->ChipOptions.ChipOptionsOK = true;
    wk->MietChipPreis = 2;
    wk->SondergeldName[0] = head.Text("Gebuehr");
    wk->SondergeldPreis[0] = 15;
    wk->StlStartNr1 = 101;
    wk->WriteWKCfg(0);
    SetAktWK(std::move(wk));
}

class TPreparation {
public:
    explicit TPreparation(const TDemoText& text) : text_(text), free_(MakeMembers(text)) {}

    void AddClubs() {
        ::AddClubs(text_, club_, InitClubRec, adress_);
        for (club_.First(); !club_.Eof(); club_.Next()) {
            const int clubNr = club_.FieldByName(Club::ClubNr).AsInteger();
            club_.StoreValues(
                {&club_.FieldByName(Club::ArchivIdNr), &club_.FieldByName(Club::SGAnz(1))},
                {clubNr, clubNr % 2});
        }
    }

    void AddCourses() {
        TTableCursor teile = Table(BahnTeil::Table), posBes = Table(PosBes::Table),
                     reserve = Table(PosReserv::Table);
        for (const TDemoRow& row : text_["Bahnen"]) AddRecord(bahnen_, InitBahnenRec, &row);
        for (const TDemoRow& row : text_["PosReserv"]) AddRecord(reserve, nullptr, &row);
        const QList<TDemoRow> descriptions = text_["Descriptions"];
        for (const TDemoRow& row : text_["BahnTeil"]) {
            AddRecord(teile, InitBahnTeilRec, &row);
            WriteQVBahnPostenToDB(teile, row.Numbers("Posten"));
            for (const int code : row.Numbers("Posten")) {
                if (posBes.Locate(PosBes::CodeNr, code)) continue;
                const QString words = descriptions[code % descriptions.size()].Text("Text");
                AddRecord(posBes, InitPosbesRec, nullptr,
                          {{PosBes::CodeNr, code}, {PosBes::PBes, words}});
            }
        }
    }

    void AddClasses() {
        TTableCursor types = Table(KatTyp::Table);
        InitKatTypDB(types);
        for (const TDemoRow& row : text_["Kat"]) {
            AddRecord(kat_, InitKatRec, &row, {{Kat::SortIdNr, row.Number("KatNr")}});
        }
        for (const TDemoRow& leg : text_["Legs"]) {
            GoToKat(leg.Text("Kat"));
            kat_.Edit();
            leg.Put(kat_, leg.Text("LNr"));
            kat_.Post();
        }
    }

    void AddEntries() {
        for (const TDemoRow& row : text_["Entries"]) {
            GoToKat(row.Text("Kat"));
            QHash<int, int> teamsOfClub;
            for (const int clubNr : row.Numbers("Clubs")) AddTeam(clubNr, ++teamsOfClub[clubNr]);
        }
    }

    void DrawStartNumbers() {
        TStartNrDraw draw(*AktWK(), vpBack, [this] { return dice_.Between(0, 1); });
        for (const TDemoRow& row : text_["Kat"]) {
            int next = row.Number("StartNr1");
            draw.LosKategorie(row.Number("KatNr"), next);
        }
    }

    void DistributeForkings() {
        const TBahnDefs bahnen = ReadBahnDefs(bahnen_);
        for (const TKatBahnen& kat : ReadKatBahnen(kat_)) {
            for (int place = 0; const int team : ReadKatStaffeln(teiln_, kat.KatNr).IdNrs) {
                QStringList kombis;
                for (const int leg : kat.LegNumbers()) {
                    const int bahnNr = kat.BahnNr(leg);
                    kombis += KombiOf(bahnen[bahnNr], place, kat.LegsOn(bahnNr).indexOf(leg));
                }
                teiln_.Locate(Teiln::IdNr, team);
                WriteLegKombis(teilnSt_, teiln_, kombis, kat.Bahnen(bahnen));
                ++place;
            }
        }
    }

    void AddRadioControls() {
        TFunkposten funkposten(*AktWK());
        QHash<int, QString> texts;
        for (const TDemoRow& row : text_["RadioControls"]) {
            funkposten.RecreateControlRows(row.Number("CodeNr"));
            texts[row.Number("CodeNr")] = row.Text("Text");
        }
        TTableCursor rows = Table(SpKat::Table);
        QMap<std::pair<int, int>, int> counts; // by class and leg
        for (rows.First(); !rows.Eof(); rows.Next()) {
            const auto number = [&](auto field) { return rows.FieldByName(field).AsInteger(); };
            const int place = ++counts[{number(SpKat::KatNr), number(SpKat::LNr)}];
            rows.StoreValues({&rows.FieldByName(SpKat::PNr), &rows.FieldByName(SpKat::Text)},
                             {place, texts[number(SpKat::CodeNr)]});
        }
        funkposten.CreateStation(OpTyp::Finish);
    }

private:
    static TTableCursor Table(const char* name) {
        return TTableCursor(AktWK()->CreateWKTable(name));
    }

    void GoToKat(const QString& katKurz) {
        if (!kat_.Locate(Kat::KatKurz, katKurz)) throw EError("No class " + katKurz.toStdString());
    }

    // Returns a team's forking for one of the legs that use the course. `place` is the team's
    // position in its class, `turn` the leg's position among these legs. Both count from 0. Over
    // all these legs, the team runs each variant once.
    static QString KombiOf(const TBahnDef& bahn, int place, qsizetype turn) {
        if (bahn.SimpleModus) return QString("#%1").arg(turn + 1);
        QString kombi;
        for (int part = 0; part < bahn.AnzTb; ++part, place /= bahn.AnzVar) {
            kombi += VarName(static_cast<int>((place + turn) % bahn.AnzVar) + 1);
        }
        return kombi;
    }

    // Adds a team to the current class of kat_.
    void AddTeam(int clubNr, int number) {
        const int team = AddRecord(teiln_, InitTeilnRec, nullptr,
                                   {{Teiln::KatNr, kat_.FieldByName(Kat::KatNr).Value()},
                                    {Teiln::ClubNr, clubNr},
                                    {Teiln::StBez, QString::number(number)},
                                    {Teiln::IstStartgeld, kat_.FieldByName(Kat::Startgeld).Value()},
                                    {Teiln::Bezahlt, dice_.Below(UnpaidTeams) != 0}});
        for (int lNr = 1; lNr <= kat_.FieldByName(Kat::AnzL).AsInteger(); ++lNr) {
            const QString from =
                LegOf(text_, kat_.FieldByName(Kat::KatKurz).AsString(), lNr).Text("From");
            AddRunner(team, lNr, TakeMember(clubNr, from));
            if (kat_.FieldByName(Kat::Xtra(lNr)).AsBoolean()) {
                AddRunner(team, XtraLNr(lNr, 1), TakeMember(clubNr, from));
            }
        }
    }

    void AddRunner(int team, int lNr, const TMember& member) {
        AppendUnpostedTeilnSt(teilnSt_, team, lNr);
        member.Put(teilnSt_);
        PutValues(teilnSt_, {{TeilnSt::ArchivIdNr, member.IdNr},
                             {TeilnSt::MietChip, dice_.Below(RentedChips) == 0}});
        if (lNr == 1) {
            PutValues(teilnSt_, {{TeilnSt::AdressIdNr, AddAddress(text_, member, adress_)}});
        }
        PostWithNewIdNr(teilnSt_);
    }

    TMember TakeMember(int clubNr, const QString& katKurz) {
        const auto found = std::ranges::find_if(free_, [&](const TMember& member) {
            return member.ClubNr == clubNr && member.KatKurz == katKurz;
        });
        if (found == free_.end()) {
            throw EError(
                QString("Club %1 has too few in %2").arg(clubNr).arg(katKurz).toStdString());
        }
        const TMember member = *found;
        free_.erase(found);
        return member;
    }

    const TDemoText& text_;
    std::vector<TMember> free_; // not entered yet
    TDice dice_{2};
    TTableCursor kat_ = Table(Kat::Table), club_ = Table(Club::Table),
                 adress_ = Table(Adress::Table), teiln_ = Table(Teiln::Table),
                 teilnSt_ = Table(TeilnSt::Table), bahnen_ = Table(Bahnen::Table);
};

} // namespace

TDemoRow LegOf(const TDemoText& text, const QString& katKurz, int lNr) {
    for (const TDemoRow& leg : text["Legs"]) {
        if (leg.Text("Kat") == katKurz && leg.Number("LNr") == lNr) return leg;
    }
    throw EError(QString("%1 has no leg %2").arg(katKurz).arg(lNr).toStdString());
}

void PrepareCompetition(const TDemoText& text, const QString& verz) {
    CreateCompetition(text["Competition"].first(), verz);
    TPreparation preparation(text);
    preparation.AddClubs();
    preparation.AddCourses();
    preparation.AddClasses();
    preparation.AddEntries();
    preparation.DrawStartNumbers();
    preparation.DistributeForkings();
    preparation.AddRadioControls();
}
