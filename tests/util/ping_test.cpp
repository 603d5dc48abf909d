// The only tests that use a network, and only the loopback.
#include "util/ping.h"

#include <unistd.h>

#include "platform/system/clock.h"
#include "platform/system/network.h"
#include "tests/support/host_fixture.h"
#include "util/path_caches.h"

namespace {

struct Ping : HostFixture {
  Ping() { setProbe(nullptr); }
};

// Raw sockets need special rights on most systems, so the only way to know is to open one. It is
// closed at once.
bool hasRawSockets(int family) {
  const int socket = ::socket(family, SOCK_RAW, family == AF_INET ? int{IPPROTO_ICMP} : int{IPPROTO_ICMPV6});
  return socket >= 0 && ::close(socket) == 0;
}

ZlPing::Address loopbackV6() {
  ZlPing::Address address{.v6 = {}};
  address.v6.sin6_family = AF_INET6;
  address.v6.sin6_addr = in6addr_loopback;
  return address;
}

// The system answers only a request with the right checksum, and hands the socket the request itself first.
TEST_F(Ping, TheLoopbackAnswers) {
  if (!hasRawSockets(AF_INET)) GTEST_SKIP() << "no right to raw sockets";
  EXPECT_EQ(ZlPing().echo(L"127.0.0.1"), EchoResult::Reply);
}

TEST_F(Ping, TheLoopbackOfIpv6Answers) {
  // The packet is all zeros, so the sum comes from the addresses, length and protocol alone. No
  // sum is taken to mean no IPv6.
  const std::optional<std::uint16_t> sum = ZlPing::checksumV6(ZlPing::Packet(40), loopbackV6());
  if (!sum || !hasRawSockets(AF_INET6)) GTEST_SKIP() << "no IPv6, or no right to raw sockets";
  // Words are read with the low byte first, so 40 counts as 0x2800. The four add up to 0x6400,
  // whose complement is 0x9BFF.
  EXPECT_EQ(sum, 0xFFFF - (0x0100 + 0x0100 + 0x2800 + 0x3A00));  // ::1 twice, length 40, protocol 58
  EXPECT_EQ(ZlPing().echo(L"::1"), EchoResult::Reply);
}

TEST_F(Ping, WithoutRightsEveryComputerCountsAsReachable) {
  // Runs in the child process of the exit test, so giving up root does not touch the other tests.
  // Exit code 1 means that rights could not be dropped or the computer counted as unreachable; 16
  // is the result of echo itself.
  const auto asNobody = [] {
    if (getuid() == 0 && setuid(65534) != 0) _exit(1);
    _exit(isComputerReachable(L"127.0.0.1") ? static_cast<int>(ZlPing().echo(L"127.0.0.1")) : 1);
  };
  EXPECT_EXIT(asNobody(), testing::ExitedWithCode(16), "");
}

TEST_F(Ping, RequestsCarryProcessTimeAndFiller) {
  // Four different bytes show the order in the packet: 1, 2, 3, 4, lowest first.
  setTickCount(0x04030201);
  const auto low = static_cast<std::uint8_t>(getpid()), high = static_cast<std::uint8_t>(getpid() >> 8);
  ZlPing ping;
  ZlPing::Packet packet, wanted = {8, 0, 0, 0, low, high, 0, 0, 0, 1, 2, 3, 4};
  wanted.resize(45, '4');
  ping.fillPacket(packet);
  EXPECT_EQ(packet, wanted);

  wanted = {128, 0, 0, 0, low, high, 0, 0};
  wanted.resize(40, '6');
  // The same packet is filled again, so the 45 bytes of the first request must give way to 40,
  // without a time.
  ping.setIpv6(true);
  ping.fillPacket(packet);
  EXPECT_EQ(packet, wanted);
}

TEST_F(Ping, OnlyTheReplyToTheRequestCounts) {
  const ZlPing::Packet request = {8, 0, 0, 0, 1, 2, 3, 4};
  // The low half of the first byte gives the header length in words of four bytes: 5 puts the
  // message at byte 20, 6 at byte 24.
  const auto behindIpHeader = [](std::uint8_t words, ZlPing::Packet message) {
    message.insert(message.begin(), 4 * words, 0);
    message[0] = 0x40 | words;
    return message;
  };
  // Type and bytes 4 to 7 decide. Bytes 2 and 3 hold 9, 9 instead of the request's 0, 0 and must
  // not matter.
  const struct {
    const char* what;
    ZlPing::Packet received;
    bool isReply;
    bool isIpv6 = false;
  } kCases[] = {
      {"the reply", behindIpHeader(5, {0, 0, 9, 9, 1, 2, 3, 4}), true},
      {"the reply behind IP options", behindIpHeader(6, {0, 0, 9, 9, 1, 2, 3, 4}), true},
      {"the request", behindIpHeader(5, request), false},
      {"another program's", behindIpHeader(5, {0, 0, 9, 9, 7, 2, 3, 4}), false},
      {"another request's", behindIpHeader(5, {0, 0, 9, 9, 1, 2, 3, 7}), false},
      {"cut short", behindIpHeader(5, {0, 0, 9, 9, 1, 2, 3}), false},
      {"nothing", {}, false},
      {"the IPv6 reply", {129, 0, 9, 9, 1, 2, 3, 4}, true, true},
      {"the IPv6 request", {128, 0, 9, 9, 1, 2, 3, 4}, false, true},
  };
  for (const auto& row : kCases) {
    ZlPing ping;
    ping.setIpv6(row.isIpv6);
    EXPECT_EQ(ping.isReplyTo(request, row.received), row.isReply) << row.what;
  }
}

TEST_F(Ping, ErrorsOfTheSystemHaveTheirCodes) {
  for (const auto& [error, code] : {std::pair{10093u, 7u}, {11001, 9}, {10013, 16}, {10065, 26}, {10044, 36}, {0, 1}})
    EXPECT_EQ(static_cast<std::uint32_t>(echoResultOfError(error)), code) << error;
}

}  // namespace
