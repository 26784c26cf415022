/*
 * Builds the two screens for guest profiles: a searchable list with a short form beside it, and a
 * detail screen that spreads all the fields over steps. Both take their fields from guestFields()
 * and load and save through guestProfileRecordStore, so a change to either affects both screens. A
 * profile arrives from the server as a GuestInfoDto, is widened to a GuestFile for the forms, and
 * is turned back by profileToSave() when it is saved. The list's "detail" action passes its record
 * to the detail screen through Views. Everything but the two factory functions at the end is local
 * to this source file.
 */
#include "screens/profiles/guest_profiles.h"

#include "hotel/calls/sql.h"
#include "hotel/guest/guest_file.h"
#include "hotel/guest/guest_identity.h"
#include "hotel/guest/guest_service.h"
#include "hotel/shared/constants.h"
#include "hotel/staff/session.h"
#include "hotel/texts/row_texts.h"
#include "local/codes/code_lists.h"
#include "screens/cards/list_member_query_wnd.h"
#include "screens/profiles/merge_profiles.h"
#include "screens/profiles/profile_detail_screen.h"
#include "screens/profiles/profile_list_screen.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/check_box.h"
#include "ui/fields/choice_box.h"
#include "ui/fields/inputs.h"
#include "ui/lists/change_log.h"

using namespace StaticConst;

namespace {

constexpr CodeListDefinition countryListDefinition; // the default columns: code and description

// Shared by the form field, the list column and the advanced search, so that a category has the
// same caption in each. The search puts an extra "all" choice in front.
const ChoiceBox::Choices guestProfileCategoryChoices{
    {GuestCategory::REGULAR, "guest_info1_general"},
    {GuestCategory::PROSPECTIVE, "guest_info1_latent" /* "Prospective" */},
    {GuestCategory::BLACKLISTED, "guest_info1_black"}};

// The field table stores functions that create widgets instead of the widgets themselves, because
// each screen needs its own. This one has the plain QWidget pointer as its return type to fit that
// table.
QWidget *createLineEdit() { return new QLineEdit; }

ProfileFieldDefinition createCodedGuestField(const char *name, const char *caption, const char *catalogue,
                                             FieldRules rules = {})
{
    // `rules` is a copy, so the caller's object stays as it was. An error text that the caller has
    // set for unknown codes is replaced here, while its other rules, such as isShown, are kept.
    rules.unknownCodeError = "wrong_type";
    return createCodedProfileField(name, caption, catalogue, rules);
}

// Guests with an unknown category count as regular guests.
bool isRegularGuest(const FieldTable &form)
{
    // Tested by exclusion instead of by equality with REGULAR, so that one of the three category
    // conditions holds for whatever code is stored. The detail screen therefore shows one of
    // guestType.vip, guestType.latency and guestBlack.blackType at a time.
    const auto category = form.text("guestType.sysCat");
    return category != GuestCategory::PROSPECTIVE && category != GuestCategory::BLACKLISTED;
}
bool isProspectiveGuest(const FieldTable &form) { return form.text("guestType.sysCat") == GuestCategory::PROSPECTIVE; }
bool isBlacklistedGuest(const FieldTable &form) { return form.text("guestType.sysCat") == GuestCategory::BLACKLISTED; }

QWidget *createCountryField()
{
    // The source is a function and not a finished list, so the countries are read when the field
    // asks for them.
    return new SuggestDataInput(countryListDefinition, [] { return LocalDBUtil::getCodeCountry(); });
}

QString countryName(const QVariant &code)
{
    // A code without a row in the local country table is returned unchanged, so the user still
    // sees the stored value instead of a blank.
    const auto country = findCodeRowByCondition<CodeCountry>("code = ?", {code});
    return country ? localizedValue(QVariant::fromValue(*country), "descript|descriptEn").toString() : code.toString();
}

const ProfileFieldDefinitions &guestFields()
{
    // Built on the first call and then kept for the rest of the program, which is why a reference
    // can be returned. A new field also has to be named in createStepDefinitions() to get a place
    // on the detail screen, and in createFormDefinition() to appear beside the list. The `isShown`
    // rules receive the form's current values, not the saved record.
    static const QList<ProfileFieldDefinition> fields{
        {"guestType.sysCat",
         "guest_info1_type" /* "Category" */,
         [] { return new ChoiceBox(guestProfileCategoryChoices); },
         {},
         MivoUtil::guestProfileCategoryText},
        createCodedGuestField("guestType.vip", "vip", "vip", {.isShown = isRegularGuest}),
        createCodedGuestField("guestType.latency", "potential_type" /* "Prospect type" */, "latency",
                              {.isShown = isProspectiveGuest}),
        createCodedGuestField("guestBlack.blackType", "guest_info1_children_type" /* "Subcategory" */, "black_class",
                              {.isShown = isBlacklistedGuest}),
        {"guestBase.name", "name_colon", createLineEdit, {.check = required("name_not_null")}},
        {"guestBase.name2", "name2_colon", makeLatinNameLineEdit},
        {"guestType.manualNo", "hand_no_colon" /* "Manual no." */, createLineEdit},
        {"guestBase.sex", "sex_colon", createSexField, {}, createCatalogueNameLookup("sex")},
        createCodedGuestField("guestBase.idCode", "card_no_type_colon" /* "ID type" */, "idcode"),
        {"guestBase.idNo", "id_card_no", makeIdNumberLineEdit},
        {"guestBase.birth", "birthday_colon", makeBirthdayField},
        {"guestBase.nation", "nationality_colon", createCountryField, {.unknownCodeError = "wrong_type"}, countryName},
        createCodedGuestField("guestBase.race", "nation_colon" /* "Ethnicity" */, "race"),
        {"guestType.membershipNo", "vip_no_colon" /* "Member no." */, createLineEdit},
        {"guestLinkBase.mobile", "cellphone_colon", makeMobileNumberLineEdit},
        {"guestLinkBase.email", "email_colon", createLineEdit},
        createCodedGuestField("guestBase.language", "lang_colon", "language"),
        {"street", "address_colon", createNoteField},
        {"guestBase.plateNo", "plate_no", createLineEdit},
        createCodedGuestField("guestType.market", "market_colon", "market_code"),
        createCodedGuestField("guestType.src", "source_colon", "src_code"),
        {"guestType.saleman",
         "salesman_colon",
         createSalespersonField,
         {.unknownCodeError = "choise_correct_salesman"},
         createListNameLookup("sales_man")},
        {"guestType.code1",
         "room_rate_code_colon",
         [] { return new SuggestDataInput(SuggestRateCode, createServerListSource("list_ratecode_f")); },
         {.unknownCodeError = "wrong_type"},
         createListNameLookup("rate_code")},
        createDeletionProtectionField("guestBase.isSave"),
        {"guestType.comments", "remark", createNoteField, {.takesWholeRow = true}},
    };
    // The prefix "guest" must be the same as in the preferenceFieldNames() call in
    // createStepDefinitions(), because the step finds these fields by name.
    static const ProfileFieldDefinitions fieldsWithPreferences(fields + createPreferenceFields("guest", "wrong_type"));
    return fieldsWithPreferences;
}

// The server's profile is a GuestInfoDto. GuestFile adds fields that only the forms need.
void fetchGuestProfile(const GuestFile &record, const Callback<std::optional<GuestFile>> &found)
{
    // A profile that the server doesn't find is passed on as an empty optional, not as a blank
    // GuestFile, so the caller can tell a missing profile from an empty one. Of `record`, just the
    // id is used for the search.
    const auto convertToGuestFile = [found](const std::optional<GuestInfoDto> &profile) {
        found(profile ? std::optional<GuestFile>(*profile) : std::nullopt);
    };
    const Callback<std::optional<GuestInfoDto>> handleReply{found, convertToGuestFile}; // has the owner of `found`
    GuestInfoFacadeService::findDtoById(record.guestBase.id, handleReply);
}

void addGuestProfile(const GuestFile &newProfile, const RecordStore<GuestFile>::SaveCallback &saved)
{
    // A blank profile takes the place of the current one, because profileToSave() needs something
    // to compare with and a new guest has nothing stored yet.
    const GuestFile noCurrentProfile;
    GuestInfoFacadeService::save(newProfile.profileToSave(noCurrentProfile), saved);
}

// profileToSave() compares both profiles, because some values depend on what the user has changed.
void updateGuestProfile(const GuestFile &editedProfile, const GuestFile &currentProfile,
                        const RecordStore<GuestFile>::SaveCallback &saved)
{
    // `saved` is captured by copy, so the lambda doesn't depend on the caller's parameter when the
    // reply arrives. The reply is tied to the session context here, while copyGuestFromGroup()
    // ties its reply to the screen.
    const auto reportSavedProfile = [saved](const GuestInfoDto &savedProfile) { saved(savedProfile); };
    GuestInfoFacadeService::updateGuestInfo(editedProfile.profileToSave(currentProfile),
                                            {UserManager::sessionContext(), reportSavedProfile});
}

// Used by the form beside the list, the detail screen, restoring, merging and the registration as
// a member. Saving rules belong in the functions named here, so that all of these follow them.
const RecordStore<GuestFile> guestProfileRecordStore{.find = fetchGuestProfile,
                                                     .add = addGuestProfile,
                                                     .update = updateGuestProfile,
                                                     .key = "guestBase.id",
                                                     .deletedRecordError = "has_not_exstis"};

// Any status other than "I", even an empty one, counts as inactive. Such a profile can't be edited
// on the detail screen, and the list's form offers to restore it instead of deleting it.
constexpr QLatin1String activeProfileStatus{"I"};
bool isProfileActive(const GuestFile &file) { return file.guestType.sta == activeProfileStatus; }
bool isProfileInactive(const GuestFile &file) { return !isProfileActive(file); }
bool isProfileSaved(const GuestFile &file) { return !file.isNew(); }

void openGuestProfile(const GuestFile &file) { Views::openClient(CLIENT_GUEST_DETAIL, QVariant::fromValue(file)); }

void deleteGuestProfile(const GuestFile &file, const CompletionHandler &done)
{
    // The record store has functions for finding, adding and updating, so deleting calls the
    // service directly. The profile is identified by its own id together with the ids of its hotel
    // and hotel group, all taken from the record.
    GuestInfoFacadeService::deleteGuestProfile(file.guestBase.id, file.guestType.hotelId, file.guestType.hotelGroupId,
                                               done);
}

void restoreGuestProfile(const GuestFile &file, const CompletionHandler &done)
{
    // The change is made to the record that modify() hands to this function, not to `file`, which
    // is const and may be older than the stored profile.
    const auto activate = [](GuestFile &current) { current.guestType.sta = activeProfileStatus; };
    guestProfileRecordStore.modify(file, activate, done);
}

GuestFile createRegularGuest()
{
    // Gives the form for a new guest a valid category from the start, so the user has to choose
    // one just for prospective or blacklisted guests.
    GuestFile file;
    file.guestType.sysCat = GuestCategory::REGULAR;
    return file;
}

// Fetches the list's rows. A birthday is found in any year, unless the user has also ticked "withYear".
void fetchGuestProfileRows(ListQuery query, const ListCallback &answer)
{
    // take() also removes "birth" from the query. It is a plain name and not an SQL condition, so
    // it must not stay among the fields that are sent as conditions.
    const auto birth = query.fields.take("birth").toDateTime();
    const bool isYearCompared = query.fields.contains("withYear"); // an unticked check box isn't part of the query
    // For the birthday 1980-05-17 with the year, the condition compares with "1980-05-17" and
    // finds guests born on that day. Without the year it compares with "05-17" and also finds a
    // guest born on 1992-05-17. The Qt pattern "MM-dd" and the SQL pattern '%m-%d' have to produce
    // the same two-digit text, or nothing matches. Without a valid date neither condition is
    // added, even if "withYear" is ticked.
    if (birth.isValid() && isYearCompared)
        addCondition(query, "date(b.birth) = ?", birth.toString("yyyy-MM-dd"));
    else if (birth.isValid())
        addCondition(query, "DATE_FORMAT(b.birth, '%m-%d') = ?", birth.toString("MM-dd"));
    const ListSource fetchGuests("list_guest_f");
    fetchGuests(query, answer);
}

// The list screen with the short form. While a new guest is being entered, an edited ID number
// starts a search for a profile that already exists in this hotel or in the hotel group. One from
// the group is copied to this hotel and then selected in the list.
class GuestClient : public ProfileListScreen<GuestFile>
{
public:
    GuestClient();

private:
    static ListView::Table createListDefinition();
    Form::Table createFormDefinition();
    void checkForExistingGuest(const QString &idNo);
    void copyGuestFromGroup(Num guestId);
};

GuestClient::GuestClient()
{
    // Each condition is paired with the form field whose value replaces its question mark. Names
    // match by their beginning, so "Ann" also finds "Anna", while the ID number has to match
    // completely.
    const QList<LookupCondition> conditionsToFindSavedGuest{
        {"b.name like ?%", "guestBase.name"},
        {phoneConditionWithPlaceholder("c.mobile").toUtf8(), "guestLinkBase.mobile"},
        {"b.id_no = ?", "guestBase.idNo"}};
    // Has to come first, because the calls below connect to the fields of the form that is set up
    // here.
    setUpListAndForm(createListDefinition(), createFormDefinition(), conditionsToFindSavedGuest);
    // Evaluated each time it is called, because the form switches between new and saved records
    // while the screen stays open.
    const auto needsNumberFromName = [this] { return form->shownRecord().isNew(); };
    connectLatinNameCompletion(form->fields, "guest", needsNumberFromName);
    searchMemberCardWhenEdited(form->fields, "guest", [this] { return form->shownRecord().guestType.membershipNo; });
    // The order of the steps matters. Returning to the new profile comes first, so that the values
    // derived from the ID number go into that profile and the isNew() test below sees it. The
    // search for an existing guest is limited to new profiles, since a saved one already has its
    // record.
    connect(form->fields, &FieldTable::edited, this, [this](const QByteArray &field) {
        if (field != "guestBase.idNo")
            return;
        returnToNewProfileIfValueCorrected(); // if the form shows an existing guest because of the previous number
        // Here one form holds both the personal fields and the address, so it is passed twice. On
        // the detail screen they are in two different forms.
        auto *formWithAddress = form->fields;
        fillFieldsFromIdNo(form->fields, "guestBase.", formWithAddress);
        if (form->shownRecord().isNew())
            checkForExistingGuest(form->fields->text(field));
    });
}

// In the SQL conditions, "a" is the guestType of a profile, "b" the guestBase, "c" the guestLinkBase, and "d" the
// guestProduction.
ListView::Table GuestClient::createListDefinition()
{
    // The column names are fields of the rows that the query returns, whereas the search entries
    // are SQL conditions with a placeholder. The condition for stays is strict: entering 3 finds
    // guests with 4 or more. Manual number and file number have to match exactly.
    return {.source = fetchGuestProfileRows,
            .columns = {{"name", "name", 130},
                        createChoiceTextColumn("sys_cat", "guest_info1_type", 75, guestProfileCategoryChoices),
                        createCodeDescriptionColumn("sex", "sex_gridColumn", 45, "sex"),
                        {"birth", "card_birth", 90},
                        {"id_no", "id_no_gridColumn", 150},
                        {"mobile", "cellphone", 105},
                        createCodeDescriptionColumn("market", "market", 90, MARKET),
                        {"times_in", "check_in_times", 55},
                        {"manual_no", "manual_no", 80},
                        createChoiceTextColumn("sta", "status", 65, profileStates)},
            .rowNameFields = "name mobile",
            .search = {{"name_colon", new QLineEdit, "b.name like ?%"},
                       {"cellphone_colon", new QLineEdit, phoneConditionWithPlaceholder("c.mobile")},
                       {"id_card_no", makeIdNumberLineEdit(), "b.id_no = ?"}},
            .advancedSearch = {{"hand_no_colon", new QLineEdit, "a.manual_no = ?"},
                               {"file_no_colon", new QLineEdit, "b.id = ?"},
                               {"profile_stays_over", new CusNumericStepper, "d.times_in > ?"},
                               // "birth" and "withYear" aren't SQL conditions: see fetchGuestProfileRows().
                               {"birthday_colon", new DateField, "birth"},
                               {"include_year", new CheckBoxX, "withYear"},
                               {"salesman_colon", createSalespersonField(), "a.saleman = ?"},
                               {"guest_info1_type",
                                new ChoiceBox(ChoiceBox::Choices{{"", "all"}} + guestProfileCategoryChoices),
                                "a.sys_cat = ?"},
                               {"status", new ChoiceBox(ChoiceBox::Choices{{"", "all"}} + profileStates), "a.sta = ?"}},
            .loadsWhenOpened = true,
            .pageSize = 20};
}

GuestClient::Form::Table GuestClient::createFormDefinition()
{
    // Holds a selection of the shared fields. Those that depend on the category, such as
    // guestType.vip, are left to the detail screen. "street" is defined anew instead of being
    // taken from guestFields(), where it is a note field.
    return {.fields =
                guestFields().createFormFields(
                    {"guestBase.name", "guestBase.name2", "guestType.sysCat", "guestType.manualNo", "guestBase.sex",
                     "guestBase.idCode", "guestBase.idNo", "guestBase.birth", "guestLinkBase.mobile",
                     "guestLinkBase.email", "guestBase.nation", "guestType.saleman", "guestType.membershipNo"}) +
                QList<FormField>{{"street", "address_colon", createLineEdit()}}, // one line, to save space
            .createRecord = createRegularGuest,
            .addPermission = "profile!add",
            .editPermission = "profile!edit",
            .additionalActions =
                {{.caption = "detail", .icon = "guest", .isEnabled = isProfileSaved, .execute = openGuestProfile},
                 // Only one of the next two actions is shown at a time, so they share a shortcut.
                 {.caption = "delete_label",
                  .icon = "delete",
                  .shortcut = 'D',
                  .isShown = isProfileActive,
                  .isEnabled = isProfileSaved,
                  .permission = "profile!del",
                  .question = "yes_want_delete_this_guest_file",
                  .execute = deleteGuestProfile},
                 {.caption = "renew",
                  .icon = "undo",
                  .shortcut = 'D',
                  .isShown = isProfileInactive,
                  .permission = "profile!del", // includes restoring
                  .question = "profile_restore",
                  .execute = restoreGuestProfile},
                 createReturnToHomeScreenAction<GuestFile>()},
            .recordStore = guestProfileRecordStore,
            .changeInfoRecordName = "guestBase"}; // contains the users who created and changed the profile
}

void GuestClient::checkForExistingGuest(const QString &idNo)
{
    // A cleared field also counts as an edit, so an empty number arrives here and must not start a
    // search.
    if (idNo.isEmpty())
        return;
    // The two outcomes use different parts of the reply. For a guest of this hotel the profile
    // itself is read from "gstDto", while for a guest known just to the group "guestId" is enough,
    // because the server makes the copy.
    const ExistingProfileHandling handling{
        .matchedFieldName = "guestBase.idNo",
        .editPermission = "profile!edit",
        .foundInHotelMessage = "arg_this_hotel_existed_no_guest_file",
        .foundInGroupMessage = "this_group_existed_no_guest_file_yes_down",
        .toProfile = [](const QVariantMap &found) { return toRecord<GuestInfoDto>(found["gstDto"]); },
        .copyFromGroupCallback = [this](const QVariantMap &found) { copyGuestFromGroup(found["guestId"].toDouble()); }};
    // Takes effect for as long as the variable exists, so it has to be created before the call and
    // needs a name. The user didn't ask for this search, so its failure shouldn't interrupt the
    // typing.
    const IgnoreFailuresScope backgroundCallScope;
    GuestInfoFacadeService::findGuestProfileByIdNo(idNo, createExistingProfileHandler(idNo, handling));
}

// Copies a guest's profile of the hotel group to the profiles of this hotel.
void GuestClient::copyGuestFromGroup(Num guestId)
{
    // `guestId` belongs to the group's profile. The selection therefore uses the profile in the
    // reply, which is the hotel's own copy.
    const auto selectCopiedGuest = [this](const GuestInfoDto &copied) { selectProfileInList(copied); };
    GuestInfoFacadeService::copyGroupToHotel(guestId, {this, selectCopiedGuest});
}

MasterGuest toStayGuest(const GuestFile &file)
{
    // Converts the profile in the same way as when it is the source of a guest's data for a stay.
    // The ID number has to be set afterwards, because this assigns the whole object.
    auto person = GuestMatching::guestFromSource(GuestDataSource::Profile, QVariant::fromValue(file));
    person.idNo = file.guestBase.idNo; // for the registration as a member; guestFromSource() leaves it out
    return person;
}

QString staysOfGuestCondition(const GuestFile &file)
{
    // In the conditions for stays, "a" is the stay with its arrival and departure, not the
    // guestType as in the list's conditions. A profile without an id gives a comparison with 0, so
    // the condition remains valid SQL.
    return bindSqlValues(u"a.guest_id = ?", {file.guestBase.id.orZero()});
}

// These two conditions decide whether the detail screen offers to show the member cards or to
// register the guest as a member.
bool isMember(const GuestFile &file) { return !file.guestType.membershipNo.isEmpty(); }
bool canGuestBecomeMember(const GuestFile &file) { return isEligibleNonMember(file.guestType.membershipNo); }

void openGuestLog(const GuestFile &file) { ChangeLog::open("GuestInfo", file.guestBase.id.toString()); }
void openMemberCards(const GuestFile &file)
{
    // The window is opened just to show the cards, so there is no callback for a selected one.
    const ListMemberQueryWnd::SelectionCallback ignoreSelection;
    ListMemberQueryWnd::open(file.guestType.membershipNo, ignoreSelection, MemberSearchPurpose::ShowCard);
}

// The detail screen. The base class gets the fields, steps, conditions for stays and actions as
// one table, and the constructor then links fields that influence each other, even across steps.
// Merging and registration start from loadedProfile().
class GuestDetailClient : public ProfileDetailScreen<GuestFile>
{
public:
    GuestDetailClient()
        : ProfileDetailScreen({.fields = guestFields(),
                               .stepDefinitions = createStepDefinitions(),
                               .savePermission = "profile!edit",
                               .isProfileEditable = isProfileActive,
                               .staysCondition = staysOfGuestCondition,
                               .staysFromDateCondition = "date(a.arr) >= date(?)",
                               .staysUntilDateCondition = "date(a.dep) <= date(?)",
                               .profileRecordStore = guestProfileRecordStore,
                               .actionsForProfile = createActions(this)})
    {
        // The steps have separate forms, so each form is looked up by a field that it contains.
        // The code below also reads guestType.manualNo from the form with the name and reacts to
        // guestBase.idNo there. These fields must stay in the same step as guestBase.name, or the
        // links stop working.
        auto *personForm = findFormWithField("guestBase.name"), *contactForm = findFormWithField("street");
        // Unlike in the form beside the list, a saved profile without a number also gets one.
        const auto needsNumberFromName = [personForm] { return personForm->text("guestType.manualNo").isEmpty(); };
        connectLatinNameCompletion(personForm, "guest", needsNumberFromName);
        searchMemberCardWhenEdited(personForm, "guest", [this] { return loadedProfile().guestType.membershipNo; });
        // The ID number is in the first step and the address in the second, so the address goes to
        // the contact form. Unlike the list screen, this one doesn't search for another profile
        // with the same number.
        connect(personForm, &FieldTable::edited, this, [=](const QByteArray &field) {
            if (field == "guestBase.idNo")
                fillFieldsFromIdNo(personForm, "guestBase.", contactForm);
        });
    }

    // Other screens pass the profile as the server sends it, without the fields that GuestFile adds for forms.
    void dealWithData(const QVariant &data) override
    {
        // The GuestInfoDto becomes a GuestFile when it is passed to showProfile(). Everything else
        // is left to the base class.
        if (data.canConvert<GuestInfoDto>())
            showProfile(data.value<GuestInfoDto>());
        else
            ProfileDetailScreen::dealWithData(data);
    }

private:
    static QList<StepDefinition> createStepDefinitions()
    {
        // The names must match those in guestFields(), and a field named in no step has no place
        // on this screen. The three fields that depend on the category can stand side by side,
        // because their isShown rules let just one of them appear.
        return {{GUEST_INFO_STEP1,
                 "guest_info1_title",
                 {"guestType.sysCat", "guestType.vip", "guestType.latency", "guestBlack.blackType", "guestBase.name",
                  "guestBase.name2", "guestType.manualNo", "guestBase.sex", "guestBase.idCode", "guestBase.idNo",
                  "guestBase.birth", "guestBase.nation", "guestBase.race", "guestType.membershipNo"}},
                {GUEST_INFO_STEP2,
                 "profile_contact",
                 {"guestLinkBase.mobile", "guestLinkBase.email", "guestBase.language", "street", "guestBase.plateNo"}},
                {GUEST_INFO_STEP3,
                 "profile_sales",
                 {"guestType.market", "guestType.src", "guestType.saleman", "guestType.code1", "guestBase.isSave"}},
                {GUEST_INFO_STEP4, "guest_info4_title" /* "Preferences" */, preferenceFieldNames("guest")},
                {GUEST_INFO_STEP5, "remark", {"guestType.comments"}}};
    }

    // Called while the arguments for the base class are being prepared, when `screen` isn't
    // constructed yet. It must therefore be static and may store the pointer in the lambdas, but
    // not use it before an action runs.
    static QList<Action<GuestFile>> createActions(GuestDetailClient *screen)
    {
        // Merging and registering work with the loaded profile, so unsaved input has to be dealt
        // with first. The action goes on when `proceed` is called. Showing the log or the member
        // cards changes nothing and needs no such question.
        const auto confirmLeave = [screen](const CompletionHandler &proceed) {
            UnsavedChanges::confirmLeave(screen, proceed);
        };
        return {{.caption = "log", .icon = "history", .execute = openGuestLog},
                {.caption = "merge_files",
                 .icon = "link",
                 .isEnabled = isProfileActive,
                 .permission = "profile!edit",
                 .prepare = confirmLeave,
                 .execute = [screen](const CompletionHandler &done) { screen->mergeProfile(done); }},
                {.caption = "guest_info1_see_mem", .icon = "member", .isShown = isMember, .execute = openMemberCards},
                {.caption = "guest_info1_develop" /* "Register as member" */,
                 .icon = "member",
                 .isShown = canGuestBecomeMember,
                 .isEnabled = isProfileActive,
                 .permission = "profile!edit",
                 .prepare = confirmLeave,
                 .execute = [screen](const CompletionHandler &done) { screen->registerGuestAsMember(done); }}};
    }

    void mergeProfile(const CompletionHandler &done)
    {
        // The store is passed along so that the merge form reads and saves profiles in the same
        // way as this screen. `done` is handed over as well, because the action ends with the
        // merge and not when this call returns.
        openProfileMergeForm(guestProfileRecordStore, loadedProfile(), done);
    }

    void registerGuestAsMember(const CompletionHandler &done)
    {
        // The loaded profile is passed in two shapes: as the record from which the registration
        // starts, and as the person whose details go into it.
        registerAsMember(guestProfileRecordStore, QVariant::fromValue(loadedProfile()), "guest",
                         toStayGuest(loadedProfile()), done);
    }
};

} // namespace

// Both functions return a new screen without a parent, so the caller has to take charge of it.
// They return the base type because the classes themselves can't be named outside this source
// file.
HistroyClient *createGuestProfileListScreen() { return new GuestClient; }
HistroyClient *createGuestProfileScreen() { return new GuestDetailClient; }
