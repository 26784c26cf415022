#include "hotel/calls/send_once.h"

static void sendIt(SendOnce<bool> once, const SendChange &send, const Reply<> &done, const Reply<Fault> &failed)
{
    auto *login = UserManager::whileLoggedIn();
    once.send = [=](const Reply<bool> &done, const Reply<Fault> &failed) {
        send({login, [done] { done(true); }}, failed);
    };
    once({login, [done](bool) { done(); }}, failed);
}

SendOnce<bool> foundBy(const FindChange &find)
{
    return {.find = [=](const Underway &sent, const Reply<std::optional<bool>> &found, const Reply<Fault> &failed) {
        const auto tell = [found](bool isThere) { found(isThere ? std::optional(true) : std::nullopt); };
        find(sent, {UserManager::whileLoggedIn(), tell}, failed);
    }};
}

void sendOnce(const Underway &request, const SendChange &send, const FindChange &find, const Reply<> &done,
              const Reply<Fault> &failed)
{
    auto once = foundBy(find);
    once.request = request;
    sendIt(once, send, done, failed);
}

void sendNewOnce(const Underway &request, const SendChange &send, const Alike &alike, const Reply<> &done,
                 const Reply<Fault> &failed)
{
    sendIt({.request = request, .alike = alike}, send, done, failed);
}

QList<const LostKind *> &LostKind::all()
{
    static QList<const LostKind *> kinds;
    return kinds;
}

const LostKind *LostKind::of(const Underway &lost)
{
    const auto kind =
        std::ranges::find_if(all(), [&](const LostKind *kind) { return lost.subject.startsWith(kind->subject); });
    return kind == all().end() ? nullptr : *kind;
}
