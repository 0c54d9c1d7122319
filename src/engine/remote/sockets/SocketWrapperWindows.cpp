// The table server and its clients run only on Linux. On Windows, connecting and listening always
// throw.

#include "engine/remote/sockets/SocketWrapper.h"

namespace kartei {

void TKarteiSocketWrapper::Create() {
    throw EKarteiSocketException("The table server can't be used on Windows");
}

void TKarteiSocketWrapper::Open(const TKarteiEndpoint&, std::uint32_t) {
    Create();
}

void TKarteiSocketWrapper::Listen(const TKarteiEndpoint&) {
    Create();
}

std::shared_ptr<TKarteiSocketWrapper> TKarteiSocketWrapper::AcceptClient() {
    return nullptr;
}

void TKarteiSocketWrapper::Shutdown() {}

void TKarteiSocketWrapper::Close() {}

int TKarteiSocketWrapper::SendBuffer(const void*, int) {
    return 0;
}

int TKarteiSocketWrapper::ReceiveBuffer(void*, int) {
    return 0;
}

bool TKarteiSocketWrapper::WaitForData(std::uint32_t) {
    return true;
}

int TKarteiSocketWrapper::LocalPort() const {
    return 0;
}

} // namespace kartei
