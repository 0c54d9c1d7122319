/*
 * Shows a report on the screen: a band of captions above a scrolling area of lines, or a centred
 * text in place of the lines. The lines and their sizes stay in the report writer; the view stores
 * only the lower edge of each measured line and finds from these edges what to paint. So the view
 * has to be told when lines are appended, removed or cleared, or its edges no longer match the
 * writer's lines. The captions follow the view's horizontal scroll bar, and both parts draw
 * through the same canvas class.
 */
#include "reports/window/ZNReportGrid.h"

#include "framework/controls/ZNSimpleControls.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "reports/window/ReportCanvas.h"

#include <algorithm>

namespace {

constexpr int TextMargin = 10;
constexpr int TextSize = 16;
constexpr int ScrollBarSize = 17;
constexpr QColor HeaderColor(255, 255, 192);

class TScreenCanvas : public TReportCanvas {
public:
    using TReportCanvas::TReportCanvas;

protected:
    // rgBreite includes the gap to the next column, so the gap is taken off: with rgXPos 100,
    // rgBreite 60 and ColW 6, the text has the room from 100 to 154.
    TSpan GetSpan(const TRptLabel& column) const override {
        return {double(column.rgXPos), double(column.rgBreite - Report.ColW)};
    }
    double GetGap() const override { return Report.ColW; }
    QFont GetFont(const TZNFont& font) const override { return Report.GetScreenFont(font); }
    double GetLineDist(const TRptLabelListe& liste) const override { return liste.LineDist; }
    QPen GetRulePen() const override { return QPen(Qt::black, 1, Qt::DotLine); }
};

} // namespace

// --- The lines ---

// Shows the lines and scrolls them by pixels. Draws only visible lines.
class TZNReportGrid::TView : public TGuardedArea<QAbstractScrollArea> {
public:
    explicit TView(QWidget* parent) : TGuardedArea(parent) {
        setFrameShape(NoFrame);
        setFocusPolicy(Qt::ClickFocus);
        verticalScrollBar()->setFixedWidth(ScrollBarSize);
        horizontalScrollBar()->setFixedHeight(ScrollBarSize);
    }

    const TZNReportWriter* Report = nullptr;

    // Measures the lines that were appended since the last call.
    void AppendNewLines() {
        if (!Report) return;
        // There is one edge for each measured line, so RowCount() is also the index of the first
        // line not yet measured.
        for (int row = RowCount(); row < LineCount(); ++row) {
            bottoms_.push_back(TopOf(row) + Report->CalcRowHeight(row));
        }
        // Updates the scroll bars only once if many lines are appended one after another.
        if (!std::exchange(isStale_, true)) PostCall(this, [this] { UpdateScrollBars(); });
    }

    void RemoveFirstLines(int count) {
        count = std::min(count, RowCount());
        // Must be read before the edges are erased.
        const int height = TopOf(count);
        bottoms_.erase(bottoms_.begin(), bottoms_.begin() + count);
        for (int& bottom : bottoms_) bottom -= height;
        // Moves the position up by the removed height, so that the same lines stay in view. If
        // they were removed themselves, setValue stops at 0.
        verticalScrollBar()->setValue(verticalScrollBar()->value() - height);
        AppendNewLines();
    }

    // With no lines the vertical range shrinks to 0 and takes the position with it, so the next
    // report begins at the top.
    void Clear() {
        bottoms_.clear();
        UpdateScrollBars();
    }

    // Measures all lines, and keeps the view's top line.
    void MeasureLines() {
        QScrollBar* const bar = verticalScrollBar();
        const int top = RowAt(bar->value());
        // The share of the top line that is scrolled out. If 5 of 20 pixels are, it is 0.25, and
        // at a new height of 40 the view begins 10 pixels into the line. RowAt skips lines without
        // height, so this doesn't divide by 0.
        const double scrolled =
            top < RowCount() ? double(bar->value() - TopOf(top)) / HeightOf(top) : 0;
        bottoms_.clear();
        AppendNewLines();
        // Can't wait for the posted call: setValue below is limited to the range of the bar.
        UpdateScrollBars();
        if (top < RowCount()) bar->setValue(TopOf(top) + qRound(scrolled * HeightOf(top)));
    }

    // Called after a change of layout or zoom, or for a line that is wider than all before.
    void SizesChanged() {
        std::vector<int> heights{Report->HeaderLabelListe.LineH};
        for (const TRptLabelListe& liste : Report->RptLabelListe) heights.push_back(liste.LineH);
        // Stores the new heights and compares the old ones with them. If they are equal, as after
        // a wider line, the costly measuring is left out and only the ranges are set.
        if (std::exchange(heights_, heights) != heights) {
            MeasureLines();
        } else {
            UpdateScrollBars();
        }
    }

    void UpdateScrollBars() {
        // From now on AppendNewLines has to post a call again, even if this update didn't come
        // from the posted one.
        isStale_ = false;
        const auto fit = [](QScrollBar* bar, int all, int seen, int step) {
            // The maximum is the part that doesn't fit: 1000 pixels of lines in a view of 300
            // scroll from 0 to 700. If everything fits, it is 0.
            bar->setRange(0, std::max(0, all - seen));
            bar->setPageStep(seen);
            bar->setSingleStep(std::max(1, step));
        };
        fit(verticalScrollBar(), TopOf(RowCount()), viewport()->height(),
            Report ? Report->DefaultRowHeight : 0);
        fit(horizontalScrollBar(), ContentWidth(), viewport()->width(), ScrollBarSize);
        viewport()->update();
    }

protected:
    void ResizeEvent(QResizeEvent* e) override {
        TGuardedArea::ResizeEvent(e);
        UpdateScrollBars();
    }

    void KeyPressEvent(QKeyEvent* e) override {
        QScrollBar* const bar = verticalScrollBar();
        if (e->key() == Qt::Key_Home) {
            bar->setValue(0);
        } else if (e->key() == Qt::Key_End) {
            bar->setValue(bar->maximum());
        } else {
            TGuardedArea::KeyPressEvent(e);
        }
    }

    void PaintEvent(QPaintEvent* e) override {
        QPainter painter(viewport());
        painter.fillRect(e->rect(), Qt::white);
        if (!Report) return;
        TScreenCanvas canvas(painter, *Report);
        const QPoint origin(horizontalScrollBar()->value(), verticalScrollBar()->value());
        const int margin = Report->ColW;
        const int width = std::max(ContentWidth(), viewport()->width()) - 2 * margin;
        // While a report is built again, it may have fewer lines than were measured.
        const int count = std::min(RowCount(), LineCount());
        for (int row = RowAt(origin.y() + e->rect().top()); row < count; ++row) {
            const QRect rect = QRect(margin, TopOf(row), width, HeightOf(row)).translated(-origin);
            // The lines go downwards, so the following ones are below the area to paint too.
            if (rect.top() > e->rect().bottom()) break;
            if (!rect.isEmpty()) canvas.DrawZeile(Report->ZeilenListe[row], rect);
        }
    }

private:
    int LineCount() const { return static_cast<int>(Report->ZeilenListe.size()); }
    int RowCount() const { return static_cast<int>(bottoms_.size()); }
    int TopOf(int row) const { return row == 0 ? 0 : bottoms_[row - 1]; }
    int HeightOf(int row) const { return bottoms_[row] - TopOf(row); }
    int RowAt(int y) const {
        const auto row = std::upper_bound(bottoms_.begin(), bottoms_.end(), y);
        return static_cast<int>(row - bottoms_.begin());
    }
    int ContentWidth() const { return Report ? Report->maxZeilenBreite + 4 * Report->ColW : 0; }

    std::vector<int> bottoms_; // lower edges of the lines, from the top of the report
    std::vector<int> heights_; // line heights of the layouts when the lines were measured
    bool isStale_ = false;
};

// --- The captions ---

class TZNReportGrid::THeader : public TGuarded<QWidget> {
public:
    explicit THeader(TView* view) : view_(view) {
        setFocusPolicy(Qt::ClickFocus);
        // A click on the captions gives the focus to the lines, so that the keys scroll them.
        setFocusProxy(view);
        Connect(view->horizontalScrollBar(), &QScrollBar::valueChanged, this, [this] { update(); });
    }

protected:
    void PaintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.fillRect(rect(), HeaderColor);
        painter.fillRect(0, height() - 1, width(), 1, Qt::black);
        if (!view_->Report) return;
        const TZNReportWriter& report = *view_->Report;
        TZNFont font = report.DefaultFont;
        font.Color = Qt::blue;
        TScreenCanvas canvas(painter, report);
        // Shifted by the scroll position as the lines are, so that the captions stay above their
        // columns.
        QRect line(report.ColW - view_->horizontalScrollBar()->value(), report.DefaultRowHeight / 4,
                   width(), report.DefaultRowHeight);
        for (const TRptLabelListe& liste : report.RptLabelListe) {
            if (!liste.HeaderAusgeben) continue;
            canvas.DrawCaptions(liste, line, font);
            // Reached only for layouts with captions, so the others leave no empty row.
            line.translate(0, line.height());
        }
    }

private:
    TView* view_;
};

// --- The whole ---

TZNReportGrid::TZNReportGrid(QWidget* parent) : TGuarded(parent) {
    view_ = Named("ViewGrid", new TView(this));
    // Created after the view, because its constructor connects to the view's scroll bar.
    header_ = Named("Header", new THeader(view_));
    // Stays closed until SizesChanged sets the height from the writer.
    header_->setFixedHeight(0);
    fld_Text = Named("fld_Text", new TZNLabel);
    fld_Text->setAlignment(Qt::AlignCenter);
    fld_Text->setWordWrap(true);
    fld_Text->setMargin(TextMargin);

    auto* items = new QVBoxLayout(this);
    // Leaves the top pixel free for the frame line that PaintEvent draws.
    items->setContentsMargins(0, 1, 0, 0);
    items->setSpacing(0);
    items->addWidget(header_);
    items->addWidget(fld_Text, 1);
    items->addWidget(view_, 1);
    ShowLinesOrText(false);
}

void TZNReportGrid::SetHintTextStyle(const QColor& color, bool italic) {
    QFont font = GetStdFont();
    font.setPixelSize(TextSize);
    font.setBold(true);
    font.setItalic(italic);
    fld_Text->setFont(font);
    QPalette colors;
    colors.setColor(QPalette::WindowText, color);
    fld_Text->setPalette(colors);
}

void TZNReportGrid::ShowLinesOrText(bool showLines) {
    fld_Text->setVisible(!showLines);
    view_->setVisible(showLines);
}

void TZNReportGrid::FocusView() {
    view_->setFocus();
}

QScrollBar& TZNReportGrid::VerticalScrollBar() const {
    return *view_->verticalScrollBar();
}

void TZNReportGrid::PaintEvent(QPaintEvent*) {
    QPainter canvas(this);
    canvas.fillRect(rect(), Qt::white);
    DrawFrame(canvas, rect(), Look::Frame, 1, Qt::TopEdge);
}

// The writer isn't owned. It may be null; then nothing is measured, and both parts paint only
// their background.
void TZNReportGrid::SetReportWriter(TZNReportWriter* writer) {
    view_->Report = writer;
    if (writer) {
        SizesChanged();
    } else {
        view_->Clear();
    }
}

// A log window shows its lines while they are written; other reports show the text until
// EndUpdate.
void TZNReportGrid::BeginUpdate(bool isLogWindow) {
    ShowLinesOrText(isLogWindow);
    ProcessMessages();
}

void TZNReportGrid::EndUpdate(bool isLogWindow) {
    if (!isLogWindow) view_->MeasureLines();
    ShowLinesOrText(true);
    ProcessMessages();
}

void TZNReportGrid::LineAppended() {
    view_->AppendNewLines();
}

void TZNReportGrid::FirstLinesRemoved(int count) {
    view_->RemoveFirstLines(count);
}

void TZNReportGrid::ScrollToEnd() {
    // AppendNewLines only posts this update. Without it, the maximum could still be the one from
    // before the last lines.
    view_->UpdateScrollBars();
    view_->verticalScrollBar()->setValue(view_->verticalScrollBar()->maximum());
}

void TZNReportGrid::LinesCleared() {
    view_->Clear();
}

void TZNReportGrid::SizesChanged() {
    header_->setFixedHeight(view_->Report->HeaderHeight);
    view_->SizesChanged();
    header_->update();
}

void TZNReportGrid::Repaint() {
    header_->update();
    view_->viewport()->update();
}
