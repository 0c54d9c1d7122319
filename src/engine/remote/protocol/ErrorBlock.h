// An error on the server, as it is sent to the client. The error code is the reply's result code,
// and the body names the table, field etc. that the error is about.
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

// The block's table name has no folder and no dataExtension. If `error` isn't an engine error, the
// block has only the message.
TKarteiErrorBlock MakeErrorBlock(const std::exception& error, std::string_view dataExtension);
// Returns KARTEI_REMOTEUNKNOWN if the exception isn't an engine error.
std::uint16_t ResultCodeOf(const std::exception& error);

// Runs `work` and passes its exception to onFailure. If the exception isn't a std::exception (such
// as EAbort), passes an EError instead.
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
