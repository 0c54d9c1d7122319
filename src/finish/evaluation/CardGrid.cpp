#include "finish/evaluation/CardGrid.h"

#include "data/rules/XtraLNr.h"
#include "finish/timing/window/ZeitnahmeColors.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridCells.h"
#include "framework/tabledb/DBErrors.h"

using namespace CardColumn;

// Returns the values in the order of the columns.
static QVariantList CellsOf(const TCardRow& row) {
    const bool hasCard = row.ChipNr > 0;
    return {row.IdNr,
            IntToVar(row.StartNr),
            SortLNr(row.LNr),
            row.Name,
            row.Vorname,
            row.Staffel.trimmed(),
            row.KatKurz,
            IntToVar(row.EnteredChipNr),
            IntToVar(row.ChipNr),
            row.Ziel,
            hasCard || row.NCKen != Wertung::OK ? QVariant(row.NCKen) : QVariant(),
            hasCard && row.HasCourse ? QVariant(row.MissingCount) : QVariant(),
            hasCard ? QVariant(row.PunchCount) : QVariant(),
            DateTimeOrNull(row.LeseZeit),
            DateTimeOrNull(row.ManuellZeit)};
}

void SetUpCardGrid(TZNGridView& view, const QStringList& visibleColumns) {
    const std::vector<TGridColumnDef> columns{
        {IdNr, "Eingabereihenfolge", 130, {}, ftInteger},
        {StartNr, "Stnr", 55, {}, ftInteger},
        {LNr, "QV_Strecke", 65, {}, ftInteger},
        {Name, "Nachname", 105, {}, ftString},
        {Vorname, "", 85, {}, ftString},
        {Staffel, "", 125, {}, ftString},
        {Kat, "Kategorie", 75, {}, ftString},
        {EnteredChipNr, "Gemeldet", 80, {}, ftInteger},
        {ChipNr, "Chipnr", 75, {}, ftInteger},
        {Ziel, "", 70, {}, ZeitCells()},
        {NCKen, "Wertung", 70, {}, ftInteger},
        {Missing, "Fehlend", 70, {}, ftInteger},
        {Punches, "Stempels", 70, {}, ftInteger},
        {LeseZeit, "Gelesen um", 85, {}, ftDateTime},
        {ManuellZeit, "Geaendert", 80, {}, ftDateTime},
    };
    for (TGridColumnDef column : columns) {
        column.Visibility = visibleColumns.contains(column.Field) ? cvShown : cvHidden;
        view.AddColumn(column);
    }
    view.Options.Editing = view.Options.Inserting = view.Options.Appending = false;
    view.Options.Deleting = view.Options.CellSelect = view.Options.AlwaysShowEditor = false;

    const auto showAs = [&view](const char* field, std::function<QString(const QVariant&)> show) {
        view.Column(field).OnGetDisplayText = [=, &view](TGridRecord record, QString& text) {
            const QVariant value = view.Value(record, field);
            text = value.isNull() ? QString() : show(value);
        };
    };
    const auto clock = [](const QVariant& time) { return time.toDateTime().toString("HH:mm:ss"); };
    showAs(LNr, [](const QVariant& lNr) { return LegText(lNr.toInt()); });
    showAs(NCKen, [](const QVariant& ncKen) { return WertungText(ncKen.toInt()); });
    showAs(LeseZeit, clock);
    showAs(ManuellZeit, clock);
    view.OnDrawCell = [&view](QPainter&, TGridCell& cell) {
        // Marks the selected row even without the focus, since commands act on it.
        if (cell.Selected) cell.Background = ZeitnahmeColor::Warning;
        const QString field = cell.Column ? cell.Column->FieldName() : QString();
        if (cell.Record == TGridRecord::None || (field != NCKen && field != Missing)) return;
        if (view.Value(cell.Record, field).toInt() != 0) cell.TextColor = Qt::red;
    };
}

static QVariantList PersonAt(const TZNGridView& view, TGridRecord record) {
    if (record == TGridRecord::None) return {};
    return {view.Value(record, StartNr), SplitLNr(view.Value(record, LNr).toInt()).Leg,
            view.Value(record, Name), view.Value(record, Vorname)};
}

void FillCardGrid(TZNGridView& view, const std::vector<TCardRow>& rows,
                  const std::function<bool(const TCardRow&)>& isWanted) {
    const QVariant focused = view.FocusedValue(IdNr);
    const int formerRow = view.FocusedRow();
    const int top = view.TopRow();
    const QVariantList person = PersonAt(view, view.FocusedRecord());
    {
        const TGridUpdate update(view);
        view.ClearRecords();
        for (const TCardRow& row : rows) {
            if (isWanted(row)) view.AddRecord(CellsOf(row));
        }
    }
    view.SetTopRow(top);
    TGridRecord record = view.FindRecord(IdNr, focused);
    // If the focused runner has moved to another record, focuses his new row. Reserve runners all
    // have the same name, so several rows may match: focuses the nearest one.
    if (PersonAt(view, record) != person) {
        int nearest = view.RowCount() + formerRow;
        for (int row = 0; row < view.RowCount(); ++row) {
            const int distance = std::abs(row - formerRow);
            if (distance >= nearest || PersonAt(view, view.RecordAt(row)) != person) continue;
            nearest = distance;
            record = view.RecordAt(row);
        }
    }
    if (record != TGridRecord::None) view.FocusRecord(record);
}

void UpdateFocusedCard(TZNGridView& view, const TChipSatz& card, const TWKZeit& ziel) {
    const int missing = card.IsFehlstempel ? card.GetMissingPosten().Count() : 0;
    const std::pair<const char*, QVariant> cells[]{
        {ChipNr, card.ChipNr},
        {Ziel, ziel.Wert},
        {NCKen, ziel.ncKen},
        {Missing, card.Sollposten.isEmpty() ? QVariant() : QVariant(missing)},
        {Punches, card.Stempel.Count()},
        {LeseZeit, DateTimeOrNull(card.LeseZeit)},
        {ManuellZeit, DateTimeOrNull(card.ManuellZeit)},
    };
    const TGridRecord record = view.FocusedRecord();
    for (const auto& [field, value] : cells) {
        if (view.Value(record, field) != value) view.SetValue(record, view.Column(field), value);
    }
}

std::optional<TListedCard> FocusedCard(const TZNGridView& view) {
    if (view.FocusedRecord() == TGridRecord::None) return {};
    const TPersonKey laeufer(view.FocusedValue(Name).toString(),
                             view.FocusedValue(Vorname).toString(),
                             view.FocusedValue(EnteredChipNr).toInt());
    return TListedCard{view.FocusedValue(IdNr).toInt(), view.FocusedValue(ChipNr).toInt(), laeufer};
}

bool TCardTablesOfForm::RunShowingErrors(const std::function<void(TCardTables& db)>& work) {
    try {
        if (db_) {
            db_->Refresh();
        } else {
            db_.emplace(*AktWK());
        }
        work(*db_);
        return true;
    } catch (const EDatabaseError& error) {
        db_.reset();
        ShowDatabaseError(form_, error, {});
    } catch (const EError& error) {
        ShowFehler(form_, QString::fromUtf8(error.what()));
    }
    return false;
}
