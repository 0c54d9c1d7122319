#include "startlists/checks/StartPlanList.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/names/LookupTexts.h"
#include "framework/grid/GridCells.h"
#include "framework/tabledb/DBTables.h"
#include "reports/window/WithoutLabels.h"
#include "tables/dataset/RecordReader.h"

TStartPlanListForm::TStartPlanListForm(QWidget* owner, const char* name, const TListInfo& info,
                                       const TGridColumnDef& ownColumn)
    : TListForm(owner, name, info) {
    HideLabels(*this);
    miExport->hide();
    gb_NameLayout->hide();
    gb_ZeitFormat->show();
    HasPlannedTimes = true;
    mp_KatTyp->show();
    DefineTableAuswahl(
        Kat::Table,
        {.Key = Kat::KatNr, .Without = ReserveKatNr, .SortBy = {Kat::StartZ1, Kat::KatNr}},
        {{Kat::StartZ1, "Start", 80, cvShown, ZeitCells()},
         {Kat::KatNr, "Nr", 60},
         {Kat::KatKurz, "Kurz", 100},
         {Kat::KatLang, "Lang", 200},
         ownColumn,
         {Kat::KatTyp1, "Cat_Type", 100}});
    TZNGridColumn& typ = tvReportAuswahl->Column(Kat::KatTyp1);
    typ.Alignment = Qt::AlignLeft;
    typ.OnGetDisplayText = [this](TGridRecord row, QString& text) {
        const int nr = tvReportAuswahl->Value(row, Kat::KatTyp1).toInt();
        text = nr > 0 ? typNames_.value(nr, "???") : QString();
    };
    SetRecordTable(KatDB, Kat::KatNr);
    Line(1).Add({
        {Feld::KatNr, Number(KatDB, Kat::KatNr)},
        {Feld::KatKurz, Text(KatDB, Kat::KatKurz)},
        {Feld::KatLang, Text(KatDB, Kat::KatLang)},
        {Feld::KatTyp,
         [this] { return GetKatTypName(KatDB.FieldByName(Kat::KatTyp1).Value(), KatTypDB); }},
        {Feld::Vakant, Number(KatDB, Kat::Vakant)},
        {Feld::Startzeit, ZeitValue(KatDB, Kat::StartZ1)},
    });
}

QHash<int, QString> TStartPlanListForm::ReadNames(const QString& tableName, const QString& key,
                                                  const QString& text) {
    TKarteiTable table = WKOrArchivDaten().CreateWKTable(tableName);
    OpenTable(table);
    QHash<int, QString> names;
    for (TRecordReader record(table, QStringList{key, text}); record.Next();) {
        names[record.Value(0).toInt()] = record.Value(1).toString();
    }
    return names;
}

void TStartPlanListForm::FillAuswahl() {
    typNames_.clear();
    try {
        typNames_ = ReadNames(KatTyp::Table, KatTyp::IdNr, KatTyp::Name);
    } catch (const EDatabaseError&) {
        // If the table of class types is damaged, the classes are shown without types.
    }
    TListForm::FillAuswahl();
}

TZNGridColumn* TStartPlanListForm::GetZeitColumn() {
    return &tvReportAuswahl->Column(Kat::StartZ1);
}

void TStartPlanListForm::BeforeWrite() {
    startData_ = ReadStartKatsAndTeams(KatDB, TeilnDB);
    IsStartZReport = GetZeitColumn()->SortIndex() == 0;
    aktStartZ.reset();
}

void TStartPlanListForm::WriteRecord(int katNr, TGridRecord) {
    aktKat_ = startData_.Find(katNr);
    if (!aktKat_ || !LocateRecord(katNr)) return;
    if (aktStartZ && aktStartZ != aktKat_->StartZ1) {
        AfterGroup();
        ReportWriter.WriteLeer();
    }
    WriteLine(1, katNr);
    if (!IsStartZReport) return;
    aktStartZ = aktKat_->StartZ1;
    AfterKatLine();
}

void TStartPlanListForm::AfterWrite() {
    if (aktStartZ) AfterGroup();
}
