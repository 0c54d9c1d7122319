// Above the log of the readout: how the last card was, to be seen from some steps away, and how
// many cards wait.
#pragma once

#include "finish/cards/CardIntake.h"
#include "framework/controls/AddControls.h"

class TLastCardPanel : public TZNMenuPanel {
public:
    static constexpr QColor Good{150, 225, 150};
    static constexpr QColor Bad{255, 150, 150};
    static constexpr QColor Attention{255, 221, 128}; // somebody has to do something about it

    TLastCardPanel();

    TZNTextPanel* fld_Verdict;
    TZNTextPanel* fld_Details;
    TZNTextPanel* fld_Waiting; // hidden while none does

    // Texts are as they are to be read.
    void Show(const QColor& color, const QString& verdict, const QString& details = {});
    // The doubt is about a card that is in order by itself.
    void Show(const TStoredCard& card, const QString& runner, const QString& zeit,
              const QString& doubt = {});
    void ShowWaiting(const QList<int>& chipNrs, const QString& why);
};
