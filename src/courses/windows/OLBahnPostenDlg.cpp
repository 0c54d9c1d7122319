#include "courses/windows/OLBahnPostenDlg.h"

#include "base/Abort.h"
#include "courses/rules/BahnDefs.h"
#include "data/competition/QVWKDaten.h"
#include "data/rules/courses/BahnPosten.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/EnterKey.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridCells.h"
#include "framework/grid/ZNGrid.h"
#include "framework/tabledb/DBTables.h"
#include "platform/system/System.h"

namespace {

constexpr int HintLeaves = 10; // how often the mouse leaves a grid until the hints end
constexpr QSize MinGridSize{170, 300};
constexpr QColor UnfocusedGround{240, 240, 240};

bool HasNoModifiers(const QKeyEvent& e) {
    return !(e.modifiers() & ~Qt::KeypadModifier);
}

int FocusedCode(const TZNGridView& view) {
    return view.FocusedValue(PosBes::CodeNr).toInt();
}

} // namespace

// --- Controls ---

TOLBahnPostenForm::TOLBahnPostenForm(QWidget* owner, QList<int>& postenListe)
    : TBaseDlgForm(owner, "OLBahnPostenForm"), PostenListe(postenListe) {
    setWindowTitle("Bahn definieren");
    miHilfe->hide();
    btn_OK->SetDefaultButton(false);
    fld_BahnBez = AddControl<TZNTextPanel>(Items, "fld_BahnBez");
    auto* lists = new QHBoxLayout;
    Items->addLayout(lists, 1);
    tvBahn = AddView(lists, "gb_Bahn", "Bahn", "fld_Bahn", "tvBahn");
    tvBahn->AddColumns({{"PNr", "Nr", 40, cvShown, IntegerCells(2)},
                        {PosBes::CodeNr, "Codenr", 80, cvShown, IntegerCells(4)}});
    tvAlle = AddView(lists, "gb_Alle", "Alle Posten", "fld_Alle", "tvAlle");
    tvAlle->AddColumn({PosBes::CodeNr, "Codenr", 80});
    tvAlle->SetDataSet(&PosbesDB);
    for (TZNGridView* view : {tvBahn, tvAlle})
        view->Column(PosBes::CodeNr).Alignment = Qt::AlignLeft;
    fld_CodeNr = AddRow<TZNIntegerEdit>(AddFormRows(), "fld_CodeNr", "Codenr", 0,
                                        "Codenummern manuell eingeben");
    fld_CodeNr->MaxLength = 4;
    const QWidgetList stops{tvBahn, tvAlle, fld_CodeNr, btn_OK, btn_Cancel};
    for (qsizetype i = 1; i < stops.size(); ++i) setTabOrder(stops[i - 1], stops[i]);
    ConnectKeys();
    ConnectMouse();
}

TZNGridView* TOLBahnPostenForm::AddView(QBoxLayout* lists, const char* group,
                                        const QString& caption, const char* grid,
                                        const char* name) {
    auto* place = AddControl<TZNGrid>(AddGroup(lists, group, caption), grid);
    place->setMinimumSize(MinGridSize);
    place->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    TZNGridView* view = place->AddView(name);
    place->AddLevel(QByteArray(name) + "Level", {}, view);
    view->Options = {.Editing = false,
                     .ColumnMoving = false,
                     .ColumnSizing = false,
                     .ColumnSorting = false,
                     .ColumnFiltering = false,
                     .CellSelect = false,
                     .Indicator = false,
                     .ColumnAutoWidth = true};
    view->SetLineHeight(qRound(view->RowHeight() * 0.8));
    view->OnDrawCell = [this, view](QPainter&, TGridCell& cell) {
        if (!cell.Selected || view->isAncestorOf(focusWidget())) return;
        cell.Background = UnfocusedGround;
        cell.TextColor = Qt::black;
    };
    view->OnMouseLeave = [this] { EnableToolTips(++HIntCnt < HintLeaves); };
    drag_.AddView(*view);
    return view;
}

void TOLBahnPostenForm::EnableToolTips(bool show) {
    const QString hint =
        MLText("Ziehen Sie einen Posten mit der Maus oder benutzen Sie die Tastatur");
    for (TZNGridView* view : {tvBahn, tvAlle}) view->setToolTip(show ? hint : QString());
}

// --- Life cycle ---

void TOLBahnPostenForm::InitForm() {
    HelpContext = 3020;
    AllowResize = AllowResizeVerticalOnly = true;
    if (AktWK()) AktWK()->LinkDB(PosbesDB);
    FilterOrdinaryPosten(PosbesDB);
}

void TOLBahnPostenForm::AfterShow() {
    TBaseDlgForm::AfterShow();
    HIntCnt = 0;
    EnableToolTips(true);
    fld_BahnBez->SetCaption(Bahntext);
    posten_ = PostenListe;
    UpdatePostenList(MaxTeilPosten);
    tvAlle->setFocus();
    OpenTable(PosbesDB);
    PosbesDB.First();
}

// Adds a typed control code even without Enter. If it is rejected, the dialog stays open.
void TOLBahnPostenForm::ValidateData() {
    if (!isCodeTyped_ || fld_CodeNr->IsNull()) return;
    const qsizetype count = posten_.size();
    InsertTypedPosten();
    if (posten_.size() == count) Abort();
}

void TOLBahnPostenForm::SaveData() {
    PostenListe = posten_;
    TPostenListeMsg message;
    SendMsg(Owner(), message);
    if (message.IsAccepted) return;
    if (PostenListe != posten_) {
        posten_ = PostenListe;
        UpdatePostenList(MaxTeilPosten);
        tvAlle->setFocus();
    }
    Abort();
}

void TOLBahnPostenForm::DoClose() {
    fld_CodeNr->ClearValue();
    CloseTable(PosbesDB);
}

// --- The list ---

void TOLBahnPostenForm::UpdatePostenList(int insertIndex) {
    const int top = tvBahn->TopRow();
    {
        const TGridUpdate update(*tvBahn);
        tvBahn->ClearRecords();
        for (int i = 0; i < posten_.size(); ++i) tvBahn->AddRecord({i + 1, posten_[i]});
    }
    tvBahn->SetTopRow(top);
    MoveInsertMarkerTo(insertIndex);
}

void TOLBahnPostenForm::MoveInsertMarkerTo(int insertIndex) {
    const int count = static_cast<int>(posten_.size());
    if (count > 0) {
        tvBahn->FocusRow(std::min(insertIndex, count - 1));
        tvBahn->ScrollToRow(tvBahn->FocusedRow());
    }
    insertIndex_ = std::min(insertIndex, count);
    tvBahn->ShowInsertMarker(insertIndex_);
}

// Rejects a control next to itself, in case the user presses Enter twice.
void TOLBahnPostenForm::Insert(int place, int codeNr) {
    isCodeTyped_ = false; // OK must not add a code that was only typed to find a row
    const bool isRepeated = posten_.value(place - 1) == codeNr || posten_.value(place) == codeNr;
    if (isRepeated || posten_.size() >= MaxTeilPosten) return SystemBeep(Beep::Warning);
    posten_.insert(place, codeNr);
    UpdatePostenList(place + 1);
}

void TOLBahnPostenForm::InsertFocusedPosten() {
    if (tvAlle->FocusedRecord() != TGridRecord::None) Insert(insertIndex_, FocusedCode(*tvAlle));
}

void TOLBahnPostenForm::RemoveFocusedPosten() {
    const int row = tvBahn->FocusedRow();
    if (row < 0) return SystemBeep();
    posten_.removeAt(row);
    UpdatePostenList(row);
}

// --- Keys ---

void TOLBahnPostenForm::ConnectKeys() {
    tvBahn->OnFocusedRecordChanged = [this] {
        insertIndex_ = std::max(0, tvBahn->FocusedRow());
        tvBahn->ShowInsertMarker(insertIndex_);
    };
    tvBahn->OnKeyDown = [this](QKeyEvent* e, bool& handled) {
        handled = ForwardDigitKey(e);
        if (handled || !HasNoModifiers(*e)) return;
        handled = true;
        switch (e->key()) {
        case Qt::Key_Delete:
            return RemoveFocusedPosten();
        case Qt::Key_Up:
            return MoveInsertMarkerTo(std::max(0, insertIndex_ - 1));
        case Qt::Key_Down:
            return MoveInsertMarkerTo(insertIndex_ + 1);
        case Qt::Key_End:
            return MoveInsertMarkerTo(MaxTeilPosten);
        default:
            handled = false;
        }
    };
    tvAlle->OnKeyDown = [this](QKeyEvent* e, bool& handled) {
        handled = ForwardDigitKey(e);
        if (handled) return;
        handled = IsEnter(*e) && HasNoModifiers(*e);
        if (handled && !e->isAutoRepeat()) InsertFocusedPosten();
    };
    fld_CodeNr->OnChange = [this] { isCodeTyped_ = true; };
    fld_CodeNr->OnKeyDown = [this](QKeyEvent* e, bool& handled) {
        handled = IsEnter(*e) && HasNoModifiers(*e);
        if (handled && !e->isAutoRepeat()) InsertTypedPosten();
    };
}

// Digits typed in one of the lists go to the code field, so that Enter adds the typed code.
bool TOLBahnPostenForm::ForwardDigitKey(QKeyEvent* e) {
    if (!HasNoModifiers(*e) || e->key() < Qt::Key_0 || e->key() > Qt::Key_9) return false;
    fld_CodeNr->setFocus();
    fld_CodeNr->selectAll();
    QCoreApplication::sendEvent(fld_CodeNr, e);
    return true;
}

void TOLBahnPostenForm::InsertTypedPosten() {
    isCodeTyped_ = false;
    const QVariant codeNr = fld_CodeNr->Value();
    if (codeNr.isNull()) return SystemBeep(Beep::Warning);
    if (PosbesDB.Locate(PosBes::CodeNr, codeNr)) {
        Insert(insertIndex_, codeNr.toInt());
    } else {
        SystemBeep();
        ShowFehler(this, "Code-Nr. unbekannt");
    }
    fld_CodeNr->setFocus();
    fld_CodeNr->selectAll();
}

// --- Mouse ---

void TOLBahnPostenForm::ConnectMouse() {
    tvAlle->OnCellDblClick = [this](const TGridHit&) { InsertFocusedPosten(); };
    tvBahn->OnMouse = [this](QMouseEvent* e, const TGridHit& hit, bool&) {
        if (e->type() != QEvent::MouseButtonPress) return;
        if (hit.Part == TGridHit::BelowRows) MoveInsertMarkerTo(MaxTeilPosten);
        if (hit.Part == TGridHit::Cell) MoveInsertMarkerTo(hit.Row);
    };
    drag_.OnStart = [this](QString& text) { text = QString::number(FocusedCode(*drag_.Source())); };
    drag_.OnOver = [this](const TGridDragPlace& at, bool& accept) {
        accept = at.View == tvBahn || (at.View == tvAlle && drag_.Source() == tvBahn);
        at.View == tvBahn ? tvBahn->ShowInsertMarker(DropIndex(at)) : tvBahn->HideInsertMarker();
    };
    drag_.OnDrop = [this](const TGridDragPlace& at) { HandleDrop(at); };
    drag_.OnEnd = [this] { tvBahn->ShowInsertMarker(insertIndex_); };
}

int TOLBahnPostenForm::DropIndex(const TGridDragPlace& at) const {
    return at.Hit.Part == TGridHit::BelowRows ? tvBahn->RowCount() : std::max(0, at.Hit.Row);
}

void TOLBahnPostenForm::HandleDrop(const TGridDragPlace& at) {
    tvBahn->setFocus();
    if (at.View == tvAlle) return RemoveFocusedPosten();
    const int place = DropIndex(at);
    if (drag_.Source() == tvAlle) return Insert(place, FocusedCode(*tvAlle));
    const int from = tvBahn->FocusedRow();
    const int to = from < place ? place - 1 : place;
    posten_.move(from, to);
    UpdatePostenList(to);
}
