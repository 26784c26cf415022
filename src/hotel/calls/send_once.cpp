#include "hotel/calls/send_once.h"

void sendOnce(const Underway &request, const std::function<void(Reply<> done, Reply<Fault> failed)> &send,
              const std::function<void(const Underway &sent, Reply<bool> found, Reply<Fault> failed)> &find,
              const Reply<> &done, const Reply<Fault> &failed)
{
    auto *login = UserManager::whileLoggedIn();
    const auto sendIt = [=](const Reply<bool> &done, const Reply<Fault> &failed) {
        send({login, [done] { done(true); }}, failed);
    };
    const auto findIt = [=](const Underway &sent, const Reply<std::optional<bool>> &found, const Reply<Fault> &failed) {
        find(sent, {login, [found](bool isThere) { found(isThere ? std::optional(true) : std::nullopt); }}, failed);
    };
    SendOnce<bool>{.request = request, .send = sendIt, .find = findIt}({login, [done](bool) { done(); }}, failed);
}
