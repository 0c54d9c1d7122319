// The columns of a grid on SpKat, for the window of the radio controls and the selection of their
// list. The names of classes and courses are read once, not while the grid is painted.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "framework/grid/GridView.h"

class TFunkpostenColumns {
public:
    static constexpr char Kurz[] = "Kurz", Lang[] = "Lang", Bahn[] = "Bahn"; // of their own

    static std::vector<TGridColumnDef> Definitions();
    // To the view that has them; it must not outlive this. Sorts by class, leg and position.
    void Attach(TZNGridView& view);
    void ReadNames(const TQVWKDaten& wk); // raises

private:
    struct TKat {
        QString Kurz, Lang;
        QStringList Bahnen; // by leg
    };
    QString KatText(TGridRecord row, QString TKat::*name) const;
    QString BahnText(TGridRecord row) const;

    TZNGridView* view_ = nullptr;
    QHash<int, TKat> kats_;
};
