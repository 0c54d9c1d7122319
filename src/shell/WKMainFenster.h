// The list of windows beside the main window: open reports, favourites, open work windows.
//
// A line belongs to the entry of the main menu that opens its window. Favourites are such entries,
// and the main settings file keeps their names, as it does for the open work windows. The window
// closes with the program only.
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
    // These do nothing for a window that isn't listed.
    void SetMinimized(const QWidget* form, bool minimized);
    void SetCaption(const QWidget* form, const QString& caption);
    void BringToFront(QWidget* form); // also one that was minimised

    // --- Favourites ---

    // A warning beep for one that is there, a message beyond the last.
    void AddFavorit(TZNMenuItem* menuItem);
    void EnableFavoriten(bool enable);

    // --- In the main settings file ---

    void Save(const QString& iniFileName) const;
    // Returns the menu entries of the work windows that were open, in their order. The function
    // finds an entry by its name.
    std::vector<QPointer<TZNMenuItem>>
    Load(const QString& iniFileName, const std::function<TZNMenuItem*(const QString&)>& find);

    void Translate(); // after a change of language

protected:
    void FormCloseQuery(bool& canClose) override;
    Qt::Edges ResizeEdges() const override { return TZNStyledPanel::AllSides; }

private:
    using TLine = TZNFensterMenuItem;

    TZNGroupbox* AddGroup(const char* name);
    TZNButton* AddCloseButton(const char* name, TZNGroupbox* group);
    TLine* AddLine(TZNMenuItem* menuItem, TZNGroupbox* group);
    void AddFavoritLine(TZNMenuItem* menuItem);
    void RemoveLine(TLine* line);
    void CloseAll(TZNGroupbox* group);

    std::vector<TLine*> Lines(const TZNGroupbox* group) const; // from the top
    TLine* FindLineOf(const QWidget* form) const;
    TLine* FindFavorit(const TZNMenuItem* menuItem) const;
    void ShowOpenIndicator(const TZNMenuItem* menuItem);
    void UpdateCloseButtons();
    void UpdateFavoritTexts(TLine* favorit) const;
};
