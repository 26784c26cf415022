#pragma once

#include "base/callback.h"
#include "base/record.h"
#include "remote/fault.h"

enum CallOption {
    NoBusyMask = 1,     // doesn't block the window while waiting for the reply
    WithoutSession = 2, // is sent even if the session is invalid
    FireAndForget = 4,  // ignores the session and all errors, and doesn't block the window
    Writes = 8,         // changes data, although the method's name sounds as if it only read data
    ReadOnly = 16       // only reads data, although the method's name sounds as if it changed data
};
Q_DECLARE_FLAGS(CallOptions, CallOption)
Q_DECLARE_OPERATORS_FOR_FLAGS(CallOptions)

// The ids of a hotel group and a hotel, by default of the hotel where the user is logged in. Most remote methods need
// them, and `Remote` adds them to the call.
struct HotelIds
{
    HotelIds();
    constexpr HotelIds(Num group, Num hotel)
        : group(group)
        , hotel(hotel)
    {}
    Num group, hotel;
};

// The same ids for methods that expect them as texts instead of numbers.
struct HotelIdTexts : HotelIds
{};

// Two nulls in place of the ids, for methods that find the ids in another argument.
struct NullHotelIds : HotelIds
{};

// A text argument that can be null. For an argument of type QString, an empty text is sent instead of null.
struct TextOrNull : QString
{
    using QString::QString;
    TextOrNull(const QString &text)
        : QString(text)
    {}
};

struct RemoteMethod
{
    const char *destination; // the server's service; the part from "|" on is ignored: "superFileFacadeService|group"
    const char *name;
    CallOptions options;
};

// Refers to an argument without copying it.
struct RemoteArgument
{
    enum Kind { PlainValue, GroupAndHotelIds, GroupAndHotelIdTexts, NullGroupAndHotelIds, MaybeNull };
    RemoteArgument() = default;
    template <class T>
    RemoteArgument(const T &value)
        : type(MetaTypeOf<T>::get())
        , value(&value)
    {}
    RemoteArgument(const HotelIds &ids)
        : kind(GroupAndHotelIds)
        , value(&ids)
    {}
    RemoteArgument(const HotelIdTexts &ids)
        : kind(GroupAndHotelIdTexts)
        , value(&ids)
    {}
    RemoteArgument(const NullHotelIds &)
        : kind(NullGroupAndHotelIds)
    {}
    RemoteArgument(const TextOrNull &text)
        : kind(MaybeNull)
        , type(QMetaType::fromType<QString>())
        , value(static_cast<const QString *>(&text))
    {}

    Kind kind = PlainValue;
    QMetaType type;
    const void *value = nullptr;
};

struct RemoteCall
{
    QString destination;
    QString operation;
    CallOptions options;
    QVariantList arguments;
    QMetaType replyType; // invalid if the reply may have any type
    CallbackBase successCallback;
    Callback<Fault> failureCallback;
    QString endpoint; // if empty, the URL of the current server line is used
};

// Records all remote calls that are sent while this object exists, so that they can be sent again unchanged.
class RepeatableCallRecorder
{
public:
    RepeatableCallRecorder();
    ~RepeatableCallRecorder();
    Q_DISABLE_COPY(RepeatableCallRecorder)
    QList<RemoteCall> calls; // without their callbacks

private:
    RepeatableCallRecorder *const outer;
};

// The window stays blocked by the busy mask until all copies of the token are destroyed.
using WindowBlockingToken = std::shared_ptr<void>;

// Sends all remote calls. Its only instance emits the signals.
class Service : public QObject
{
    Q_OBJECT

public:
    static Service *dispatcher();

    // The callbacks are never called before send() returns.
    static void send(RemoteCall call);
    static void send(const RemoteMethod &method, std::initializer_list<RemoteArgument> arguments,
                     const QMetaType &replyType, const CallbackBase &success, const Callback<Fault> &failure,
                     const QString &endpoint);

    // While this is true, only calls with the option WithoutSession or FireAndForget are sent.
    static bool session_invalid;
    // Must be called after a logout. Queued calls fail: see handleSessionLost().
    static void handleLogout();
    // Must be called when the session is lost. Until the user has entered the password again, calls that only read data
    // are queued, so that no screen stays empty. All other calls fail.
    static void handleSessionLost();
    // Sends the queued calls.
    static void handleSessionRestored();
    // The time when the user locked the workstation. Half an hour later, all calls fail as if the session had been
    // lost.
    static QDateTime lockTime;

    // Clears the cookies, client ids and lock time of the current login. Pending calls of this login fail.
    static void clearChannelSet();

    // Blocks the window with the busy mask. `cancelled` is called if the user cancels the wait.
    [[nodiscard]] static WindowBlockingToken createWindowBlockingToken(const Callback<> &cancelled = {});
    // Whether the user can cancel a call or another task that blocks the window.
    static bool hasBlockingCalls();
    // Makes the calls that block the window fail, as if they had timed out. For other tasks, calls `cancelled`.
    static void cancelBlockingCalls();
    // Returns the number of tokens that block the window.
    static int num();
    // Calls `ended` when the connection of a cancelled call is closed. Until then, the server may still execute the
    // call.
    static void notifyWhenCancelledCallEnds(const QString &messageId, const Callback<> &ended);

    // These functions are set by the login session (hotel/staff/session.cpp). They return the user's data for the
    // header "userDtoBytes", and the ids of the hotel.
    static std::function<QString()> userHeaderValueProvider;
    static std::function<HotelIds()> hotelIdsProvider;

Q_SIGNALS:
    // Emitted for every fault, before the caller's failure callback. `showAlert` is true if there is no such callback,
    // so the user must be informed.
    void remoteCallFailed(const Fault &fault, bool showAlert);
    void windowBlocked();
    void windowUnblocked();
};
