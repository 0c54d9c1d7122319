// The kinds of cells besides whole numbers, competition times and choices from lists.
#pragma once

#include "framework/grid/GridEditor.h"
#include "tables/dataset/FieldDef.h"

#include <memory>

// Returns the default properties for a field type. `size` limits the length of typed texts.
std::unique_ptr<TGridEditProperties> DefaultProperties(TFieldType type, int size = 0);

class TGridTextProperties : public TGridEditProperties {
public:
    int MaxLength = 0;      // how many characters can be typed, 0 for any number
    bool UpperCase = false; // typed letters become capitals
    // Texts that stand for a missing value. A click selects the whole text, so that typing replaces
    // it.
    QStringList Placeholders;

    IGridEditor* CreateEditor(QWidget* parent) override;
};

// Texts of several lines, shown in one. The editor covers the cells below. Ctrl+Enter begins a new
// line.
class TGridMemoProperties : public TGridTextProperties {
public:
    QString DisplayText(const QVariant& value) const override;
    IGridEditor* CreateEditor(QWidget* parent) override;
};

// Amounts and other numbers with decimals, in the format of the user's locale.
class TGridCurrencyProperties : public TGridEditProperties {
public:
    int Decimals = 2;
    int MaxLength = 0;
    bool NegativErlaubt = false;

    QString DisplayText(const QVariant& value) const override;
    Qt::Alignment Alignment() const override { return Qt::AlignRight; }
    IGridEditor* CreateEditor(QWidget* parent) override;
};

// Dates. A time of day is shown behind the date, and is kept if the user enters another date.
class TGridDateProperties : public TGridEditProperties {
public:
    QString DisplayText(const QVariant& value) const override;
    IGridEditor* CreateEditor(QWidget* parent) override;
};

// Check boxes. Null is unchecked.
class TGridCheckProperties : public TGridEditProperties {
public:
    QString DisplayText(const QVariant& value) const override;
    bool DrawCell(QPainter& canvas, const QRect& cell, const QVariant& value,
                  const TGridCellState& state) const override;
    int ExtraWidth() const override;
    std::optional<QVariant> HandleClickOrSpace(const QVariant& value, const QRect& cell,
                                               const QPoint* place) const override;
};

// A button that opens something. The value itself can't be edited.
class TGridButtonProperties : public TGridEditProperties {
public:
    QString Caption = "…"; // already translated
    int ButtonWidth = 0;   // 0: the button fills the cell, otherwise it is at the right end
    TEvent<> OnClick;      // called while the cell has the focus

    bool DrawCell(QPainter& canvas, const QRect& cell, const QVariant& value,
                  const TGridCellState& state) const override;
    QRect TextRect(const QRect& cell) const override;
    int ExtraWidth() const override { return ButtonWidth; }
    std::optional<QVariant> HandleClickOrSpace(const QVariant& value, const QRect& cell,
                                               const QPoint* place) const override;

private:
    QRect ButtonRect(const QRect& cell) const;
    mutable QObject life_; // if this is deleted, delayed OnClick calls are cancelled
};
