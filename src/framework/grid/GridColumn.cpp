#include "framework/grid/GridColumn.h"

#include "framework/basics/ZNML.h"
#include "framework/grid/GridEditing.h"
#include "framework/grid/GridEditors.h"
#include "framework/grid/GridRows.h"
#include "framework/grid/GridTable.h"
#include "framework/grid/GridView.h"

TZNGridColumn::TZNGridColumn(TZNGridView& view, const TGridColumnDef& def)
    : Customizing(def.Visibility != cvInternal),
      view_(view),
      name_(view.Name() + def.Field),
      field_(def.Field),
      type_(def.Cells.Type),
      caption_(def.Caption),
      visible_(def.Visibility == cvShown),
      width_(def.Width) {
    ReplaceProperties(DefaultProperties(type_), false);
}

int TZNGridColumn::Index() const {
    const auto isThis = [this](const auto& column) { return column.get() == this; };
    const auto& columns = view_.columns_;
    return static_cast<int>(std::find_if(columns.begin(), columns.end(), isThis) - columns.begin());
}

TField* TZNGridColumn::FindField() const {
    return view_.DataSet() ? view_.DataSet()->FindField(field_) : nullptr;
}

void TZNGridColumn::Bind(const TField* field) {
    bound_ = field != nullptr;
    if (!field || (field->DataType() == type_ && field->Size() == size_)) return;
    type_ = field->DataType();
    size_ = field->Size();
    if (!chosenProperties_) ReplaceProperties(DefaultProperties(type_, size_), false);
}

void TZNGridColumn::ReplaceProperties(std::unique_ptr<TGridEditProperties> properties,
                                      bool setByWindow) {
    if (setByWindow) view_.editing_->Close(); // an open editor refers to the former properties
    properties_ = std::move(properties);
    chosenProperties_ = setByWindow;
    properties_->OnChange = [this] { view_.UpdateRowsAndTexts(); };
}

// --- Look ---

QString TZNGridColumn::TranslatedCaption() const {
    if (!caption_.isEmpty()) return MLText(caption_);
    const TField* field = FindField();
    return MLText(field ? field->DisplayLabel() : field_);
}

QString TZNGridColumn::CaptionOrFieldName() const {
    return caption_.isEmpty() ? field_ : caption_;
}

void TZNGridColumn::SetCaption(const QString& caption) {
    caption_ = caption;
    view_.ColumnsChanged();
}

void TZNGridColumn::SetVisible(bool visible) {
    if (visible == visible_) return;
    if (!visible && view_.FocusedColumn() == this) view_.CommitCellOrAbort();
    visible_ = visible;
    view_.ColumnsChanged();
    view_.EnsureFocusableColumn();
}

void TZNGridColumn::SetWidth(int width) {
    width_ = std::max(width, MinWidth);
    view_.ColumnsChanged();
}

int TZNGridColumn::Position() const {
    const auto& positions = view_.positions_;
    return static_cast<int>(std::find(positions.begin(), positions.end(), this) -
                            positions.begin());
}

void TZNGridColumn::SetPosition(int position) {
    auto& positions = view_.positions_;
    std::erase(positions, this);
    const auto last = static_cast<int>(positions.size());
    positions.insert(positions.begin() + std::clamp(position, 0, last), this);
    view_.ColumnsChanged();
}

void TZNGridColumn::SetBandPosition(int band, int line) {
    band_ = band;
    bandLine_ = line;
    view_.ColumnsChanged();
}

void TZNGridColumn::ApplyBestFit() {
    SetWidth(view_.table_->BestWidth(*this));
}

// --- Order ---

void TZNGridColumn::SetSortOrder(TGridSortOrder order) {
    if (order == sortOrder_) return;
    sortOrder_ = order;
    std::vector<TZNGridColumn*>& sorted = view_.sorted_;
    if (order == soNone) {
        std::erase(sorted, this);
    } else if (SortIndex() < 0) {
        sorted.push_back(this);
    }
    view_.OrderChanged();
}

int TZNGridColumn::SortIndex() const {
    const auto& sorted = view_.sorted_;
    const auto found = std::find(sorted.begin(), sorted.end(), this);
    return found == sorted.end() ? -1 : static_cast<int>(found - sorted.begin());
}

int TZNGridColumn::GroupIndex() const {
    const auto& grouped = view_.grouped_;
    const auto found = std::find(grouped.begin(), grouped.end(), this);
    return found == grouped.end() ? -1 : static_cast<int>(found - grouped.begin());
}

void TZNGridColumn::SetGroupIndex(int index) {
    if (index == GroupIndex()) return;
    std::vector<TZNGridColumn*>& grouped = view_.grouped_;
    std::erase(grouped, this);
    if (index >= 0) {
        const auto last = static_cast<int>(grouped.size());
        grouped.insert(grouped.begin() + std::min(index, last), this);
    }
    view_.OrderChanged();
}

void TZNGridColumn::SetSortByDisplayText(bool byText) {
    if (std::exchange(sortByDisplayText_, byText) != byText) view_.OrderChanged();
}

void TZNGridColumn::SetFooter(TGridFooterKind kind) {
    footer_ = kind;
    view_.Redraw();
}
