// The columns of the speaker's window, with their texts and colours.
#include "speaker/standings/QVSpSpeaker.h"

#include "data/rules/XtraLNr.h"

namespace {

using Row = const TSpeakerRow&;

const QColor SortedGround{0xDD, 0xFF, 0xDD};
const QColor Gained{0x00, 0x80, 0x00};
constexpr double SelWidthInRows = 1.8;

QString ControlColumn(int controlIndex) {
    return "ZwZeit" + QString::number(controlIndex + 1);
}

// Sorts running teams between the finished teams and the result codes, the leading one first.
int ZeitSortValue(Row row) {
    constexpr int room = 100'000; // more than the teams of any class
    if (row.Zeit.NCKen != 0) return row.Zeit.SortWert() + room;
    return row.Zeit.Pl > 0 ? row.Zeit.Pl : Zeit::Keine + row.UnderWayRank;
}

// Returns the places gained since the handover.
QVariant PlacesGained(Row row) {
    return row.Zeit.Pl > 0 && row.Vor.Pl > 0 ? QVariant(row.Vor.Pl - row.Zeit.Pl) : QVariant();
}

QString PlacesGainedText(Row row) {
    const QVariant gained = PlacesGained(row);
    if (gained.isNull()) return {};
    return gained.toInt() == 0 ? "+-0" : QString::asprintf("%+d", gained.toInt());
}

} // namespace

void TQVSpSpeakerForm::BuildGrid() {
    grid_.Attach(
        *tvKat,
        {
            {{"Sel", "X", 36, cvShown, ftBoolean}, {}},
            {{"StartNr", "Stnr", 50, cvShown, ftInteger}, [](Row r) { return r.Team.StartNr; }},
            {{"Pl", "Platz", 50, cvShown, ftInteger},
             [](Row r) { return r.Zeit.Pl > 0 ? r.Zeit.Pl : INT_MAX; },
             [](Row r) { return PlaceText(r.Zeit.Pl, r.ImNotstart); }},
            {{"PlDiff", "Time_Behind", 45, cvShown, ftInteger}, PlacesGained, PlacesGainedText},
            {{"Zeit", "Zeit", 70, cvShown, ftInteger},
             ZeitSortValue,
             [this](Row r) { return TimeFormatter().TimeOrGap(r.Zeit); }},
            {{"Diff", "Time_behind", 70, cvHidden, ftInteger},
             [](Row r) { return r.Zeit.Diff; },
             [this](Row r) { return TimeFormatter().GapText(r.Zeit.Diff); }},
            {{"VorZeit", "Vorherige Strecke", 110, cvShown, ftInteger},
             [](Row r) { return r.Vor.SortWert(); },
             [this](Row r) { return HandoverText(r); }},
            {{"Staffel", "Staffel", 160, cvShown, ftString}, [](Row r) { return r.Team.Staffel; }},
            {{"Name", "Name", 140, cvShown, ftString}, [](Row r) { return r.Name; }},
        });
    for (int k = 0; k < MaxSpeakerControls; ++k) {
        grid_.Add({{ControlColumn(k), QString("P%1").arg(k + 1), 90, cvInternal, ftInteger},
                   [k](Row r) { return r.Zw[k].Wert; },
                   [this, k](Row r) {
                       const QString time = ControlTimeOrGapText(r.Zw[k]);
                       if (r.Zw[k].Pl <= 0) return time;
                       return time + QString(r.ImNotstart ? " (*%1)" : " (%1)").arg(r.Zw[k].Pl);
                   }});
    }
    grid_.Add({{"StrZeit", "Streckenzeit", 95, cvShown, ftInteger},
               [](Row r) { return r.Str.SortWert(); },
               [this](Row r) { return TimeFormatter().TimeAndPlace(r.Str); }});
    grid_.Add(
        {{"Name2", "Naechster Laeufer", 140, cvShown, ftString}, [](Row r) { return r.Name2; }});
    grid_.Add({{"ChipNr", "Chipnr", 70, cvHidden, ftInteger},
               [](Row r) { return NumberCell(r.ChipNr); }});
    grid_.AddTeamExtraColumns();
    grid_.SetCellStyler(
        [this](Row r, const QString& column, TGridCell& cell) { StyleCell(r, column, cell); });
    tvKat->Column("Zeit").SetSortOrder(soAscending);
    tvKat->OnFilterRecord = [this](TGridRecord record) {
        return !fld_ShowSel->isChecked() || tvKat->Value(record, "Sel").toBool();
    };
}

void TQVSpSpeakerForm::BuildTeamRunnerGrid() {
    using Runner = const TTeamRow&;
    tvTeam->NoDataText = "Keine Staffel ausgewaehlt";
    teamGrid_.Attach(*tvTeam, {
                                  {{"StartNr", "Startnr", 70, cvShown, ftInteger},
                                   [](Runner r) { return r.Team.StartNr; }},
                                  {{"LNr", "QV_Strecke", 70, cvShown, ftInteger},
                                   [](Runner r) { return r.LNrSort; },
                                   [](Runner r) { return LegText(r.LNrSort); }},
                                  {{"Name", "Nachname", 160, cvShown, ftString},
                                   [](Runner r) { return r.Runner.Nachname; }},
                                  {{"Vorname", "Vorname", 140, cvShown, ftString},
                                   [](Runner r) { return r.Runner.Vorname; }},
                                  {{"ChipNr", "Chipnr", 80, cvShown, ftInteger},
                                   [](Runner r) { return NumberCell(r.Runner.ChipNr); }},
                                  {{"Club", "Club", 160, cvHidden, ftString},
                                   [](Runner r) { return r.Team.Staffel; }},
                                  {{"KatKurz", "Kategorie", 80, cvHidden, ftString},
                                   [this](Runner) { return standings_.Kat.KatKurz; }},
                              });
    tvTeam->Column("StartNr").SetSortOrder(soAscending);
    tvTeam->Column("LNr").SetSortOrder(soAscending);
}

void TQVSpSpeakerForm::SetRadioColumns() {
    const TGridUpdate update(*tvKat);
    for (int k = 0; k < MaxSpeakerControls; ++k) {
        TZNGridColumn& column = tvKat->Column(ControlColumn(k));
        column.SetVisible(k < std::ssize(standings_.ControlsList));
        if (column.Visible()) column.SetCaption(standings_.ControlsList[k].Text());
    }
}

int TQVSpSpeakerForm::ControlIndexOf(const QString& column) const {
    for (int k = 0; k < std::ssize(standings_.ControlsList); ++k) {
        if (column == ControlColumn(k)) return k;
    }
    return -1;
}

void TQVSpSpeakerForm::OptimizeWorkGrid() {
    grid_.BestFit(Zoom());
    tvKat->Column("Sel").SetWidth(qRound(tvKat->RowHeight() * SelWidthInRows));
    for (TZNGridColumn* column : tvTeam->VisibleColumns()) {
        // Uses fixed widths. Widths fitted to the present team could be too small for the names of
        // the next team.
        constexpr int numberWidth = 80, nameWidth = 160;
        column->SetWidth((column->DataType() == ftString ? nameWidth : numberWidth) * Zoom() / 100);
    }
}

QString TQVSpSpeakerForm::HandoverText(Row row) const {
    if (row.VorFehler) {
        return MLText("Vorlaeufer hat keine oder implausible Zeit. Bitte diese Staffel sofort "
                      "ueberpruefen!");
    }
    const QString place = PlaceText(row.Vor.Pl, row.VorImNotStart);
    return TimeFormatter().TimeOrGap(row.Vor) + (place.isEmpty() ? "" : " (" + place + ")");
}

QString TQVSpSpeakerForm::ControlTimeOrGapText(const TErgWert& zeit) const {
    const bool hasGap = zeit.Pl != 1 && zeit.Diff < Zeit::Keine;
    return hasGap ? TimeFormatter().GapText(zeit.Diff) : TimeFormatter().Time(zeit.Wert);
}

// If several rules set the same colour, the last one wins.
void TQVSpSpeakerForm::StyleCell(Row row, const QString& column, TGridCell& cell) const {
    if (column == "Sel") return;
    const int control = ControlIndexOf(column);
    const int news = row.Marker.SelTime;
    const bool isResult = column == "Zeit" || column == "Pl";
    const bool isChangeover = column == "VorZeit";

    if (cell.Column->SortOrder() != soNone) cell.Background = SortedGround;
    if ((row.Marker && column == "Staffel") ||
        (news == TMarker::Finish && isResult && row.Zeit.Pl > 0) ||
        (news == TMarker::Handover && isChangeover && row.Vor.Pl > 0) ||
        (control >= 0 && news == TMarker::FirstControl + control)) {
        cell.Background = RaceLook::Marked;
    }
    if (column == "Zeit") {
        if (!row.ZeitOffz && row.Zeit.Wert != Zeit::Keine) cell.Background = RaceLook::Doubtful;
        if (row.Zeit.Wert < 0) cell.TextColor = Qt::red;
    }
    if (const int gained = PlacesGained(row).toInt(); column == "PlDiff" && gained != 0) {
        cell.TextColor = gained < 0 ? QColor(Qt::red) : Gained;
    }
    if (isChangeover && row.VorFehler) cell.Background = RaceLook::Doubtful;
    if ((isResult && row.Zeit.Pl == 1) || (control >= 0 && row.Zw[control].Pl == 1)) {
        RaceLook::StyleAsFirst(cell);
    }
    if (cell.Record == deleteCell_.Record && cell.Column == deleteCell_.Column) {
        cell.Background = RaceLook::Chosen;
    }
}
