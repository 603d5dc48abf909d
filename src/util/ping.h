// Asks a computer for an ICMP echo, over a raw socket of IPv4 or IPv6.
#pragma once

#include <netinet/in.h>

#include <optional>
#include <span>
#include <vector>

#include "util/zl_string.h"

// The values from 7 on stand for errors of name lookup and sending; see the table in ping.cpp.
enum class EchoResult : std::uint32_t {
  Reply = 0,
  OtherFailure = 1,
  NoSocket = 2,
  WaitFailed = 3,
  NoReply = 4,
  NoSourceAddress = 5,
  ReceiveFailed = 6,
  NoPermission = 16,
};
EchoResult echoResultOfError(std::uint32_t systemError);

class ZlPing {
 public:
  using Packet = std::vector<std::uint8_t>;
  union Address {
    sockaddr any;
    sockaddr_in v4;
    sockaddr_in6 v6;
  };

  ZlPing() = default;
  ZlPing(const ZlPing&) = delete;
  ZlPing& operator=(const ZlPing&) = delete;
  ~ZlPing() { closeSocket(); }

  // Takes the name lookup and at most two waits of a second.
  EchoResult echo(const ZlString& host);

  void setIpv6(bool isIpv6) { m_isIpv6 = isIpv6; }
  void fillPacket(Packet& packet) const;  // sequence and checksum are 0
  static std::uint16_t checksum(std::span<const std::uint8_t> bytes);
  // It covers both addresses too. Nothing when no address of this computer leads to the destination.
  static std::optional<std::uint16_t> checksumV6(const Packet& packet, const Address& destination);
  // A raw socket receives every ICMP packet of the machine, the answers to other programs too.
  bool isReplyTo(const Packet& request, std::span<const std::uint8_t> received) const;

 private:
  EchoResult exchange(const Address& address);
  bool stampPacket(Packet& packet, const Address& address) const;
  EchoResult send(const Packet& packet, const Address& address) const;  // Reply: it went out
  EchoResult awaitReply(const Packet& request) const;
  void closeSocket();

  bool m_isIpv6 = false;
  int m_socket = -1;
};
