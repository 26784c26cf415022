#include "screens/cards/member_registration.h"

#include "base/text/language.h"
#include "base/text/string_utils.h"
#include "hotel/guest/guest_identity.h"
#include "hotel/guest/guest_registration.h"
#include "hotel/guest/name_split.h"
#include "hotel/member/new_member.h"
#include "hotel/shared/constants.h"
#include "local/options.h"
#include "screens/profiles/profile_field_definitions.h"
#include "screens/stay/guests/document_scanner.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/the_alert.h"

namespace {

FormField createMemberDataField(const char *name, QWidget *control, const FieldRules &rules = {})
{
    return {name, GuestMatching::fieldCaptionKey(name), control, rules};
}

QString validateMobile(const QVariant &typed)
{
    FMasterDto stay; // validateGuest() expects a stay, but only checks the phone number here
    stay.masterGuest.mobile = typed.toString();
    return MasterUtil::validateGuest(stay, MasterUtil::RequiredGuestField::Mobile).text;
}

QString validateEmail(const QVariant &typed)
{
    const auto address = typed.toString();
    return address.isEmpty() || StringUtils::isEmailAddress(address) ? "" : "edit_vip_email_error";
}

FieldRules createRequiredCodeInputRules(const char *missingCodeError, const char *unknownCodeError)
{
    return {.check = required(missingCodeError), .unknownCodeError = unknownCodeError};
}

// Registers the member, after fetching the Latin name if it is missing. `idNoInput` shows an error if the ID number
// already belongs to another member. `registered` gets the number of the new card, and `done` closes the form.
void sendRegistration(const NewMember &member, QLineEdit *idNoInput, const Callback<QString> &registered,
                      const CompletionHandler &done)
{
    const auto returnCardNumber = [registered](const CardBase &card) { registered(card.cardNo); };
    const auto returnCardNumberAndCloseForm = done.withReplyHandler(returnCardNumber);
    const auto showDuplicateIdNo = [idNoInput] { rejectField(idNoInput, "edit_vip_has_same_idno"); };
    const auto sendWithLatinName = [=](const QString &latinName) {
        auto memberWithLatinName = member;
        memberWithLatinName.person.name2 = latinName;
        memberWithLatinName.registerMember(returnCardNumberAndCloseForm, {idNoInput, showDuplicateIdNo},
                                           done.failureCallback());
    };
    const auto &person = member.person;
    if (person.name2.isEmpty())
        NameSplitUtil::fetchLatinName(person.name, {idNoInput, sendWithLatinName});
    else
        sendWithLatinName(person.name2);
}

// Registers the member. If the number of the identity document is missing, asks the user first.
void confirmAndRegister(const NewMember &member, QLineEdit *idNoInput, const Callback<QString> &registered,
                        const CompletionHandler &done)
{
    const Callback<> sendConfirmedRegistration{idNoInput,
                                               [=] { sendRegistration(member, idNoInput, registered, done); }};
    // Without a type of document, no number is required, for example for companies.
    const bool hasDocumentType = !member.person.idCode.isEmpty();
    const bool isNumberMissing = hasDocumentType && member.person.idNo.isEmpty();
    if (!isNumberMissing)
        return sendConfirmedRegistration();
    idNoInput->setFocus();
    auto *missingDocumentQuestion = TheAlert::confirmDefaultNo(
        Language::text("member_without_document", member.person.name), sendConfirmedRegistration);
    // Instead of answering, the user can enter the number, and save again.
    QObject::connect(idNoInput, &QLineEdit::textChanged, missingDocumentQuestion, &TheAlert::closeWithoutAnswer);
}

// Returns the person whom the form describes. Contains only those prefilled values that still apply after the user's
// edits.
MasterGuest personDescribedByForm(const FieldTable *fields, const QVariantMap &prefilledValues)
{
    auto person = toRecord<MasterGuest>(prefilledValues);
    const auto enteredName = fields->text("name");
    if (enteredName != person.name) {
        person = {}; // the other data belongs to the previous name
        person.name = enteredName;
    }
    if (fields->text("idNo") != person.idNo)
        person.idNo.clear(); // the user has removed or corrected a wrong number
    return person;
}

// Fills the form with the data of a scanned document, unless it belongs to another person. Also updates
// `prefilledValues`, the values that the form contains without the user's edits.
void fillInScannedDocument(FieldTable *fields, QVariantMap &prefilledValues, const ScannedGuest &document)
{
    const auto personInForm = personDescribedByForm(fields, prefilledValues);
    const auto documentRow = GuestMatching::scannedGuestToRow(document);
    const auto documentHolder = GuestMatching::guestFromSource(GuestDataSource::ScannedOrSelectedRow, documentRow);
    // Two people with the same name can differ in the birthdays that their ID numbers contain.
    const bool isOtherPerson = !GuestMatching::isSameName(personInForm, documentHolder) ||
                               GuestMatching::areDifferentPeopleByIdNo(personInForm, documentHolder);
    if (!personInForm.name.isEmpty() && isOtherPerson)
        return;
    // Also replaces what the user has typed, such as a wrong ID number.
    const auto documentValues = GuestMatching::factsFromSource(GuestDataSource::ScannedOrSelectedRow, documentRow);
    for (const auto &[field, documentValue] : documentValues.asKeyValueRange()) {
        if (documentValue.toString().isEmpty())
            continue;
        prefilledValues[field] = documentValue;
        fields->set(field, documentValue);
    }
    fields->showChangesMadeOutsideForm(prefilledValues);
}

// Returns the values that the form contains when it opens.
QVariantMap createInitialValues(const MasterGuest &person, const QString &salesman)
{
    auto values = toMap(QVariant::fromValue(person));
    constexpr auto unknownSex = "0";
    if (person.sex.isEmpty())
        values["sex"] = unknownSex;
    const bool isPlaceholder = person.name == StaticConst::NoName;
    if (isPlaceholder)
        values["name"] = "";
    values.insert({{"cardType", optionValue("member", "register_card_type_f")},
                   {"cardLevel", optionValue("member", "register_card_level_f")},
                   {"src", optionValue("member", "register_src_f")},
                   {"salesman", salesman}});
    return values;
}

} // namespace

void openMemberRegistration(const MasterGuest &person, const QString &salesman, const Callback<QString> &registered,
                            const DocumentScanner *scanner)
{
    auto *idNoInput = makeIdNumberLineEdit();
    auto *cardTypeInput = new SuggestDataInput(SuggestCodeDescript, createServerListSource("card_type_f"));
    auto *cardLevelInput =
        new SuggestDataInput(SuggestCodeDescript, [cardTypeInput](const SuggestedRecordsCallback &answer) {
            SuggestLists::fetchCardLevels(cardTypeInput->text(), answer);
        });
    auto typeRules = createRequiredCodeInputRules("edit_vip_card_type_not_empty", "edit_vip_select_true_card_type");
    typeRules.onEdited = [cardLevelInput] { // each type of card has its own levels
        cardLevelInput->setText({});
        cardLevelInput->invalidateSuggestedRecords();
    };
    const auto registerEnteredMember = [=](const QVariantMap &typed, const CompletionHandler &done) {
        const auto text = [&](const char *field) { return typed[field].toString(); };
        NewMember member{.person = toRecord<MasterGuest>(typed),
                         .cardType = text("cardType"),
                         .cardLevel = text("cardLevel"),
                         .src = text("src"),
                         .salesman = text("salesman")};
        if (member.person.name != person.name)
            member.person.name2.clear(); // the Latin name that was passed with the previous name
        confirmAndRegister(member, idNoInput, registered, done);
    };
    auto prefilledValues = createInitialValues(person, salesman);
    auto *dialog = new FormDialog(
        "dev_vip" /* "Register as member" */, prefilledValues,
        {createMemberDataField("name", new QLineEdit, {.check = required("edit_vip_name")}),
         createMemberDataField("sex", createSexField()),
         createMemberDataField("idCode", new CodeBaseInput("idcode"), {.unknownCodeError = "edit_vip_select_idCode"}),
         createMemberDataField("idNo", idNoInput),
         createMemberDataField("birth", makeBirthdayField()),
         createMemberDataField("street", new QLineEdit),
         createMemberDataField("mobile", makeMobileNumberLineEdit(), {.check = validateMobile}),
         createMemberDataField("email", makeLatinLineEdit(), {.check = validateEmail}),
         {"cardType", "vip_plan_colon" /* "Card type" */, cardTypeInput, typeRules},
         {"cardLevel", "VIP_grade_colom", cardLevelInput,
          createRequiredCodeInputRules("edit_vip_select_card_level", "edit_vip_select_true_card_level")},
         {"src", "create_card_source_colon", new CodeBaseInput("card_src"),
          createRequiredCodeInputRules("edit_vip_select_src", "edit_vip_select_true_src")},
         {"salesman", "salesman_colon", createSalespersonField(), {.unknownCodeError = "choise_correct_salesman"}}},
        registerEnteredMember, TwoFieldsPerLine);
    auto *fields = dialog->fields;
    QObject::connect(fields, &FieldTable::edited, dialog, [fields](const QByteArray &edited) {
        const QByteArray noFieldPrefix("");
        auto *formWithAddress = fields; // in other screens, the address is in another form
        if (edited == "idNo")           // a Chinese ID number contains the birthday, the sex and the region
            fillFieldsFromIdNo(fields, noFieldPrefix, formWithAddress);
    });
    // The lambda keeps its own copy of the values, which each scanned document updates.
    auto fillInDocument = [=](const ScannedGuest &document) mutable {
        fillInScannedDocument(fields, prefilledValues, document);
    };
    if (scanner)
        QObject::connect(scanner, &DocumentScanner::documentScanned, dialog, fillInDocument);
    dialog->open();
}
