#pragma once

#include <QProperty>
#include <QString>

// Settings of this installation, read at startup from "config.xml" in the program's folder.
namespace LoadConfig {

extern QString varoContext;         // path of the web application on the hotel's server
extern QString varoPlatformContext; // path of the web application at varoPlatformURL
extern QString varoFileService;     // path below varoContext, for uploads and downloads
// These URLs end in "/" unless they are empty.
extern QString varoPlatformURL;    // the vendor's server that knows the URLs of all hotels' servers
extern QString varoPlatformURLNew; // its successor, which is asked first
extern QString platformURL;        // web pages of the vendor's platform
extern QString makerURL;           // the software vendor's website
extern QString weatherURL;         // weather forecast for the hotel's town

// The server provides encrypted lists of guests and rooms for emergencies. These are their AES key and initialization
// vector. If they are empty, the lists are disabled.
extern QByteArray emergencyGuestListDecryptionKey, emergencyGuestListDecryptionVector;

extern int requestTimeout;      // seconds
extern double defaultMinSpeed;  // KB/s; slower connections to the server aren't selected automatically
extern QProperty<bool> isTrain; // the program works on the server's training database

// Hosts of the device gateways.
extern QString cardserver;
extern QString printserver;
extern QString doorcardserver;
extern QString memcardserver;

// Returns an error if the file is missing or damaged. The built-in settings are used then.
QString load(const QString &file = {});

} // namespace LoadConfig
