#include "engine/remote/protocol/ErrorBlock.h"

#include "base/Text.h"
#include "engine/files/PathNames.h"

namespace kartei {

TKarteiErrorBlock MakeErrorBlock(const std::exception& error, std::string_view dataExtension) {
    const auto* engineError = dynamic_cast<const EKarteiEngineError*>(&error);
    if (!engineError) return {{.Message = Utf8ToAnsi(error.what())}};
    TKarteiErrorBlock block = {engineError->Names};
    block.Names.TableName = ExtractFileBaseName(block.Names.TableName, dataExtension);
    return block;
}

std::uint16_t ResultCodeOf(const std::exception& error) {
    const auto* engineError = dynamic_cast<const EKarteiEngineError*>(&error);
    return engineError ? engineError->ErrorCode : std::uint16_t{KARTEI_REMOTEUNKNOWN};
}

} // namespace kartei
