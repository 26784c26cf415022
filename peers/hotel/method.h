#pragma once

#include "hotel_database.h"
#include "remote/service.h"

// Thrown when the hotel rejects a call. The client shows the text as the hotel's own message.
struct CallRejected
{
    QString text;
};

// A user's login on one workstation.
struct Session
{
    QString userCode;
    QString workStation = {}; // its code
    // True after the server has restored a lost session, until the user types the password again.
    bool isPasswordRequired = false;
    int shift = 1; // 1 to 4; records call it `cashier`
};

class PracticeHotel;

// A remote call of a client, while the practice hotel answers it.
struct Call
{
    PracticeHotel &hotel;
    HotelDatabase &database;
    QString locale;            // the client's language, such as "zh_CN"
    QByteArray sessionId = {}; // the session cookie
    // Null before the login.
    Session *session = nullptr;
    QVariantList arguments = {};
    bool canBeRepeated = false; // the client may send the call again if the reply is lost

    // A hotel with English data also writes English messages.
    QString localized(const char *chinese, const char *english) const
    {
        return QString::fromUtf8(locale.startsWith("zh") && !isEnglishHotel ? chinese : english);
    }
};

// A parameter of a remote method that the practice hotel doesn't need. Most methods begin with two of them: the ids of
// the hotel group and the hotel.
using Ignored = QVariant;

// The implementation of a remote method, as a function with typed parameters:
//     [](Call &call, Ignored, Ignored, const FMasterDto &stay) { return saveStay(call, stay); }
// Missing arguments are passed as empty values. Null isn't accepted in place of an empty text, unless the parameter is
// a TextOrNull.
class CallHandler
{
public:
    // std::function finds out the types of the parameters, which the private constructor below needs.
    template <class F>
    CallHandler(F function)
        : CallHandler(std::function(std::move(function)))
    {}
    QVariant operator()(Call &call) const { return handler(call); }
    // Throws an exception if the client has sent null for this argument.
    static void rejectNullArgument(const Call &call, size_t index);
    // Throws an exception if the client has sent null for a text field, unless the field is also null in a new record.
    // `value` is a record or a list of records. Other values are accepted.
    static void rejectNullFields(const QVariant &value);

private:
    template <class Result, class... Arguments>
    CallHandler(std::function<Result(Call &, Arguments...)> function)
        : handler([function = std::move(function)](Call &call) {
            // Calls the function with all arguments, each converted to the type of its parameter.
            const auto callWithArguments = [&]<size_t... i>(std::index_sequence<i...>)->QVariant
            {
                if constexpr (std::is_void_v<Result>) {
                    function(call, convertArgument<std::decay_t<Arguments>>(call, i)...);
                    return QVariant();
                } else {
                    return toVariant(function(call, convertArgument<std::decay_t<Arguments>>(call, i)...));
                }
            };
            return callWithArguments(std::index_sequence_for<Arguments...>());
        })
    {}

    template <class T>
    static T convertArgument(const Call &call, size_t index)
    {
        const auto value = call.arguments.value(qsizetype(index));
        rejectNullFields(value);
        if constexpr (std::is_same_v<T, QString>)
            rejectNullArgument(call, index);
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

// Create handlers that run a single SQL statement, in which ?1, ?2 ... are the arguments of the call. An argument may
// be null only within coalesce(?1, ...). Rows are returned as maps, in which the column like_this has the key likeThis.
// returnCell() returns the first column of the first row.
CallHandler returnRows(const char *sql);
CallHandler returnRow(const char *sql);
CallHandler returnCell(const char *sql);
CallHandler runSql(const char *sql);

// Unique names of the form "service.method", with their implementations.
using CallHandlers = QList<std::pair<QByteArray, CallHandler>>;

// The methods of each area, defined in its own file in calls/.
CallHandlers loginCallHandlers();
CallHandlers codeCallHandlers();
CallHandlers doorCardCallHandlers();
CallHandlers guestCallHandlers();
CallHandlers guestServiceCallHandlers();
CallHandlers memberCallHandlers();
CallHandlers memberCardCallHandlers();
CallHandlers couponCallHandlers();
CallHandlers qrCodeCallHandlers();
CallHandlers profileCallHandlers();
CallHandlers listQueryCallHandlers();
CallHandlers messageCallHandlers();
CallHandlers rightsCallHandlers();
CallHandlers userCallHandlers();
CallHandlers settingCallHandlers();
CallHandlers stayCallHandlers();
CallHandlers reservationCallHandlers();
CallHandlers roomCallHandlers();
CallHandlers rateCallHandlers();
CallHandlers folioCallHandlers();
CallHandlers settlementCallHandlers();
CallHandlers saleCallHandlers();
CallHandlers salesPeopleCallHandlers();
CallHandlers budgetCallHandlers();
CallHandlers channelCallHandlers();
CallHandlers marketActivityCallHandlers();
CallHandlers invoiceCallHandlers();
CallHandlers phonePaymentCallHandlers();
CallHandlers billCallHandlers();
CallHandlers codeSettingsCallHandlers();
CallHandlers commissionCallHandlers();
CallHandlers reportCallHandlers();
CallHandlers housekeepingCallHandlers();
CallHandlers breakfastCallHandlers();
CallHandlers receivableCallHandlers();
CallHandlers nightAuditCallHandlers();
