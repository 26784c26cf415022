#pragma once

#include "ui/fields/choice_box.h"
#include "ui/forms/record_store.h"

class CompletionHandler;
struct MasterGuest;

// A field of a file about a guest or a company. The quick form beside the list, the steps of the whole file and its
// summaries take theirs by name from one table.
struct ProfileField
{
    QByteArray name;
    const char *caption;
    std::function<QWidget *()> control;
    FieldRules rules{};
    std::function<QString(const QVariant &value)> summary{}; // how it reads; as it stands, without one
};

class ProfileFields
{
public:
    ProfileFields(const QList<ProfileField> &fields)
        : fields(fields)
    {}
    QList<FormField> formFields(const QList<QByteArray> &names) const;

    // The same fields as lines of a summary.
    QList<const char *> captions(const QList<QByteArray> &names) const;
    QString displayText(const QByteArray &name, const QVariant &profile) const;

private:
    const ProfileField &field(const QByteArray &name) const;
    const QList<ProfileField> fields;
};

inline const ChoiceBox::Choices fileStates{
    {"I", "valid"}, {"O", "stop_use"}, {"X", "delete_gridColumn"}, {"N", "no_know_type"}};

// What codes mean, for a summary: those of a catalogue, and those of a table of names.
std::function<QString(const QVariant &codes)> describeCodes(const QString &catalogue);
std::function<QString(const QVariant &codes)> translateCodes(const QString &names);
// A code field of one of the hotel's catalogues.
ProfileField codeField(const QByteArray &name, const char *caption, const QString &catalogue, const FieldRules &rules);
// Who looks after a guest or company.
QWidget *createSalespersonField();
QWidget *sexes();
QWidget *note(); // several lines
// A file that stays however long nobody comes.
ProfileField keepForeverField(const QByteArray &name);
// What somebody likes. The part is "guest" or "company".
QList<ProfileField> preferenceFields(const QByteArray &part, const char *unknown);
QList<QByteArray> preferenceFieldNames(const QByteArray &part);

// A new name gets its Latin form, and its short code becomes the number of a file that has none, where these are
// wanted. The part is "guest" or "company".
void connectNameCompletion(FieldTable *fields, const QByteArray &part, const std::function<bool()> &numbers = {});
// A typed number of an identity card tells its holder's birthday and sex, and an address that is missing. Nothing that
// was typed since then is replaced. The part is that of the fields: "guestBase." or none.
void completeFromIdNo(FieldTable *fields, const QByteArray &part, FieldTable *address);
// A typed card number is looked for: only a member's card that may be used takes the place of the stored one.
void connectMemberCardCheck(FieldTable *fields, const QByteArray &part, const std::function<QString()> &stored);
// Whoever isn't a member yet, where the hotel has members at all.
bool mayBecomeMember(const QString &membershipNo);
// Somebody of whom this much is known gets a member's card, and the file its number.
void registerAsMember(const UntypedRecordStore &files, const QVariant &file, const QByteArray &part,
                      const MasterGuest &person, const CompletionHandler &done);
