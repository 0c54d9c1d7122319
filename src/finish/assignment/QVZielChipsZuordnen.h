// "Chips zuordnen": the cards of the reserve class on the left, the runners on the right, and a
// protocol below them. CardCorrections.h has the commands.
#pragma once

#include "finish/evaluation/CardGrid.h"
#include "reports/window/LogForm.h"

class TQVZielChipsZuordnenForm : public TLogForm {
public:
    explicit TQVZielChipsZuordnenForm(QWidget* owner);

    TZNGridView *tvReserve, *tvLaeufer;
    TZNMenuItem *miZuordnen, *miTauschen, *miMischen, *miLoesen;
    TZNTextEdit* fld_Suchen;
    TZNTextPanel* fld_Passt; // whether the chosen card fits the course of the chosen runner

protected:
    void RefreshReport() override;
    void ApplyZeitFormat() override;
    void FocusGrid() override { tvReserve->setFocus(); }
    void FreeObjects() override;

private:
    using TCommand =
        std::function<TStoredCard(TCardTables&, TListedCard reserve, TListedCard runner)>;

    void BuildMenu(QBoxLayout* to);
    TZNGridView* AddCardGrid(QSplitter* to, const char* name, const QString& caption,
                             const QStringList& columns);
    void RefreshLists();
    void HandleFocusedCardChange();
    void ShowCourseFit(TListedCard reserve, TListedCard runner);
    void FocusSearchedRunner();
    QString SwapPartnerText();
    void SwapOrReplaceCard();
    void ConfirmAndRun(const QString& question, const TCommand& command);

    TCardTablesOfForm tables_{this};
    std::optional<TListedCard> swapPartner_; // the runner with whom the chosen one has swapped legs
    bool isFilling_ = false;
};
