#include "engine/sql/statement/Plan.h"

namespace kartei {

namespace {

const char* const LineBreak = "\r\n";

// Returns the length of the line's next row: as many words as fit, or one word that is too long.
std::size_t NextRowLength(std::string_view line) {
    std::size_t length = 0;
    char quote = 0;
    for (std::size_t i = 0; i < line.size(); i++) {
        if (i >= TKarteiPlan::Width && length > 0) return length;
        const char c = line[i];
        if (quote ? c == quote : c == '\'' || c == '"') quote = quote ? 0 : c;
        if (!quote && (c == ' ' || c == ',' || c == '-')) length = i + 1;
    }
    return line.size();
}

} // namespace

void TKarteiPlan::Start(bool generatePlan) {
    FWanted = generatePlan;
    FText.clear();
}

void TKarteiPlan::AddPlanLine(std::string_view text) {
    if (!FWanted) return;
    for (;;) {
        const std::size_t end = text.find_first_of(LineBreak);
        std::string_view line = text.substr(0, end);
        do {
            const std::size_t length = NextRowLength(line);
            FText.append(line.substr(0, length)).append(LineBreak);
            line.remove_prefix(length);
        } while (!line.empty());
        if (end == std::string_view::npos) return;
        text.remove_prefix(end);
        text.remove_prefix(text.starts_with(LineBreak) ? 2 : 1);
    }
}

} // namespace kartei
