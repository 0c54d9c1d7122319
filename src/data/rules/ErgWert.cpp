#include "data/rules/ErgWert.h"

#include "framework/basics/ZNML.h"

TErgWert TErgWert::Of(const TWKZeit& zeit, bool isAK) {
    return {.Wert = zeit.Wert, .NCKen = isAK && zeit.ncKen == 0 ? Wertung::AK : zeit.ncKen};
}

QString TErgWert::ZeitText(TWKZeitFormat format) const {
    return TWKZeit().Init(Wert, HasNCKen() ? NCKen : 0, format).RptText();
}

QString TErgWert::PlatzText() const {
    if (NCKen == Wertung::AK) return MLText("AK_notclass");
    return Pl > 0 ? QString::number(Pl) : QString();
}

QString TErgWert::DiffText(TWKZeitFormat format) const {
    return Diff == 0 ? QString() : TWKZeit().Init(Diff, format).RptDiffText();
}

void TErgRangliste::Add(TErgWert& wert, bool afterTheOthers) {
    liste_.Add(static_cast<int>(werte_.size()), TWKZeit().Init(wert.Wert, wert.NCKen), false,
               afterTheOthers);
    werte_.push_back(&wert);
}

void TErgRangliste::Rechne() {
    for (const auto& [index, pl, diff] : liste_.Plaetze()) {
        werte_[index]->Pl = pl;
        werte_[index]->Diff = diff;
    }
}
