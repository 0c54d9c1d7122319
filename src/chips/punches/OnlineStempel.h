// Punches as they come from stations, radio controls and other PCs, and the list in which they wait
// for a window.
#pragma once

#include "data/race/OpTyp.h"
#include "framework/basics/WKZeit.h"

#include <memory>
#include <mutex>
#include <vector>

struct TOnlineStempelRec;

QString GetOpTypName(int opTyp); // translated

// What a punch list holds.
struct TOnlineItem {
    QDateTime Lesezeit = QDateTime::currentDateTime(); // when it came, however long it waits

    virtual ~TOnlineItem() = default;

    // The item as one of its kind, else null.
    template <class Kind>
    Kind* As() {
        return dynamic_cast<Kind*>(this);
    }
};

struct TBaseOnlineStempel : TOnlineItem {
    int opTyp = OpTyp::Control;
    int CodeNr = 0;
    int ChipNr = 0;
    int CodeTag = -1;           // day of the week, Sunday 0; -1 is none
    int CodeZeit = Zeit::Keine; // time of day

    virtual void CopyToRec(TOnlineStempelRec& rec) const; // all but ClientName
};

struct TSIOnlineStempel : TBaseOnlineStempel {};

struct TDazeOnlineStempel : TBaseOnlineStempel {
    QDateTime Uhrzeit; // CodeZeit with today's date; CodeTag is -1
};

// A time of a Daze timing device.
struct TTimeOnlineStempel : TOnlineItem {
    int zTyp = OpTyp::Finish;
    int StartNr = -1; // as typed at the device; -1 is none
    int LNr = -1;
    int CodeZeit = Zeit::Keine; // of an ETS the time of day; ETR and RTR count from their start
};

// Oldest first. Any thread may use it. A window takes what waits and removes only what it has
// stored, for more may have come meanwhile:
//
//     for (const auto& item : list.Items()) {
//         if (auto* punch = item->As<TBaseOnlineStempel>()) Store(*punch);
//         list.ClearTempList(1);
//     }
class TBaseOnlineStempelList {
public:
    using TItem = std::shared_ptr<TOnlineItem>;

    void Append(TItem item);
    int GetCount() const;
    std::vector<TItem> Items() const; // as they are now
    TItem GetLastItem() const;        // null when it is empty
    // Removes the first n; all when n is 0 or less, or more than there are.
    void ClearTempList(int n);
    void Clear() { ClearTempList(0); }

private:
    mutable std::mutex lock_;
    std::vector<TItem> items_;
};

class TSIOnlineStempelList : public TBaseOnlineStempelList {
public:
    void Add(int opTyp, int codeNr, int chipNr, int codeTag, int codeZeit); // a TSIOnlineStempel
};
