// The controls of the time-taking windows.
#include "data/rules/XtraLNr.h"
#include "finish/ZielImages.h"
#include "finish/timing/window/QVZielZeitnahmeBase.h"
#include "finish/timing/window/ZeitnahmeColors.h"
#include "finish/timing/window/ZeitnahmeColumns.h"
#include "framework/controls/EnterKey.h"
#include "framework/grid/GridCells.h"

namespace {

constexpr int StartNrDigits = 6;
constexpr int LNrDigits = 4; // leg 10 has the extra runner 1001
constexpr int DazeCodeDigits = 3;
constexpr int BarMargin = 6;

void SetBarMargins(TZNMenuPanel* panel) {
    panel->Items->setContentsMargins(BarMargin, BarMargin / 2, BarMargin, BarMargin / 2);
    panel->Items->setSpacing(BarMargin);
}

// Adds a read-only value behind its caption.
TZNTextPanel* AddValue(TControlPlace place, const char* name, const QString& caption, int width,
                       const QString& hint = {}) {
    if (!caption.isEmpty()) place.Items->addWidget(new TZNLabel(caption));
    auto* const value = AddControl<TZNTextPanel>(place, name);
    value->setMinimumWidth(width);
    value->SetFill(Qt::white);
    value->setToolTip(hint);
    return value;
}

template <class Edit>
Edit* AddEdit(TControlPlace place, const char* name, const QString& caption, int width,
              const QString& hint = {}) {
    auto* const edit = AddLabeled<Edit>(place, name, caption, hint);
    edit->setFixedWidth(width);
    return edit;
}

} // namespace

// --- The grids ---

void TQVZielZeitnahmeBaseForm::BuildLogGrid() {
    tvFinishLog = Named("tvFinishLog", tvWorkGridDB);
    tvFinishLog->SetDataSet(nullptr);
    tvFinishLog->Options.Appending = false;
    tvFinishLog->Options.IncSearch = false;
    tvFinishLog->NoDataText = "Keine Zeiten aufgezeichnet";
    // The columns have the order of the values from CellsOf().
    tvFinishLog->AddColumns({
        {LogColumn::IdNr, "Eingabereihenfolge", 130, cvShown, ftInteger},
        {LogColumn::SentOK, "Gesendet", 65, cvShown, ftString},
        {LogColumn::Zeit, "Zeit", 80, cvShown, ZeitCells()},
        {LogColumn::StartNr, "Stnr", 50, cvShown, IntegerCells(StartNrDigits)},
        {LogColumn::LNr, "QV_Strecke", 55, cvShown, IntegerCells(LNrDigits)},
        {"Staffel", "", 110, cvShown, ftString},
        {"Name", "", 150, cvShown, ftString},
        {LogColumn::Ziel, "", 70, cvShown, ZeitCells()},
        {"FCode", "Fehlertext", 240, cvShown, ftString},
        {"CodeNr", "Code-Nr.", 65, cvShown, ftInteger},
        {LogColumn::Stempel, "Stempel", 70, cvShown, ZeitCells()},
        {"ChipNr", "Chipnr", 70, cvShown, ftInteger},
        {LogColumn::Start, "", 70, cvShown, ZeitCells()},
        {"Kat", "Kategorie", 80, cvHidden, ftString},
        {"Num1", "", 60, cvHidden, ftInteger},
        {"Num2", "", 60, cvHidden, ftInteger},
        {"Num3", "", 60, cvHidden, ftInteger},
        {"Text1", "", 100, cvHidden, ftString},
        {"Text2", "", 100, cvHidden, ftString},
        {"Text3", "", 100, cvHidden, ftString},
    });
    for (TZNGridColumn* column : tvFinishLog->ColumnsByPosition()) {
        column->Editing = column->Focusing =
            column->FieldName() == LogColumn::StartNr || column->FieldName() == LogColumn::LNr;
    }
    tvFinishLog->Column(LogColumn::IdNr).SetSortOrder(soAscending);
    miInsert->hide();
    miDelete->hide();

    auto* const zoom = new TZNMenuPanel(Qt::Horizontal);
    mnWorkMenue->Items->addWidget(zoom);
    mnWorkMenue->Items->addStretch(1);
    fld_FontSize = AddControl<TZNSpinEdit>(zoom, "fld_FontSize");
    fld_FontSize->setToolTip("Zoom in %");
    fld_FontSize->setFixedWidth(100);
    fld_FontSize->SetRange(50, 300, 10);
    fld_FontSize->SetValue(100);
    fld_FontSize->SetStepOnly(true);
    fld_FontSize->OnChange = [this] {
        if (isLogShown_) ZoomChanged();
    };
    FormSettings.Bind(fld_FontSize, "Zoom");
    fld_NameLayout->OnChange = [this] { RefreshData(); };
}

void TQVZielZeitnahmeBaseForm::BuildXtraPanel() {
    spWorkBottom->SetCaption("Xtra-Strecke: Bitte den richtigen Laeufer auswaehlen!");
    spWorkBottom->SetShowSlideButton(false);
    auto* const row = new QHBoxLayout;
    spWorkBottom->Items->addLayout(row);
    TeilnAuswGrid = AddControl<TZNGrid>(row, "TeilnAuswGrid");
    tvTeilnAusw = TeilnAuswGrid->AddView("tvTeilnAusw");
    TeilnAuswGrid->AddLevel("TeilnAuswLevel", {}, tvTeilnAusw);
    tvTeilnAusw->Options.Editing = false;
    tvTeilnAusw->Options.CellSelect = false;
    tvTeilnAusw->Options.ColumnFiltering = false;
    tvTeilnAusw->AddColumns({
        {LogColumn::StartNr, "Startnr", 65, cvShown, ftInteger},
        {LogColumn::LNr, "QV_Strecke", 70, cvShown, ftInteger},
        {"Name", "Nachname", 130, cvShown, ftString},
        {"Vorname", "", 110, cvShown, ftString},
        {LogColumn::Ziel, "", 80, cvShown, ZeitCells()},
        {"ChipNr", "Chipnr", 80, cvShown, ftInteger},
        {"Club", "Staffel", 170, cvShown, ftString},
        {"KatKurz", "Kategorie", 80, cvShown, ftString},
    });
    tvTeilnAusw->Column(LogColumn::StartNr).SetSortOrder(soAscending);
    tvTeilnAusw->Column(LogColumn::LNr).SetSortOrder(soAscending);
    tvTeilnAusw->Column(LogColumn::LNr).OnGetDisplayText = [this](TGridRecord r, QString& text) {
        text = LegText(tvTeilnAusw->Value(r, LogColumn::LNr).toInt());
    };
    tvTeilnAusw->OnCellDblClick = [this](const TGridHit&) { TakeXtraSelection(); };
    tvTeilnAusw->OnKeyDown = [this](QKeyEvent* e, bool& handled) {
        const bool isEnter = IsEnter(*e);
        handled = isEnter || e->key() == Qt::Key_Escape;
        if (!handled || e->isAutoRepeat()) return;
        isEnter ? TakeXtraSelection() : miCancelClick();
    };
    btn_SaveXtra = AddMenuItem(row, "btn_SaveXtra", {}, "Speichern <Enter>",
                               {ImageModul().imlWorkButtons, 3}, [this] { TakeXtraSelection(); });
    row->setStretchFactor(TeilnAuswGrid, 1);
    row->setAlignment(btn_SaveXtra, Qt::AlignTop);
    focusWatch_ =
        Connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* focused) {
            const bool isElsewhere =
                WorkPanel->isAncestorOf(focused) && !spWorkBottom->isAncestorOf(focused);
            if (isElsewhere) EndXtraSelection();
        });
}

// --- Panels above and below the grid ---

void TQVZielZeitnahmeBaseForm::BuildStatusPanel() {
    SetBarMargins(TopPanel);
    TopPanel->show();
    TopPanel->Items->addWidget(new TZNLabel("Status"));
    btn_StopCS =
        AddPushButton(TopPanel, "btn_StopCS", "Anhalten", {}, [this] { SetStoringStopped(true); });
    btn_StartCS =
        AddPushButton(TopPanel, "btn_StartCS", "Start_Action", "Automatische Zuordnung neu starten",
                      [this] { SetStoringStopped(false); });
    btn_StartCS->hide();
    fld_AnzStempel =
        AddValue(TopPanel, "fld_AnzStempel", "Stempels", 40, "Anzahl Stempel in der Warteschlange");
    fld_AnzZeiten =
        AddValue(TopPanel, "fld_AnzZeiten", "Zeiten", 40, "Anzahl Zeiten in der Warteschlange");
    SIPanel = new TStationPanel;
    SetBarMargins(SIPanel);
    TopPanel->Items->addWidget(SIPanel);
    TopPanel->Items->addStretch(1);

    ZnLED = Named("ZnLED", new TZNCSLed(WorkStatusLine));
    ZnLED->OnClick = [this] { ConnectZnDevice(); };
    CSLed = Named("CSLed", new TZNCSLed(WorkStatusLine));
    CSLed->OnClick = [this] { ConnectCSDevice(); };
}

void TQVZielZeitnahmeBaseForm::BuildNotfallPanel() {
    NotfallPanel = Named("NotfallPanel", new TZNMenuPanel(Qt::Horizontal));
    SetBarMargins(NotfallPanel);
    WorkPanel->Items->insertWidget(0, NotfallPanel);
    NotfallPanel->hide();
    lbl_NotfallModus = AddControl<TZNLabel>(NotfallPanel, "lbl_NotfallModus");
    lbl_NotfallModus->setText("Notfall-Modus aktiv");
    QFont bold;
    bold.setBold(true);
    lbl_NotfallModus->setFont(bold);
    fld_AnzNotfallZeiten =
        AddValue(NotfallPanel, "fld_AnzNotfallZeiten", {}, 40, "Anzahl Chips in Notfall-Logdatei");
    fld_NotfallLogDateiName = AddControl<TZNLabel>(NotfallPanel, "fld_NotfallLogDateiName");
    fld_NotfallLogDateiName->setToolTip("Aktive Log-Datei fuer den Notfall-Modus");
    fld_NotfallLogDateiName->SetEllipsis(ekPath);
    NotfallPanel->Items->setStretchFactor(fld_NotfallLogDateiName, 1);
}

void TQVZielZeitnahmeBaseForm::BuildEntryBar() {
    SetBarMargins(BottomPanel);
    BottomPanel->show();
    fld_LNr = AddEdit<TZNIntegerEdit>(BottomPanel, "fld_LNr", "QV_Strecke", 50);
    fld_LNr->MaxLength = LNrDigits;
    fld_TimeOfEnter = AddValue(BottomPanel, "fld_TimeOfEnter", {}, 190);
    fld_StartNr =
        AddEdit<TZNIntegerEdit>(BottomPanel, "fld_StartNr", "Startnummer", 80,
                                "Startnummer in Liste <Eingabe>\\\\nStartnummer mit Zeit <Tab>");
    fld_StartNr->MaxLength = StartNrDigits;
    fld_Manuellzeit = AddEdit<TZNWKZeitEdit>(
        BottomPanel, "fld_Manuellzeit", "Zeit", 110,
        "Manuelle Eingabe: <Eingabe> oder klicken Sie auf den Schalter rechts, um diese Zeit "
        "einzufuegen");
    fld_Manuellzeit->OnChange = [this] { ShowTimeForNextStartNr(); };
    btn_Manuellzeit =
        AddMenuItem(BottomPanel, "btn_Manuellzeit", {}, "Zeit links manuell einfuegen",
                    {ImageModul().imlWorkButtons, 1}, [this] { btn_ManuellzeitClick(); });
    BottomPanel->Items->addStretch(1);
    lbl_ClockDifference = AddControl<TZNLabel>(BottomPanel, "lbl_ClockDifference");
    lbl_ClockDifference->hide();
    lbl_ClockWarning = AddControl<TZNLabel>(BottomPanel, "lbl_ClockWarning");
    lbl_ClockWarning->setToolTip("Verglichen mit der Uhr dieses PCs. Stellen Sie die falsche, und "
                                 "berichtigen Sie die Zeiten, die nicht zu den anderen passen.");
    QPalette colors = lbl_ClockWarning->palette();
    colors.setColor(QPalette::Window, ZeitnahmeColor::Bad);
    lbl_ClockWarning->setPalette(colors);
    lbl_ClockWarning->setAutoFillBackground(true);
    lbl_ClockWarning->hide();

    OnEnterKey(fld_LNr, [this] { FocusStartNr(); });
    OnEnterKey(fld_StartNr, [this] {
        if (fld_Manuellzeit->text().isEmpty()) return QueueStartNr();
        fld_Manuellzeit->setFocus();
        btn_ManuellzeitClick();
    });
    // The Down key returns to the log.
    fld_StartNr->OnKeyDown = [this, onEnter = fld_StartNr->OnKeyDown](QKeyEvent* e, bool& handled) {
        onEnter(e, handled);
        if (e->key() != Qt::Key_Down) return;
        handled = true;
        tvFinishLog->setFocus();
        QCoreApplication::sendEvent(focusWidget(), e);
    };
    OnEnterKey(fld_Manuellzeit, [this] { btn_ManuellzeitClick(); });
}

// --- Panels beside the grid ---

void TQVZielZeitnahmeBaseForm::BuildCorrectionButtons() {
    auto* const middle = new QHBoxLayout;
    middle->setSpacing(0);
    const int place = WorkPanel->Items->indexOf(WorkGrid);
    WorkPanel->Items->removeWidget(WorkGrid);
    WorkPanel->Items->insertLayout(place, middle, 1);
    middle->addWidget(WorkGrid, 1);
    mp_Zeitnahme = Named("mp_Zeitnahme", new TZNMenuPanel(Qt::Vertical));
    middle->addWidget(mp_Zeitnahme);
    gb_AssignStartNr = Named("gb_AssignStartNr", new TZNSlidePanel(Qt::RightEdge));
    middle->addWidget(gb_AssignStartNr);

    const auto add = [this](const char* name, const QString& hint, TZielImage image,
                            std::function<void()> click) {
        TZNMenuItem* const button =
            AddMenuItem(mp_Zeitnahme, name, {}, hint, ZielImage(image), std::move(click));
        // The buttons take no focus, so that the grid still shows the row to be changed.
        button->setFocusPolicy(Qt::NoFocus);
        return button;
    };
    const auto separate = [this] {
        mp_Zeitnahme->Items->addWidget(new TZNMenuSeparator(Qt::Vertical));
    };
    btn_First = add("btn_First", "Zum ersten Eintrag", TZielImage::First,
                    [this] { tvFinishLog->FocusRow(0); });
    btn_Last = add("btn_Last", "Zum letzten Eintrag", TZielImage::Last,
                   [this] { tvFinishLog->FocusRow(tvFinishLog->RowCount() - 1); });
    separate();
    btn_ZeitUp = add("btn_ZeitUp", "Teilnehmer der vorherigen Zeit zuordnen", TZielImage::ShiftUp,
                     [this] { MoveAssignmentToFreeTime(false); });
    btn_ZeitDown = add("btn_ZeitDown", "Teilnehmer der naechsten Zeit zuordnen",
                       TZielImage::ShiftDown, [this] { MoveAssignmentToFreeTime(true); });
    btn_ZeitUpTausch = add("btn_ZeitUpTausch", "Zeit mit vorherigem Teilnehmer tauschen",
                           TZielImage::SwapUp, [this] { SwapTimes(false); });
    btn_ZeitDownTausch = add("btn_ZeitDownTausch", "Zeit mit naechstem Teilnehmer tauschen",
                             TZielImage::SwapDown, [this] { SwapTimes(true); });
    btn_CancelTime = add("btn_CancelTime", "Zuordnung der Zeit loeschen", TZielImage::Cancel,
                         [this] { btn_CancelTimeClick(); });
    separate();
    btn_InsertTime = add("btn_InsertTime", "Zeit duplizieren", TZielImage::Duplicate,
                         [this] { btn_InsertTimeClick(); });
    btn_DeleteTime = add("btn_DeleteTime", "Zeit loeschen", TZielImage::Delete,
                         [this] { btn_DeleteTimeClick(); });
    separate();
    btn_ResendTime = add("btn_ResendTime", "Markierte Zeit erneut senden", TZielImage::Send,
                         [this] { btn_ResendTimeClick(); });
    mp_Zeitnahme->Items->addStretch(1);
}

void TQVZielZeitnahmeBaseForm::BuildStartNrListPanel() {
    gb_AssignStartNr->SetCaption("Startnummern");
    gb_AssignStartNr->setToolTip("Startnummern fuer die naechsten Zeiten");
    gb_AssignStartNr->SetHeaderHeight(SlideHeaderHeight);
    gb_AssignStartNr->SetShowSlideButton(false);
    gb_AssignStartNr->SetOpenedLimits(120, 400);
    gb_AssignStartNr->SetOpenedSize(130);
    auto* const buttons = new QHBoxLayout;
    gb_AssignStartNr->Items->addLayout(buttons);
    btn_ClearAssignStartNr =
        AddMenuItem(buttons, "btn_ClearAssignStartNr", {}, "Gesamte Liste loeschen",
                    ZielImage(TZielImage::Delete), [this] { fld_AssignStartnr->Clear(); });
    buttons->addStretch(1);
    btn_CloseAssignStartNr =
        AddMenuItem(buttons, "btn_CloseAssignStartNr", {}, "Schliessen",
                    ZielImage(TZielImage::Close), [this] { ShowStartNrPanel(false); });
    fld_AssignStartnr = Named("fld_AssignStartnr", new TStartNrListe);
    fld_AssignStartnr->setToolTip("Verschieben: Drag and Drop\\\\nLoeschen: rechte Maustaste");
    fld_AssignStartnr->OnCountChanged = [this] { EnableOwnControls(); };
    fld_AssignStartnr->OnDragEnd = [this] { PostMsg<TChipReadMsg>(this); };
    gb_AssignStartNr->Items->addWidget(fld_AssignStartnr, 1);

    auto* const viewOptions = static_cast<QBoxLayout*>(fld_ShowStatusbar->parentWidget()->layout());
    fld_ShowAssignStartNr =
        AddVisibilityCheckbox(viewOptions, "fld_ShowAssignStartNr", "Startnummerliste rechts", true,
                              [this](bool show) { ShowStartNrPanel(show); });
}

// --- Settings ---

void TQVZielZeitnahmeBaseForm::BuildSettings() {
    gb_Settings->SetCaption("Zeitnahme");
    fld_ScrollAuto = AddCheckbox(gb_Settings, "fld_ScrollAuto", "Automatisch rollen");
    fld_ScrollAuto->setChecked(true);
    gb_Settings->Items->addWidget(new TZNLabel("Zeitmessung Genauigkeit"));
    fld_CalcZeitFormat = AddValue(gb_Settings, "fld_CalcZeitFormat", {}, 0);
    btn_CSCfg = AddPushButton(gb_Settings, "btn_CSCfg", "Chip-System",
                              "Die Einstellungen fuer die Zeitnahme aendern", [this] {
                                  AktWK()->EditChipOptions(this, btn_CSCfg, false, false);
                                  RefreshData();
                              });

    gb_NotfallModus = AddGroup(tbWorkLeft, "gb_NotfallModus", "Notfall-Modus");
    btn_StartNotfallModus = AddPushButton(gb_NotfallModus, "btn_StartNotfallModus", "Start_Action",
                                          "Notfall-Modus starten bei Netzwerk-Unterbrechung",
                                          [this] { StartNotfallModus(); });
    lbl_NotfallInfo = AddControl<TZNLabel>(gb_NotfallModus, "lbl_NotfallInfo");
    lbl_NotfallInfo->setText(
        "Weitere Informationen zu dieser Funktion finden Sie in der Kontext-Hilfe.");
    lbl_NotfallInfo->setWordWrap(true);

    gb_Daze = new TDazeGroup(DazeCodeDigits);
    gb_Daze->OnTypChange = [this] { StopAndSwitchDazeTyp(); };
    tbWorkLeft->Items->addWidget(gb_Daze);
    gb_CSDevice = new TGeraetGroup("CS", "Geraet");
    gb_CSDevice->OnStop = [this] {
        SIPanel->Clear();
        ShowStatus("Offline");
    };
    gb_CSDevice->OnRestart = [this] { ConnectCSDevice(); };
    gb_CSDevice->OnConnectNeeded = [this] { ConnectUnattended([this] { ConnectCSDevice(); }); };
    tbWorkLeft->Items->addWidget(gb_CSDevice);
    gb_Server = Named("gb_Server", new TTransferGroup("Online-Transfer (extern)"));
    gb_Server->EnableRetries();
    gb_Server->OnReceiverChosen = [this] { UpdateSentColumn(); };
    tbWorkLeft->Items->addWidget(gb_Server);
}
