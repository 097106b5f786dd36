/*
 * Carries bytes between the program and the session server over plain TCP or TLS. Read first
 * writes what is pending, then reads, and sleeps in Wait only if nothing had arrived; Send just
 * fills `outbox` and signals an event that ends that sleep. From `outbox` text moves to `sending`,
 * then slice by slice to `wire`, then to the socket. The mutex guards `outbox` alone, so the other
 * state belongs to the thread that opens and reads.
 */
#include "common/connection/ConnectionData.h"

#include "common/connection/CertificateCheck.h"
#include "common/connection/ConnectionSettings.h"
#include "common/connection/ZlibStreams.h"
#include "common/foundations/AppPaths.h"
#include "common/foundations/TlsStream.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>

namespace
{
using namespace std::chrono_literals;

constexpr auto handshakeLimit = 10s;
/// Without a sign that the other side takes what is sent. Shorter gaps of a network are lived through.
constexpr auto stallLimit = 60s;
/// What a socket that is ready for writing takes without waiting.
constexpr size_t writeSize = 8 * 1024;
constexpr size_t sliceSize = 64 * 1024;

void ApplyMask(std::string& data, unsigned char mask)
{
    // XOR with 0 changes no byte, so a mask of 0 skips the loop.
    if (mask)
        for (char& c : data)
            c = static_cast<char>(c ^ mask);
}
} // namespace

ConnectionData::ConnectionData() : wakeUp(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {}

ConnectionData::~ConnectionData()
{
    if (wakeUp >= 0)
        close(wakeUp);
}

std::string ConnectionData::Open(TcpStream stream, const ConnectionSettings& settings)
{
    // The number is kept because the stream moves into `plain` or `tls`, while the polls still
    // need its socket.
    socket = stream.GetSocket();
    const int silence = static_cast<int>(std::chrono::milliseconds(stallLimit).count());
    // TCP_USER_TIMEOUT counts milliseconds, so 60 s is passed as 60000; the kernel then drops a
    // connection whose sent data stays unacknowledged that long.
    setsockopt(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &silence, sizeof silence);
    if (!settings.useTls) {
        plain = std::move(stream);
        mask = settings.compressionMask;
        return "";
    }
    const std::string host = settings.GetLoginServerHost();
    TlsCheck check;
    check.cipherList = "AES256+aRSA:AES256+aECDH:AES256+aECDSA";
    if (settings.checkDomainCertificate)
        check.caFile = GetCaCertificatePath(settings.caFile);
    tls = std::make_unique<TlsStream>();
    if (std::string failure = tls->Open(std::move(stream), host, check, handshakeLimit); !failure.empty())
        return failure;
    const int result = settings.checkDomainCertificate ? CheckTlsServer(host, tls->GetSsl()) : 0;
    if (result != CertificateMatches)
        return "the certificate is not that of " + host + " (" + std::to_string(result) + ")";
    return "";
}

ReadState ConnectionData::Read(std::string& received, std::chrono::milliseconds limit)
{
    // What the server said last counts even when it takes nothing more.
    bool writing = WriteSome();
    ReadState state = ReadSome(received);
    if (state == ReadState::Idle && writing) {
        Wait(limit);
        writing = WriteSome();
        state = ReadSome(received);
    }
    // Arrived data is returned even if writing has failed; the failure shows in a Read that finds
    // nothing more.
    return state == ReadState::Idle && !writing ? ReadState::Failed : state;
}

ReadState ConnectionData::ReadSome(std::string& received)
{
    char buffer[16 * 1024];
    size_t count = 0;
    const ReadState state =
        tls ? tls->Read(buffer, sizeof buffer, count, 0us) : plain.Read(buffer, sizeof buffer, count, 0us);
    if (state != ReadState::Data)
        return state;
    if (!compression) {
        received.append(buffer, count);
        return state;
    }
    std::string compressed(buffer, count);
    ApplyMask(compressed, mask);
    return compression->Inflate(compressed, received) ? state : ReadState::Failed;
}

void ConnectionData::Wait(std::chrono::milliseconds limit)
{
    const bool unsent = HasUnsentData();
    // POLLOUT is asked for only with unsent data, as a writable socket would otherwise end the
    // poll at once.
    pollfd events[] = {{socket, static_cast<short>(unsent ? POLLIN | POLLOUT : POLLIN), 0},
                       {wakeUp, POLLIN, 0}};
    if (unsent)
        limit = std::min<std::chrono::milliseconds>(limit, 1s); // to see when the other side reads no more
    // poll takes a negative time as no limit, so it becomes 0.
    poll(events, 2, static_cast<int>(std::max<int64_t>(limit.count(), 0)));
    eventfd_t count;
    // Reading resets the counter, so several calls of Wake end one wait; left unread, it would end
    // each later one at once.
    if (events[1].revents)
        eventfd_read(wakeUp, &count);
}

void ConnectionData::StartCompression()
{
    compression = std::make_unique<ZlibStreams>();
}

bool ConnectionData::HasUnsentData() const
{
    const std::lock_guard lock(mutex);
    return written < wire.size() || taken < sending.size() || !outbox.empty();
}

void ConnectionData::Send(std::string_view text)
{
    {
        const std::lock_guard lock(mutex);
        outbox += text;
    }
    Wake();
}

void ConnectionData::Wake()
{
    eventfd_write(wakeUp, 1);
}

bool ConnectionData::WriteSome()
{
    const auto now = std::chrono::steady_clock::now();
    // With nothing pending the stall clock starts afresh, so quiet time is not counted.
    if (written == wire.size())
        lastProgress = now;
    // What arrives gets its turn after each slice.
    for (size_t total = 0; total < sliceSize && (written < wire.size() || TakeSlice());) {
        // A full socket is no failure until 60 s have gone by without progress: after 20 s this
        // gives true, after 61 s false.
        if (!IsWritable())
            return now - lastProgress < stallLimit;
        const size_t size = std::min(wire.size() - written, writeSize);
        const char* data = wire.data() + written;
        if (!(tls ? tls->WriteAll(data, size, stallLimit) : plain.WriteAll(data, size, stallLimit)))
            return false;
        written += size;
        total += size;
        lastProgress = now;
    }
    return true;
}

bool ConnectionData::TakeSlice()
{
    wire.clear();
    written = 0;
    // New text is fetched only when the old is used up, which keeps the order of sending. 150000
    // bytes are cut into slices of 65536, 65536 and 18928.
    if (taken == sending.size()) {
        sending.clear();
        taken = 0;
        const std::lock_guard lock(mutex);
        sending.swap(outbox);
    }
    if (sending.empty())
        return false;
    std::string slice = sending.substr(taken, sliceSize);
    taken += slice.size();
    if (!compression) {
        wire = std::move(slice);
        return true;
    }
    ApplyMask(slice, mask);
    compression->Deflate(slice, taken == sending.size(), wire);
    return true;
}

bool ConnectionData::IsWritable() const
{
    pollfd event = {socket, POLLOUT, 0};
    return poll(&event, 1, 0) > 0;
}
