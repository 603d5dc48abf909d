#include "util/ping.h"

#include <netdb.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <memory>

#include "platform/system/clock.h"
#include "platform/system/network.h"

namespace {

// Where the fields of an echo message stand; only IPv4 requests carry the time.
constexpr std::size_t kType = 0, kChecksum = 2, kIdentifier = 4, kSequence = 6, kHeaderBytes = 8, kTimeStamp = 9;
constexpr std::size_t kPayloadBytes = 32;

struct Protocol {
  std::uint8_t number;
  std::uint8_t requestType;
  std::uint8_t replyType;
  std::uint8_t filler;
  std::size_t packetBytes;
};
constexpr Protocol kIcmpV4{IPPROTO_ICMP, 8, 0, '4', 45};
constexpr Protocol kIcmpV6{IPPROTO_ICMPV6, 128, 129, '6', 40};
const Protocol& protocolOf(bool isIpv6) { return isIpv6 ? kIcmpV6 : kIcmpV4; }

constexpr int kAttempts = 2;
constexpr std::chrono::seconds kWait{1};

template <class Number>
void storeLittleEndian(ZlPing::Packet& packet, std::size_t at, Number value) {
  for (std::size_t i = 0; i < sizeof value; ++i) packet[at + i] = static_cast<std::uint8_t>(value >> 8 * i);
}

EchoResult lastSocketError() { return echoResultOfError(windowsSocketError(errno)); }

// The first address of the host; Reply when there is one.
EchoResult resolve(const ZlString& host, ZlPing::Address& address) {
  addrinfo* found = nullptr;
  if (const int error = getaddrinfo(host.toAnsi().c_str(), nullptr, nullptr, &found))
    return echoResultOfError(windowsLookupError(error));
  const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> first(found, freeaddrinfo);
  if (first->ai_family != AF_INET && first->ai_family != AF_INET6) return EchoResult::OtherFailure;
  std::memcpy(&address, first->ai_addr, std::min<std::size_t>(first->ai_addrlen, sizeof address));
  return EchoResult::Reply;
}

// Connecting a datagram socket sends nothing, but makes the system choose the route.
std::optional<in6_addr> sourceAddressFor(ZlPing::Address destination) {
  const int socket = ::socket(AF_INET6, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  if (socket < 0) return std::nullopt;
  destination.v6.sin6_port = htons(7);  // any but 0
  ZlPing::Address source{};
  socklen_t length = sizeof source;
  const bool isFound =
      ::connect(socket, &destination.any, sizeof destination.v6) == 0 && getsockname(socket, &source.any, &length) == 0;
  ::close(socket);
  return isFound ? std::optional(source.v6.sin6_addr) : std::nullopt;
}

}  // namespace

EchoResult echoResultOfError(std::uint32_t systemError) {
  constexpr std::uint32_t kFirstResult = 7;
  static constexpr std::array<std::uint32_t, 30> kErrors = {
      10093, 10050, 11001, 11002, 11003, 11004, 10036, 10014, 10004, 10013,  // 7 to 16
      10022, 10052, 10055, 10057, 10038, 10045, 10058, 10035, 10040, 10065,  // 17 to 26
      10053, 10054, 10049, 10047, 10039, 10051, 10060, 8,     10109, 10044,  // 27 to 36
  };
  const auto found = std::ranges::find(kErrors, systemError);
  if (found == kErrors.end()) return EchoResult::OtherFailure;
  return static_cast<EchoResult>(kFirstResult + (found - kErrors.begin()));
}

EchoResult ZlPing::echo(const ZlString& host) {
  if (probe()) return static_cast<EchoResult>(probe()(host.text()));
  Address address{};
  if (const EchoResult result = resolve(host, address); result != EchoResult::Reply) return result;
  setIpv6(address.any.sa_family == AF_INET6);

  m_socket = ::socket(address.any.sa_family, SOCK_RAW | SOCK_CLOEXEC, protocolOf(m_isIpv6).number);
  if (m_socket < 0) {  // ordinary users are refused here already
    return lastSocketError() == EchoResult::NoPermission ? EchoResult::NoPermission : EchoResult::NoSocket;
  }
  const EchoResult result = exchange(address);
  closeSocket();
  return result;
}

EchoResult ZlPing::exchange(const Address& address) {
  Packet packet;
  fillPacket(packet);
  for (int attempt = 0; attempt < kAttempts; ++attempt) {
    if (!stampPacket(packet, address)) return EchoResult::NoSourceAddress;
    // Any other failure to send shows as a reply that does not come.
    if (send(packet, address) == EchoResult::NoPermission) return EchoResult::NoPermission;
    if (const EchoResult result = awaitReply(packet); result != EchoResult::NoReply) return result;
  }
  return EchoResult::NoReply;
}

void ZlPing::fillPacket(Packet& packet) const {
  const Protocol& protocol = protocolOf(m_isIpv6);
  packet.assign(protocol.packetBytes - kPayloadBytes, 0);
  packet.resize(protocol.packetBytes, protocol.filler);
  packet[kType] = protocol.requestType;
  storeLittleEndian(packet, kIdentifier, static_cast<std::uint16_t>(getpid()));
  if (!m_isIpv6) storeLittleEndian(packet, kTimeStamp, tickCount());
}

bool ZlPing::stampPacket(Packet& packet, const Address& address) const {
  storeLittleEndian(packet, kSequence, static_cast<std::uint16_t>(tickCount()));
  storeLittleEndian(packet, kChecksum, std::uint16_t{0});
  const std::optional<std::uint16_t> sum = m_isIpv6 ? checksumV6(packet, address) : checksum(packet);
  if (sum) storeLittleEndian(packet, kChecksum, *sum);
  return sum.has_value();
}

std::uint16_t ZlPing::checksum(std::span<const std::uint8_t> bytes) {
  std::uint64_t sum = 0;
  for (std::size_t i = 0; i < bytes.size(); ++i) sum += i % 2 ? bytes[i] << 8 : bytes[i];
  while (sum >> 16) sum = (sum & 0xFFFF) + (sum >> 16);
  return static_cast<std::uint16_t>(~sum);
}

std::optional<std::uint16_t> ZlPing::checksumV6(const Packet& packet, const Address& destination) {
  const std::optional<in6_addr> source = sourceAddressFor(destination);
  if (!source) return std::nullopt;
  const std::uint8_t lengthAndProtocol[] = {0, 0, 0, static_cast<std::uint8_t>(packet.size()), 0, 0, 0, kIcmpV6.number};
  using Piece = std::span<const std::uint8_t>;
  Packet covered;
  for (Piece piece :
       {Piece(source->s6_addr), Piece(destination.v6.sin6_addr.s6_addr), Piece(lengthAndProtocol), Piece(packet)})
    covered.insert(covered.end(), piece.begin(), piece.end());
  return checksum(covered);
}

EchoResult ZlPing::send(const Packet& packet, const Address& address) const {
  const socklen_t length = m_isIpv6 ? sizeof address.v6 : sizeof address.v4;
  const bool isSent = sendto(m_socket, packet.data(), packet.size(), 0, &address.any, length) >= 0;
  return isSent ? EchoResult::Reply : lastSocketError();
}

EchoResult ZlPing::awaitReply(const Packet& request) const {
  using Clock = std::chrono::steady_clock;
  for (const Clock::time_point end = Clock::now() + kWait;;) {
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count();
    pollfd waited{m_socket, POLLIN, 0};
    const int ready = left > 0 ? poll(&waited, 1, static_cast<int>(left)) : 0;
    if (ready == 0) return EchoResult::NoReply;
    if (ready < 0 && errno == EINTR) continue;  // a signal for the host
    if (ready < 0) return EchoResult::WaitFailed;
    std::array<std::uint8_t, 321> received;
    const ssize_t length = recv(m_socket, received.data(), received.size(), MSG_DONTWAIT);
    if (length < 0) return EchoResult::ReceiveFailed;
    if (isReplyTo(request, std::span(received).first(static_cast<std::size_t>(length)))) return EchoResult::Reply;
  }
}

bool ZlPing::isReplyTo(const Packet& request, std::span<const std::uint8_t> received) const {
  // Only IPv4 packets come with their IP header, whose first byte tells its length.
  const std::size_t start = m_isIpv6 || received.empty() ? 0 : 4 * (received[0] & 0xFu);
  if (received.size() < start + kHeaderBytes) return false;
  const std::span<const std::uint8_t> message = received.subspan(start);
  return message[kType] == protocolOf(m_isIpv6).replyType &&
         std::equal(request.begin() + kIdentifier, request.begin() + kHeaderBytes, message.begin() + kIdentifier);
}

void ZlPing::closeSocket() {
  if (m_socket >= 0) ::close(m_socket);
  m_socket = -1;
}
