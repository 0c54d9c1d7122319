// The columns of a grid that shows the radio controls (table SpKat). Names of classes and courses
// are read in advance, so that painting doesn't read tables.
#pragma once

#include "data/competition/QVWKDaten.h"
#include "framework/grid/GridView.h"

class TFunkpostenColumns {
public:
    static constexpr char Kurz[] = "Kurz", Lang[] = "Lang", Bahn[] = "Bahn"; // calculated columns

    static std::vector<TGridColumnDef> Definitions();
    // Connects the columns to their view, which must not outlive this object. Sorts by class, leg
    // and position.
    void Attach(TZNGridView& view);
    void ReadKatAndBahnNames(const TQVWKDaten& wk); // throws

private:
    struct TKat {
        QString Kurz, Lang;
        QStringList Bahnen; // by leg
    };
    QString KatOrOpTypText(TGridRecord row, QString TKat::*name) const;
    QString BahnText(TGridRecord row) const;

    TZNGridView* view_ = nullptr;
    QHash<int, TKat> kats_;
};
