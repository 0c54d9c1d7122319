// The tables as they were when a list was built: copies in memory, which go with this object.
//
// The list itself and its outputs read them. So a PDF file, an export and labels say what the list
// says, whatever other PCs store while a dialog is open or an automatic report goes on.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <map>

class TListState {
public:
    TListState() = default;
    ~TListState();
    TListState(const TListState&) = delete;

    // Makes the closed table mean its copy for a scope. The first one to ask for a table has it
    // copied, and raises what goes wrong.
    class TLink {
    public:
        TLink(TListState& state, TKarteiTable& table);
        ~TLink(); // closes it
        TLink(const TLink&) = delete;

    private:
        TKarteiTable& table_;
        const QString folder_, name_;
    };

private:
    QString EnsureCopy(const QString& folder, const QString& name);

    std::map<std::pair<QString, QString>, QString> copies_; // by folder and table
};
