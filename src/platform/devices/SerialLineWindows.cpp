#include "platform/devices/SerialLine.h"

#include <QRegularExpression>
#include <QWinEventNotifier>

#include <initguid.h> // the next headers define their GUIDs here

#include <windows.h>

#include <devguid.h>
#include <setupapi.h>

// --- Devices ---

namespace {

struct TCloseKey {
    void operator()(HKEY key) const { RegCloseKey(key); }
};
using TKey = std::unique_ptr<std::remove_pointer_t<HKEY>, TCloseKey>;

// Opens the list of the ports that drivers provide now.
TKey OpenPortMap() {
    HKEY key = nullptr;
    RegOpenKeyExW(HKEY_LOCAL_MACHINE, L"HARDWARE\\DEVICEMAP\\SERIALCOMM", 0, KEY_READ, &key);
    return TKey(key);
}

QStringList PortNames() {
    QStringList names;
    const TKey map = OpenPortMap();
    for (DWORD i = 0; map; ++i) {
        wchar_t driver[256], name[64] = L"";
        DWORD driverSize = std::size(driver), nameSize = sizeof name - sizeof(wchar_t), type = 0;
        if (RegEnumValueW(map.get(), i, driver, &driverSize, nullptr, &type,
                          reinterpret_cast<BYTE*>(name), &nameSize) != ERROR_SUCCESS) {
            break;
        }
        if (type == REG_SZ) names += QString::fromWCharArray(name);
    }
    return names;
}

class TDeviceEntry {
public:
    TDeviceEntry(HDEVINFO set, SP_DEVINFO_DATA& data) : set_(set), data_(data) {}

    QString PortName() const {
        const HKEY opened =
            SetupDiOpenDevRegKey(set_, &data_, DICS_FLAG_GLOBAL, 0, DIREG_DEV, KEY_READ);
        if (opened == INVALID_HANDLE_VALUE) return {};
        const TKey key(opened);
        wchar_t name[64] = L"";
        DWORD size = sizeof name;
        RegGetValueW(key.get(), nullptr, L"PortName", RRF_RT_REG_SZ, nullptr, name, &size);
        return QString::fromWCharArray(name);
    }

    QString Text(DWORD property) const {
        wchar_t text[256] = L"";
        SetupDiGetDeviceRegistryPropertyW(set_, &data_, property, nullptr,
                                          reinterpret_cast<BYTE*>(text), sizeof text, nullptr);
        return QString::fromWCharArray(text);
    }

    // For example "USB\VID_10C4&PID_800A\1234" or "FTDIBUS\VID_0403+PID_6001+A50285BI\0000".
    QString Path() const {
        wchar_t path[256] = L"";
        SetupDiGetDeviceInstanceIdW(set_, &data_, path, std::size(path), nullptr);
        return QString::fromWCharArray(path);
    }

private:
    const HDEVINFO set_;
    SP_DEVINFO_DATA& data_;
};

void ReadDescription(TSerialDevice& device, const TDeviceEntry& entry) {
    device.Description = entry.Text(SPDRP_DEVICEDESC);
    device.Manufacturer = entry.Text(SPDRP_MFG);
    static const QRegularExpression usb(
        R"(VID_([0-9A-F]{4})[&+]PID_([0-9A-F]{4})(?:[+\\]([^&+\\]+)(?:\\|$))?)",
        QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = usb.match(entry.Path());
    device.VendorId = match.captured(1).toInt(nullptr, 16);
    device.ProductId = match.captured(2).toInt(nullptr, 16);
    device.SerialNumber = match.captured(3);
}

} // namespace

QList<TSerialDevice> SystemDevices() {
    QList<TSerialDevice> devices;
    for (const QString& name : PortNames()) devices.append({.Name = name, .Location = name});

    const HDEVINFO set =
        SetupDiGetClassDevsW(&GUID_DEVCLASS_PORTS, nullptr, nullptr, DIGCF_PRESENT);
    if (set == INVALID_HANDLE_VALUE) return devices;
    SP_DEVINFO_DATA data = {};
    data.cbSize = sizeof data;
    for (DWORD i = 0; SetupDiEnumDeviceInfo(set, i, &data); ++i) {
        const TDeviceEntry entry(set, data);
        const auto device = std::ranges::find(devices, entry.PortName(), &TSerialDevice::Name);
        if (device != devices.end()) ReadDescription(*device, entry);
    }
    SetupDiDestroyDeviceInfoList(set);
    return devices;
}

QDateTime SystemDevicesChangeTime() {
    const TKey map = OpenPortMap();
    FILETIME time;
    if (!map || RegQueryInfoKeyW(map.get(), nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                 nullptr, nullptr, nullptr, nullptr, &time) != ERROR_SUCCESS) {
        return {};
    }
    const quint64 ticks = quint64{time.dwHighDateTime} << 32 | time.dwLowDateTime;
    return QDateTime::fromMSecsSinceEpoch(static_cast<qint64>(ticks / 10'000));
}

// --- An open device ---

namespace {

// An asynchronous read or write operation.
class TOperation {
public:
    explicit TOperation(HANDLE port) : port_(port) {
        overlapped_.hEvent = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    }
    ~TOperation() {
        if (isRunning_ && CancelIoEx(port_, &overlapped_)) {
            DWORD count = 0;
            // Waits for the end of the operation, because the system uses the buffer until then.
            GetOverlappedResult(port_, &overlapped_, &count, TRUE);
        }
        CloseHandle(overlapped_.hEvent);
    }
    TOperation(const TOperation&) = delete;

    HANDLE Event() const { return overlapped_.hEvent; }
    bool IsRunning() const { return isRunning_; }
    bool HasEnded() const { return HasOverlappedIoCompleted(&overlapped_); }

    template <class TFunction, class TBytes>
    bool Start(TFunction function, TBytes* bytes, qsizetype count) {
        isRunning_ = function(port_, bytes, static_cast<DWORD>(count), nullptr, &overlapped_) ||
                     GetLastError() == ERROR_IO_PENDING;
        return isRunning_;
    }
    // Returns the number of bytes transferred, or a negative number if the device has gone.
    qsizetype End(bool waits = false) {
        DWORD count = 0;
        isRunning_ = false;
        return GetOverlappedResult(port_, &overlapped_, &count, waits) ? qsizetype{count} : -1;
    }

private:
    const HANDLE port_;
    OVERLAPPED overlapped_ = {};
    bool isRunning_ = false;
};

class TWindowsLine final : public TSerialLine {
public:
    explicit TWindowsLine(HANDLE port)
        : port_(port),
          read_(port),
          write_(port),
          hasRead_(read_.Event()),
          hasWritten_(write_.Event()) {
        connect(&hasRead_, &QWinEventNotifier::activated, this, [this] { TakeRead(); });
        connect(&hasWritten_, &QWinEventNotifier::activated, this, [this] { TakeWritten(); });
    }
    ~TWindowsLine() override {
        hasRead_.setEnabled(false);
        hasWritten_.setEnabled(false);
        for (int waited = 0; write_.IsRunning() && waited < LastWriteTimeout; ++waited) {
            if (write_.HasEnded())
                TakeWritten();
            else
                Sleep(1);
        }
        // read_ and write_ are destroyed before port_, so no operation is running when the port is
        // closed.
    }

    bool Begin(int baudRate) {
        COMMTIMEOUTS none = {}; // no timeouts: a read ends when it has all requested bytes
        if (!SetState(baudRate) || !SetCommTimeouts(port_.get(), &none)) return false;
        PurgeComm(port_.get(), PURGE_RXCLEAR);
        return AwaitByte();
    }

    void SetBaudRate(int rate) override { SetState(rate); }

    void Write(const QByteArray& bytes) override {
        waiting_ += bytes;
        StartWrite();
    }

    QByteArray Read() override { return std::exchange(received_, {}); }

private:
    struct TClose {
        void operator()(HANDLE port) const { CloseHandle(port); }
    };

    bool SetState(int baudRate) {
        DCB state = {};
        state.DCBlength = sizeof state;
        if (!GetCommState(port_.get(), &state)) return false;
        state.BaudRate = static_cast<DWORD>(baudRate);
        state.ByteSize = 8;
        state.Parity = NOPARITY;
        state.StopBits = ONESTOPBIT;
        state.fBinary = TRUE;
        state.fParity = state.fNull = state.fErrorChar = state.fAbortOnError = FALSE;
        state.fOutX = state.fInX = state.fOutxCtsFlow = state.fOutxDsrFlow = FALSE;
        state.fDsrSensitivity = FALSE;
        state.fDtrControl = DTR_CONTROL_ENABLE; // some devices get their power from these lines
        state.fRtsControl = RTS_CONTROL_ENABLE;
        return SetCommState(port_.get(), &state);
    }

    // Starts reading one byte. When it has arrived, TakeRead also reads the bytes behind it.
    bool AwaitByte() { return read_.Start(ReadFile, &first_, 1); }

    void TakeRead() {
        if (!read_.IsRunning()) return;
        const qsizetype count = read_.End();
        if (count > 0) {
            received_ += first_;
            TakeWaiting();
            CallHandlerLater(&TSerialLine::OnData);
        }
        if (count < 0 || !AwaitByte()) CallHandlerLater(&TSerialLine::OnLost);
    }

    void TakeWaiting() {
        COMSTAT status = {};
        if (!ClearCommError(port_.get(), nullptr, &status) || status.cbInQue == 0) return;
        QByteArray bytes(status.cbInQue, Qt::Uninitialized);
        TOperation read(port_.get());
        if (read.Start(ReadFile, bytes.data(), bytes.size()))
            received_ += bytes.left(qMax(read.End(true), 0));
    }

    void TakeWritten() {
        if (!write_.IsRunning()) return;
        if (write_.End() < 0) {
            CallHandlerLater(&TSerialLine::OnLost);
        } else {
            StartWrite();
        }
    }

    void StartWrite() {
        if (write_.IsRunning() || waiting_.isEmpty()) return;
        writing_ = std::exchange(waiting_, {});
        if (!write_.Start(WriteFile, writing_.constData(), writing_.size())) {
            CallHandlerLater(&TSerialLine::OnLost);
        }
    }

    const std::unique_ptr<void, TClose> port_;
    char first_ = 0;
    QByteArray received_, waiting_, writing_;
    TOperation read_, write_;
    QWinEventNotifier hasRead_, hasWritten_;
};

} // namespace

std::unique_ptr<TSerialLine> OpenSerialLine(const QString& location, int baudRate) {
    const std::wstring name = LR"(\\.\)" + location.toStdWString();
    const HANDLE port = CreateFileW(name.c_str(), GENERIC_READ | GENERIC_WRITE, 0, nullptr,
                                    OPEN_EXISTING, FILE_FLAG_OVERLAPPED, nullptr);
    if (port == INVALID_HANDLE_VALUE) return nullptr;
    auto line = std::make_unique<TWindowsLine>(port);
    return line->Begin(baudRate) ? std::move(line) : nullptr;
}
