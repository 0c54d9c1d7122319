// The rows in which the user selects classes, legs and the columns that the list shows for them.
#include "data/competition/QVWKDaten.h"
#include "data/rules/names/LookupTexts.h"
#include "framework/controls/AddControls.h"
#include "platform/files/IniFile.h"
#include "speaker/intermediate/QVRptErgSpKategorien.h"
#include "speaker/race/RaceTables.h"

#include <QKeyEvent>

namespace {

constexpr auto Group = "Group";
constexpr auto LNr = "LNr";
constexpr auto SortIndex = "SortIndex";
constexpr auto NoneWanted = "NoneWanted";
constexpr auto EditButton = "Funkposten"; // a column without a field
constexpr int FirstChipZeitTag = 10;      // column of the total; the controls' columns follow
constexpr int LabelSize = 20;
constexpr QColor EditedColor(0xD2, 0xE9, 0xFF);

QString ChipZeitField(int column) {
    return "ChipZeit" + QString::number(column);
}

QString RadioColumnsIniFile() {
    return QDir(AktWK()->aktWKVerz).filePath(SpResultIni);
}

QStringList ControlLabels(const std::vector<TRaceControl>& controls, int katNr, int lNr) {
    QStringList labels;
    for (const TRaceControl& control : controls) {
        if (control.KatNr == katNr && control.LNr == lNr) labels += control.Text();
    }
    return labels;
}

// Returns the fields that hold a row's columns, for a new row and for an edited one. Whether the
// row is selected isn't among them, because the grid keeps that itself.
std::vector<std::pair<QString, QVariant>> FieldValues(const TRadioColumns& columns) {
    std::vector<std::pair<QString, QVariant>> values{{SortIndex, columns.SortIndex},
                                                     {NoneWanted, columns.NoneWanted},
                                                     {ChipZeitField(0), MLText("Zeit")}};
    for (int column = 1; column <= MaxRadioColumns; ++column) {
        // Writes all columns, also the unused ones: value() gives an empty text past the last
        // label, which clears what the row held before and marks the end of the labels for
        // RadioControlColumnsOf().
        values.emplace_back(ChipZeitField(column), columns.Labels.value(column - 1));
    }
    return values;
}

} // namespace

// --- The rows ---

void TQVRptErgSpKategorienForm::DefineAuswahl() {
    std::vector<TFieldDef> fields{
        {Group, ftInteger},           {Kat::KatNr, ftInteger},      {LNr, ftInteger},
        {Kat::KatKurz, ftString, 12}, {Kat::KatLang, ftString, 20}, {Kat::KatTyp1, ftSmallint},
        {SortIndex, ftInteger},       {NoneWanted, ftBoolean}};
    std::vector<TGridColumnDef> columns{
        {Kat::KatNr, "Nr", 50},          {Kat::KatKurz, "Kurz", 80},
        {Kat::KatLang, "Lang", 120},     {LNr, "QV_Strecke", 70},
        {Kat::KatTyp1, "Cat_type", 70},  {EditButton, "Posten", 60},
        {SortIndex, "", 60, cvInternal}, {NoneWanted, "", 60, cvInternal}};
    for (int column = 0; column <= MaxRadioColumns; ++column) {
        fields.push_back({ChipZeitField(column), ftString, LabelSize});
        columns.push_back({ChipZeitField(column), column ? QString::number(column) : "Ziel", 70});
    }
    // Group identifies a row: Locate() finds it by this key when the editor is saved.
    AuswMemKat = &DefineMemAuswahl(fields, {.Key = Group, .SortBy = {Kat::KatNr, LNr}}, columns);

    TZNAuswahlView& view = *tvReportAuswahl;
    for (int column = 0; column <= MaxRadioColumns; ++column) {
        // Ties the column to SortIndex, so the cell painter can find the ranking column: 10 is the
        // total, 13 the third control.
        view.Column(ChipZeitField(column)).Tag = FirstChipZeitTag + column;
        view.Column(ChipZeitField(column)).Sorting = false;
    }
    view.Column(Kat::KatTyp1).OnGetDisplayText = [this](TGridRecord row, QString& text) {
        text = katTypNames_.value(tvReportAuswahl->Value(row, Kat::KatTyp1).toInt());
    };
    TZNGridColumn& button = view.Column(EditButton);
    button.Tag = TZNAuswahlView::ActionColumnTag;
    button.Sorting = false;
    button.Alignment = Qt::AlignHCenter;
    button.OnGetDisplayText = [](TGridRecord, QString& text) { text = "..."; };
    // The lambda runs after this method has returned, so it may capture only what lasts as long as
    // the view: button is a reference to the view's own column.
    view.OnMouse = [this, &button](QMouseEvent* e, const TGridHit& hit, bool& handled) {
        const bool isOnButton = hit.Part == TGridHit::Cell && hit.Column == &button;
        tvReportAuswahl->setToolTip(isOnButton ? MLText("Funkposten auswaehlen") : QString());
        // Only a press on the button is marked as handled. Moving the mouse over it just sets the
        // tooltip.
        handled = isOnButton && e->type() == QEvent::MouseButtonPress;
        if (handled) EditColumns(hit.Record);
    };
    view.OnDrawCell = [this](QPainter&, TGridCell& cell) { tvReportAuswahlCustomDrawCell(cell); };

    QStringList legs;
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) legs += QString::number(lNr);
    fld_SelectLNr = AddSchnellauswahl(
        "fld_SelectLNr", "Schnellauswahl: Nur diese Strecken", legs,
        [this](TGridRecord row) { return tvReportAuswahl->Value(row, LNr).toInt(); });
}

void TQVRptErgSpKategorienForm::FillAuswahl() {
    TQVRptErgBaseForm::FillAuswahl();
    // Without a saved selection, every row is selected. The set comes from FillMemAuswahl() and
    // must be filled by now.
    SelectRows([this](TGridRecord row) {
        return savedSelection_.isEmpty() ||
               savedSelection_.contains(tvReportAuswahl->Value(row, Group).toInt());
    });
    if (tvReportAuswahl->RowCount() > 0) tvReportAuswahl->FocusRow(0);
}

// Keeps the columns chosen in this window, even if another window has stored other columns.
void TQVRptErgSpKategorienForm::CloseAuswahl() {
    // After a failed refresh, the selection has no rows, so currentChoices_ must not be replaced.
    currentChoices_.insert(RadioColumnTextsByIniKey());
    // Comes last, because the step above still reads the rows of the selection.
    TQVRptErgBaseForm::CloseAuswahl();
}

void TQVRptErgSpKategorienForm::FillMemAuswahl() {
    const std::vector<TRaceControl> controls = TRaceTables(*AktWK()).ReadControls();
    const IniFile ini(RadioColumnsIniFile());
    savedSelection_.clear();
    for (KatDB.First(); !KatDB.Eof(); KatDB.Next()) {
        const int katNr = KatDB.FieldByName(Kat::KatNr).AsInteger();
        if (katNr == ReserveKatNr) continue;
        const QVariant typ = KatDB.FieldByName(Kat::KatTyp1).Value();
        if (!typ.isNull()) katTypNames_[typ.toInt()] = GetKatTypName(typ, KatTypDB);
        // A leg number has to stay below LegsInGroupId, or ids would clash: class 12, leg 3 is
        // 1203, but leg 100 would give 1300, which belongs to class 13.
        const int anzL = std::min(KatDB.FieldByName(Kat::AnzL).AsInteger(), MaxLegs);
        for (int lNr = 1; lNr <= anzL; ++lNr) {
            const QString key = RadioColumnsKey(katNr, lNr);
            // A choice made in this window comes before the stored one, even if its text is empty,
            // because value() falls back to the file's text only for a missing key.
            const TRadioColumns columns = TRadioColumns::Read(
                currentChoices_.value(key, ini.ReadString(RadioIniSection, key)),
                ControlLabels(controls, katNr, lNr));
            TAuswahlValues values = FieldValues(columns);
            values.insert(values.end(), {{Group, GroupId(katNr, lNr)}, {LNr, lNr}});
            AppendAuswahlRow({&KatDB}, values);
            if (columns.Selected) savedSelection_ += GroupId(katNr, lNr);
        }
    }
}

TRadioColumns TQVRptErgSpKategorienForm::RadioControlColumnsOf(TGridRecord row) const {
    TRadioColumns columns{.SortIndex = tvReportAuswahl->Value(row, SortIndex).toInt(),
                          .Selected = tvReportAuswahl->IsSelected(row),
                          .NoneWanted = tvReportAuswahl->Value(row, NoneWanted).toBool()};
    // Reads up to the first empty label. This loses nothing, because FieldValues() fills the
    // columns from the left without gaps.
    for (int column = 1; column <= MaxRadioColumns; ++column) {
        const QString label = tvReportAuswahl->Value(row, ChipZeitField(column)).toString();
        if (label.isEmpty()) break;
        columns.Labels += label;
    }
    return columns;
}

QMap<QString, QString> TQVRptErgSpKategorienForm::RadioColumnTextsByIniKey() const {
    const TZNAuswahlView& view = *tvReportAuswahl;
    QMap<QString, QString> entries;
    for (int i = 0; i < view.RowCount(); ++i) {
        const TGridRecord row = view.RecordAt(i);
        if (row == TGridRecord::None) continue;
        const TRadioColumns columns = RadioControlColumnsOf(row);
        const QString key =
            RadioColumnsKey(view.Value(row, Kat::KatNr).toInt(), view.Value(row, LNr).toInt());
        // A row with the default columns gets an empty text, which SaveSpResultCfg() turns into a
        // deleted key instead of an entry.
        entries[key] = columns == TRadioColumns() ? QString() : columns.Text();
    }
    return entries;
}

// The first call writes all rows. Later calls write only this window's changes, to keep the changes
// of other PCs.
void TQVRptErgSpKategorienForm::SaveSpResultCfg() {
    const QMap<QString, QString> entries = RadioColumnTextsByIniKey();
    if (entries == storedChoices_) return;
    IniFile ini(RadioColumnsIniFile());
    // Removes entries of classes and legs that are no longer in the selection. The loop then
    // writes every text that isn't empty, because storedChoices_ has nothing to compare with yet.
    if (storedChoices_.isEmpty()) ini.EraseSection(RadioIniSection);
    for (const auto& [key, text] : entries.asKeyValueRange()) {
        // Compares with what this window stored, not with the file. If another PC has changed
        // class 5 and this window only class 7, the entry of class 5 is kept.
        if (text == storedChoices_.value(key)) continue;
        if (text.isEmpty()) {
            ini.DeleteKey(RadioIniSection, key);
        } else {
            ini.WriteString(RadioIniSection, key, text);
        }
    }
    ini.Save();
    // Comes after Save(): if that throws, storedChoices_ still has the old texts, so the next call
    // sees the difference and writes again.
    storedChoices_.insert(entries);
}

void TQVRptErgSpKategorienForm::tvReportAuswahlCustomDrawCell(TGridCell& cell) const {
    if (!cell.Column || cell.Record == TGridRecord::None) return;
    const auto value = [&](const char* field) {
        return tvReportAuswahl->Value(cell.Record, field).toInt();
    };
    const int tag = cell.Column->Tag;
    const QString& field = cell.Column->FieldName();
    if (tag == FirstChipZeitTag + value(SortIndex)) cell.Font.setBold(true);
    // While no row is edited, editedGroup_ is -1, which no group has. In the edited row, this
    // colours the tagged columns and the two that name the class and leg.
    if (value(Group) == editedGroup_ && (tag != 0 || field == Kat::KatKurz || field == LNr)) {
        cell.Background = EditedColor;
    }
}

// --- The editor of a row's columns ---

void TQVRptErgSpKategorienForm::BuildControlsPanel() {
    auto* beside = new QHBoxLayout;
    spAuswahl->Items->removeWidget(ReportAuswahlGrid);
    spAuswahl->Items->addLayout(beside, 1);
    beside->addWidget(ReportAuswahlGrid, 1);
    ControlsPanel = AddGroup(beside, "ControlsPanel", "Kategorie");
    ControlsPanel->SetUserCanFold(false);
    ControlsPanel->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);
    ControlsPanel->hide();

    auto* halves = new QHBoxLayout;
    ControlsPanel->Items->addLayout(halves, 1);
    fld_FunkPosten = AddControl<TZNAdvancedListbox>(halves, "fld_FunkPosten");
    fld_FunkPosten->setToolTip("Spalten, die fuer diese Kategorie angezeigt werden sollen");
    fld_FunkPosten->setFixedWidth(140);
    // Ignored keeps a long list of controls from making the window higher: the list takes only the
    // height left for it.
    fld_FunkPosten->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Ignored);
    auto* right = new QVBoxLayout;
    halves->addLayout(right);
    fld_SortIndex = AddLabeled<TZNCombobox>(right, "fld_SortIndex", "Rangfolge nach",
                                            "Spalte, nach der die Kategorie sortiert werden soll");
    right->addStretch(1);
    auto* buttons = new QHBoxLayout;
    right->addLayout(buttons);
    btn_SaveFunkPosten = AddPushButton(buttons, "btn_SaveFunkPosten", "OK", {},
                                       [this] { btn_SaveFunkPostenClick(); });
    btn_CancelFunkPosten = AddPushButton(buttons, "btn_CancelFunkPosten", "Abbrechen", {},
                                         [this] { CloseControlsPanel(); });
}

void TQVRptErgSpKategorienForm::EditColumns(TGridRecord row) {
    const int group = tvReportAuswahl->Value(row, Group).toInt();
    const int lNr = group % LegsInGroupId;
    const TRadioColumns columns = RadioControlColumnsOf(row);
    const QString katKurz = tvReportAuswahl->Value(row, Kat::KatKurz).toString();
    // Reads the controls again, so the list shows those that exist now. A chosen column whose
    // control has been removed isn't offered and disappears on saving.
    const QStringList labels =
        ControlLabels(TRaceTables(*AktWK()).ReadControls(), group / LegsInGroupId, lNr);

    ControlsPanel->SetCaption(katKurz + " / " + QString::number(lNr));
    fld_FunkPosten->clear();
    for (const QString& label : labels) {
        fld_FunkPosten->AddCheckItem(label, columns.Labels.contains(label));
    }
    fld_SortIndex->clear();
    fld_SortIndex->addItems(QStringList(MLText("Zeit")) + labels);
    // indexOf() gives -1 for a label that isn't there, and + 1 turns it into 0, the entry for the
    // total. The label at index 2 is entry 3.
    fld_SortIndex->setCurrentIndex(int(labels.indexOf(columns.SortLabel())) + 1);
    // Set before the rows are redrawn, because the painter colours the row of this group. Opening
    // another row replaces it and drops ticks not yet saved.
    editedGroup_ = group;
    ControlsPanel->show();
    fld_FunkPosten->setFocus();
    tvReportAuswahl->UpdateRowsAndTexts();
}

void TQVRptErgSpKategorienForm::btn_SaveFunkPostenClick() {
    QStringList ticked;
    for (int i = 0; i < fld_FunkPosten->count(); ++i) {
        if (fld_FunkPosten->IsChecked(i)) ticked += fld_FunkPosten->item(i)->text();
    }
    TRadioColumns columns = TRadioColumns::FromLabels(ticked, fld_SortIndex->currentText());
    // Tells an empty choice from a leg without controls: only if there was something to tick does
    // no tick mean that none are wanted.
    columns.NoneWanted = ticked.isEmpty() && fld_FunkPosten->count() > 0;
    if (AuswMemKat->Locate(Group, editedGroup_)) {
        AuswMemKat->Edit();
        // Changes only the row in memory. AfterWrite() of the next build stores it in the file
        // through SaveSpResultCfg().
        for (const auto& [field, value] : FieldValues(columns)) {
            AuswMemKat->FieldByName(field).SetValue(value);
        }
        AuswMemKat->Post();
    }
    CloseControlsPanel();
}

void TQVRptErgSpKategorienForm::CloseControlsPanel() {
    editedGroup_ = -1;
    // Moves the focus first, because Qt would pass it to some other widget when the focused one is
    // hidden.
    tvReportAuswahl->setFocus();
    ControlsPanel->hide();
    tvReportAuswahl->UpdateRowsAndTexts();
}

bool TQVRptErgSpKategorienForm::FormKeyDown(QKeyEvent* e) {
    const bool isEnter = e->key() == Qt::Key_Return || e->key() == Qt::Key_Enter;
    // The panel takes the keys only while it has the focus. An open popup, such as the list of
    // fld_SortIndex, needs Enter and Escape for itself.
    if (!(isEnter || e->key() == Qt::Key_Escape) || !ControlsPanel->isAncestorOf(focusWidget()) ||
        QApplication::activePopupWidget()) {
        return TQVRptErgBaseForm::FormKeyDown(e);
    }
    // Enter saves from every control of the panel except the cancel button, where it cancels like
    // Escape.
    if (isEnter && focusWidget() != btn_CancelFunkPosten) {
        btn_SaveFunkPostenClick();
    } else {
        CloseControlsPanel();
    }
    return true;
}
