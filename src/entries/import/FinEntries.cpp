#include "entries/import/FinEntries.h"

static const TCSVFormat FinFormat{',', '"'};

TImportLine TFinBlock::Team() const {
    return TImportLine(Lines.front(), FinFormat);
}

TFinRunner TFinBlock::Runner(int leg) const {
    const TImportLine line(Lines[leg], FinFormat);
    const QString name = line.Text(1);
    const qsizetype blank = name.indexOf(' ');
    return {.Vorname = blank < 0 ? QString() : name.left(blank),
            .Name = name.mid(blank + 1).trimmed(),
            .ChipNr = line.Int(2),
            .MietChip = line.Text(2) == "0"};
}

bool IsFinFile(const QStringList& lines) {
    constexpr int HeadLines = 5;
    return lines.mid(0, HeadLines).join(QString()).contains('=');
}

std::vector<TFinBlock> ParseFinBlocks(const QStringList& lines) {
    constexpr int TeamCommas = 3;
    std::vector<TFinBlock> blocks;
    bool isData = false;
    for (const QString& line : lines) {
        if (line.startsWith('=')) {
            if (std::exchange(isData, true)) break;
        } else if (!isData || (blocks.empty() && line.trimmed().isEmpty())) {
            continue;
        } else if (blocks.empty() || line.count(',') >= TeamCommas) {
            blocks.push_back({{line}});
        } else {
            blocks.back().Lines += line;
        }
    }
    // Removes blank lines at the end of a block. Blank lines before the end are legs without a
    // runner.
    for (TFinBlock& block : blocks) {
        while (block.Lines.back().trimmed().isEmpty()) block.Lines.removeLast();
    }
    return blocks;
}
