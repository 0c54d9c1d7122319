// The kinds of cells besides whole numbers, competition times and choices from lists.
#pragma once

#include "framework/grid/GridEditor.h"
#include "tables/dataset/FieldDef.h"

#include <memory>

// What a column gets for its field unless the window sets others. Texts can't be typed longer than
// the size.
std::unique_ptr<TGridEditProperties> DefaultProperties(TFieldType type, int size = 0);

// Texts.
class TGridTextProperties : public TGridEditProperties {
public:
    int MaxLength = 0;      // how many characters can be typed, 0 for any number
    bool UpperCase = false; // small letters are typed as capitals
    // Texts that only say that there is none yet: after any click what is typed replaces them.
    QStringList Placeholders;

    IGridEditor* CreateEditor(QWidget* parent) override;
};

// Texts of several lines. The cell shows them in one; they are typed in a field over the cells
// below, where Ctrl+Enter begins a line.
class TGridMemoProperties : public TGridTextProperties {
public:
    QString DisplayText(const QVariant& value) const override;
    IGridEditor* CreateEditor(QWidget* parent) override;
};

// Amounts and other numbers with decimals, written as people of this system write them.
class TGridCurrencyProperties : public TGridEditProperties {
public:
    int Decimals = 2;
    int MaxLength = 0;
    bool NegativErlaubt = false;

    QString DisplayText(const QVariant& value) const override;
    Qt::Alignment Alignment() const override { return Qt::AlignRight; }
    IGridEditor* CreateEditor(QWidget* parent) override;
};

// Dates. A time of day is shown behind the date, and stays when another date is entered.
class TGridDateProperties : public TGridEditProperties {
public:
    QString DisplayText(const QVariant& value) const override;
    IGridEditor* CreateEditor(QWidget* parent) override;
};

// Yes or no. Null is no.
class TGridCheckProperties : public TGridEditProperties {
public:
    QString DisplayText(const QVariant& value) const override;
    bool DrawCell(QPainter& canvas, const QRect& cell, const QVariant& value,
                  const TGridCellState& state) const override;
    int ExtraWidth() const override;
    bool HandleClick(QVariant& value, const QRect& cell, const QPoint* place) const override;
};

// A button that opens something. The value itself can't be edited.
class TGridButtonProperties : public TGridEditProperties {
public:
    QString Caption = "…"; // as it is to be read
    int ButtonWidth = 0;   // at the right end, behind the text; 0: the whole cell
    TEvent<> OnClick;      // the cell has the focus

    bool DrawCell(QPainter& canvas, const QRect& cell, const QVariant& value,
                  const TGridCellState& state) const override;
    QRect TextRect(const QRect& cell) const override;
    int ExtraWidth() const override { return ButtonWidth; }
    bool HandleClick(QVariant& value, const QRect& cell, const QPoint* place) const override;

private:
    QRect ButtonRect(const QRect& cell) const;
    mutable QObject life_; // a click waits until the grid has dealt with it
};
