// Spare controls, which stand in for failed ones.
#pragma once

#include <vector>

struct TReservePosten {
    int OrgCodeNr; // the control of the course
    int ResCodeNr; // the control that may replace it

    auto operator<=>(const TReservePosten&) const = default;
};

class TReservePostenListe {
public:
    int AddObject(int orgCodeNr, int resCodeNr); // returns its index
    void Clear() { items_.clear(); }
    void SortList(); // by OrgCodeNr, then by ResCodeNr
    void Clone(TReservePostenListe& destListe) const { destListe.items_ = items_; }
    bool HasRp(int orgCodeNr, int resCodeNr) const;

    int Count() const { return static_cast<int>(items_.size()); }
    const TReservePosten& operator[](int index) const { return items_.at(index); }
    auto begin() const { return items_.begin(); }
    auto end() const { return items_.end(); }

private:
    std::vector<TReservePosten> items_;
};
