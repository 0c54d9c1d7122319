// Which radio controls the intermediate results show for a class and leg, and how that is kept in
// the competition: in SpResult.ini, under the key "KatNr;LNr", as "1;2;1 (31);3 (33);" for
// selected, ranked by the second column, and the labels of the columns. "1;0;-;" wants none of the
// controls, while "0;0;" had none to choose from and gets those that are added later.
#pragma once

#include <QStringList>

constexpr int MaxRadioColumns = 10;
constexpr auto SpResultIni = "SpResult.ini";

struct TRadioColumns {
    QStringList Labels; // as GetZielstempelText makes them
    int SortIndex = 0;  // the column that ranks, from 1; 0 is the total after the leg
    bool Selected = true;
    bool NoneWanted = false; // Labels is empty although there were controls

    bool operator==(const TRadioColumns&) const = default;
    QList<int> Codes() const;
    QString SortLabel() const { return Labels.value(SortIndex - 1); } // empty for the total

    // The first ten. The total ranks when sortLabel isn't among them.
    static TRadioColumns FromLabels(const QStringList& labels, const QString& sortLabel = {});

    // Those of the present controls that the text names, in their present order. When the one that
    // ranked is gone, the first ranks. A text that is of no use gives all controls.
    static TRadioColumns Read(const QString& saved, const QStringList& controls);
    QString Text() const;
};

QString RadioColumnsKey(int katNr, int lNr);
