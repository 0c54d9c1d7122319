#include "online/controls/FunkpostenColumns.h"

#include "chips/punches/OnlineStempel.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/controls/forms/Guard.h"
#include "framework/grid/GridCells.h"
#include "framework/tabledb/DBTables.h"

static const QString Unknown = "???";

std::vector<TGridColumnDef> TFunkpostenColumns::Definitions() {
    return {
        {SpKat::KatNr, "Katnr", 85},
        {Kurz, "", 90, cvShown, ftString},
        {Lang, "", 130, cvShown, ftString},
        {SpKat::LNr, "QV_Strecke", 80},
        {SpKat::PNr, "Posten-Nr.", 100, cvShown, IntegerCells(3)},
        {SpKat::CodeNr, "Code-Nr.", 80, cvShown, IntegerCells(4)},
        {SpKat::Text, "", 170},
        {Bahn, "", 130, cvShown, ftString},
        {SpKat::IdNr, "Eingabereihenfolge", 120, cvHidden},
    };
}

void TFunkpostenColumns::Attach(TZNGridView& view) {
    view_ = &view;
    // The order of these calls matters: class is the first sort key, then leg, then position.
    for (const char* column : {SpKat::KatNr, SpKat::LNr, SpKat::PNr}) {
        view.Column(column).SetSortOrder(soAscending);
    }
    for (const char* column : {SpKat::KatNr, SpKat::LNr}) {
        view.Column(column).OnGetDisplayText = [&view, column](TGridRecord row, QString& text) {
            // Rows of stations hold values such as -1 here, which would mean nothing to the user.
            if (view.Value(row, column).toInt() <= 0) text.clear();
        };
    }
    view.Column(Kurz).OnGetDisplayText = [this](TGridRecord row, QString& text) {
        text = KatOrOpTypText(row, &TKat::Kurz);
    };
    view.Column(Lang).OnGetDisplayText = [this](TGridRecord row, QString& text) {
        text = KatOrOpTypText(row, &TKat::Lang);
    };
    view.Column(Bahn).OnGetDisplayText = [this](TGridRecord row, QString& text) {
        text = BahnText(row);
    };
    // These columns have no stored values to sort by, only the texts from the callbacks above.
    for (const char* column : {Kurz, Lang, Bahn}) view.Column(column).SetSortByDisplayText(true);

    // If the rows are sorted by class, the controls of a class are sorted by position.
    view.OnSortingChanged = [&view, formerHandler = view.OnSortingChanged] {
        formerHandler();
        // Postponed until the present change of sorting is finished. Once the position is sorted,
        // the condition is false, so the handler can't keep triggering itself.
        PostCall(&view, [&view] {
            TZNGridColumn& position = view.Column(SpKat::PNr);
            if (view.Column(SpKat::KatNr).SortOrder() != soNone && position.SortOrder() == soNone) {
                position.SetSortOrder(soAscending);
            }
        });
    };
}

void TFunkpostenColumns::ReadKatAndBahnNames(const TQVWKDaten& wk) {
    TKarteiTable katDB(wk.aktWKVerz, Kat::Table), bahnenDB(wk.aktWKVerz, Bahnen::Table);
    OpenTable(katDB);
    OpenTable(bahnenDB);
    QHash<int, QString> bahnen;
    for (; !bahnenDB.Eof(); bahnenDB.Next()) {
        bahnen.insert(bahnenDB.FieldByName(Bahnen::BahnNr).AsInteger(),
                      bahnenDB.FieldByName(Bahnen::Bez).AsString());
    }
    // Cleared only after both tables were opened, so a failure there keeps the former names.
    // Without clearing, a second call would append the courses to the old lists.
    kats_.clear();
    for (; !katDB.Eof(); katDB.Next()) {
        TKat& kat = kats_[katDB.FieldByName(Kat::KatNr).AsInteger()];
        kat.Kurz = katDB.FieldByName(Kat::KatKurz).AsString();
        kat.Lang = katDB.FieldByName(Kat::KatLang).AsString();
        for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
            // Adds one entry for each leg, even if its course is unknown, so that leg 3 is found
            // at index 2.
            kat.Bahnen += bahnen.value(katDB.FieldByName(Kat::BahnNr(lNr)).AsInteger(), Unknown);
        }
    }
    view_->UpdateRowsAndTexts();
}

QString TFunkpostenColumns::KatOrOpTypText(TGridRecord row, QString TKat::*name) const {
    if (const int katNr = view_->Value(row, SpKat::KatNr).toInt(); katNr > 0) {
        const auto kat = kats_.constFind(katNr);
        return kat == kats_.constEnd() ? Unknown : *kat.*name;
    }
    const QVariant opTyp = view_->Value(row, SpKat::PNr);
    // A station shows the name of its type in both name columns, or nothing while PNr is null.
    return opTyp.isNull() ? QString() : GetOpTypName(opTyp.toInt());
}

QString TFunkpostenColumns::BahnText(TGridRecord row) const {
    const int katNr = view_->Value(row, SpKat::KatNr).toInt();
    if (katNr <= 0) return {};
    return kats_.value(katNr).Bahnen.value(view_->Value(row, SpKat::LNr).toInt() - 1, Unknown);
}
