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

    // Redirects a closed table to a copy in memory while this object exists. Creates the copy if it
    // is missing, and throws if that fails.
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
