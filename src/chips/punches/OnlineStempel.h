// Punches received from stations, radio controls and other PCs, and the list in which they wait
// until a window stores them.
#pragma once

#include "data/race/OpTyp.h"
#include "framework/basics/WKZeit.h"

#include <memory>
#include <mutex>
#include <vector>

struct TOnlineStempelRec;

QString GetOpTypName(int opTyp); // translated

struct TOnlineItem {
    QDateTime Lesezeit = QDateTime::currentDateTime(); // when it was received

    virtual ~TOnlineItem() = default;

    template <class Kind>
    Kind* As() {
        return dynamic_cast<Kind*>(this);
    }
};

struct TBaseOnlineStempel : TOnlineItem {
    int opTyp = OpTyp::Control;
    int CodeNr = 0;
    int ChipNr = 0;
    int CodeTag = -1;           // day of the week, 0 is Sunday; -1 if there is none
    int CodeZeit = Zeit::Keine; // time of day

    virtual void CopyToRec(TOnlineStempelRec& rec) const; // all fields but ClientName
};

struct TSIOnlineStempel : TBaseOnlineStempel {};

struct TDazeOnlineStempel : TBaseOnlineStempel {
    QDateTime Uhrzeit; // CodeZeit with today's date; CodeTag is -1
};

// A time from a Daze timing device.
struct TTimeOnlineStempel : TOnlineItem {
    int zTyp = OpTyp::Finish;
    int StartNr = -1; // typed at the device; -1 if there is none
    int LNr = -1;
    int CodeZeit = Zeit::Keine; // time of day for an ETS; since the device's start for ETR and RTR
};

// A thread-safe list, oldest item first. A window removes only the items that it has stored, since
// more may have arrived meanwhile:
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
    std::vector<TItem> Items() const;
    TItem GetLastItem() const; // nullptr if the list is empty
    // Removes the first n items, or all if n is 0 or less.
    void ClearTempList(int n);
    void Clear() { ClearTempList(0); }

private:
    mutable std::mutex lock_;
    std::vector<TItem> items_;
};

class TSIOnlineStempelList : public TBaseOnlineStempelList {
public:
    void Add(int opTyp, int codeNr, int chipNr, int codeTag, int codeZeit);
};
