#pragma once

#include "hotel_database.h"
#include "remote/service.h"

// What the hotel says when it will not do something. The client shows it as the hotel's own message.
struct CallRejected
{
    QString text;
};

// Somebody who is logged in at a workstation.
struct Session
{
    QString userCode;
    // Taken up again after it was lost, and closed to everything until the password comes.
    bool isLocked = false;
    int shift = 1;
};

class PracticeHotel;

// One remote call as it reaches the hotel.
struct Call
{
    PracticeHotel &hotel;
    HotelDatabase &store;
    QString locale;
    QByteArray sessionId = {}; // its cookie
    // Nobody before the login.
    Session *session = nullptr;
    QVariantList arguments = {};

    QString localized(const char *chinese, const char *english) const
    {
        return QString::fromUtf8(locale.startsWith("zh") && !useEnglishNames ? chinese : english);
    }
};

// What answers a remote method, as a function that names the types it takes:
//     [](Call &call, Num group, Num hotel, const FMasterDto &stay) { return ...; }
// Arguments that are missing arrive empty. A text is refused when it is null, unless it is a TextOrNull.
class Method
{
public:
    template <class F>
    Method(F function)
        : Method(std::function(std::move(function)))
    {}
    QVariant operator()(Call &call) const { return handler(call); }
    // Refuses null in the place of an argument, which count from 0, and in records where a new one has an empty text.
    static void requireText(const Call &call, size_t place);
    static void requireTexts(const QVariant &record);

private:
    template <class Result, class... Arguments>
    Method(std::function<Result(Call &, Arguments...)> function)
        : handler([function = std::move(function)](Call &call) {
            return [&]<size_t... i>(std::index_sequence<i...>)->QVariant
            {
                if constexpr (std::is_void_v<Result>)
                    return function(call, readArgument<std::decay_t<Arguments>>(call, i)...), QVariant();
                else
                    return toVariant(function(call, readArgument<std::decay_t<Arguments>>(call, i)...));
            }
            (std::index_sequence_for<Arguments...>());
        })
    {}

    template <class T>
    static T readArgument(const Call &call, size_t place)
    {
        const auto value = call.arguments.value(qsizetype(place));
        requireTexts(value);
        if constexpr (std::is_same_v<T, QString>)
            requireText(call, place);
        if constexpr (IsRecord<T>)
            return toRecord<T>(value);
        else if constexpr (std::is_same_v<T, QVariantMap>)
            return toMap(value);
        else if constexpr (std::is_same_v<T, QVariant>)
            return value;
        else if constexpr (std::is_same_v<T, TextOrNull>)
            return value.isNull() ? QString() : value.toString();
        else
            return value.value<T>();
    }
    template <class T>
    static QVariant toVariant(const T &value)
    {
        return QVariant::fromValue(value);
    }
    template <class T>
    static QVariant toVariant(const std::optional<T> &value)
    {
        return value ? QVariant::fromValue(*value) : QVariant();
    }

    std::function<QVariant(Call &)> handler;
};

// Methods that are one statement; ?1, ?2 ... stand for the call's arguments, which may be null where it says
// coalesce(?1, ...). They answer all rows, the first row, its first column, or nothing.
Method rows(const char *sql);
Method row(const char *sql);
Method cell(const char *sql);
Method change(const char *sql);

// By "service.method", each once.
using Methods = QList<std::pair<QByteArray, Method>>;

// One file an area.
Methods loginMethods();
Methods codeMethods();
Methods doorCardMethods();
Methods guestMethods();
Methods guestServiceMethods();
Methods memberMethods();
Methods cardMethods();
Methods couponMethods();
Methods phoneMethods();
Methods profileMethods();
Methods listMethods();
Methods messageMethods();
Methods rightsMethods();
Methods userMethods();
Methods settingMethods();
Methods stayMethods();
Methods reservationMethods();
Methods roomMethods();
Methods rateMethods();
Methods folioMethods();
Methods settlementMethods();
Methods saleMethods();
Methods salesPeopleMethods();
Methods budgetMethods();
Methods channelMethods();
Methods marketActivityMethods();
Methods invoiceMethods();
Methods scanPaymentMethods();
Methods billMethods();
Methods catalogueMethods();
Methods commissionMethods();
Methods reportMethods();
Methods housekeepingMethods();
Methods breakfastMethods();
Methods receivableMethods();
Methods nightAuditMethods();
