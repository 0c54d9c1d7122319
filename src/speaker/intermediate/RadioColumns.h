// The radio controls that the intermediate results show for a class and leg.
//
// The competition's SpResult.ini stores them under "KatNr;LNr", like "1;2;1 (31);3 (33);": 1 if the
// class and leg are selected, the number of the ranking column, and the labels of all columns.
// "1;0;-;" shows no controls. "0;0;" is stored if no controls exist, and shows all controls that
// are added later.
#pragma once

#include <QStringList>

constexpr int MaxRadioColumns = 10;
constexpr auto SpResultIni = "SpResult.ini";

struct TRadioColumns {
    QStringList Labels; // from GetZielstempelText()
    int SortIndex = 0;  // ranking column, from 1; 0: the total after the leg
    bool Selected = true;
    bool NoneWanted = false; // Labels is empty although there were controls

    bool operator==(const TRadioColumns&) const = default;
    QList<int> Codes() const;
    QString SortLabel() const { return Labels.value(SortIndex - 1); } // empty for the total

    // Makes columns of the first ten radio controls. Ranks the runners by the column `sortLabel`
    // or, if there is no such column, by the total time.
    static TRadioColumns FromLabels(const QStringList& labels, const QString& sortLabel = {});

    // Returns the columns that Text() has saved, without those that aren't in `controls` any more.
    // If the ranking control is gone, ranks by the first column. If `saved` is invalid or no column
    // is left, returns all `controls`.
    static TRadioColumns Read(const QString& saved, const QStringList& controls);
    QString Text() const;
};

QString RadioColumnsKey(int katNr, int lNr);
