#include "speaker/intermediate/RadioColumns.h"

#include "data/race/Race.h"
#include "data/rules/names/StaffelTexte.h"

static constexpr auto NoneWantedLabel = "-";

static int CodeOf(const QString& label) {
    int pos, code;
    ParseZielstempelText(label, pos, code);
    return code;
}

QList<int> TRadioColumns::Codes() const {
    QList<int> codes;
    for (const QString& label : Labels) codes += CodeOf(label);
    return codes;
}

TRadioColumns TRadioColumns::FromLabels(const QStringList& labels, const QString& sortLabel) {
    const QStringList kept = labels.mid(0, MaxRadioColumns);
    return {kept, int(kept.indexOf(sortLabel)) + 1};
}

TRadioColumns TRadioColumns::Read(const QString& saved, const QStringList& controls) {
    const QStringList items = saved.split(';');
    bool hasSelected, hasSortIndex;
    const int selected = items.value(0).toInt(&hasSelected);
    const int sortIndex = items.value(1).toInt(&hasSortIndex);
    if (!hasSortIndex) return FromLabels(controls);
    const bool isSelected = !hasSelected || selected != 0;
    QStringList chosen = items.mid(2);
    chosen.removeAll(QString());
    if (chosen.contains(NoneWantedLabel)) return {.Selected = isSelected, .NoneWanted = true};
    if (chosen.isEmpty()) return {.Labels = FromLabels(controls).Labels, .Selected = isSelected};

    // Translates the finish's label, which may come from a PC with another language. Only this
    // label has letters.
    for (QString& label : chosen) {
        if (label[0].isLetter()) label = GetZielstempelText(0, ZielCodeNr);
        if (controls.contains(label)) continue;
        // If the control has another position on the course now, finds it by its code.
        const auto moved = std::ranges::find(controls, CodeOf(label), CodeOf);
        if (moved != controls.end()) label = *moved;
    }
    QStringList labels = controls;
    labels.removeIf([&](const QString& label) { return !chosen.contains(label); });
    if (labels.isEmpty()) return FromLabels(controls);

    TRadioColumns columns =
        FromLabels(labels, sortIndex > 0 ? chosen.value(sortIndex - 1) : QString());
    if (sortIndex > 0 && columns.SortIndex == 0) columns.SortIndex = 1;
    columns.Selected = isSelected;
    return columns;
}

QString TRadioColumns::Text() const {
    const QStringList items{QString::number(int(Selected)), QString::number(SortIndex)};
    return (items + (NoneWanted ? QStringList(NoneWantedLabel) : Labels)).join(';') + ';';
}

QString RadioColumnsKey(int katNr, int lNr) {
    return QString("%1;%2").arg(katNr).arg(lNr);
}
