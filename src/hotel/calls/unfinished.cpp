#include "hotel/calls/unfinished.h"

#include "hotel/calls/underway.h"
#include "hotel/staff/session.h"

#include <QTimer>

struct Unfinished::Place
{
    const char *kind;
    QString owner, key;
    int version; // none where nothing is kept
    std::shared_ptr<Kept::Claim> claimed{};
};

Unfinished::Unfinished(const char *kind, const QString &key)
    : place(new Place{kind, keptHere(kind), key, Kept::versions(keptHere(kind)).value(key)})
{}

QList<Unfinished> Unfinished::all(const char *kind)
{
    QList<Unfinished> all;
    for (const auto &key : Kept::versions(keptHere(kind)).keys())
        all << Unfinished(kind, key);
    // What can't be read stays where it is.
    all.removeIf([](const Unfinished &one) { return !one.what().isValid(); });
    std::ranges::sort(all, {}, [](const Unfinished &one) { return one.place->version; });
    return all;
}

QVariant Unfinished::what() const { return Kept::get(place->owner, place->key); }

void Unfinished::keep(const QVariant &what) const
{
    Kept::keep(place->owner, place->key, what);
    place->version = Kept::versions(place->owner).value(place->key);
}

void Unfinished::done() const
{
    letGo();
    if (isOpen())
        Kept::forget(place->owner, place->key);
}

bool Unfinished::isOpen() const
{
    return place->version && Kept::versions(place->owner).value(place->key) == place->version;
}

bool Unfinished::isHere() const { return place->owner == keptHere(place->kind); }

bool Unfinished::claim() const { return place->claimed || (place->claimed = Kept::claim(place->owner, place->key)); }

void Unfinished::letGo() const { place->claimed.reset(); }

void Unfinished::attempt(const Work &work) const
{
    if (!isOpen() || !isHere())
        return;
    claim() ? work() : later([=, *this] { attempt(work); });
}

void Unfinished::later(const Work &work) { QTimer::singleShot(retryAfter, UserManager::whileLoggedIn(), work); }
