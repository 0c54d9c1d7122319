#include "framework/grid/GridCells.h"

#include "framework/basics/ZNML.h"
#include "framework/grid/GridEditors.h"
#include "framework/grid/GridLookup.h"
#include "framework/grid/ZNDXIntegerEdit.h"
#include "framework/grid/ZNDXWKZeitEdit.h"

namespace {

constexpr int CurrencyLength = 9;

TGridCells WholeNumberCells(int digits, bool negative) {
    return {ftInteger, [=](TZNGridColumn& column) {
                auto& number = column.SetProperties<TZNIntegerEditProperties>();
                number.MaxLength = digits;
                number.NegativErlaubt = negative;
            }};
}

} // namespace

TGridCells IntegerCells(int digits) {
    return WholeNumberCells(digits, false);
}

TGridCells SignedCells(int digits) {
    return WholeNumberCells(digits, true);
}

TGridCells CurrencyCells() {
    return {ftCurrency, [](TZNGridColumn& column) {
                auto& amount = column.SetProperties<TGridCurrencyProperties>();
                amount.MaxLength = CurrencyLength;
                amount.NegativErlaubt = true;
            }};
}

TGridCells ZeitCells() {
    return {ftInteger,
            [](TZNGridColumn& column) { column.SetProperties<TZNDXWKZeitEditProperties>(); }};
}

TGridCells LookupCells(TZNGridView& list, const QString& keyField, const QString& textField) {
    return {ftUnknown, [=, &list](TZNGridColumn& column) {
                column.SetProperties<TGridLookupProperties>().SetList(list, keyField, textField);
            }};
}

TGridCells ChoiceCells(const std::vector<std::pair<QVariant, QString>>& choices) {
    return {ftUnknown, [choices](TZNGridColumn& column) {
                std::vector<TGridListProperties::TItem> items;
                for (const auto& [value, text] : choices) items.push_back({value, MLText(text)});
                column.SetProperties<TGridListProperties>().SetItems(items);
            }};
}
