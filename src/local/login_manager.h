#pragma once

#include "local/server_url.h"

// What another program may hand to this one in a single line: "-i=HOTEL -u=lin -p=secret -c=1". With a user and a
// password in it, the login form logs in by itself.
class LoginManager
{
public:
    enum Keep { KEEP_NOTHING, KEEP_USER_ONLY, KEEP_USER_AND_PWD };

    static LoginManager &getInstance();

    void loadInfos(const QString &text, bool invoked = false);
    // The same line again, without the password.
    QStringList getArray() const;
    QString toString() const { return getArray().join(u' '); }
    // What was handed over has served its time, or the user wants something else.
    void disableAutoLogin();

    bool isAuto = false;
    bool isInvoked = false;
    bool isTrain = false;
    int keepSave = KEEP_NOTHING;
    QString username;
    QString password; // only until the login that it was given for
    int cashierCode = -1;
    QString url;
    QString hotelCode;
    QString hotelId;
    QString hotelDescript;
};

// The hotel that this workstation logs in to: the command line's while it waits for its login, else the chosen one.
QString currentHotelCode();
std::optional<RegisterHotel> currentHotel();
// The part of a registered code that the server knows.
inline QString serverHotelCode(const QString &registeredCode) { return registeredCode.section(u':', 0, 0); }
