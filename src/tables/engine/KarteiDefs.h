// The base of a table's lists of field and index definitions.
#pragma once

#include "tables/dataset/Dataset.h"

// A list of definitions with case-insensitive names. References to them stay valid until the list
// changes.
template <class TDef>
class TKarteiDefs {
public:
    // Error messages contain the name of `table`.
    explicit TKarteiDefs(const TDataSet& table) : table_(table) {}
    TKarteiDefs(const TKarteiDefs&) = delete;

    int Count() const { return static_cast<int>(defs_.size()); }
    TDef& operator[](int index) { return defs_.at(index); }
    const TDef& operator[](int index) const { return defs_.at(index); }
    auto begin() { return defs_.begin(); }
    auto end() { return defs_.end(); }
    auto begin() const { return defs_.begin(); }
    auto end() const { return defs_.end(); }
    void Clear() { defs_.clear(); }

    // Reads the definitions from the table's file unless they are up to date.
    void Update() {
        if (Updated || !OnUpdate) return;
        OnUpdate();
        Updated = true;
    }
    bool Updated = false;
    std::function<void()> OnUpdate;

protected:
    TDef* FindDef(const QString& name) {
        return const_cast<TDef*>(std::as_const(*this).FindDef(name));
    }
    const TDef* FindDef(const QString& name) const {
        const auto found = std::find_if(defs_.begin(), defs_.end(), [&](const TDef& def) {
            return def.Name.compare(name, Qt::CaseInsensitive) == 0;
        });
        return found == defs_.end() ? nullptr : &*found;
    }
    [[noreturn]] void Raise(const QString& text) const {
        throw EDatabaseError((table_.TableName() + ": " + text).toStdString());
    }

    std::vector<TDef> defs_;

private:
    const TDataSet& table_;
};
