#include "courses/lists/QVRptBahnVerteilung.h"

#include "courses/lists/BahnListForm.h"
#include "courses/rules/Kombis.h"
#include "courses/rules/PostenZeilen.h"
#include "data/competition/QVWKDaten.h"
#include "data/export/CSVWriter.h"
#include "data/export/ClubExport.h"
#include "data/export/QVLabels.h"
#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/QVTables.h"
#include "framework/controls/AddControls.h"
#include "framework/formats/ReportValues.h"

static constexpr int LaeuferLine = 2;

// Also formats forkings that don't fit the course, since the export must contain them.
static QString KombiExportText(const TKombi& kombi, const TBahnDef& bahn) {
    const TBahnDef kombiMode{.SimpleModus = kombi.TbNr > 0};
    return FormatKombi(kombi, bahn.HasSingleKombi() ? bahn : kombiMode);
}

TQVRptBahnVerteilungForm::TQVRptBahnVerteilungForm(QWidget* owner)
    : TVerteilungListForm(owner, "QVRptBahnVerteilungForm", "Bahnverteilung", 3080001) {
    CopiesTables = true;
    Line(LaeuferLine).Add(LaeuferFelder(TeilnStDB));
    BuildExportMenu();
}

void TQVRptBahnVerteilungForm::BuildExportMenu() {
    auto* menu = Named("smExport", new TZNSubMenu(this));
    TZNGroupbox* group = AddGroup(menu->AddColumn(), "gb_Export", "Exportieren");
    const auto add = [&](const char* name, const QString& caption, bool isKurz) {
        return AddMenuItem(group, name, caption, {}, {}, [this, isKurz] {
            IsExportBahnVerteilungKurz = isKurz;
            miExportClick();
        });
    };
    miExportStandardFormat = add("miExportStandardFormat", "Standard", false);
    miExportBahnVerteilungKurz = add("miExportBahnVerteilungKurz", "Komprimiertes Format", true);
    miExport->OnClick = nullptr;
    miExport->SetSubMenu(menu);
}

void TQVRptBahnVerteilungForm::OpenTables() {
    TVerteilungListForm::OpenTables();
    sollPosten_.emplace(BahnTeilDB);
    laengen_.clear();
    laeufer_ = ReadRunnersWithMaps(TeilnDB, TeilnStDB);
}

void TQVRptBahnVerteilungForm::ForEachLaeufer(
    int stIdNr, const std::function<void(const TLaeuferKombi&)>& work) {
    for (const TLaeuferKombi& runner : laeufer_.value(stIdNr)) {
        if (TeilnStDB.Locate(TeilnSt::IdNr, runner.IdNr)) work(runner);
    }
}

const TKombiLaenge& TQVRptBahnVerteilungForm::KombiLength(int bahnNr, const TKombi& kombi) {
    const auto [entry, isNew] = laengen_.try_emplace({bahnNr, kombi.Var, kombi.TbNr});
    if (isNew) entry->second = CalcKombiLaenge(bahnNr, BahnTeilDB, kombi.Var, kombi.TbNr);
    return entry->second;
}

// --- The report ---

void TQVRptBahnVerteilungForm::AdjustColumnHeaders() {
    ClearPostenHeadersUnlessCustom(ReportWriter, LaeuferLine);
}

void TQVRptBahnVerteilungForm::WriteRecord(int idNr, TGridRecord) {
    if (!LocateRecord(idNr)) return;
    const std::size_t block = ReportWriter.BeginUnbrokenBlock();
    WriteLine(1, idNr);
    ForEachLaeufer(idNr, [&](const TLaeuferKombi&) { WriteLaeufer(); });
    ReportWriter.EndUnbrokenBlock(block);
    ReportWriter.WriteLeer();
}

void TQVRptBahnVerteilungForm::WriteLaeufer() {
    const int bahnNr = AktBahnNr(GetTeilnStLNr(TeilnStDB));
    const TKombi kombi = GetKombi(TeilnStDB);
    const QList<int>& posten = sollPosten_->Of(bahnNr, kombi);
    const QList<QStringList> lines =
        WrapPosten(GetPostenTexts(posten, !posten.isEmpty(), !posten.isEmpty()),
                   ReportWriter.GetAnzReihenFelder(LaeuferLine, Feld::Posten), 1);

    TReportFelder first = BuildLine(LaeuferLine);
    if (bahnen_.contains(bahnNr)) WriteBahn(first, bahnen_.value(bahnNr), kombi);
    WriteColumnSeries(first, lines.value(0), Feld::Posten);
    first.WriteList(TReportZeile::KeinSatz);
    for (const QStringList& line : lines.mid(1)) {
        TReportFelder zeile(ReportWriter, LaeuferLine);
        WriteColumnSeries(zeile, line, Feld::Posten);
        zeile.WriteList(TReportZeile::KeinSatz);
    }
}

void TQVRptBahnVerteilungForm::WriteBahn(TReportFelder& zeile, const TBahnDef& bahn,
                                         const TKombi& kombi) {
    zeile.WriteFeld(IntFeldToRptStr(bahn.BahnNr), Feld::BahnNr);
    zeile.WriteFeld(bahn.Bez, Feld::BahnBez);
    const QString text = FormatKombi(kombi, bahn);
    if (text.isEmpty())
        return zeile.WriteFeld((bahn.SimpleModus ? "#" : "") + KombiPlaceholder, Feld::Kombi);
    const TKombiLaenge& laenge = KombiLength(bahn.BahnNr, kombi);
    zeile.WriteFeld(laenge.Kombi, Feld::Kombi);
    zeile.WriteFeld(GetBahnLaengeStr(laenge.Km, laenge.Hm), Feld::BahnLaenge);
}

// --- CSV ---

QString TQVRptBahnVerteilungForm::GetCSVHeader() {
    if (IsExportBahnVerteilungKurz) {
        QString header = AktWK()->InitCSVLabel("0022") + CSVLabels({"Stnr"});
        for (int leg = 1; leg <= MaxLegs; ++leg) {
            header += CSVLabels({"Kombination"}, QString::number(leg));
        }
        return header;
    }
    return AktWK()->InitCSVLabel("0020") +
           CSVLabels({"Stnr", "Club-Nr.", "Verein", "Bez", "Katnr", "Kategorie", "Xtra", "Lnr",
                      "Xtranr", "Nachname", "Vorname", "Jg", "G_Sex", "Bahnnummer", "Bahn",
                      "Kombination", "km_Kilometer", "Hm_Climbmeter", "Postens"});
}

QString TQVRptBahnVerteilungForm::GetCSVRecord(int idNr) {
    const TQVTeilnExport team = FillTeilnExport(idNr, Formats().Anzeige, dbs_);
    if (!team.TeilnOK) return "???";
    if (IsExportBahnVerteilungKurz) {
        QStringList kombis(MaxLegs, QString());
        for (int leg = 1; leg <= MaxLegs; ++leg) {
            const TKombi kombi = FirstRunnerOfLeg(laeufer_.value(idNr), leg).Kombi;
            kombis[leg - 1] = KombiExportText(kombi, bahnen_.value(AktBahnNr(leg)));
        }
        return AktWK()->InitCSVLine() + CSVValueColumns({team.StartNr}) + CSVValueColumns(kombis);
    }
    QStringList lines;
    ForEachLaeufer(idNr, [&](const TLaeuferKombi&) { lines += CurrentLaeuferCSVLine(team); });
    return lines.join("\r\n");
}

QString TQVRptBahnVerteilungForm::CurrentLaeuferCSVLine(const TQVTeilnExport& team) {
    const TQVTeilnStExport r = FillTeilnStExport(-1, Formats().Anzeige, dbs_);
    const TKombi kombi = GetKombi(TeilnStDB);
    const int bahnNr = AktBahnNr(r.xmlOrgLNr);
    const QVariant clubNr = TeilnDB.FieldByName(Teiln::ClubNr).Value();
    const QString club =
        ClubDB.Locate(Club::ClubNr, clubNr) ? GetClubText(clubNr, ClubDB, true) : QString();
    QString line =
        AktWK()->InitCSVLine() + CSVValueColumns({team.StartNr, team.ClubNr}) +
        CSVTextColumns({club, team.StBez}) + CSVValueColumns({team.KatNr}) +
        CSVTextColumns({team.KatKurz}) + CSVValueColumns({r.Xtra, r.OrgLNr, r.XLNr}) +
        CSVTextColumns({r.NachName, r.Vorname}) +
        CSVValueColumns({r.Jgg, GeschlechtFeldToKuerzel(r.Maennlich), IntFeldToRptStr(bahnNr)}) +
        CSVTextColumns({bahnen_.value(bahnNr).Bez}) +
        CSVValueColumns({KombiExportText(kombi, bahnen_.value(bahnNr))});
    if (!bahnen_.contains(bahnNr)) {
        return line + CSVEmptyColumns(2) + CSVValueColumns(GetPostenTexts({}, true, true));
    }
    const TKombiLaenge& laenge = KombiLength(bahnNr, kombi);
    return line + CSVTextColumns({FloatFeldToRptStr(laenge.Km, 3)}) +
           CSVValueColumns({IntFeldToRptStr(laenge.Hm)}) +
           CSVValueColumns(GetPostenTexts(sollPosten_->Of(bahnNr, kombi), true, true));
}

// --- Labels: one for each team ---

void TQVRptBahnVerteilungForm::DefineLabelFields() {
    TVerteilungListForm::DefineLabelFields();
    DefineTeilnLabelFields(LabelLayout);
    DefineTeilnStLabelFields(LabelLayout);
    DefineBahnLabelFields(LabelLayout);
    ClubLabelFields(LabelLayout);
}

void TQVRptBahnVerteilungForm::WriteLabelFields(int idNr) {
    ILabelPrint& label = *LabelPrintout;
    label.WriteFeld(WKTitel, Feld::Wettkampf);
    const TListFormats formats = Formats();
    if (!LoadLabelTeiln(label, idNr, formats.Anzeige, dbs_)) return;
    ClubLabelLoad(label, TeilnDB.FieldByName(Teiln::ClubNr).Value(), ClubDB);
    label.DeleteFields(Feld::Staffel);
    label.WriteFeld(GetStaffelText(), Feld::Staffel);
    int index = 0;
    ForEachLaeufer(idNr, [&](const TLaeuferKombi& runner) {
        LoadLabelTeilnSt(label, -1, ++index, formats.NameLayout, false, dbs_);
        LoadLabelBahn(label, AktBahnNr(SplitLNr(runner.LNr).Leg), BahnenDB, index);
    });
}
