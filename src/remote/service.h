#pragma once

#include "base/callback.h"
#include "base/record.h"
#include "remote/fault.h"

enum CallOption {
    NoBusyMask = 1,     // runs in the background: no input mask
    WithoutSession = 2, // is sent even while the session is invalid
    FireAndForget = 4,  // sent and forgotten: no headers, no gate, no mask, no notice
    Writes = 8,         // changes something, whatever it's called: never sent again by itself
    ReadOnly = 16       // changes nothing, whatever it's called
};
Q_DECLARE_FLAGS(CallOptions, CallOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(CallOptions)

// The ids of a hotel group and a hotel, the first two arguments of most calls. Those of the logged-in hotel unless
// others are given.
struct HotelIds
{
    HotelIds();
    HotelIds(Num group, Num hotel)
        : group(group)
        , hotel(hotel)
    {}
    Num group, hotel;
};

// The same two where a method takes them as texts.
struct HotelIdTexts : HotelIds
{
    using HotelIds::HotelIds;
};

// A text that travels as null while it is unset. All others are empty then.
struct TextOrNull : QString
{
    using QString::QString;
    TextOrNull(const QString &text)
        : QString(text)
    {}
};

struct RemoteMethod
{
    const char *destination; // what follows a "|" is no part of the name
    const char *name;
    CallOptions options;
};

// An argument of a call where it lies in memory.
struct RemoteArgument
{
    enum Kind { Plain, Ids, IdTexts, MaybeNull };
    RemoteArgument() = default;
    template <class T>
    RemoteArgument(const T &value)
        : type(TypeOf<T>::get())
        , value(&value)
    {}
    RemoteArgument(const HotelIds &ids)
        : kind(Ids)
        , value(&ids)
    {}
    RemoteArgument(const HotelIdTexts &ids)
        : kind(IdTexts)
        , value(&ids)
    {}

    RemoteArgument(const TextOrNull &text)
        : kind(MaybeNull)
        , type(QMetaType::fromType<QString>())
        , value(static_cast<const QString *>(&text))
    {}

    Kind kind = Plain;
    QMetaType type;
    const void *value = nullptr;
};

struct RemoteCall
{
    QString destination;
    QString operation;
    CallOptions options;
    QVariantList arguments;
    QMetaType replyType; // none for an answer that is taken as it comes
    AnyCallback success;
    Callback<Fault> failure;
    QString endpoint; // the current server line's when empty
};

// The calls that leave while it lives, for who may have to send them once more as they were.
class CallRecorder
{
public:
    CallRecorder();
    ~CallRecorder();
    Q_DISABLE_COPY(CallRecorder)
    QList<RemoteCall> calls; // without their callbacks

private:
    CallRecorder *const outer;
};

// Holds the input mask up while a copy of it lives.
using BusyToken = std::shared_ptr<void>;

// What all remote calls share. Its one object announces faults and the input mask.
class Service : public QObject
{
    Q_OBJECT

public:
    static Service *dispatcher();

    // Answers and failures always arrive later, through the event loop.
    static void send(RemoteCall call);
    static void send(const RemoteMethod &method, const RemoteArgument *arguments, qsizetype count,
                     const QMetaType &answerType, const AnyCallback &success, const Callback<Fault> &failure,
                     const QString &endpoint);

    // While set, only forced calls are sent.
    static bool session_invalid;
    // Nobody works here any more.
    static void endSession();
    // Whoever works here is asked for the password, and then takes the session up again. Questions wait for that, so
    // that no screen stays empty; changes are refused.
    static void suspendSession();
    static void resumeSession();
    // When the workstation was locked; after half an hour of it every call fails as a lost session.
    static QDateTime lockTime;

    // Ends what belongs to a login: cookies, client ids, lock time and the answers still out. Their failure callbacks
    // hear of it.
    static void clearChannelSet();

    // With a function for who ends the waiting.
    [[nodiscard]] static BusyToken showBusy(const Callback<> &stopped = {});
    // Whether answers are out for which the user waits, and the end of that: such calls fail as if timed out.
    static bool hasAwaitedCalls();
    static void cancelAwaitedCalls();
    static int num();
    // A change that isn't awaited any longer may still be at work as long as its connection lives. At once where it's
    // gone.
    static void notifyWhenEnded(const QString &messageId, const Callback<> &ended);

    // Told by the session: the text of its compact record for the header "userDtoBytes", and its hotel's ids.
    static std::function<QString()> userHeaderText;
    static std::function<HotelIds()> hotelIds;

Q_SIGNALS:
    // Raised for every fault, before the caller's own callback; the alert is for callers without one.
    void serviceError(const Fault &fault, bool showAlert);
    void busyStarted();
    void busyEnded();
};
