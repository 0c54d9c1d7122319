#include "entries/import/QVRptMldImportFin.h"

#include "data/rules/names/NamedRecords.h"

TQVRptMldImportFinForm::TQVRptMldImportFinForm(QWidget* owner)
    : TQVRptMldImportForm(owner, "QVRptMldImportFinForm",
                          {"Meldungen importieren - Finnland (Pirilae)", Command, 2180}) {}

// Leaves out runners for whom the class has no leg.
std::vector<TImportLine> TQVRptMldImportFinForm::TeamLines() {
    std::vector<TImportLine> lines;
    for (const TFinBlock& block : ParseFinBlocks(Zeilen)) {
        const TImportLine team = block.Team();
        const bool hasKat = LocateNamedKat(KatDB, -1, team.Text(FinFeld::KatKurz), {}).has_value();
        const int legs = hasKat ? KatDB.FieldByName(Kat::AnzL).AsInteger() : 0;
        QStringList fields(TeamFeld::FirstRunnerCSV - 1);
        const auto set = [&](int field, const QString& text) { fields[field - 1] = text; };
        if (team.Int(FinFeld::StartNr) > 0) set(TeamFeld::StartNr, team.Text(FinFeld::StartNr));
        set(TeamFeld::StBez, team.Text(FinFeld::StBez));
        set(TeamFeld::ClubTexts + 1, team.Text(FinFeld::Club));
        set(TeamFeld::KatKurz, team.Text(FinFeld::KatKurz));
        set(TeamFeld::Startgeld, team.Text(FinFeld::Startgeld));
        for (int leg = 1; leg <= std::min(block.RunnerCount(), legs); ++leg) {
            const TFinRunner runner = block.Runner(leg);
            fields << "0" << QString::number(leg) << "" << runner.Name << runner.Vorname;
            fields += QStringList(6);
            fields << (runner.ChipNr > 0 ? QString::number(runner.ChipNr) : "")
                   << (runner.MietChip ? "X" : "") << ""
                   << "";
        }
        lines.push_back(TImportLine::FromFields(block.Text(), fields));
    }
    return lines;
}

void TQVRptMldImportFinForm::ImportCSVFile() {
    const std::vector<TImportLine> lines = TeamLines();
    RunStepsInBatches(static_cast<int>(lines.size()), [&](int index) {
        ++ImportAnz;
        ImportLine(lines[index]);
    });
}
