#include "reports/publish/PublishedFields.h"

#include <algorithm>

std::vector<int> ShownColumnsInOrder(const TRptLabelListe& liste) {
    std::vector<int> order;
    for (int i = 0; i < liste.Count(); ++i) {
        if (liste[i].ShowField) order.push_back(i);
    }
    std::stable_sort(order.begin(), order.end(),
                     [&](int a, int b) { return liste[a].XPos < liste[b].XPos; });
    return order;
}

QString TrimField(QStringView field) {
    while (!field.isEmpty() && field.front() <= u' ') field = field.mid(1);
    while (!field.isEmpty() && field.back() <= u' ') field.chop(1);
    return field.toString();
}
