#include <Quorvel/Platform/Network.h>

#include <algorithm>
#include <array>
#include <ifaddrs.h>
#include <memory>
#include <net/if_arp.h>
#include <netpacket/packet.h>

namespace Quorvel::Platform {

namespace {

constexpr std::size_t MAC_SIZE = 6;

/// The interface's Ethernet address, null when it has none.
sockaddr_ll const* ethernetAddress(ifaddrs const& interface)
{
    if (!interface.ifa_addr || interface.ifa_addr->sa_family != AF_PACKET)
        return nullptr;
    auto const* const address = reinterpret_cast<sockaddr_ll const*>(interface.ifa_addr);
    bool const usable =
        address->sll_hatype == ARPHRD_ETHER && address->sll_halen == MAC_SIZE &&
        std::any_of(address->sll_addr, address->sll_addr + MAC_SIZE, [](auto byte) { return byte != 0; });
    return usable ? address : nullptr;
}

} // namespace

std::vector<std::uint8_t> firstMACAddress()
{
    ifaddrs* interfaces = nullptr;
    if (::getifaddrs(&interfaces) != 0)
        return {};
    std::unique_ptr<ifaddrs, decltype(&::freeifaddrs)> const owner(interfaces, ::freeifaddrs);

    sockaddr_ll const* first = nullptr;
    for (ifaddrs const* interface = interfaces; interface; interface = interface->ifa_next) {
        auto const* const address = ethernetAddress(*interface);
        if (address && (!first || address->sll_ifindex < first->sll_ifindex))
            first = address;
    }
    if (!first)
        return {};
    return {first->sll_addr, first->sll_addr + MAC_SIZE};
}

std::uint8_t const* Network::macAddress()
{
    static std::array<std::uint8_t, MAC_SIZE> const address = [] {
        std::array<std::uint8_t, MAC_SIZE> bytes{};
        std::ranges::copy(firstMACAddress(), bytes.begin());
        return bytes;
    }();
    return address.data();
}

} // namespace Quorvel::Platform
