#pragma once

#include "base/callback.h"
#include "hotel/report/report_pages.h"

// Where the guest signs a bill, and what the signature belongs to.
struct SignAnchor
{
    static const QString GUEST_SIGN;
    // All of them are needed, in this order.
    static inline constexpr const char *requiredParameters[] = {"serviceId", "serviceName", "fileType",
                                                                "photoSign", "baseType",    "extraFlagIndex"};

    QMap<QString, QString> parameters{};
    QString error{}; // why nobody can sign there, for the user

    // From the pages as the server sent them. Some signatures always belong to the same kind of record.
    static SignAnchor fromXml(const QString &xml, const QString &serviceName = {});
    static bool existsIn(const QString &xml);
    QString operator[](const char *name) const { return parameters.value(QLatin1String(name)); }
    // "20" a registration form, "21" a folio: a mark on the stay has this place.
    int extraFlagIndex() const { return (*this)["extraFlagIndex"].toInt(); }
};

// Keeps the picture of a signature with the hotel, links it with the guest and marks the stay. Answers nothing, or a
// text that says what went wrong, and its title.
void storeSignature(const QByteArray &picture, const SignAnchor &anchor, const Callback<QString, QString> &stored);
