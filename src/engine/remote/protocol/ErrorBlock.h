// How a failure on the server travels to the client: its number is the reply's result code, and
// these names are the body.
#pragma once

#include "engine/remote/protocol/Items.h"
#include "engine/support/errors/EngineError.h"

#include <exception>

namespace kartei {

struct TKarteiErrorBlock {
    TKarteiErrorNames Names = {};

    static auto Items(auto& self) {
        auto& names = self.Names;
        return ItemsOf(names.UserName, names.DatabaseName, names.TableName, names.FieldName,
                       names.IndexName, names.Message, names.ProcedureName, names.EventName,
                       Since(ErrorPositionVersion, names.Line),
                       Since(ErrorPositionVersion, names.Column));
    }
};

// The block of an engine error names its table without folder and that extension; the block of any
// other has only its message.
TKarteiErrorBlock MakeErrorBlock(const std::exception& error, std::string_view dataExtension);
std::uint16_t ResultCodeOf(const std::exception& error); // KARTEI_REMOTEUNKNOWN for those others

// Runs the work, and hands what it raises to onFailure; also what is no error type, like EAbort.
template <class TWork, class TOnFailure>
void CatchFailure(TWork&& work, TOnFailure&& onFailure) {
    try {
        work();
    } catch (const std::exception& error) {
        onFailure(error);
    } catch (...) {
        onFailure(EError("Operation aborted"));
    }
}

} // namespace kartei
