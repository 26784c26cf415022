#pragma once

#include "base/callback.h"
#include "local/server_url.h"

// A hotel's server can have several URLs, for example one for each internet provider. They are called "lines". In
// strings with several URLs, they are separated by ",".
namespace ServerUrlUtil {

// Measures the speed of each line. Passes the lines in the same order, with complete URLs and the speed in KB/s. The
// speed is 0 if a line doesn't reply.
void getUrlSpeed(const QString &addresses, Callback<QList<server_url>> done);
// Returns the lines that the program can select without asking the user. If there are encrypted lines (https), returns
// only these. Otherwise, an attacker could block the encrypted lines, and the program would send the password over an
// unencrypted one.
QString autoSelectableUrls(const QString &addresses);
// Passes the URL and the speed of the fastest line in autoSelectableUrls(). With `prefersHotelServer`, the hotel's own
// lines are preferred to those of the vendor. If no line replies, passes the first address as it is, with the speed 0.
void getFastSpeedUrl(const QString &addresses, bool prefersHotelServer, Callback<QString, double> done);
// Returns what getFastSpeedUrl() passes. `lines` are the results of getUrlSpeed() for `addresses`.
std::pair<QString, double> findFastestMeasuredUrl(const QList<server_url> &lines, const QString &addresses,
                                                  bool prefersHotelServer);

bool isVendorUrl(const QString &address);
// Returns the speed as a text such as "512KB/S". For the vendor's lines, the text is at most "256KB/S", even if they
// are faster.
QString speedText(const server_url &line);
// Adds "http://" at the beginning and "/" at the end if they are missing.
QString normalizeUrl(const QString &address);
// Calls normalizeUrl() for each URL in a list that the user has entered. Returns an empty string if one of them
// isn't valid.
QString normalizeUrlList(const QString &list);

// Uses this URL for all requests to the server. In training mode, the server uses a separate database.
void useUrlForRequests(const QString &address, bool training = false);

// The following functions use the lines that are stored on this workstation for a hotel, with the speeds of the last
// measurement. One line can be selected. By default, that is the fastest of autoSelectableUrls(), unless all are slower
// than the minimum speed.
QList<server_url> getAllUrlItems(const QString &hotelCode);     // sorted by speed, the fastest first
std::optional<server_url> getFastUrl(const QString &hotelCode); // the line to select by default
std::optional<server_url> getSelectedUrl(const QString &hotelCode);
// Uses the line for all requests. With `storeSelection`, getSelectedUrl() returns it from now on.
void setSelectedUrl(const server_url &line, bool storeSelection = false);
void clearSelectedUrl(const QString &hotelCode);
// saveUrls() and testUrls() measure the speed of the lines before they store them.
void saveUrls(const QString &hotelCode, const QList<server_url> &lines, const Callback<> &done = {});
void testUrls(const QList<server_url> &lines, const Callback<> &done = {});
void deleteUrl(const server_url &line);
void deleteSysUrl(const QString &hotelCode); // deletes the lines that the user hasn't entered

// Returns the names of a hotel's lines. If the vendor's server hasn't sent any, they consist of the hotel's name and a
// number.
QStringList displayNamesOfServerUrls(const RegisterHotel &hotel);
// True after the user has selected a line. Then the login form doesn't select another one when it is opened next.
extern bool urlSelected;

// Suffix of the key in the local settings; the key begins with the hotel's code.
inline const QString URL_NAMES_KEY_SUFFIX = QStringLiteral("_urlNames");
inline const QString STORED_NAMES_SEPARATOR = QStringLiteral("<X/>"); // doesn't occur in a name

} // namespace ServerUrlUtil

namespace AppUrl {
// Fetches the URL of the hotel group's server from the hotel's server. Calls `done` only if that succeeds.
void fetchAndStoreGroupUrl(const Callback<> &done = {});
// Returns the URL in a reply such as "rurudeder=http://10.0.0.2", or an empty string if it contains none. Several
// entries are separated by ",".
QString groupUrlFromReply(const QString &answer);
} // namespace AppUrl
