// Builds the entry window: menus, settings, panels, and views with their columns.
#include "chips/driver/ChipTreiber.h"
#include "data/rules/TableChanges.h"
#include "data/rules/names/NamedRecords.h"
#include "data/schema/FieldNames.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/FormSteps.h"
#include "framework/grid/GridCells.h"
#include "framework/grid/GridLookup.h"
#include "platform/system/System.h"

namespace {

constexpr int StgAddLength = 12;
constexpr int UnitWidth = 60;
constexpr int ChipSearchWidth = 100;
constexpr QSize FirstSize{1100, 700};
constexpr QColor ZusatzColor{255, 0, 255};

} // namespace

TQVMldTeilnehmerForm::TQVMldTeilnehmerForm(QWidget* owner)
    : TBaseWorkForm(owner, "QVMldTeilnehmerForm") {
    setWindowTitle("Meldungen");
    WorkDB.SetTableName(Teiln::Table);
    TeilnStDB.SetTableName(TeilnSt::Table);
    ClClubDB.SetTableName(Club::Table);
    ClubDB.SetTableName(Club::Table);
    KlKatDB.SetTableName(Kat::Table);
    KatDB.SetTableName(Kat::Table);
    KatTypListeDB.SetTableName(KatTyp::Table);
    AdressDB.SetTableName(Adress::Table);
    ChipDB.SetTableName(Chip::Table);
    for (TKarteiTable* table : {&ClClubDB, &KlKatDB}) AttachTable(*table);

    BuildWorkMenue();
    BuildSettings();
    BuildPanels();
    BuildLookupLists();
    BuildTeilnView();
    BuildClubView();
    BuildKatView();
    BuildArchiv();
    BuildChipSystemMenu();
    BuildTeilnStControls();
    ConnectPanelEvents();
    ConnectRecordEvents();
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
    // Keeps the items together in a wide window.
    mpTeiln->setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Preferred);
    bar->addWidget(mpTeiln);
    miClubDetails = AddMenuItem<TMenuToggle>(mpTeiln, "miClubDetails", "Verein",
                                             "Vereinsdetails anzeigen/schliessen", {pictures, 3},
                                             [this] { miClubDetailsClick(); });
    miVakant =
        AddMenuItem(mpTeiln, "miVakant", "Vakant", "Teilnehmer auf Vakantplatz zuruecksetzen",
                    {ImageModul().imlWorkButtons, 4}, [this] { miVakantClick(); });
    miNextChip = AddMenuItem(mpTeiln, "miNextChip", "Chip", "Naechster Teilnehmer ohne Chip",
                             {pictures, 5}, [this] { FocusNextLaeuferWithoutChip(); });
    miNextChip->ShortCutText = "F12";
    miNextChip->CountsQuickClicks = true;
    miMoveKat = AddMenuItem(mpTeiln, "miMoveKat", "Kategorie", "Kategorien zusammenlegen",
                            {pictures, 2}, [this] { AskAndMoveTeamsOfKat(); });
    fld_ChipSuchen = Named("fld_ChipSuchen", new TZNTextEdit);
    fld_ChipSuchen->setToolTip("Chip suchen");
    fld_ChipSuchen->setFixedWidth(ChipSearchWidth);
    fld_ChipSuchen->LeftButton()->SetImage(&pictures, 5);
    fld_ChipSuchen->LeftButton()->OnClick = [this] { SearchChip(); };
    fld_ChipSuchen->OnKeyDown = [this](QKeyEvent* e, bool& handled) {
        handled = IsPlainEnter(*e);
        if (handled) SearchChip();
    };
    mpTeiln->Items->addWidget(fld_ChipSuchen, 0, Qt::AlignVCenter);

    // Adds two predefined layouts to the menu that optimises and resets the layout.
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
    // Settings bound with `wk` apply only to this PC and competition.
    const QString wk = AktWK() ? AktWK()->WKIdentity() : QString();
    FormSettings.Bind(fld_SetArchivGemietet, "SetRented", false, wk);
    fld_MldSetBezahlt = AddCheckbox(gb_Meldungen, "fld_MldSetBezahlt", "Bezahlt setzen");
    FormSettings.Bind(fld_MldSetBezahlt, "SetPaid", false, wk);
    fld_Startgeld2 = AddCheckbox(gb_Meldungen, "fld_Startgeld2", "Startgeld 2 verwenden");
    fld_Startgeld2->OnClick = [this] { fld_Startgeld2Click(); };
    fld_MldUseStgAdd = AddCheckbox(gb_Meldungen, "fld_MldUseStgAdd", "Startgeld-Zuschlag addieren");
    FormSettings.Bind(fld_MldUseStgAdd, "UseSurCharge", false, wk);
    for (TZNCheckbox* box : {fld_SetArchivGemietet, fld_MldSetBezahlt, fld_MldUseStgAdd}) {
        // Stores the settings at once, in case of a crash.
        box->OnClick = [this] {
            RunQuietly(this, [this] { FormSettings.Write(FormIniDateiName); });
        };
    }

    auto* zuschlag = new QHBoxLayout;
    fld_StgAdd = Named("fld_StgAdd", new TZNCurrencyEdit);
    fld_StgAdd->MaxLength = StgAddLength;
    fld_StgAdd->NegativErlaubt = true;
    fld_StgAddUnit = Named("fld_StgAddUnit", new TZNCombobox);
    fld_StgAddUnit->addItems({"%", GetUserLocale().CurrencyString});
    fld_StgAddUnit->SetDesignWidth(UnitWidth);
    fld_StgAddUnit->OnChange = fld_StgAdd->OnExit = [this] { WriteTypedStgAddToWK(); };
    zuschlag->addWidget(fld_StgAdd, 1);
    zuschlag->addWidget(fld_StgAddUnit);
    gb_Meldungen->Items->addLayout(zuschlag);

    gb_Staffeln = AddGroup(tbWorkLeft, "gb_Staffeln", "Staffeln");
    fld_SortModeTeiln = AddSortModeCombo(gb_Staffeln, "fld_SortModeTeiln");
    fld_SortModeTeiln->OnChange = [this] {
        SetClubAndKatSortMode(*tvWorkGridDB, fld_SortModeTeiln->SortByDisplay());
    };

    gb_Archiv = AddGroup(tbWorkLeft, "gb_Archiv", "Archiv");
    fld_ArchivQuickLoad = AddArchivQuickLoadBox(gb_Archiv);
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
    fld_SortModeArchiv = AddSortModeCombo(gb_Archiv, "fld_SortModeArchiv");

    // A click on a setting doesn't take the focus, so that the user can go on typing.
    spWorkLeft->setFocusPolicy(Qt::NoFocus);
    for (auto* tick : tbWorkLeft->findChildren<QCheckBox*>()) tick->setFocusPolicy(Qt::TabFocus);
}

// --- Areas ---

void TQVMldTeilnehmerForm::BuildPanels() {
    spClubDetails = Named("spClubDetails", new TClubPanel(*this, ClubDB, AdressDB));
    spKatTyp = Named("spKatTyp", new TKatTypPanel(*this, KatTypListeDB));

    auto* area = new QHBoxLayout;
    area->setSpacing(0);
    WorkPanel->Items->insertLayout(WorkPanel->Items->indexOf(WorkGrid), area, 1);
    spTeilnSt = CreateDetailSplitter("spTeilnSt");
    area->addWidget(spTeilnSt, 1);
    area->addWidget(spClubDetails);
    area->addWidget(spKatTyp);
}

// --- Lists to choose from ---

void TQVMldTeilnehmerForm::BuildLookupLists() {
    tvClubListe = AddLookupView("tvClubListe", ClubDB);
    SetUpClubListe(*tvClubListe);

    tvKatListe = AddLookupView("tvKatListe", KatDB);
    tvKatListe->AddColumns({{Kat::KatNr, "Nr", 60}, {Kat::KatKurz, "Kurz", 120}});

    tvKatTypListe = AddLookupView("tvKatTypListe", KatTypListeDB);
    SetUpKatTypListe(*tvKatTypListe);
}

// --- Teams ---

void TQVMldTeilnehmerForm::BuildTeilnView() {
    TZNGridView& view = *tvWorkGridDB;
    WorkGrid->Levels(0).Caption = "Staffeln";
    view.NoDataText = "Keine Staffeln gefunden";
    view.Options.Footer = true;
    view.AddColumns({
        {Teiln::IdNr, "Eingabereihenfolge", 130},
        {Teiln::StartNr, "Startnr", 65, cvShown, IntegerCells(6)},
        {Teiln::KatNr, "Kategorie", 100, cvShown,
         LookupCells(*tvKatListe, Kat::KatNr, Kat::KatKurz)},
        {Teiln::StBez, "Bez", 160},
        {Teiln::ClubNr, "Verein", 200, cvShown, LookupCells(*tvClubListe, Club::ClubNr, Club::Ort)},
        {Teiln::IstStartgeld, "Startgeld", 80, cvShown, CurrencyCells()},
        {Teiln::Bezahlt, "", 60},
        {Teiln::StBlock, "Block", 60, cvHidden, IntegerCells(4)},
        {Teiln::AKKen, "AK_notclass", 60, cvHidden},
        {Teiln::Num1, "", 70, cvHidden, SignedCells(7)},
        {Teiln::Num2, "", 70, cvHidden, SignedCells(7)},
        {Teiln::Num3, "", 70, cvHidden, SignedCells(7)},
        {Teiln::Text1, "", 100, cvHidden},
        {Teiln::Text2, "", 100, cvHidden},
        {Teiln::Text3, "", 100, cvHidden},
        {Teiln::EntryIdNr, "Melde Id", 70, cvHidden},
    });
    view.Column(Teiln::IdNr).Editing = false;
    view.Column(Teiln::IdNr).SetSortOrder(soAscending);
    view.Column(Teiln::IdNr).SetFooter(gfCount);
    view.Column(Teiln::ClubNr).IdentifiesRecord = true;
    auto& club = static_cast<TGridLookupProperties&>(view.Column(Teiln::ClubNr).Properties());
    club.FindOther = [this](const QString& name) {
        TTableCursor clubs(ClubDB);
        const std::optional<int> found = LocateNamedClub(clubs, -1, {}, name);
        return found ? QVariant(*found) : QVariant();
    };
    club.OnUnknown = [this](const QString& name) { BeginNewClubIfConfirmed(name); };
    auto& kat = static_cast<TGridLookupProperties&>(view.Column(Teiln::KatNr).Properties());
    kat.UnknownText = "KatKurz unbekannt";

    view.OnEditing = [this](TZNGridColumn&, bool&) {
        // Bib number and fee may be outdated if the empty row was open for long.
        if (WorkDB.State() != dsInsert || WorkDB.Modified()) return;
        ReplaceTakenStartNr(WorkDB);
        SetStartgeldFromKat();
    };
    view.OnEditValueChanged = [this, changed = view.OnEditValueChanged](TZNGridColumn& column) {
        changed(column);
        if (column.FieldName() == Teiln::StartNr) edited_.IsNrProposed = false;
        // Saves the team as soon as "Bezahlt" is ticked, since users often tick one team after the
        // other.
        const bool isTicked = column.FieldName() == Teiln::Bezahlt && WorkDB.State() == dsEdit;
        if (isTicked) PostCall(this, [this] { miPostClick(); });
        if (column.FieldName() != Teiln::KatNr || Closing) return;
        const QScopedValueRollback wanted(PostPressed, true);
        WorkDB.UpdateRecord(); // takes the choice from the editor
        AdjustStartgeldToKat();
    };
    view.OnFocusedRecordChanged = [this] { HandleFocusedTeilnChange(); };
    view.OnDrawCell = [this](QPainter&, TGridCell& cell) {
        static const QStringList colored{Teiln::ClubNr, Teiln::StartNr, Teiln::KatNr, Teiln::StBez};
        if (colored.contains(cell.Column->FieldName()) &&
            tvWorkGridDB->Value(cell.Record, Teiln::ClubNr).toInt() == BckClubNr) {
            cell.TextColor = ZusatzColor;
        }
    };
}

// --- Clubs ---

void TQVMldTeilnehmerForm::BuildClubView() {
    tvClubDB = AddWorkView(*this, "tvClubDB", "WorkGridLevelClub", "Vereine");
    TZNGridView& view = *tvClubDB;
    AttachView(view);
    view.NoDataText = "Keine Vereine gefunden";
    view.SetDataSet(&ClClubDB);
    AddClubMainColumns(view);
    view.AddColumns({
        {Club::SG(1), "Bezahlt", 80, cvShown, CurrencyCells()},
        {"BezEinzeln", "Bez.-Einzeln", 90, cvShown, ftCurrency},
    });
    for (int k = 1; k <= 5; ++k) view.AddColumn({Club::SGAnz(k), "", 95});
    AddClubDetailColumns(view, AdressDB, cvShown);
    TZNGridColumn& paid = view.Column("BezEinzeln");
    paid.Editing = false;
    paid.Alignment = Qt::AlignRight;
    paid.OnGetDisplayText = [this](TGridRecord record, QString& text) {
        const QVariant clubNr = tvClubDB->Value(record, Club::ClubNr);
        const bool isStored = ClClubDB.State() == dsBrowse && !clubNr.isNull();
        text = isStored ? FormatLocaleNumber(GetClubBezahlt(clubNr.toInt()),
                                             GetUserLocale().CurrencyDecimals, true)
                        : QString();
    };
    view.OnEditValueChanged = [this, changed = view.OnEditValueChanged](TZNGridColumn& column) {
        changed(column);
        if (column.FieldName() == Club::ClubNr) edited_.IsNrProposed = false;
    };
    view.OnFocusedRecordChanged = [this] { HandleFocusedClubChange(); };
    EnableSortByOrtAndAbk(view);
}

// --- Classes ---

void TQVMldTeilnehmerForm::BuildKatView() {
    tvKatDB = AddWorkView(*this, "tvKatDB", "WorkGridLevelKat", "Kategorien");
    TZNGridView& view = *tvKatDB;
    AttachView(view);
    view.NoDataText = "Keine Kategorien gefunden";
    view.SetDataSet(&KlKatDB);
    view.AddColumns({
        {Kat::KatNr, "Nr", 55, cvShown, IntegerCells(8)},
        {Kat::KatKurz, "Kurz", 80},
        {Kat::KatLang, "Lang", 110},
        {Kat::AnzL, "QV_NoLegs", 60, cvShown, IntegerCells(2)},
        {Kat::Startgeld, "", 75, cvShown, CurrencyCells()},
        {Kat::StartgeldXtra, "Startgeld Xtra", 95, cvShown, CurrencyCells()},
    });
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
        view.AddColumn({Kat::Xtra(lNr), "", 50, cvHidden});
    }
    view.AddColumns({
        {Kat::KatTx, "Text", 150, cvHidden},
        {Kat::Startgeld2, "Start_Fee2", 85, cvShown, CurrencyCells()},
        {Kat::KatTyp1, "Cat_type", 90, cvShown,
         LookupCells(*tvKatTypListe, KatTyp::IdNr, KatTyp::Name)},
    });
    view.Column(Kat::KatNr).SetSortOrder(soAscending);
    view.Column(Kat::KatTyp1).Properties().ImmediatePost = true;
    view.OnFocusedRecordChanged = [this] { HandleFocusedKatChange(); };
}
