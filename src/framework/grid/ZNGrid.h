// The grid of the whole program: one or more levels, each with a view, of which one is shown.
//
//     WorkGrid = Named("WorkGrid", new TZNGrid(WorkPanel));
//     tvWorkGridDB = WorkGrid->AddView("tvWorkGridDB");
//     WorkGridLevel1 = WorkGrid->AddLevel("WorkGridLevel1", "Staffeln", tvWorkGridDB);
//
// The tabs over a grid are the window's own: tab and level have the same index.
#pragma once

#include "framework/grid/GridView.h"

struct TZNGridLevel {
    QString Name;
    QString Caption; // native
    TZNGridView* View;
    bool Visible = true; // can be chosen
};

class TZNGrid : public TGuarded<QWidget> {
public:
    explicit TZNGrid(QWidget* parent = nullptr);

    // The grid owns its views. The same view can be in several levels.
    TZNGridView* AddView(const QString& name);
    int ViewCount() const { return static_cast<int>(views_.size()); }
    TZNGridView& Views(int index) const { return *views_.at(index); }

    int AddLevel(const QString& name, const QString& caption, TZNGridView* view);
    int LevelCount() const { return static_cast<int>(levels_.size()); }
    TZNGridLevel& Levels(int index) { return levels_.at(index); }

    // Another level is only shown when the view before agrees to close its editor. Raises for a
    // level that there isn't.
    int ActiveLevel() const { return activeLevel_; }
    void SetActiveLevel(int index);
    TZNGridView* ActiveView() const; // null without levels
    TEvent<> OnActiveViewChanged;

protected:
    // Selection grids have views of their own kind.
    virtual TZNGridView* CreateView(const QString& name);

private:
    friend class TZNGridView;
    std::vector<TZNGridView*> views_;
    std::vector<TZNGridLevel> levels_;
    int activeLevel_ = -1;
};
