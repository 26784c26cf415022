#include "screens/profiles/profile_field_definitions.h"

#include "base/date_utils.h"
#include "base/rows.h"
#include "hotel/guest/guest_service.h"
#include "hotel/guest/name_split.h"
#include "hotel/member/member_card.h"
#include "hotel/stay/stay.h"
#include "local/codes/code_lists.h"
#include "local/codes/code_texts.h"
#include "local/options.h"
#include "remote/call_context.h"
#include "screens/cards/list_member_query_wnd.h"
#include "screens/cards/member_registration.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/check_box.h"
#include "ui/fields/inputs.h"
#include "ui/fields/sex_button_bar.h"
#include "ui/panels/completion_handler.h"
#include "ui/panels/the_alert.h"

const ProfileFieldDefinition &ProfileFieldDefinitions::fieldDefinition(const QByteArray &name) const
{
    const auto found = std::ranges::find(fields, name, &ProfileFieldDefinition::name);
    Q_ASSERT_X(found != fields.end(), "ProfileFieldDefinitions", name.constData());
    return *found;
}

QList<FormField> ProfileFieldDefinitions::createFormFields(const QList<QByteArray> &names) const
{
    QList<FormField> formFields;
    for (const auto &name : names) {
        const auto &field = fieldDefinition(name);
        formFields.append({field.name, field.caption, field.createControl(), field.rules});
    }
    return formFields;
}

QList<const char *> ProfileFieldDefinitions::captions(const QList<QByteArray> &names) const
{
    QList<const char *> captions;
    for (const auto &name : names)
        captions << fieldDefinition(name).caption;
    return captions;
}

QString ProfileFieldDefinitions::displayText(const QByteArray &name, const QVariant &profile) const
{
    const auto fieldValue = value(profile, name);
    const auto &toSummaryText = fieldDefinition(name).toSummaryText;
    if (toSummaryText)
        return toSummaryText(fieldValue);
    if (fieldValue.typeId() == QMetaType::QDateTime)
        return DateUtils::format(fieldValue.toDateTime(), "YYYY-MM-DD"); // in the notation of DateUtils, not of Qt
    return valueToText(fieldValue);
}

std::function<QString(const QVariant &)> createCatalogueNameLookup(const QString &catalogue)
{
    return
        [catalogue](const QVariant &codes) { return MivoUtil::codeBaseCodeToDescriptMul(catalogue, codes.toString()); };
}

std::function<QString(const QVariant &)> createListNameLookup(const QString &table)
{
    // Despite its name, this function translates to the language of the program. "Mul" means several codes.
    return [table](const QVariant &codes) { return MivoUtil::translateToCNMul(table, codes.toString()); };
}

ProfileFieldDefinition createCodedProfileField(const QByteArray &name, const char *caption, const QString &catalogue,
                                               const FieldRules &rules)
{
    return {name, caption, [catalogue] { return new CodeBaseInput(catalogue); }, rules,
            createCatalogueNameLookup(catalogue)};
}

QWidget *createNoteField() { return new TextAreaCanEnter; }

QWidget *createSalespersonField()
{
    return new SuggestDataInput(SuggestSalesMan, createServerListSource("list_salesman_f", "b.sta = 'I'"));
}

QWidget *createSexField()
{
    auto *bar = new SexButtonBar;
    bar->setCodeRows(SuggestedRecords(LocalDBUtil::getCodeBaseByParentCode("sex")).rows);
    constexpr auto unknownSex = "0";
    bar->unknownCodeReplacement = unknownSex; // is selected if the profile doesn't contain the sex
    return bar;
}

ProfileFieldDefinition createDeletionProtectionField(const QByteArray &name)
{
    return {name,
            "guest_forver" /* "Permanent profile" */,
            [] { return new CheckBoxX; },
            {},
            [](const QVariant &isProtected) {
                return Language::text(isProtected == QVariant("T") ? "yesLabel" : "noLabel");
            }};
}

QList<ProfileFieldDefinition> createPreferenceFields(const QByteArray &profileKind, const char *unknownCodeError)
{
    const auto createCodeListField = [&](const char *name, const char *caption, const SuggestSource &source,
                                         const std::function<QString(const QVariant &)> &toSummaryText,
                                         const CodeListDefinition &list = SuggestMultCodeDescript) {
        const auto createControl = [source, list] { return new SuggestDataInput(list, source); };
        const auto fieldName = profileKind + name; // for example "guestPrefer.amenity"
        return ProfileFieldDefinition{
            fieldName, caption, createControl, {.unknownCodeError = unknownCodeError}, toSummaryText};
    };
    const auto createCatalogueField = [&](const char *name, const char *caption, const char *catalogue) {
        const auto fetchCodes = [catalogue] { return LocalDBUtil::getCodeBaseByParentCode(catalogue); };
        return createCodeListField(name, caption, fetchCodes, createCatalogueNameLookup(catalogue));
    };
    // The server sends these codes as database rows, in which the English text is called "descript_en" instead of
    // "descriptEn".
    static constexpr CodeListDefinition specialRequestList{
        .descript = "descript|descript_en",
        .searchedFields = {"descript_en", "descript"},
        .columns = {{SuggestLists::code, {"descript|descript_en", "descript", 230}}},
        .acceptsMultipleCodes = true};
    return {createCatalogueField("Prefer.amenity", "guest_house_fix_colon" /* "Room setup" */, "amenities"),
            createCatalogueField("Prefer.feature", "guest_info4_feather", "room_feature"),
            createCatalogueField("Prefer.interest", "guest_info4_interest", "interest"),
            createCodeListField("Prefer.specials", "guest_info4_special",
                                createServerListSource("codeRsvSpecial", "is_halt = 'F'"),
                                createListNameLookup("code_rsv_special"), specialRequestList),
            {profileKind + "Prefer.roomPrefer", "guest_info4_preferences", [] { return new QLineEdit; }},
            {profileKind + "Prefer.preferFront", "guest_info4_front", createNoteField},
            {profileKind + "Prefer.preferFb", "guest_info4_pos" /* "Food preferences" */, createNoteField},
            {profileKind + "Prefer.preferOther", "profile_other_wishes", createNoteField}};
}

QList<QByteArray> preferenceFieldNames(const QByteArray &profileKind)
{
    QList<QByteArray> names;
    const char *const noError = nullptr; // only the names are used
    for (const auto &field : createPreferenceFields(profileKind, noError))
        names << field.name;
    return names;
}

static void fillInLatinName(FieldTable *fields, const QByteArray &profileKind, StaleReplyFilter &latestSplit)
{
    const auto nameField = profileKind + "Base.name", latinField = profileKind + "Base.name2";
    const auto enteredName = fields->text(nameField), previousLatinName = fields->text(latinField);
    const auto setLatinName = [=](const TextInputEvent &nameParts) {
        const bool hasUserEditedNames =
            fields->text(nameField) != enteredName || fields->text(latinField) != previousLatinName;
        if (!hasUserEditedNames)
            fields->set(latinField, nameParts.latinName());
    };
    NameSplitUtil::splitName(enteredName, {fields, latestSplit(setLatinName)});
}

static void fillInNumberFromName(FieldTable *fields, const QByteArray &profileKind)
{
    const auto nameField = profileKind + "Base.name", numberField = profileKind + "Type.manualNo";
    const auto enteredName = fields->text(nameField);
    const auto setNumber = [=](const QVariantMap &nameParts) {
        if (fields->text(numberField).isEmpty() && fields->text(nameField) == enteredName)
            fields->set(numberField, nameParts["shortCut"]); // such as "ZM" for Zhou Min
    };
    constexpr bool asPinyin = true;
    // NameSplitUtil doesn't return an abbreviation for a name in Latin letters.
    CodePinYinFacadeService::splitName(enteredName, asPinyin, {fields, setNumber});
}

void connectLatinNameCompletion(FieldTable *fields, const QByteArray &profileKind,
                                const std::function<bool()> &needsNumber)
{
    auto completeName = [=, latestSplit = StaleReplyFilter()](const QByteArray &editedField) mutable {
        if (editedField != profileKind + "Base.name")
            return;
        if (fields->text(editedField).isEmpty())
            return fields->set(profileKind + "Base.name2", QString());
        const IgnoreFailuresScope backgroundCallScope;
        fillInLatinName(fields, profileKind, latestSplit);
        if (needsNumber && needsNumber())
            fillInNumberFromName(fields, profileKind);
    };
    QObject::connect(fields, &FieldTable::edited, fields, completeName);
}

static void fillInBirthdaySexAndAddress(FieldTable *fields, const QByteArray &fieldPrefix, FieldTable *addressForm,
                                        const QVariantMap &holder, const QVariantMap &valuesBeforeRequest)
{
    for (const auto *field : {"birth", "sex"}) {
        // The user may have edited the field during the request.
        const bool hasUserEditedField = fields->value(fieldPrefix + field) != valuesBeforeRequest[field];
        if (!holder[field].toString().isEmpty() && !hasUserEditedField)
            fields->set(fieldPrefix + field, holder[field]);
    }
    const auto &region = holder["divisionDescript"]; // the ID number contains its code
    const auto street = holder["address"].toString().isEmpty() ? region : holder["address"];
    const bool isAddressMissing = addressForm && addressForm->text("street").isEmpty();
    if (isAddressMissing && !street.toString().isEmpty())
        addressForm->set("street", street);
}

void fillFieldsFromIdNo(FieldTable *fields, const QByteArray &fieldPrefix, FieldTable *addressForm)
{
    const IgnoreFailuresScope backgroundCallScope;
    const auto idNo = fields->text(fieldPrefix + "idNo");
    if (idNo.isEmpty())
        return;
    const QVariantMap valuesBeforeRequest{{"birth", fields->value(fieldPrefix + "birth")},
                                          {"sex", fields->value(fieldPrefix + "sex")}};
    const auto handleHolder = [=](const QVariantMap &holder) {
        if (fields->text(fieldPrefix + "idNo") == idNo)
            fillInBirthdaySexAndAddress(fields, fieldPrefix, addressForm, holder, valuesBeforeRequest);
    };
    // Despite its name, this method returns the data about the holder that the number contains.
    GuestInfoFacadeService::validateIdCardNo(idNo, {fields, handleHolder});
}

void searchMemberCardWhenEdited(FieldTable *fields, const QByteArray &profileKind,
                                const std::function<QString()> &storedNumber)
{
    const auto numberField = profileKind + "Type.membershipNo";
    const auto setSelectedCard = [=](const QString &result, const QVariant &card) {
        if (result == ListMemberQueryWnd::closedWithoutCard)
            return;
        if (MivoUtil::isCardStatusActive(value(card, "sta").toString()))
            fields->set(numberField, value(card, "card_no"));
        else
            TheAlert::show(Language::text("card_unavailable"));
    };
    QObject::connect(fields, &FieldTable::edited, fields, [=](const QByteArray &editedField) {
        const auto enteredNumber = fields->text(numberField);
        if (editedField != numberField || enteredNumber.isEmpty())
            return;
        // Restores the stored number until the user selects a card. set() doesn't emit edited() again.
        fields->set(numberField, storedNumber());
        ListMemberQueryWnd::open(enteredNumber, {fields, setSelectedCard});
    });
}

bool isEligibleNonMember(const QString &membershipNo) { return membershipNo.isEmpty() && isVipSystemAvailable(); }

void registerAsMember(const UntypedRecordStore &store, const QVariant &profile, const QByteArray &profileKind,
                      const MasterGuest &person, const CompletionHandler &done)
{
    const auto storeCardNumber = [=](const QString &cardNo) {
        const auto setCardNumber = [=](QVariant &current) {
            setValue(current, profileKind + "Type.membershipNo", cardNo);
        };
        store.modify(profile, setCardNumber, done);
    };
    openMemberRegistration(person, value(profile, profileKind + "Type.saleman").toString(),
                           {UserManager::sessionContext(), storeCardNumber});
}
