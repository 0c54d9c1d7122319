// Lists the open reports, favourites and open work windows in a window beside the main window.
#pragma once

#include "framework/controls/ZNFensterMenuItem.h"
#include "framework/controls/ZNToolBar.h"
#include "framework/dialogs/TitleForm.h"
#include "framework/work/WorkServices.h"

class TWKMainFensterForm : public TZNTitleForm {
public:
    explicit TWKMainFensterForm(QWidget* owner);

    TZNToolBar* tbFenster;
    TZNGroupbox* fld_OpenReports;
    TZNGroupbox* fld_Favoriten;
    TZNGroupbox* fld_OpenWorks;
    TZNButton* miCloseReportForms;
    TZNButton* miCloseWorkForms;

    static constexpr int MaxFavoriten = 10;

    // --- Open windows ---

    void AddForm(TZNMenuItem* menuItem, QWidget* form, IFensterListe::TFensterArt art);
    void RemoveForm(const QWidget* form);
    // SetMinimizedMark() and SetCaption() do nothing if the list has no line for `form`.
    void SetMinimizedMark(const QWidget* form, bool minimized);
    void SetCaption(const QWidget* form, const QString& caption);
    void BringToFront(QWidget* form); // also restores a minimised window

    // --- Favourites ---

    // Beeps if the favourite already exists, and shows a message if there are MaxFavoriten already.
    void AddFavorit(TZNMenuItem* menuItem);
    void EnableFavoriten(bool enable);

    // --- Storing the list in the main settings file ---

    void SaveWindowList(const QString& iniFileName) const;
    // Shows the stored favourites. Returns the menu entries of the work windows that SaveWindowList
    // has stored. `find` returns the menu entry with a given name.
    std::vector<QPointer<TZNMenuItem>>
    LoadWindowList(const QString& iniFileName,
                   const std::function<TZNMenuItem*(const QString&)>& find);

    void Translate();

protected:
    void FormCloseQuery(bool& canClose) override;
    Qt::Edges ResizeEdges() const override { return TZNStyledPanel::AllSides; }

private:
    using TLine = TZNFensterMenuItem;

    TZNGroupbox* AddGroup(const char* name);
    TZNButton* AddCloseAllButton(const char* name, TZNGroupbox* group);
    TLine* AddLine(TZNMenuItem* menuItem, TZNGroupbox* group);
    void AddFavoritLine(TZNMenuItem* menuItem);
    void RemoveLine(TLine* line);
    void CloseListedForms(TZNGroupbox* group);

    std::vector<TLine*> Lines(const TZNGroupbox* group) const; // from top to bottom
    TLine* FindLineOf(const QWidget* form) const;
    TLine* FindFavorit(const TZNMenuItem* menuItem) const;
    void ShowOpenIndicator(const TZNMenuItem* menuItem);
    void UpdateCloseButtons();
    void UpdateFavoritTexts(TLine* favorit) const;
};
