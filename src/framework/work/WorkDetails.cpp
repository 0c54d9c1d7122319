// The details of a work window: records in a second grid, edited together with their master in the
// upper grid.
#include "framework/work/BaseWork.h"

#include "base/Abort.h"
#include "framework/controls/EnterKey.h"
#include "framework/grid/GridLayout.h"
#include "framework/tabledb/DBErrors.h"
#include "platform/files/IniFile.h"
#include "tables/dataset/FilterText.h"

namespace {

const QString BottomHeightKey = "BottomHeight";
constexpr int LeastBottomHeight = 120;

bool IsOnStoredRecord(const TDataSet& table) {
    return table.Active() && table.State() != dsInsert && !table.IsEmpty();
}

} // namespace

// --- Editing ---

void TBaseWorkForm::AttachDetail(TKarteiTable& table, TZNGridView& view) {
    detailDB_ = &table;
    detailView_ = &view;
    EnableLayoutStorage(view.Grid());
    view.SetDataSet(&table);
    view.MasterView = tvWorkGridDB;
    view.OnKeyDown = [this](QKeyEvent* e, bool& handled) { DetailKeyDown(e, handled); };
    Marks.AttachView(view);

    table.BeforeInsert = [](TDataSet&) { Abort(); }; // details are only created with their master
    // Locks the master record first. If another PC has locked it, the detail can't be edited.
    table.BeforeEdit = [this](TDataSet&) {
        if (WorkDB.State() == dsBrowse) WorkDB.Edit();
    };
    const auto leaveMaster = [this] {
        if (WorkDB.State() == dsEdit && !WorkDB.Modified()) WorkDB.Cancel();
    };
    table.OnEditError = [=, this](TDataSet& detail, const EDatabaseError& error,
                                  TDataAction& action) {
        HandleRecordError(detail, error, action, FocusedRecordText(detail));
        if (action != daRetry) leaveMaster();
    };
    table.AfterCancel = [=](TDataSet&) { leaveMaster(); };
    table.OnPostError = [this](TDataSet& detail, const EDatabaseError& error, TDataAction& action) {
        HandleRecordError(detail, error, action, FocusedRecordText(detail));
    };
    table.AfterPost = [this](TDataSet&) { RefreshDetailsAndPostMaster(); };
}

// Saves the master record too, since the dataset saves only the detail when the user leaves it.
void TBaseWorkForm::RefreshDetailsAndPostMaster() {
    detailDB_->FlushBuffers();
    detailDB_->Refresh(); // the save may have changed other details
    if (PostPressed || WorkDB.State() != dsEdit) return;
    if (!WorkDB.Modified()) return WorkDB.Cancel();
    const QScopedValueRollback allowPost(PostPressed, true);
    WorkDB.Post();
}

bool TBaseWorkForm::IsEditingDetail() const {
    return detailDB_ && detailDB_->State() == dsEdit;
}

// --- Following the master ---

bool TBaseWorkForm::TryFilterAndRefreshDetails(const QString& field,
                                               const QString& masterKeyField) {
    if (!IsOnStoredRecord(WorkDB) || !detailDB_->Active() || IsEditingDetail()) return false;
    const QString filter = FilterText(field, WorkDB.FieldByName(masterKeyField).Value());
    const bool isOther = !detailDB_->Filtered() || detailDB_->Filter() != filter;
    {
        const TGridUpdate update(*detailView_);
        if (isOther) {
            detailDB_->SetFilter(filter);
            detailDB_->SetFiltered(true);
        }
        detailDB_->Refresh();
    }
    // If the user has seen the master record, its focused detail counts as seen too, and can be
    // edited.
    if (isOther && !tvWorkGridDB->IsFocusedRecordUnseen()) detailView_->MarkFocusedRecordAsSeen();
    return true;
}

void TBaseWorkForm::UpdateDetailsVisibility() {
    const bool hasDetails = WorkGrid->ActiveView() == tvWorkGridDB && IsOnStoredRecord(WorkDB);
    if (BottomPanel->isHidden() != hasDetails) return;
    BottomPanel->setVisible(hasDetails);
    tvWorkGridDB->ScrollToRow(tvWorkGridDB->FocusedRow());
}

// --- Keys and focus ---

bool TBaseWorkForm::IsOnNewRecord() const {
    const TDataSet* const table = ActiveDataSet();
    return table && table->State() == dsInsert;
}

bool TBaseWorkForm::IsOnEmptyNewRecord() const {
    return IsOnNewRecord() && !ActiveDataSet()->Modified();
}

void TBaseWorkForm::LeaveNewRecordIfEmpty() {
    if (!IsOnNewRecord() || !WorkGrid->ActiveView()->CommitAndCloseEditor()) return;
    if (IsOnEmptyNewRecord()) miCancelClick();
}

void TBaseWorkForm::FocusDetails() {
    if (BottomPanel->isHidden() || detailDB_->IsEmpty()) return;
    detailView_->MarkFocusedRecordAsSeen();
    detailView_->setFocus();
}

void TBaseWorkForm::DetailKeyDown(QKeyEvent* e, bool& handled) {
    const bool isTab = e->key() == Qt::Key_Tab || e->key() == Qt::Key_Backtab;
    if (isTab && (e->modifiers() & Qt::ControlModifier)) { // to the next view
        tvWorkGridDBEditKeyDown(e, handled);
        if (BottomPanel->isHidden()) FocusWorkGrid();
        return;
    }
    if (e->modifiers() & ~Qt::KeypadModifier) return;
    const bool isEnter = IsEnter(*e);
    const bool isEsc = e->key() == Qt::Key_Escape;
    if (e->key() == Qt::Key_F8) {
        handled = true;
        tvWorkGridDB->MarkFocusedRecordAsSeen();
        FocusWorkGrid();
    } else if (e->key() == Qt::Key_Insert) {
        tvWorkGridDBEditKeyDown(e, handled);
    } else if (Geaendert() &&
               ((isEnter && miPost->isEnabled()) || (isEsc && miCancel->isEnabled()))) {
        handled = true;
        if (e->isAutoRepeat()) return;
        if (isEnter) return miPostClick();
        miCancelClick();
        FocusDetails();
    }
}

// --- Layout ---

TZNSplitter* TBaseWorkForm::CreateDetailSplitter(const char* name) {
    detailSplitter_ = Named(name, new TZNSplitter(Qt::Vertical));
    detailSplitter_->setChildrenCollapsible(false);
    detailSplitter_->addWidget(WorkGrid);
    detailSplitter_->addWidget(BottomPanel);
    detailSplitter_->setStretchFactor(0, 1);
    return detailSplitter_;
}

void TBaseWorkForm::SetBottomHeight(int wantedHeight) {
    const int whole = detailSplitter_->height();
    const int bottom =
        std::clamp(wantedHeight, LeastBottomHeight, std::max(LeastBottomHeight, whole / 2));
    detailSplitter_->setSizes({std::max(1, whole - bottom), bottom});
    bottomHeight_ = bottom;
}

void TBaseWorkForm::RestoreBottomHeight() {
    if (!detailSplitter_) return;
    const IniFile ini(FormIniDateiName);
    SetBottomHeight(ini.ReadInteger(objectName(), BottomHeightKey, height() / 3));
    Connect(detailSplitter_, &QSplitter::splitterMoved, this,
            [this] { bottomHeight_ = detailSplitter_->sizes().constLast(); });
}

void TBaseWorkForm::WriteBottomHeight() {
    if (!detailSplitter_) return;
    IniFile ini(FormIniDateiName);
    ini.WriteInteger(objectName(), BottomHeightKey,
                     BottomPanel->isHidden() ? bottomHeight_ : BottomPanel->height());
    ini.Save();
}

void TBaseWorkForm::RestoreOrgDetailLayout() {
    LoadViewLayout(*detailView_, IniFile(FormIniDateiName), detailView_->Name() + OrgLayoutSuffix);
    SetBottomHeight(height() / 6);
}
