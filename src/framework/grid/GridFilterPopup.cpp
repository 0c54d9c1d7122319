#include "framework/grid/GridFilterPopup.h"

#include "framework/basics/ZNML.h"
#include "framework/controls/look/ItemDelegate.h"

namespace {
constexpr int MaxRows = 16;
constexpr int MinWidth = 140;
} // namespace

QString FilterEntryText(const QString& text) {
    return text.isEmpty() ? MLText("(leer)") : text;
}

TGridFilterPopup::TGridFilterPopup(TZNGridView& view, TZNGridColumn& column,
                                   const QStringList& texts)
    : TGuarded(&view, Qt::Popup),
      view_(view),
      column_(column),
      texts_(texts),
      list_(Named("FilterList", new TZNAdvancedListbox(this))) {
    setAttribute(Qt::WA_DeleteOnClose);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(list_);
    list_->AddCheckItem(MLText("Alle"), true);
    for (const QString& text : texts) {
        list_->AddCheckItem(FilterEntryText(text), false);
    }
    UpdateChecks();
    list_->setCurrentRow(0);
    static_cast<TZNItemDelegate*>(list_->itemDelegate())->ChecksByText = true;
    list_->OnItemCheckClick = [this](int index) { HandleCheck(index); };

    const int rows = std::min(list_->count(), MaxRows);
    const int frame = 2 * list_->frameWidth();
    resize(std::max(MinWidth, list_->sizeHintForColumn(0) + frame + 20),
           rows * list_->sizeHintForRow(0) + frame);
    setFocusProxy(list_);
}

void TGridFilterPopup::UpdateChecks() {
    const QStringList chosen = view_.ColumnFilter(column_);
    list_->SetChecked(0, chosen.isEmpty());
    for (qsizetype i = 0; i < texts_.size(); ++i) {
        list_->SetChecked(static_cast<int>(i) + 1, chosen.contains(texts_[i]));
    }
}

void TGridFilterPopup::HandleCheck(int index) {
    QStringList chosen;
    for (qsizetype i = 0; index > 0 && i < texts_.size(); ++i) {
        if (list_->IsChecked(static_cast<int>(i) + 1)) chosen += texts_[i];
    }
    ApplyFilter(chosen);
}

// If the focused record can't be saved, the former filter stays, and the ticks show it again.
void TGridFilterPopup::ApplyFilter(const QStringList& texts) {
    const auto restoreChecks = qScopeGuard([this] { UpdateChecks(); });
    view_.CommitAndSetColumnFilter(column_, texts);
}

bool TGridFilterPopup::ChooseOnly(const QString& text) {
    const qsizetype index = texts_.indexOf(text);
    if (index < 0) return false;
    ApplyFilter({text});
    list_->setCurrentRow(static_cast<int>(index) + 1);
    return true;
}
