#include "chips/punches/OnlineStempel.h"

#include "chips/punches/OnlineStempelRec.h"
#include "framework/basics/ZNML.h"

QString GetOpTypName(int opTyp) {
    switch (opTyp) {
    case OpTyp::Start:
        return MLText("op_Start");
    case OpTyp::Clear:
        return MLText("op_Clear");
    case OpTyp::Check:
        return MLText("op_Check");
    case OpTyp::Finish:
        return MLText("op_Finish");
    default:
        return MLText("op_Control");
    }
}

void TBaseOnlineStempel::CopyToRec(TOnlineStempelRec& rec) const {
    rec = {rec.ClientName, opTyp & 0xFF, CodeNr, ChipNr, CodeTag, CodeZeit};
}

void TBaseOnlineStempelList::Append(TItem item) {
    const std::scoped_lock locked(lock_);
    items_.push_back(std::move(item));
}

int TBaseOnlineStempelList::GetCount() const {
    const std::scoped_lock locked(lock_);
    return static_cast<int>(items_.size());
}

std::vector<TBaseOnlineStempelList::TItem> TBaseOnlineStempelList::Items() const {
    const std::scoped_lock locked(lock_);
    return items_;
}

TBaseOnlineStempelList::TItem TBaseOnlineStempelList::GetLastItem() const {
    const std::scoped_lock locked(lock_);
    return items_.empty() ? nullptr : items_.back();
}

void TBaseOnlineStempelList::ClearTempList(int n) {
    const std::scoped_lock locked(lock_);
    const bool all = n <= 0 || n > std::ssize(items_);
    items_.erase(items_.begin(), all ? items_.end() : items_.begin() + n);
}

void TSIOnlineStempelList::Add(int opTyp, int codeNr, int chipNr, int codeTag, int codeZeit) {
    auto punch = std::make_shared<TSIOnlineStempel>();
    punch->opTyp = opTyp;
    punch->CodeNr = codeNr;
    punch->ChipNr = chipNr;
    punch->CodeTag = codeTag;
    punch->CodeZeit = codeZeit;
    Append(std::move(punch));
}
