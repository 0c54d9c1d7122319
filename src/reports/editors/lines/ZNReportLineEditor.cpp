#include "reports/editors/lines/ZNReportLineEditor.h"

namespace {

using TGrid = TZNReportLineColumnGrid;

constexpr int HeaderHeight = 26;
constexpr int Gap = 10; // below the grid
constexpr int ColumnsImage = 4;
constexpr int MenuDistance = TGrid::NameHeight / 4;

} // namespace

TZNReportLineEditor::TZNReportLineEditor(const QString& caption, TReportLineColumns columns,
                                         bool editErlaubt)
    : Columns(std::move(columns)) {
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(0, 0, 0, Gap);
    rows->setSpacing(0);
    BuildHeader(caption);

    ReportLine = Named("ReportLine", new TGrid(Columns, editErlaubt));
    ReportLine->OnHoverTruncatedName = [this](int column) { ShowNameHint(column); };
    ReportLine->OnFocusChange = [this] {
        QFont font = lblCaption->font();
        font.setBold(ReportLine->hasFocus());
        lblCaption->setFont(font);
    };
    rows->addWidget(ReportLine);
    setFocusProxy(ReportLine);

    ColHintPanel = Named("ColHintPanel", new TZNLabel(this));
    ColHintPanel->setContentsMargins(3, 2, 3, 2);
    ColHintPanel->setBackgroundRole(QPalette::Window);
    ColHintPanel->setAutoFillBackground(true);
    ColHintPanel->setAttribute(Qt::WA_TransparentForMouseEvents);
    QPalette colors = ColHintPanel->palette();
    colors.setColor(QPalette::Window, Look::Error);
    ColHintPanel->setPalette(colors);
    ColHintPanel->hide();
    AdjustHeight();
}

TZNReportLineEditor::~TZNReportLineEditor() {
    delete ReportLine; // the grid uses Columns, so it must be deleted first
}

void TZNReportLineEditor::BuildHeader(const QString& caption) {
    auto* header = Named("Header", new TZNStyledPanel);
    header->SetFill(LineHeaderColor);
    header->SetFrame(Look::Frame, Qt::TopEdge);
    header->setFixedHeight(HeaderHeight);
    layout()->addWidget(header);

    btnColumns = Named("btnColumns", new TZNButton);
    btnColumns->setFixedSize(RowHeaderWidth, RowHeaderWidth);
    btnColumns->setFocusPolicy(Qt::NoFocus);
    btnColumns->SetImage(&ImageModul().imlNCButtons, ColumnsImage);
    btnColumns->setToolTip(MLText("Spalten einfuegen/loeschen"));
    InitFlatButtonOptions(btnColumns->Options);
    lblCaption = Named("lblCaption", new TZNLabel(caption));

    auto* items = new QHBoxLayout(header);
    items->setContentsMargins(1, 1, 0, 0);
    items->setSpacing(5);
    items->addWidget(btnColumns);
    items->addWidget(lblCaption, 1);
}

void TZNReportLineEditor::AdjustHeight() {
    ReportLine->UpdateRowHeights();
    setFixedHeight(HeaderHeight + ReportLine->height() + Gap);
}

void TZNReportLineEditor::ShowNameHint(int column) {
    ColHintPanel->setVisible(column >= 0);
    if (column < 0) return;
    ColHintPanel->setText(Columns[column].Feldname);
    ColHintPanel->adjustSize();
    const QRect cell = ReportLine->CellRect(column, TGrid::rwName);
    const int format = Columns[column].Label.Format;
    const int spare = cell.width() - ColHintPanel->width();
    const int left = cell.left() + (format == 2 ? spare : format == 1 ? spare / 2 : 0);
    ColHintPanel->move(std::max(0, left), HeaderHeight - 1 - ColHintPanel->height());
    ColHintPanel->raise();
}

QPoint TZNReportLineEditor::GetColumnsMenuCoord() const {
    return {Columns.Left(0) + MenuDistance, HeaderHeight + TGrid::NameHeight + MenuDistance};
}

QPoint TZNReportLineEditor::GetLayoutMenuCoord() const {
    const QRect cell = ReportLine->CellRect(Columns.LastClickedCol(), TGrid::rwCaption);
    return {cell.center().x(), HeaderHeight + cell.top() + MenuDistance};
}
