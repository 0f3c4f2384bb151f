#include "client/net/get_net_work_status.h"

#include <netdb.h>
#include <netinet/ip_icmp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <memory>
#include <stdexcept>

#include "engine/script/operation.h"

bool GetNetWorkStatus::PingNetAddress(const std::string& host) {
    addrinfo wanted{}, *found = nullptr;
    wanted.ai_family = AF_INET;
    if (getaddrinfo(host.c_str(), nullptr, &wanted, &found) != 0) return false;
    const std::unique_ptr<addrinfo, void (*)(addrinfo*)> address(found, freeaddrinfo);
    const int socket = ::socket(AF_INET, SOCK_DGRAM, IPPROTO_ICMP);
    if (socket < 0) return false;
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

int GetNetWorkStatus::GetNetConnectedState(const std::string&) {
    throw std::runtime_error("this system doesn't tell how it is connected");
}

OFFER(GetNetWorkStatus::PingNetAddress);
OFFER(GetNetWorkStatus::GetNetConnectedState);
