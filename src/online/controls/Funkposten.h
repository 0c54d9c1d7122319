// The radio controls of a competition: the table SpKat. It has two kinds of rows.
//
//   - Of a class and leg: a control whose punches reach the finish, with its place among them
//   (PNr).
//   - Without a class (KatNr 0 or less): the code of a start, clear, check or finish station, with
//     that operation type in PNr. Only KatNr tells them apart: a ninth control has the PNr 9 too.
//
// Failures are raised; no box is shown.
#pragma once

#include "data/competition/QVWKDaten.h"

#include <map>
#include <optional>

// The finish punch of a radio control is the official finish time.
inline bool IsRadioFinishOfficial(const TChipOptions& options) {
    return options.PunchZielzeit && options.ZielpostenTyp == 1;
}

struct TOpTypRow {
    int IdNr;
    int CodeNr;
    int opTyp;
};
std::vector<TOpTypRow> ReadOpTypRows(TDataSet& spKatDB); // in the table's order

class TFunkposten {
public:
    explicit TFunkposten(const TQVWKDaten& wk); // opens the tables as long as it lives

    bool HasPosten(int codeNr); // the competition has such a control

    // Anew, for each class and leg whose course has it. All other rows of the code go. A leg that
    // had it keeps its text, and its position where the course gives none.
    void RecreateControlRows(int codeNr);
    void DeleteCodeNr(int codeNr);

    struct TNewRow {
        int IdNr;
        bool IsDuplicate; // the codes of that type are used up: it needs another one
    };
    TNewRow CreateStation(int opTyp);

    bool HasEmptyPNr();
    std::array<int, 3>
    FinishStationCodes(); // of the first finish stations; -1 for those that are missing

    struct TFault {
        enum TColumn { InKat, InBahn, InCodeNr } Column;
        QString Text; // translated
    };
    // Of the active record of a dataset on SpKat, as it is about to be saved.
    std::optional<TFault> FindFault(const TDataSet& row);

private:
    // Of the class that katDB_ stands on. Courses with forks give no position: -1.
    bool IsCodeInBahn(int lNr, int codeNr, int& position);
    struct TTyped {
        QVariant PNr, Text;
    };
    std::map<std::pair<int, int>, TTyped> EnteredValuesOf(int codeNr); // by class and leg
    int AppendRow(int katNr, int lNr, const QVariant& pNr, int codeNr, const QVariant& text = {});
    void DeleteRows(int codeNr);

    TKarteiTable spKatDB_, katDB_, bahnenDB_, bahnTeilDB_, posBesDB_;
};
