#pragma once

#include "local/server_url.h"

// The login options that another program has passed on the command line, such as "-i=HOTEL -u=lin -p=secret -c=1". If
// they contain a user and a password, the user is logged in automatically.
class LoginManager
{
public:
    enum RememberedLoginData { KEEP_NOTHING, KEEP_USER_ONLY, KEEP_USER_AND_PWD };

    static LoginManager &getInstance();

    // Reads the options from a text. Only tests read another text than the command line of this program.
    void loadInfos(const QString &options, bool isFromCommandLine = false);
    // Returns the options in the form of the command line, such as "-u=LIN", without the password.
    QStringList getArray() const;
    QString toString() const { return getArray().join(u' '); }
    // Must be called after the automatic login, or if the user wants to log in with other data. From then on, the user
    // enters the user name and password in the login form.
    void switchToManualLogin();

    bool isAuto = false;         // the user is logged in automatically
    bool isInvoked = false;      // the options are from the command line
    bool isTrain = false;        // log in to the training system
    int keepSave = KEEP_NOTHING; // one of RememberedLoginData; this program only passes it on with toString()
    QString username;
    QString password;     // deleted after the automatic login
    int cashierCode = -1; // the number of the cashier's shift; -1 if none was passed
    QString url;
    QString hotelCode;
    QString hotelId;
    QString hotelDescript;
};

// Returns the code of the hotel to log in to. For an automatic login, this is the hotel from the command line,
// otherwise the one that the user has selected. The code is empty if no hotel is registered.
QString selectedHotelCode();
std::optional<RegisterHotel> selectedHotel();
// A workstation can register a hotel under a code with a suffix, such as "HOTEL:2". The server only knows the part
// before the ":".
inline QString hotelCodeWithoutSuffix(const QString &registeredCode) { return registeredCode.section(u':', 0, 0); }
