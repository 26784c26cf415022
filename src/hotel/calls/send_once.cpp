#include "hotel/calls/send_once.h"

static void sendIt(SendOnce<bool> once, const SendChange &send, const Reply<> &done, const Reply<Fault> &failed)
{
    auto *login = UserManager::whileLoggedIn();
    once.send = [=](const Reply<bool> &done, const Reply<Fault> &failed) {
        send({login, [done] { done(true); }}, failed);
    };
    once({login, [done](bool) { done(); }}, failed);
}

void sendOnce(const Underway &request, const SendChange &send,
              const std::function<void(const Underway &sent, Reply<bool> found, Reply<Fault> failed)> &find,
              const Reply<> &done, const Reply<Fault> &failed)
{
    const auto findIt = [=](const Underway &sent, const Reply<std::optional<bool>> &found, const Reply<Fault> &failed) {
        const auto tell = [found](bool isThere) { found(isThere ? std::optional(true) : std::nullopt); };
        find(sent, {UserManager::whileLoggedIn(), tell}, failed);
    };
    sendIt({.request = request, .find = findIt}, send, done, failed);
}

void sendNewOnce(const Underway &request, const SendChange &send, const Alike &alike, const Reply<> &done,
                 const Reply<Fault> &failed)
{
    sendIt({.request = request, .alike = alike}, send, done, failed);
}
