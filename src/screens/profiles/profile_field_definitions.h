#pragma once

#include "ui/fields/choice_box.h"
#include "ui/forms/record_store.h"

class CompletionHandler;
struct MasterGuest;

// Defines a field of a guest's or company's profile. It is defined only once: the short form beside the list, the full
// profile and its summaries refer to it by name.
struct ProfileFieldDefinition
{
    QByteArray name;
    const char *caption;
    std::function<QWidget *()> createControl;
    FieldRules rules{};
    std::function<QString(const QVariant &value)> toSummaryText{}; // text for summaries; by default, the value itself
};

class ProfileFieldDefinitions
{
public:
    ProfileFieldDefinitions(const QList<ProfileFieldDefinition> &fields)
        : fields(fields)
    {}
    QList<FormField> createFormFields(const QList<QByteArray> &names) const;

    // Return the captions of several fields, and the value of one field, as they appear in the summaries of a profile.
    QList<const char *> captions(const QList<QByteArray> &names) const;
    QString displayText(const QByteArray &name, const QVariant &profile) const;

private:
    const ProfileFieldDefinition &fieldDefinition(const QByteArray &name) const;
    const QList<ProfileFieldDefinition> fields;
};

inline const ChoiceBox::Choices profileStates{
    {"I", "valid"}, {"O", "stop_use"}, {"X", "delete_gridColumn"}, {"N", "no_know_type"}};

// Return functions that convert the codes in a record to their names, for display in a summary. The codes are either in
// a catalogue, such as "sex", or in a table of their own, such as "sales_man".
std::function<QString(const QVariant &codes)> createCatalogueNameLookup(const QString &catalogue);
std::function<QString(const QVariant &codes)> createListNameLookup(const QString &table);
// Creates a field for a code of a catalogue, or for several.
ProfileFieldDefinition createCodedProfileField(const QByteArray &name, const char *caption, const QString &catalogue,
                                               const FieldRules &rules);
QWidget *createSalespersonField();
QWidget *createSexField();
QWidget *createNoteField(); // a text field with several lines
// Creates the field for protecting a profile from automatic deletion. Otherwise, a profile is deleted if the guest
// hasn't stayed for a long time.
ProfileFieldDefinition createDeletionProtectionField(const QByteArray &name);

// In the next functions, `profileKind` is "guest" or "company". The names of the profile's parts begin with it, such as
// "guestBase" and "companyBase".

// Returns the fields for the preferences of a guest or company.
QList<ProfileFieldDefinition> createPreferenceFields(const QByteArray &profileKind, const char *unknownCodeError);
QList<QByteArray> preferenceFieldNames(const QByteArray &profileKind);
// When the user enters a name, fills in its Latin spelling. If `needsNumber` returns true and the profile has no number
// yet, also fills in an abbreviation of the name as the number, such as "ZM" for Zhou Min.
void connectLatinNameCompletion(FieldTable *fields, const QByteArray &profileKind,
                                const std::function<bool()> &needsNumber = {});
// When the user enters a member card number, opens a window that searches for this card. The field keeps its stored
// number until the user selects a valid card.
void searchMemberCardWhenEdited(FieldTable *fields, const QByteArray &profileKind,
                                const std::function<QString()> &storedNumber);
// Registers a person as a member and stores the card number in the profile.
void registerAsMember(const UntypedRecordStore &store, const QVariant &profile, const QByteArray &profileKind,
                      const MasterGuest &person, const CompletionHandler &done);

// When the user enters an ID card number, fills in the birthday and the sex that it contains. If the address is
// missing, also fills in the holder's address, or the region that the number contains. The names of the fields begin
// with `fieldPrefix`, such as "guestBase.". `addressForm` is the form with the address. It can be the same as `fields`.
void fillFieldsFromIdNo(FieldTable *fields, const QByteArray &fieldPrefix, FieldTable *addressForm);
// Whether the hotel has a membership programme that the person hasn't joined yet.
bool isEligibleNonMember(const QString &membershipNo);
