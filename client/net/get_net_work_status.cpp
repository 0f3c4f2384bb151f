/*
 * Finds out how the device is connected and whether a host can be reached, and combines both into
 * one state from 1 to 5. GetNetConnectedState() looks at the network interfaces first, and pings
 * only if one of them is up. btnJudge_Click() turns the state into a text.
 */
#include "client/net/get_net_work_status.h"

#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/ip_icmp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <memory>

#include "client/core/for_scripts.h"
#include "client/net/net_manager.h"

static constexpr const char* wellKnownHost = "www.wikipedia.org";

// Returns the host of an address such as "http://host:8620/game".
static std::string hostName(const std::string& address) {
    const size_t begin = address.find("://");
    if (begin == address.npos) return {};
    const size_t end = address.find_first_of(":/?", begin + 3);
    return address.substr(begin + 3, end == address.npos ? end : end - begin - 3);
}

bool GetNetWorkStatus::PingNetAddress(const std::string& host) {
    // hostName() returns an empty text for an address without "://", so an empty host has to be
    // refused separately.
    if (host.empty() || (host != wellKnownHost && host != hostName(NetManager::inst().httpServerURL))) return false;
    addrinfo wanted{}, *found = nullptr;
    wanted.ai_family = AF_INET;
    if (getaddrinfo(host.c_str(), nullptr, &wanted, &found) != 0) return false;
    const std::unique_ptr<addrinfo, void (*)(addrinfo*)> address(found, freeaddrinfo);
    // With this kind of socket, Linux fills in the identifier and the checksum of the echo, and
    // delivers the answer without its IP header. That is why a bare icmphdr is enough in both
    // directions.
    const int socket = ::socket(AF_INET, SOCK_DGRAM, IPPROTO_ICMP);
    if (socket < 0) return false;
    // Without a time limit, recv() would wait forever for a silent host.
    const timeval patience{3, 0};
    setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    icmphdr echo{};
    echo.type = ICMP_ECHO;
    icmphdr answer{};
    const bool answered = sendto(socket, &echo, sizeof echo, 0, address->ai_addr, address->ai_addrlen) > 0 &&
                          recv(socket, &answer, sizeof answer, 0) >= static_cast<ssize_t>(sizeof answer) &&
                          answer.type == ICMP_ECHOREPLY;
    close(socket);
    return answered;
}

std::optional<int> GetNetWorkStatus::InternetGetConnectedState() {
    ifaddrs* found = nullptr;
    if (getifaddrs(&found) != 0) return std::nullopt;
    const std::unique_ptr<ifaddrs, void (*)(ifaddrs*)> all(found, freeifaddrs);
    int flags = 0;
    for (const ifaddrs* one = found; one; one = one->ifa_next) {
        constexpr unsigned up = IFF_UP | IFF_RUNNING;
        // An interface can be listed without an address, or with one that isn't an IP address.
        if (!one->ifa_addr || (one->ifa_addr->sa_family != AF_INET && one->ifa_addr->sa_family != AF_INET6)) continue;
        // The mask includes the loopback bit, so the comparison holds only if both bits of `up`
        // are set and that one isn't.
        if ((one->ifa_flags & (up | IFF_LOOPBACK)) != up) continue;
        flags |= one->ifa_flags & IFF_POINTOPOINT ? INTERNET_CONNECTION_MODEM : INTERNET_CONNECTION_LAN;
    }
    return flags == 0 ? std::nullopt : std::optional(flags);
}

int GetNetWorkStatus::GetNetConnectedState(const std::string& host) {
    const std::optional<int> flags = InternetGetConnectedState();
    if (!flags) return 1;
    const bool byModem = *flags & INTERNET_CONNECTION_MODEM;
    // If both kinds are up, the modem decides: flags of 3 give 2, or 4 without an answer.
    return (byModem ? 2 : 3) + (PingNetAddress(host) ? 0 : 2);
}

void GetNetWorkStatus::btnJudge_Click() {
    static const char* const verdicts[] = {"网络未连接", "采用调治解调器上网", "采用网卡上网",
                                           "采用调治解调器上网,但是联不通指定网络", "采用网卡上网,但是联不通指定网络"};
    const int state = GetNetConnectedState(wellKnownHost);
    if (text) text->setText(verdicts[state - 1]);
}

OFFER_VALUE(GetNetWorkStatus::INTERNET_CONNECTION_MODEM);
OFFER_VALUE(GetNetWorkStatus::INTERNET_CONNECTION_LAN);
OFFER_FIELD(GetNetWorkStatus::text);
OFFER(GetNetWorkStatus::InternetGetConnectedState);
OFFER(GetNetWorkStatus::PingNetAddress);
OFFER(GetNetWorkStatus::GetNetConnectedState);
OFFER(GetNetWorkStatus::btnJudge_Click);
static const auto& registered = ScriptedSingle<GetNetWorkStatus>::registered;
