// Shows the result of the last card in large letters above the log, and the cards that aren't
// stored yet.
#pragma once

#include "finish/cards/CardIntake.h"
#include "framework/controls/AddControls.h"

class TLastCardPanel : public TZNMenuPanel {
public:
    static constexpr QColor Good{150, 225, 150};
    static constexpr QColor Bad{255, 150, 150};
    static constexpr QColor Attention{255, 221, 128}; // an official has to do something

    TLastCardPanel();

    TZNTextPanel* fld_Verdict;
    TZNTextPanel* fld_Details;
    TZNTextPanel* fld_Waiting; // hidden if no card waits

    // The texts must be translated already.
    void Show(const QColor& color, const QString& verdict, const QString& details = {});
    // `doubt` is a short warning, shown if nothing else is wrong.
    void Show(const TStoredCard& card, const QString& runner, const QString& zeit,
              const QString& doubt = {});
    void ShowWaitingChips(const QList<int>& chipNrs, const QString& reason);
};
