// A surface that records what is drawn, and tools to read PDF files.
#pragma once

#include "reports/print/OutputSurface.h"

#include <QPaintEngine>
#include <QProcess>
#include <gtest/gtest.h>

// Units are 1/10 mm or pixels. All fonts are 40 high, with 10 below the baseline.
class TNotingSurface : public TOutputSurface {
public:
    struct TText {
        QString Text;
        QPoint Place; // left end of the baseline
        QFont Font;
    };
    struct TPage {
        std::vector<TText> Texts;
        std::vector<QLine> Rules;
        std::vector<QRect> Frames, Pictures;
    };
    std::vector<TPage> Pages;

    explicit TNotingSurface(QSize paper, int border = 0) {
        SetResolution(254, 254);
        Paper = paper;
        Printable = QRect(QPoint(), paper).adjusted(border, border, -border, -border);
    }

    void NewPage() override { Pages.emplace_back(); }
    void Draw(TDrawing drawing) override {
        ASSERT_FALSE(Pages.empty());
        TDevice device(Pages.back());
        QPainter painter(&device);
        drawing(painter);
    }
    TZNFontMetrics Measure(const TZNFont&) const override {
        return {.CharWidth = 20, .Height = 40, .ExternalLeading = 0, .Descent = 10, .Step = 2};
    }

    // Returns the texts of each page: "a b | c". Italic texts are between slashes.
    QString Texts() const {
        QStringList pages;
        for (const TPage& page : Pages) {
            QStringList texts;
            for (const TText& text : page.Texts) {
                texts += text.Font.italic() ? '/' + text.Text + '/' : text.Text;
            }
            pages += texts.join(' ');
        }
        return pages.join(" | ");
    }
    TText Find(const QString& wanted) const {
        for (const TPage& page : Pages) {
            for (const TText& text : page.Texts) {
                if (text.Text == wanted) return text;
            }
        }
        ADD_FAILURE() << "not drawn: " << wanted.toStdString();
        return {};
    }

private:
    struct TEngine : QPaintEngine {
        explicit TEngine(TPage& page) : QPaintEngine(AllFeatures), Page(page) {}
        using QPaintEngine::drawLines, QPaintEngine::drawRects;
        bool begin(QPaintDevice*) override { return true; }
        bool end() override { return true; }
        void updateState(const QPaintEngineState&) override {}
        Type type() const override { return User; }
        void drawTextItem(const QPointF& place, const QTextItem& item) override {
            Page.Texts.push_back({item.text(), place.toPoint(), painter()->font()});
        }
        void drawLines(const QLineF* lines, int) override { Page.Rules.push_back(lines->toLine()); }
        void drawRects(const QRectF* rects, int) override {
            Page.Frames.push_back(rects->toRect());
        }
        void drawPixmap(const QRectF& rect, const QPixmap&, const QRectF&) override {
            Page.Pictures.push_back(rect.toRect());
        }
        TPage& Page;
    };
    struct TDevice : QPaintDevice {
        explicit TDevice(TPage& page) : Engine(page) {}
        QPaintEngine* paintEngine() const override { return &Engine; }
        int metric(PaintDeviceMetric metric) const override {
            if (metric == PdmDevicePixelRatioScaled) return int(devicePixelRatioFScale());
            return metric == PdmDevicePixelRatio ? 1 : 254;
        }
        mutable TEngine Engine;
    };
};

inline QString PdfTool(const QString& tool, const QStringList& arguments) {
    QProcess process;
    process.start(tool, arguments);
    EXPECT_TRUE(process.waitForFinished(-1) && process.exitCode() == 0) << tool.toStdString();
    return QString::fromUtf8(process.readAllStandardOutput());
}

// Returns the text of each page with single blanks.
inline QStringList PdfPages(const QString& file) {
    QStringList pages = PdfTool("pdftotext", {"-layout", "-enc", "UTF-8", file, "-"}).split('\f');
    pages.removeLast();
    for (QString& page : pages) page = page.simplified();
    return pages;
}
