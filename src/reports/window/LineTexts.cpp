#include "reports/window/LineTexts.h"

#include <QFontMetricsF>

#include <algorithm>

namespace {

double MissingWidthOf(const TLineText& text) {
    return text.TextWidth - text.Width;
}

// Return where the text begins and ends. Its column may be wider.
double TextBeginOf(const TLineText& text) {
    return text.Left + std::max(0.0, -MissingWidthOf(text)) * text.Format / 2;
}
double TextEndOf(const TLineText& text) {
    return TextBeginOf(text) + std::min(text.TextWidth, text.Width);
}

bool IsTooWide(const TLineText& text) {
    constexpr double Rounding = 0.01;
    return MissingWidthOf(text) > Rounding;
}

// If a line is too full, moves its right-aligned numbers to the left and closer together.
void MoveNumbersTogether(const std::vector<TLineText*>& order, double rightEdge, double gap) {
    double end = rightEdge;
    for (std::size_t i = order.size(); i-- > 0;) {
        TLineText& text = *order[i];
        const double right = std::min(text.Left + text.Width, end);
        if (text.Format == 2) text.Left = std::max(0.0, right - text.TextWidth);
        text.Width = std::max(0.0, right - text.Left);
        end = text.Left - gap;
    }
}

} // namespace

void FitLineTexts(std::vector<TLineText>& texts, double rightEdge, double gap,
                  QPaintDevice* device) {
    std::vector<TLineText*> order;
    bool allFit = true;
    for (TLineText& text : texts) {
        text.TextWidth = QFontMetricsF(text.Font, device).horizontalAdvance(text.Text);
        allFit = allFit && MissingWidthOf(text) <= 0;
        order.push_back(&text);
    }
    if (allFit) return;

    std::ranges::stable_sort(order, {}, &TLineText::Left);
    // Extends a text first away from its aligned edge, and then in the other direction.
    const auto grow = [&](std::size_t i) {
        TLineText& text = *order[i];
        // Numbers may be closer together than texts.
        const double minGap = text.Format == 2 ? gap / 2 : gap;
        const double begin = i == 0 ? 0 : TextEndOf(*order[i - 1]) + minGap;
        const double end = i + 1 == order.size() ? rightEdge : TextBeginOf(*order[i + 1]) - minGap;
        const double freeLeft = std::max(0.0, text.Left - begin);
        const double freeRight = std::max(0.0, end - text.Left - text.Width);
        const double missing = MissingWidthOf(text);
        double left = std::min(freeLeft, missing * text.Format / 2);
        const double right = std::min(freeRight, missing - left);
        left = std::min(freeLeft, missing - right);
        text.Left -= left;
        text.Width += left + right;
    };
    // Numbers and times get free space first, because they can't be shortened.
    for (const int format : {2, 1, 0}) {
        for (std::size_t i = 0; i < order.size(); ++i) {
            if (order[i]->Format == format && MissingWidthOf(*order[i]) > 0) grow(i);
        }
        const auto isCutNumber = [](const TLineText* text) {
            return text->Format == 2 && IsTooWide(*text);
        };
        if (format == 2 && std::ranges::any_of(order, isCutNumber)) {
            MoveNumbersTogether(order, rightEdge, gap / 2);
        }
    }
    for (TLineText* text : order) {
        if (!IsTooWide(*text)) continue;
        text->IsShortened = true;
        const QFontMetricsF metrics(text->Font, device);
        text->Text = metrics.elidedText(text->Text, Qt::ElideMiddle, text->Width);
        text->TextWidth = metrics.horizontalAdvance(text->Text);
    }
}
