// The radio controls of a competition, stored in the table SpKat. It has two kinds of rows:
//
// - Rows with a class and leg: a control whose punches are sent to the finish. PNr is its position
//   among these controls.
// - Rows whose KatNr is 0 or less: the code of a start, clear, check or finish station. PNr is its
//   operation type.
#pragma once

#include "data/competition/QVWKDaten.h"

#include <map>
#include <optional>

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
    explicit TFunkposten(const TQVWKDaten& wk); // keeps the tables open

    bool IsPostenOfWK(int codeNr);

    // Replaces a control's rows by one new row for each class and leg whose course has the control.
    // Keeps the texts that users have entered. On forked courses, also keeps the control's
    // position, since it can't be computed.
    void RecreateControlRows(int codeNr);
    void DeleteCodeNr(int codeNr);

    struct TNewRow {
        int IdNr;
        bool IsDuplicate; // all codes for this type are in use: the user must enter another
    };
    TNewRow CreateStation(int opTyp);

    bool HasRowWithoutPNr();
    std::array<int, 3> FinishStationCodes(); // -1 for missing ones

    struct TFault {
        enum TColumn { InKat, InBahn, InCodeNr } Column;
        QString Text; // translated
    };
    // Call it before saving a record of SpKat.
    std::optional<TFault> FindFault(const TDataSet& row);

private:
    // Returns whether the control is on the course of this leg in katDB_'s current class. Sets
    // `position` to its place there, or to -1 if the course is forked.
    bool IsCodeInBahn(int lNr, int codeNr, int& position);
    struct TTyped {
        QVariant PNr, Text;
    };
    std::map<std::pair<int, int>, TTyped> EnteredValuesOf(int codeNr); // by class and leg
    void AppendRow(int katNr, int lNr, const QVariant& pNr, int codeNr, const QVariant& text = {});
    void DeleteSpKatRows(int codeNr);

    TKarteiTable spKatDB_, katDB_, bahnenDB_, bahnTeilDB_, posBesDB_;
};
