// What the entry window is made of: menus, settings, areas, views with their columns.
#include "data/rules/LookupTexts.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"
#include "framework/grid/GridCells.h"
#include "platform/System.h"

namespace {

constexpr int StgAddLength = 12;
constexpr int UnitWidth = 60;
constexpr QSize FirstSize{1100, 700};
constexpr QColor ZusatzColor{255, 0, 255};

TZNSortModeCombo* AddSortMode(TZNGroupbox* group, const char* name) {
    return AddLabeled<TZNSortModeCombo>(group, name, "Sortier-Modus",
                                        "Sortier-Modus fuer Kategorien und Vereine");
}

} // namespace

TQVMldTeilnehmerForm::TQVMldTeilnehmerForm(QWidget* owner)
    : TBaseWorkForm(owner, "QVMldTeilnehmerForm") {
    setWindowTitle("Meldungen");
    WorkDB.SetTableName("Teiln");
    TeilnStDB.SetTableName("TeilnSt");
    ClClubDB.SetTableName("Club");
    ClubDB.SetTableName("Club");
    KlKatDB.SetTableName("Kat");
    KatDB.SetTableName("Kat");
    KatTypListeDB.SetTableName("KatTyp");
    AdressDB.SetTableName("Adress");
    ChipDB.SetTableName("Chip");
    for (TKarteiTable* table : {&ClClubDB, &KlKatDB}) AttachTable(*table);

    BuildWorkMenue();
    BuildSettings();
    BuildArea();
    BuildLists();
    BuildTeilnView();
    BuildClubView();
    BuildKatView();
    BuildArchiv();
    BuildTeilnSt();
    BuildClubPanel();
    BuildKatTypPanel();
    ConnectRecords();
    resize(FirstSize);
}

TQVMldTeilnehmerForm::~TQVMldTeilnehmerForm() = default;

// --- Work menu ---

void TQVMldTeilnehmerForm::BuildWorkMenue() {
    const TZNImageList& pictures = ImageModul().imlWorkMld;
    auto* bar = new QHBoxLayout;
    bar->setSpacing(0);
    mnWorkMenue->Items->insertLayout(mnWorkMenue->Items->indexOf(mpSuchen), bar);
    miNeuerClub = AddMenuItem(bar, "miNeuerClub", "Neuer Verein", "Einen neuen Verein anlegen",
                              {pictures, 3}, [this] { miNeuerClubClick(); });
    miClubAdressen =
        AddMenuItem<TMenuToggle>(bar, "miClubAdressen", "Adressen", "Adressen anzeigen/schliessen",
                                 {pictures, 6}, [this] { miClubDetailsClick(); });

    mpTeiln = Named("mpTeiln", new TZNMenuPanel(Qt::Horizontal));
    mpTeiln->Items->setSpacing(0);
    bar->addWidget(mpTeiln);
    miClubDetails = AddMenuItem<TMenuToggle>(mpTeiln, "miClubDetails", "Verein",
                                             "Vereinsdetails anzeigen/schliessen", {pictures, 3},
                                             [this] { miClubDetailsClick(); });
    miVakant =
        AddMenuItem(mpTeiln, "miVakant", "Vakant", "Teilnehmer auf Vakantplatz zuruecksetzen",
                    {ImageModul().imlWorkButtons, 4}, [this] { miVakantClick(); });
    miMoveKat = AddMenuItem(mpTeiln, "miMoveKat", "Kategorie", "Kategorien zusammenlegen",
                            {pictures, 2}, [this] { miMoveKatClick(); });

    // Beside the items for optimising and resetting the layout.
    auto* layouts = qobject_cast<QBoxLayout*>(miRestoreWorkGrid->parentWidget()->layout());
    for (const bool isNachmeldung : {true, false}) {
        auto* item = Named(isNachmeldung ? "miLayoutNachmeldungen" : "miLayoutVoranmeldungen",
                           new TZNMenuItem);
        item->setText(isNachmeldung ? "Layout: Nachmeldungen" : "Layout: Voranmeldungen");
        item->setToolTip(item->text());
        item->OnClick = [=, this] { SetColumnLayout(isNachmeldung); };
        layouts->insertWidget(layouts->indexOf(miGroupBy), item);
    }
    miGroupBy->show();
}

// --- Settings ---

void TQVMldTeilnehmerForm::BuildSettings() {
    TQVAppCfg& cfg = AppCfg();
    cfg.UseArchivKat = false;
    gb_Meldungen = AddGroup(tbWorkLeft, "gb_Meldungen", "Meldungen");
    fld_SetArchivGemietet =
        AddCheckbox(gb_Meldungen, "fld_SetArchivGemietet", "Gemieteten Chip setzen");
    FormSettings.Bind(fld_SetArchivGemietet, &cfg.SetArchivGemietet);
    fld_MldSetBezahlt = AddCheckbox(gb_Meldungen, "fld_MldSetBezahlt", "Bezahlt setzen");
    FormSettings.Bind(fld_MldSetBezahlt, &cfg.MldSetBezahlt);
    fld_Startgeld2 = AddCheckbox(gb_Meldungen, "fld_Startgeld2", "Startgeld 2 verwenden");
    fld_Startgeld2->OnClick = [this] { fld_Startgeld2Click(); };
    fld_MldUseStgAdd = AddCheckbox(gb_Meldungen, "fld_MldUseStgAdd", "Startgeld-Zuschlag addieren");
    FormSettings.Bind(fld_MldUseStgAdd, &cfg.MldUseStgAdd);

    auto* zuschlag = new QHBoxLayout;
    fld_StgAdd = Named("fld_StgAdd", new TZNCurrencyEdit);
    fld_StgAdd->MaxLength = StgAddLength;
    fld_StgAdd->NegativErlaubt = true;
    fld_StgAddUnit = Named("fld_StgAddUnit", new TZNCombobox);
    fld_StgAddUnit->addItems({"%", GetUserLocale().CurrencyString});
    fld_StgAddUnit->SetDesignWidth(UnitWidth);
    zuschlag->addWidget(fld_StgAdd, 1);
    zuschlag->addWidget(fld_StgAddUnit);
    gb_Meldungen->Items->addLayout(zuschlag);

    gb_Staffeln = AddGroup(tbWorkLeft, "gb_Staffeln", "Staffeln");
    fld_SortModeTeiln = AddSortMode(gb_Staffeln, "fld_SortModeTeiln");
    fld_SortModeTeiln->OnChange = [this] { SetSortMode(); };

    gb_Archiv = AddGroup(tbWorkLeft, "gb_Archiv", "Archiv");
    fld_ArchivQuickLoad = AddCheckbox(
        gb_Archiv, "fld_ArchivQuickLoad", "Schnell oeffnen",
        "Nur fuer sehr grosse Archive aktivieren. Sortieren und Suchen eingeschraenkt!");
    FormSettings.Bind(fld_ArchivQuickLoad, "ArchiveQuickLoad");
    fld_MldAutoArchiv = AddCheckbox(gb_Archiv, "fld_MldAutoArchiv", "Automatisch oeffnen");
    FormSettings.Bind(fld_MldAutoArchiv, &cfg.MldAutoArchiv);
    fld_MldQuickEnter = AddCheckbox(gb_Archiv, "fld_MldQuickEnter", "Quick Modus");
    FormSettings.Bind(fld_MldQuickEnter, &cfg.MldQuickEnter);
    fld_ArchivFilterClub =
        AddCheckbox(gb_Archiv, "fld_ArchivFilterClub", "Nur aktuellen Verein zeigen");
    fld_UseArchivKat = AddCheckbox(gb_Archiv, "fld_UseArchivKat", "Kategorie vom Archiv");
    FormSettings.Bind(fld_UseArchivKat, &cfg.UseArchivKat);
    fld_UseArchivKat->hide();
    fld_UseArchivClubNr = AddCheckbox(gb_Archiv, "fld_UseArchivClubNr", "Club-Nr. vom Archiv");
    FormSettings.Bind(fld_UseArchivClubNr, &cfg.UseArchivClubNr);
    fld_SortModeArchiv = AddSortMode(gb_Archiv, "fld_SortModeArchiv");
}

// --- Areas ---

void TQVMldTeilnehmerForm::BuildArea() {
    spTeilnSt = Named("spTeilnSt", new TZNSplitter(Qt::Vertical));
    spTeilnSt->setChildrenCollapsible(false);
    spClubDetails = Named("spClubDetails", new TZNSlidePanel(Qt::RightEdge));
    spKatTyp = Named("spKatTyp", new TZNSlidePanel(Qt::RightEdge));

    auto* area = new QHBoxLayout;
    area->setSpacing(0);
    WorkPanel->Items->insertLayout(WorkPanel->Items->indexOf(WorkGrid), area, 1);
    spTeilnSt->addWidget(WorkGrid);
    spTeilnSt->addWidget(BottomPanel);
    spTeilnSt->setStretchFactor(0, 1);
    area->addWidget(spTeilnSt, 1);
    for (TZNSlidePanel* panel : {spClubDetails, spKatTyp}) {
        area->addWidget(panel);
        panel->hide();
    }
}

// --- Lists to choose from ---

TZNGridView* TQVMldTeilnehmerForm::AddListe(const char* name, TKarteiTable& table) {
    auto* grid = new TZNGrid(this);
    TZNGridView* view = grid->AddView(name);
    grid->AddLevel(QByteArray(name) + "Level", {}, view);
    view->SetDataSet(&table);
    furtherGrids_.push_back(grid);
    return view;
}

void TQVMldTeilnehmerForm::BuildLists() {
    tvClubListe = AddListe("tvClubListe", ClubDB);
    tvClubListe->AddColumns(
        {{"ClubNr", "Nr", 60}, {"Abk", "", 80, cvHidden}, {"Ort", "Verein", 220}});
    TZNGridColumn& ort = tvClubListe->Column("Ort");
    ort.OnGetDisplayText = [this](TGridRecord record, QString& text) {
        text = FormatClubOrtAbk(text, tvClubListe->Value(record, "Abk").toString());
    };
    ort.SetSortByDisplayText(true);
    ort.SetSortOrder(soAscending);

    tvKatListe = AddListe("tvKatListe", KatDB);
    tvKatListe->AddColumns({{"KatNr", "Nr", 60}, {"KatKurz", "Kurz", 120}});

    tvKatTypListe = AddListe("tvKatTypListe", KatTypListeDB);
    tvKatTypListe->NoDataText = "Keine Kategorientypen definiert";
    tvKatTypListe->AddColumns({{"IdNr", "Nr", 60}, {"Name", "Bezeichnung", 200}});
    tvKatTypListe->Column("IdNr").SetSortOrder(soAscending);
}

// --- Teams ---

void TQVMldTeilnehmerForm::BuildTeilnView() {
    TZNGridView& view = *tvWorkGridDB;
    WorkGrid->Levels(0).Caption = "Staffeln";
    view.NoDataText = "Keine Staffeln gefunden";
    view.Options.Footer = true;
    view.AddColumns({
        {"IdNr", "Eingabereihenfolge", 130},
        {"StartNr", "Startnr", 65, cvShown, IntegerCells(6)},
        {"KatNr", "Kategorie", 100, cvShown, LookupCells(*tvKatListe, "KatNr", "KatKurz")},
        {"StBez", "Bez", 160},
        {"ClubNr", "Verein", 200, cvShown, LookupCells(*tvClubListe, "ClubNr", "Ort")},
        {"IstStartgeld", "Startgeld", 80, cvShown, CurrencyCells()},
        {"Bezahlt", "", 60},
        {"StBlock", "Block", 60, cvHidden, IntegerCells(4)},
        {"AKKen", "AK_notclass", 60, cvHidden},
        {"Num1", "", 70, cvHidden, SignedCells(7)},
        {"Num2", "", 70, cvHidden, SignedCells(7)},
        {"Num3", "", 70, cvHidden, SignedCells(7)},
        {"Text1", "", 100, cvHidden},
        {"Text2", "", 100, cvHidden},
        {"Text3", "", 100, cvHidden},
        {"EntryIdNr", "Melde Id", 70, cvHidden},
    });
    view.Column("IdNr").Editing = false;
    view.Column("IdNr").SetSortOrder(soAscending);
    view.Column("IdNr").SetFooter(gfCount);

    view.OnEditValueChanged = [this](TZNGridColumn& column) {
        if (column.FieldName() != "KatNr" || Closing) return;
        const QScopedValueRollback wanted(PostPressed, true);
        WorkDB.UpdateRecord(); // the choice is still in the editor
        KatNrChanged();
    };
    view.OnFocusedRecordChanged = [this] { FocusedTeilnChanged(); };
    view.OnDrawCell = [this](QPainter&, TGridCell& cell) {
        static const QStringList colored{"ClubNr", "StartNr", "KatNr", "StBez"};
        if (colored.contains(cell.Column->FieldName()) &&
            tvWorkGridDB->Value(cell.Record, "ClubNr").toInt() == BckClubNr) {
            cell.TextColor = ZusatzColor;
        }
    };
}

// --- Clubs ---

void TQVMldTeilnehmerForm::BuildClubView() {
    tvClubDB = WorkGrid->AddView("tvClubDB");
    TZNGridView& view = *tvClubDB;
    WorkGrid->AddLevel("WorkGridLevelClub", "Vereine", &view);
    AttachView(view);
    view.Options = tvWorkGridDB->Options;
    view.Options.Footer = false;
    view.NoDataText = "Keine Vereine gefunden";
    view.SetDataSet(&ClClubDB);
    view.AddColumns({
        {"ClubNr", "Nr", 70, cvShown, IntegerCells(7)},
        {"Ort", "", 160},
        {"Abk", "", 90},
        {"Nat", "", 45},
        {"ClubOrt", "Club_Location", 120},
        {"Region", "", 100},
        {"SG1", "Bezahlt", 80, cvShown, CurrencyCells()},
        {"BezEinzeln", "Bez.-Einzeln", 90, cvShown, ftCurrency},
    });
    for (int k = 1; k <= 5; ++k) view.AddColumn({"SGAnz" + QString::number(k), "", 95});
    for (int k = 1; k <= 3; ++k) {
        const QString number = QString::number(k);
        TZNGridColumn& column =
            view.AddColumn({"AdressIdNr" + number, "Club_Address" + number, 160, cvHidden});
        ShowAsAdresse(column, true);
    }
    view.AddColumns({
        {"Num1", "Club_Num1", 70, cvHidden},
        {"Num2", "Club_Num2", 70, cvHidden},
        {"Text1", "Club_Text1", 100, cvHidden},
        {"Text2", "Club_Text2", 100, cvHidden},
    });
    TZNGridColumn& paid = view.Column("BezEinzeln");
    paid.Editing = false;
    paid.Alignment = Qt::AlignRight;
    paid.OnGetDisplayText = [this](TGridRecord record, QString& text) {
        const QVariant clubNr = tvClubDB->Value(record, "ClubNr");
        const bool isStored = ClClubDB.State() == dsBrowse && !clubNr.isNull();
        text = isStored ? WriteNumber(GetClubBezahlt(clubNr.toInt()),
                                      GetUserLocale().CurrencyDecimals, true)
                        : QString();
    };
    view.OnFocusedRecordChanged = [this] { FocusedClubChanged(); };
    view.OnHeaderClick = [this](TZNGridColumn& column, Qt::KeyboardModifiers modifiers,
                                bool& handled) {
        handled = column.FieldName() == "Ort";
        if (handled) SortClubs(modifiers);
    };
}

void TQVMldTeilnehmerForm::ShowAsAdresse(TZNGridColumn& column, bool withName) {
    column.Editing = false;
    column.Alignment = Qt::AlignLeft;
    column.OnGetDisplayText = [this, withName, &column](TGridRecord record, QString& text) {
        text = AdressDB.Active()
                   ? GetAdressText(column.View().Value(record, column), AdressDB, withName)
                   : QString();
    };
}

// --- Classes ---

void TQVMldTeilnehmerForm::BuildKatView() {
    tvKatDB = WorkGrid->AddView("tvKatDB");
    TZNGridView& view = *tvKatDB;
    WorkGrid->AddLevel("WorkGridLevelKat", "Kategorien", &view);
    AttachView(view);
    view.Options = tvClubDB->Options;
    view.NoDataText = "Keine Kategorien gefunden";
    view.SetDataSet(&KlKatDB);
    view.AddColumns({
        {"KatNr", "Nr", 55, cvShown, IntegerCells(8)},
        {"KatKurz", "Kurz", 80},
        {"KatLang", "Lang", 110},
        {"AnzL", "QV_NoLegs", 60, cvShown, IntegerCells(2)},
        {"Startgeld", "", 75, cvShown, CurrencyCells()},
        {"StartgeldXtra", "Startgeld Xtra", 95, cvShown, CurrencyCells()},
    });
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
        view.AddColumn({LegField("Xtra", lNr), "", 50, cvHidden});
    }
    view.AddColumns({
        {"KatTx", "Text", 150, cvHidden},
        {"Startgeld2", "Start_Fee2", 85, cvShown, CurrencyCells()},
        {"KatTyp1", "Cat_type", 90, cvShown, LookupCells(*tvKatTypListe, "IdNr", "Name")},
    });
    view.Column("KatNr").SetSortOrder(soAscending);
    view.Column("KatTyp1").Properties().ImmediatePost = true;
    view.OnFocusedRecordChanged = [this] { FocusedKatChanged(); };
}

// --- Archive ---

// None is selected; nothing can be opened here yet.
void TQVMldTeilnehmerForm::BuildArchiv() {
    auto* grid = Named("ArchivGrid", new TZNGrid);
    TZNGridView* view = grid->AddView("tvArchiv");
    grid->AddLevel("ArchivLevel", {}, view);
    view->NoDataText = "Keine Teilnehmer gefunden";
    view->Options.Editing = false;
    view->Options.IncSearch = true;
    view->AddColumns({
        {"IdNr", "Eingabereihenfolge", 130},
        {"ClubNr", "Verein", 150},
        {"KatNr", "Kategorie", 80},
        {"ChipNr", "Chipnr SI", 80},
        {"ChipNrDaze", "Chipnr Daze", 80},
        {"Name", "Nachname", 120},
        {"Vorname", "", 100},
        {"Jgg", "", 50},
        {"Maennlich", "Geschlecht", 70},
    });
    spWorkBottom->Items->addWidget(grid);
    furtherGrids_.push_back(grid);
}
