#pragma once

#include "base/callback.h"
#include "hotel/report/report_document.h"

// Describes the placeholder on a bill where the guest signs, and the record that the signature is stored with.
struct SignaturePlaceholderParameters
{
    static const QString GUEST_SIGN;
    // The bill can't be signed if one of these parameters is missing. `error` then contains its name. "photoSign" has
    // no other use.
    static inline constexpr const char *requiredParameters[] = {"serviceId", "serviceName", "fileType",
                                                                "photoSign", "baseType",    "extraFlagIndex"};

    QMap<QString, QString> parameters{};
    QString error{}; // message for the user if the bill can't be signed

    // Finds the placeholder in the pages of the bill. `serviceName` is the type of the record that the signature
    // belongs to. If it is empty, the bill has to contain it.
    static SignaturePlaceholderParameters fromXml(const QString &xml, const QString &serviceName = {});
    static bool hasSignaturePlaceholder(const QString &xml);
    QString operator[](const char *name) const { return parameters.value(QLatin1String(name)); }
    // The position in MasterBase::extraFlag that marks the stay as signed. Each kind of bill has its own.
    int extraFlagIndex() const { return (*this)["extraFlagIndex"].toInt(); }
    static constexpr int registrationFormFlag = 20, accountBillFlag = 21; // values of extraFlagIndex()
    bool isOnRegistrationForm() const { return extraFlagIndex() == registrationFormFlag; }
    bool isOnAccountBill() const { return extraFlagIndex() == accountBillFlag; }
};

// Uploads the picture of the signature. Depending on a hotel option, then saves a separate record for it, or replaces
// the guest's earlier signature and marks the stay as signed. At the end, calls `finished` with an error text and the
// title for its message box. Both are empty on success.
void storeSignature(const QByteArray &picture, const SignaturePlaceholderParameters &placeholder,
                    const Callback<QString, QString> &finished);
