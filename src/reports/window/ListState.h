// Copies of a list's tables in memory, from when the list was built. The list's outputs read them,
// and so show the same data even if other PCs have stored changes since.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <map>

class TListState {
public:
    TListState() = default;
    ~TListState();
    TListState(const TListState&) = delete;

    // Makes a closed table read from its copy while this object exists. Copies the table if there
    // is no copy yet; throws if that fails.
    class TLink {
    public:
        TLink(TListState& state, TKarteiTable& table);
        ~TLink(); // closes the table
        TLink(const TLink&) = delete;

    private:
        TKarteiTable& table_;
        const QString folder_, name_;
    };

private:
    QString EnsureMemoryCopy(const QString& folder, const QString& name);

    std::map<std::pair<QString, QString>, QString> copies_; // by folder and table name
};
