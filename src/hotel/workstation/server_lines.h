#pragma once

#include "base/callback.h"
#include "local/server_url.h"

// The server of a hotel can be reached over one or more lines. An address list holds them, separated by ",".
namespace ServerUrlUtil {

// Answers the lines in the order of the list, each with a full address and its speed in KB/s; 0 when it doesn't answer.
void getUrlSpeed(const QString &addresses, Callback<QList<server_url>> done);
// Those that the program may choose from. Where some are encrypted, a password never leaves in clear because one of
// them failed or was made to: only the user goes over to an open one.
QString selectableLines(const QString &addresses);
// The fastest of them. The hotel's own lines go before those that the maker hosts, where that is wanted. Without any
// answer it is the first address as it stands, with speed 0.
void getFastSpeedUrl(const QString &addresses, bool hotelPrior, Callback<QString, double> done);
std::pair<QString, double> fastest(const QList<server_url> &lines, const QString &addresses, bool hotelPrior);

bool isVendorLine(const QString &address);
// "512KB/S"; the maker's lines are shared and promise no more than 256.
QString speedText(const server_url &line);
// "http://" in front and "/" at the end, where they are missing.
QString normalizeAddress(const QString &address);
// The same for each line of a typed list; empty when one of them is no address.
QString normalizeAddresses(const QString &list);

// Sends calls, files and messages to the line; those who train work in a database of their own.
void setSelectedUrl(const QString &address, bool training = false);

// The lines that this workstation keeps for a hotel's code, for whoever maintains them. One is in use: the fastest of
// the safe ones that reaches the least speed, or none.
QList<server_url> getAllUrlItems(const QString &code); // the fastest first
std::optional<server_url> getFastUrl(const QString &code);
std::optional<server_url> getSelectedUrl(const QString &code);
void setSelectedUrl(const server_url &line, bool store = false);
void clearSelectedUrl(const QString &code);
// Both measure the lines first.
void saveUrls(const QString &code, const QList<server_url> &lines, const Callback<> &done = {});
void testUrls(const QList<server_url> &lines, const Callback<> &done = {});
void deleteUrl(const server_url &line);
void deleteSysUrl(const QString &code);

// The lines by name for the hotel's list: those that the platform gave, else the hotel's own name, numbered.
QStringList lineNames(const RegisterHotel &hotel);
// The user has just picked the line; the next opening of the login form takes it as it is.
extern bool urlSelected;

inline const QString NAMES = QStringLiteral("_urlNames"); // follows the hotel's code in the local settings
inline const QString NAME_SEPARATOR = QStringLiteral("<X/>");

} // namespace ServerUrlUtil

namespace AppUrl {
// Asks the chosen line for the server of the hotel's group. `done` runs once it has answered.
void fetchGroupUrl(const Callback<> &done = {});
// What it answers: "" where there is none.
QString parseGroupUrl(const QString &answer);
} // namespace AppUrl
