// The grid of all windows. It has one or more levels, each with a view, and shows one of them.
//
//     WorkGrid = Named("WorkGrid", new TZNGrid(WorkPanel));
//     tvWorkGridDB = WorkGrid->AddView("tvWorkGridDB");
//     WorkGridLevel1 = WorkGrid->AddLevel("WorkGridLevel1", "Staffeln", tvWorkGridDB);
//
// The tabs above a grid belong to the window. A tab has the index of its level.
#pragma once

#include "framework/grid/GridView.h"

struct TZNGridLevel {
    QString Name;
    QString Caption; // untranslated
    TZNGridView* View;
    bool Visible = true; // the user can choose it
};

class TZNGrid : public TGuarded<QWidget> {
public:
    explicit TZNGrid(QWidget* parent = nullptr);

    // The grid owns the view. Pass the view to AddLevel(), so that the grid can show it.
    TZNGridView* AddView(const QString& name);
    int ViewCount() const { return static_cast<int>(views_.size()); }
    TZNGridView& Views(int index) const { return *views_.at(index); }

    int AddLevel(const QString& name, const QString& caption, TZNGridView* view);
    int LevelCount() const { return static_cast<int>(levels_.size()); }
    TZNGridLevel& Levels(int index) { return levels_.at(index); }

    int ActiveLevel() const { return activeLevel_; }
    // Does nothing if the current view's editor has an invalid value. Throws if there is no such
    // level.
    void CommitAndActivateLevel(int index);
    TZNGridView* ActiveView() const; // null without levels
    TEvent<> OnActiveViewChanged;

protected:
    // Selection grids create a view of their own class.
    virtual TZNGridView* CreateView(const QString& name);

private:
    friend class TZNGridView;
    std::vector<TZNGridView*> views_;
    std::vector<TZNGridLevel> levels_;
    int activeLevel_ = -1;
};
