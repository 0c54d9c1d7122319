#include "reports/print/PdfSurface.h"

#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/Files.h"
#include "reports/output/OutputFiles.h"

#include <QBuffer>
#include <QPdfWriter>
#include <QXmlStreamWriter>

namespace {

constexpr int UnitsPerInch = 96;
constexpr int PixelsPerInch = 1440; // a multiple of UnitsPerInch and of the 72 points per inch
const char NotSaved[] = "Datei konnte nicht gespeichert werden";

QPageLayout PdfPageLayout(const TReportLayouts& layout) {
    // Indexed by TPDFPaperSize.
    static constexpr QPageSize::PageSizeId Sizes[] = {
        QPageSize::A4, QPageSize::A5,     QPageSize::A3,    QPageSize::A2, QPageSize::A1,
        QPageSize::A0, QPageSize::Letter, QPageSize::Legal, QPageSize::A4};
    const bool landscape = layout.PdfOrientation == poLandscape;
    return {QPageSize(Sizes[layout.PdfSize]),
            landscape ? QPageLayout::Landscape : QPageLayout::Portrait, QMarginsF()};
}

QString BuildMainFileName(const TReportLayouts& layout) {
    const QString name = ToForwardSlashes(layout.PdfFileName);
    const bool stamped = layout.PdfUniqueFileNames && HasFileName(name);
    return stamped ? PrefixFileName(name, GetDateTimeStamp()) : name;
}

// Returns XMP metadata, since Qt has no function that sets the author.
QByteArray Metadata(const QString& title, const QString& author) {
    const QString rdf = "http://www.w3.org/1999/02/22-rdf-syntax-ns#";
    const QString dc = "http://purl.org/dc/elements/1.1/";
    QByteArray packet;
    QXmlStreamWriter xml(&packet);
    xml.writeNamespace(rdf, "rdf");
    xml.writeNamespace(dc, "dc");
    xml.writeStartElement(rdf, "RDF");
    xml.writeStartElement(rdf, "Description");
    xml.writeAttribute(rdf, "about", "");
    const auto write = [&](const char* property, const QString& list, const QString& text) {
        xml.writeStartElement(dc, property);
        xml.writeStartElement(rdf, list);
        xml.writeStartElement(rdf, "li");
        if (list == "Alt") xml.writeAttribute("xml:lang", "x-default");
        xml.writeCharacters(text);
        for (int open = 0; open < 3; ++open) xml.writeEndElement();
    };
    write("title", "Alt", title);
    write("creator", "Seq", author);
    xml.writeEndDocument();
    return packet;
}

} // namespace

struct TPdfSurface::TDocument {
    QBuffer Content;
    QPdfWriter Writer{&Content};
    QPainter Painter;
};

TPdfSurface::TPdfSurface(const TReportLayouts& layout, TUploadFiles& written, const QString& title,
                         const QString& author)
    : PdfMainDateiname(BuildMainFileName(layout)),
      owner_(layout.ReportForm),
      sheet_(PdfPageLayout(layout)),
      title_(title),
      author_(author),
      written_(written),
      file_{PdfMainDateiname} {
    written_.clear();
    SetResolution(PixelsPerInch, UnitsPerInch);
    const QSizeF size = sheet_.fullRect(QPageLayout::Millimeter).size() * 10;
    Paper = size.toSize();
    Printable = {QPoint(), Paper};
}

TPdfSurface::~TPdfSurface() = default;

void TPdfSurface::Open(int steps) {
    if (!HasFileName(PdfMainDateiname)) throw EFileError(NotSaved, PdfMainDateiname);
    box_ = TFormPtr(CreateForm<TZNFilePrintBox>(owner_, PdfMainDateiname, title_));
    box_->InitBar(1, std::max(1, steps));
    box_->Show();
}

void TPdfSurface::Step() {
    if (box_) box_->StepStatus(false);
}

void TPdfSurface::BeginNextFile(int headerIndex) {
    if (document_) FinishFile();
    file_ = {NumberedFileName(PdfMainDateiname, ++fileCount_), headerIndex};
    if (box_) box_->ShowDateiName(file_.FileName);
}

void TPdfSurface::NewPage() {
    if (document_) {
        if (!document_->Writer.newPage()) throw EFileError(NotSaved, file_.FileName);
        return;
    }
    document_ = std::make_unique<TDocument>();
    document_->Content.open(QIODevice::WriteOnly);
    QPdfWriter& writer = document_->Writer;
    writer.setResolution(PixelsPerInch);
    writer.setPageLayout(sheet_);
    writer.setTitle(title_);
    writer.setCreator(GetAppVersionText());
    if (!author_.isEmpty()) writer.setDocumentXmpMetadata(Metadata(title_, author_));
    if (!document_->Painter.begin(&writer)) throw EFileError(NotSaved, file_.FileName);
}

void TPdfSurface::Draw(TDrawing drawing) {
    drawing(document_->Painter);
}

void TPdfSurface::FinishFile() {
    const std::unique_ptr<TDocument> document = std::move(document_);
    if (!document->Painter.end()) throw EFileError(NotSaved, file_.FileName);
    ReplaceFile(file_.FileName, document->Content.data());
    // Adds the name on the disk: a replaced file keeps the upper and lower case of its old name.
    written_.Add(PathAsOnDisk(file_.FileName), file_.HeaderIndex);
}

void TPdfSurface::Close() {
    if (!document_) NewPage();
    FinishFile();
    if (fileCount_ > 0) DeleteNumberedFiles(PdfMainDateiname, fileCount_ + 1);
    box_.reset();
}
