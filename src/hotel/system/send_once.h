#pragma once

#include "base/reply.h"
#include "hotel/staff/session.h"
#include "remote/fault.h"

#include <QHash>

// For what must reach the server once, however often it is sent: a check-in, a payment. When an answer fails to come,
// or the same is sent again, the server is first asked whether it has it already.
template <class Answer>
class SendOnce
{
public:
    QString key; // the same for the same thing
    std::function<void(Reply<Answer> done, Reply<Fault> failed)> send;
    using Find = std::function<void(Reply<std::optional<Answer>> found, Reply<Fault> failed)>;
    Find find;
    // What may have been changed since it was sent first is brought to what arrived then.
    std::function<void(Answer arrived, Reply<Answer> done, Reply<Fault> failed)> change = {};

    // After a failure: nobody knows yet whether it arrived.
    bool isOpen() const { return sent().contains(key); }

    void operator()(const Reply<Answer> &done, const Reply<Fault> &failed) const
    {
        if (const auto findEarlier = sent().value(key))
            findEarlier({owner(),
                         [=, *this](const std::optional<Answer> &found) {
                             if (!found)
                                 sendNow(done, failed);
                             else if (change)
                                 change(*found, done, failed);
                             else
                                 done(*found);
                         }},
                        failed);
        else
            sendNow(done, failed);
    }

private:
    void sendNow(const Reply<Answer> &done, const Reply<Fault> &failed) const
    {
        sent().insert(key, find);
        send(done,
             {owner(), [=, *this](const Fault &fault) {
                  if (fault.kind == Fault::Refused || fault.kind == Fault::Business) {
                      sent().remove(key);
                      failed(fault);
                      return;
                  }
                  find({owner(), [=](const std::optional<Answer> &found) { found ? done(*found) : failed(fault); }},
                       {owner(), [=](const Fault &) { failed(fault); }});
              }});
    }

    static const QObject *owner() { return UserManager::whileLoggedIn(); }
    static QHash<QString, Find> &sent()
    {
        static QHash<QString, Find> keys;
        return keys;
    }
};
