#include "speaker/intermediate/RadioColumns.h"

#include "data/rules/QVZeiten.h"
#include "speaker/race/Race.h"

QList<int> TRadioColumns::Codes() const {
    QList<int> codes;
    for (const QString& label : Labels) {
        int pos;
        ParseZielstempelText(label, pos, codes.emplace_back());
    }
    return codes;
}

TRadioColumns TRadioColumns::Of(const QStringList& labels, const QString& sortLabel) {
    const QStringList kept = labels.mid(0, MaxRadioColumns);
    return {kept, int(kept.indexOf(sortLabel)) + 1};
}

TRadioColumns TRadioColumns::Read(const QString& saved, const QStringList& controls) {
    const QStringList items = saved.split(';');
    bool hasSelected, hasSortIndex;
    const int selected = items.value(0).toInt(&hasSelected);
    const int sortIndex = items.value(1).toInt(&hasSortIndex);
    QStringList chosen = items.mid(2);
    // The finish is the only label that is a word, and that in the language of the PC that wrote
    // it.
    for (QString& label : chosen) {
        if (!label.isEmpty() && label[0].isLetter()) label = GetZielstempelText(0, ZielCodeNr);
    }
    QStringList labels = controls;
    labels.removeIf([&](const QString& label) { return !chosen.contains(label); });
    if (!hasSortIndex || labels.isEmpty()) return Of(controls);

    TRadioColumns columns = Of(labels, sortIndex > 0 ? chosen.value(sortIndex - 1) : QString());
    if (sortIndex > 0 && columns.SortIndex == 0) columns.SortIndex = 1;
    columns.Selected = !hasSelected || selected != 0;
    return columns;
}

QString TRadioColumns::Text() const {
    return QString("%1;%2;").arg(int(Selected)).arg(SortIndex) + Labels.join(';') + ';';
}

QString RadioColumnsKey(int katNr, int lNr) {
    return QString("%1;%2").arg(katNr).arg(lNr);
}
