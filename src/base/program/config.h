#pragma once

#include <QProperty>
#include <QString>

// What differs between installations, read once at the start from "config.xml" beside the program.
namespace LoadConfig {

extern QString varoContext;
extern QString varoPlatformContext;
extern QString varoFileService;
// Addresses end in "/" unless they are empty.
extern QString varoPlatformURL;
extern QString varoPlatformURLNew;
extern QString platformURL;
extern QString makerURL;   // the maker's own pages
extern QString weatherURL; // a forecast for the hotel's town

// What the server encrypts the lists for emergencies with. Without them there are none.
extern QByteArray emergencyKey, emergencyVector;

extern int requestTimeout;     // seconds
extern double defaultMinSpeed; // KB/s
extern QProperty<bool> isTrain;

// Device gateways.
extern QString cardserver;
extern QString printserver;
extern QString doorcardserver;
extern QString memcardserver;

// Answers what is wrong with the file, or an empty text. The settings that the program is shipped with stand in for a
// missing or damaged file.
QString load(const QString &file = {});

} // namespace LoadConfig
