#include "framework/controls/ZNColorButton.h"

#include "framework/controls/look/StyledPanel.h"

namespace {

constexpr int Rows = 6, Columns = 8;
constexpr int Cell = 12, Gap = 6;
constexpr int FrameWidth = 5;

constexpr QRgb Colors[Rows][Columns] = {
    {0x000000, 0x808000, 0x808040, 0x808080, 0x408080, 0xC0C0C0, 0x400040, 0xFFFFFF},
    {0x400000, 0x804000, 0x004000, 0x004040, 0x000080, 0x000040, 0x80424F, 0x400080},
    {0x800000, 0xFF8000, 0x008000, 0x008040, 0x0000FF, 0x0000A0, 0x800080, 0x8000FF},
    {0x804040, 0xFF8040, 0x00FF00, 0x008080, 0x004080, 0x8080FF, 0x800040, 0xFF0080},
    {0xFF0000, 0xFFFF00, 0x80FF00, 0x00FF40, 0x00FFFF, 0x0080C0, 0x8080C0, 0xFF00FF},
    {0xFF8080, 0xFFFF80, 0x80FF80, 0x00FF80, 0x80FFFF, 0x0080FF, 0xFF80C0, 0xFF80FF},
};

QRect CellRect(int column, int row) {
    return QRect((Cell + Gap) * column + Gap, (Cell + Gap) * row + Gap, Cell, Cell);
}

// Exists until a colour is chosen or the focus moves elsewhere.
class TZNColorGrid : public TZNStyledPanel {
public:
    explicit TZNColorGrid(TZNColorButton* button)
        : TZNStyledPanel(button->window()), button_(button), color_(button->ColorValue()) {
        setObjectName("ColorGrid");
        setFocusPolicy(Qt::ClickFocus);
        resize((Cell + Gap) * Columns + Gap, (Cell + Gap) * Rows + Gap);
        move(PlaceAt(*button));
    }

protected:
    void PaintEvent(QPaintEvent*) override {
        QPainter canvas(this);
        canvas.fillRect(rect(), GetButtonStateColor(csNormal));
        ForEachCell([&](const QRect& cell, const QColor& color) {
            if (color == color_) {
                canvas.fillRect(cell.adjusted(-Gap, -Gap, Gap, Gap), Look::Frame);
            }
        });
        ForEachCell([&](const QRect& cell, const QColor& color) { canvas.fillRect(cell, color); });
    }

    void MousePressEvent(QMouseEvent* e) override {
        ForEachCell([&](const QRect& cell, const QColor& color) {
            if (!cell.contains(e->position().toPoint())) return;
            color_ = color;
            chosen_ = true;
        });
        update();
    }

    void MouseReleaseEvent(QMouseEvent*) override {
        if (!chosen_) return;
        Close();
        if (button_) button_->SetColorValue(QColor(color_));
    }

    void FocusOutEvent(QFocusEvent*) override { Close(); }

private:
    // Returns a position below the button, but within the window.
    QPoint PlaceAt(const TZNColorButton& button) const {
        const QRect areaBelow(button.mapTo(window(), QPoint(0, button.height())), button.size());
        const QRect grid = QStyle::alignedRect(
            Qt::LeftToRight, button.ColorGridAlignment | Qt::AlignTop, size(), areaBelow);
        const QSize room = window()->size() - size();
        return {std::max(0, std::min(grid.x(), room.width())),
                std::max(0, std::min(grid.y(), room.height()))};
    }

    static void ForEachCell(const std::function<void(const QRect&, const QColor&)>& visit) {
        for (int row = 0; row < Rows; ++row) {
            for (int column = 0; column < Columns; ++column) {
                visit(CellRect(column, row), QColor(Colors[row][column]));
            }
        }
    }

    void Close() {
        hide();
        deleteLater();
    }

    QPointer<TZNColorButton> button_;
    QColor color_;
    bool chosen_ = false;
};

} // namespace

TZNColorButton::TZNColorButton(QWidget* parent) : TZNGraphicButton(parent) {
    setFixedSize(50, 25);
    SetShowCaption(false);
}

void TZNColorButton::SetColorValue(const QColor& color) {
    color_ = color;
    update();
    OnColorChanged();
}

void TZNColorButton::Click() {
    if (!isEnabled()) return;
    auto* grid = new TZNColorGrid(this);
    grid->show();
    grid->raise();
    grid->setFocus();
    TZNGraphicButton::Click();
}

void TZNColorButton::DrawBackground(QPainter& canvas, TZNState state) {
    canvas.fillRect(rect(), Options.Frame[state]);
    const QRect inner = rect().adjusted(FrameWidth, FrameWidth, -FrameWidth, -FrameWidth);
    canvas.fillRect(inner, state == csDisabled ? Options.Fill[state] : color_);
}
