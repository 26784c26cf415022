#include "screens/cashier/commissions/commission_entry.h"

#include "hotel/calls/common_service.h"
#include "hotel/calls/pending_request.h"
#include "hotel/calls/sql.h"
#include "hotel/commission/commission_rules.h"
#include "hotel/commission/commission_service.h"
#include "hotel/company/company_search.h"
#include "hotel/stay/stay.h"
#include "hotel/stay/stay_service.h"
#include "screens/profiles/company_input.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/check_box.h"
#include "ui/forms/form_dialog.h"

namespace {

constexpr CodeListDefinition stayListDefinition{.key = "masterId",
                                                .descript = "name",
                                                .searchedFields = {"name", "rmno"},
                                                .columns = {{{"masterId", "accounts", 80},
                                                             {"name", "guest_name", 140},
                                                             {"rmno", "room_no", 70},
                                                             {"arr", "arr_date", 130},
                                                             {"dep", "dep_date", 130}}},
                                                .isServerSearch = true,
                                                .inputHidesCode = true};

enum SearchedPayees { PayeesOfHotel, PayeesOfHotelGroup };

void fetchPayeeById(Num id, SearchedPayees searchedPayees, const Callback<QVariantList> &found)
{
    const QString allKinds;
    const bool isGroupSearch = searchedPayees == PayeesOfHotelGroup;
    constexpr bool isForNewBookings = false; // also finds companies whose contract has ended
    FCommonFacadeService::listBySyslistMeta(
        "list_company_f", MivoUtil::companySearchCondition(allKinds, id.toString(), isGroupSearch, isForNewBookings),
        found);
}

// Contains the logic of the dialog for a commission, and is deleted together with the dialog.
class CommissionFormController : public QObject
{
public:
    CommissionFormController(const CmsList &initial, const CompletionHandler &saved)
        : originalRecord(initial)
        , record(initial)
        , isAmountManual(initial.amount != initial.codeAmount) // `codeAmount` is the calculated amount
        , stayInput(createCommissionStaySearchField())
        , payeeInput(createCommissionPayeeSearchField())
        , calculationLabel(new QLabel)
    {
        createDialog();
        setParent(dialog);
        showRecord();
        fetchRuleAndUpdateAmount();
        dialog->open(saved);
    }

private:
    void createDialog()
    {
        const auto recalculateAmount = [this] {
            hasUserEdits = true;
            updateCalculatedAmount();
        };
        // For fields that determine the rule or the payee's earlier commissions.
        const auto refetchRule = [this] {
            hasUserEdits = true;
            fetchRuleAndUpdateAmount();
        };
        auto *createdAutomaticallyBox = new CheckBoxX("yesno_auto");
        createdAutomaticallyBox->setEnabled(false); // read-only: shows whether the commission was created automatically
        setStyleClass(calculationLabel, "muted");
        dialog = new FormDialog(
            originalRecord.isNew() ? "brokerage_model" : "cms_edit_label", originalRecord,
            {{"accnt", "cms_guest_label", stayInput,
              FieldRules{.check = required("cms_entry_guest_name"), .onEdited = [this] { loadSelectedStay(); }}},
             {"belongId", "cms_fan_annct_label" /* "Payee" */, payeeInput,
              FieldRules{.check = required("cms_code_cant_null"), .onEdited = refetchRule}},
             {"cmscode", "code",
              new SuggestDataInput(SuggestCmsCode, createServerListSource("list_cmscode_f", "is_halt = 'F'")),
              FieldRules{.check = required("choise_correct_brokerage_code"),
                         .unknownCodeError = "choise_correct_brokerage_code",
                         .onEdited = refetchRule}},
             {"name", "guest_name", new QLineEdit, FieldRules{.check = required("cms_entry_guest_name")}},
             {"arr", "arriving", new DateField, FieldRules{.onEdited = recalculateAmount}},
             {"dep", "leaving", new DateField, FieldRules{.rangeStartField = {"arr"}, .onEdited = recalculateAmount}},
             {"rmtype", "room_type", new SuggestDataInput(SuggestCodeDescript, createServerListSource("list_rmtype_f")),
              FieldRules{.check = required("commission_no_room_type"), .onEdited = refetchRule}},
             {"rmno", "room_no", new QLineEdit, FieldRules{.check = required("write_roomno")}},
             // These nights are added to those of the payee's earlier commissions, which are then fetched again.
             {"nights", "cms_day_night_lable", new NumericTextinput({.isMoney = false}),
              FieldRules{.onEdited = refetchRule}},
             {"negoRate", "cms_company_price_label" /* "Contract rate" */, new NumericTextinput,
              FieldRules{.emptyError = "not_is_null"}},
             {"realRate", "cms_real_price_label", new NumericTextinput,
              FieldRules{.emptyError = "not_is_null", .onEdited = recalculateAmount}},
             // The parts of the room price. A rule can include the service charge and the packages, such as breakfast.
             {"rmFeeTtl", "total_price", new NumericTextinput},
             {"rmFeeNet", "clean_house_price" /* "Net rate" */, new NumericTextinput},
             {"rmFeeSrv", "cahrge_rsv_gridColumn" /* "Service charge" */, new NumericTextinput,
              FieldRules{.onEdited = recalculateAmount}},
             {"rmFeeTax", "tax_fee", new NumericTextinput},
             {"rmFeePack", "bao_price" /* "Package" */, new NumericTextinput,
              FieldRules{.onEdited = recalculateAmount}},
             {"rmFeeOther", "charge_other_gridColumn", new NumericTextinput},
             {"isAuto", noCaption, createdAutomaticallyBox},
             // The amount according to the rule, and the one that the hotel really pays.
             {"codeAmount", "cms_calc_charge_label", new NumericTextinput, FieldRules{.emptyError = "not_is_null"}},
             {"amount", "cms_real_charge_label", new NumericTextinput,
              FieldRules{.emptyError = "not_is_null", .onEdited = [this] { isAmountManual = true; }}},
             {"", "commission_how", calculationLabel, FieldRules{.takesWholeRow = true}},
             {"remark", "remark", new TextAreaCanEnter, FieldRules{.takesWholeRow = true}}},
            // save() reads the form itself, to keep the values of the stay that have no field.
            [this](const CmsList & /*entered*/, const CompletionHandler &done) { save(done); }, ThreeFieldsPerLine);
    }

    void showRecord()
    {
        dialog->fields->show(record);
        // The fields for the stay and the payee contain an id but display a name. They take it from these lists.
        if (record.accnt > 0)
            stayInput->setSuggestedRecords(
                QVariantList{QVariantMap{{"masterId", record.accnt.toString()}, {"name", record.name}}});
        if (record.belongId > 0)
            payeeInput->setSuggestedRecords(
                QVariantList{QVariantMap{{"id", record.belongId.toString()}, {"name", record.belongName}}});
    }

    void loadSelectedStay()
    {
        const auto row = stayInput->selectedItem();
        if (!row.isValid()) // the user has cleared the field
            return;
        const HotelIds hotel;
        const Num id = value(row, "masterId").toDouble();
        const auto copyFoundStay = [this](const std::optional<FMasterDto> &stay) {
            if (stay)
                copyStayToForm(*stay);
            else
                TheAlert::show(Language::text("data_error"));
        };
        const Callback<std::optional<FMasterDto>> found{this, latestStayRequest(copyFoundStay)};
        const bool isArchived = value(row, "mstype") == QVariant("history");
        if (isArchived)
            FMasterFacadeService::findHistoryByMasterId(QVariant::fromValue(hotel.group),
                                                        QVariant::fromValue(hotel.hotel), id, found);
        else
            FMasterFacadeService::findByMasterId(id, found);
    }

    void copyStayToForm(const FMasterDto &stay)
    {
        dialog->fields->writeAllFieldsTo(record);
        record.belongName = value(payeeInput->selectedItem(), "name").toString();
        removeValuesOfPreviousStay(); // the remaining values were entered by the user
        const bool hasUserEnteredCode = !record.cmscode.isEmpty(), hasUserEnteredPayee = record.belongId > 0;
        copyStayToCommission(record, stay); // keeps an entered code and payee
        commissionCodeFromStay = hasUserEnteredCode ? QString() : record.cmscode;
        payeeFromStay = hasUserEnteredPayee ? Num() : record.belongId;
        const bool isPayeeNameMissing = record.belongId > 0 && record.belongName.isEmpty();
        if (isPayeeNameMissing)
            fetchPayeeNameAndShowStay(PayeesOfHotel);
        else
            showStayValues();
    }

    void removeValuesOfPreviousStay()
    {
        if (!commissionCodeFromStay.isEmpty() && record.cmscode == commissionCodeFromStay)
            record.cmscode = "";
        if (payeeFromStay > 0 && record.belongId == payeeFromStay) {
            record.belongId = 0;
            record.belongName = "";
        }
    }

    // The stay contains only the payee's id. Searches the hotel's companies for the name first, and then those of the
    // hotel group.
    void fetchPayeeNameAndShowStay(SearchedPayees searchedPayees)
    {
        const auto handleFoundPayees = [=, this](const QVariantList &rows) {
            // The search also finds companies whose name or number contains the id.
            for (const auto &row : rows)
                if (value(row, "id").toDouble() == record.belongId.toDouble())
                    record.belongName = value(row, "name").toString();
            if (record.belongName.isEmpty() && searchedPayees == PayeesOfHotel)
                fetchPayeeNameAndShowStay(PayeesOfHotelGroup);
            else
                showStayValues();
        };
        fetchPayeeById(record.belongId, searchedPayees, {this, latestStayRequest(handleFoundPayees)});
    }

    void showStayValues()
    {
        hasUserEdits = true;
        isAmountManual = false;
        // Assumed until the rule is loaded. If there is none, updateCalculatedAmount() clears the previous stay's
        // amount.
        isAmountFromRule = true;
        showRecord();
        fetchRuleAndUpdateAmount();
    }

    void fetchRuleAndUpdateAmount()
    {
        latestRulesRequest.discardPending(); // without a code, no newer request replaces it
        appliedCommissionRule.reset();
        earlierCommissionsOfPayee.clear();
        const auto enteredRecord = readForm();
        if (enteredRecord.cmscode.isEmpty()) {
            updateCalculatedAmount(); // without a code, there is no rule
            return;
        }
        const auto applyFetchedRules = [this, enteredRecord](const QList<CodeCmsDetail> &rules) {
            applyRuleForRoomType(rules, enteredRecord);
        };
        CmsCoodeFacadeService::listCodeCmsDetailByCode(enteredRecord.cmscode,
                                                       {this, latestRulesRequest(applyFetchedRules)});
    }

    // Also fetches the payee's earlier commissions, because some rules pay a higher rate after a number of nights or
    // stays.
    void applyRuleForRoomType(const QList<CodeCmsDetail> &rules, const CmsList &enteredRecord)
    {
        appliedCommissionRule = CommissionRule::findRuleForRoomType(rules, enteredRecord.rmtype);
        if (!appliedCommissionRule) {
            updateCalculatedAmount();
            return;
        }
        const auto applyEarlierCommissions = [this](const QList<CmsList> &found) {
            earlierCommissionsOfPayee = found;
            updateCalculatedAmount();
        };
        CommissionRule::fetchOtherCommissionsOfCompany(*appliedCommissionRule, enteredRecord,
                                                       {this, latestRulesRequest(applyEarlierCommissions)});
    }

    CmsList readForm() const
    {
        auto enteredRecord = record;
        dialog->fields->writeAllFieldsTo(enteredRecord);
        return enteredRecord;
    }

    // Returns an invalid value if there is no rule. In a field, it clears the amount.
    QVariant calculateAndShowFormula()
    {
        const auto enteredRecord = readForm();
        if (appliedCommissionRule) {
            const auto [amount, formula] =
                CommissionRule::calculate(*appliedCommissionRule, enteredRecord, earlierCommissionsOfPayee);
            calculationLabel->setText(formula + " = " + amount.toString());
            return amount.toDouble();
        }
        const bool isRuleMissing = !enteredRecord.rmtype.isEmpty() && !enteredRecord.cmscode.isEmpty();
        calculationLabel->setText(isRuleMissing ? Language::text("commission_no_rule") : QString());
        return {};
    }

    // Shows how the commission is calculated. Changes the amounts only if the user has edited the record.
    void updateCalculatedAmount()
    {
        const auto calculatedAmount = calculateAndShowFormula();
        const bool wasAmountFromRule = isAmountFromRule;
        isAmountFromRule = appliedCommissionRule.has_value();
        const bool hasStillNoRule = !isAmountFromRule && !wasAmountFromRule; // there is no calculated amount to replace
        if (!hasUserEdits || hasStillNoRule)
            return;
        // If the previous rule doesn't apply any more, this clears its amount.
        dialog->fields->set("codeAmount", calculatedAmount);
        if (!isAmountManual)
            dialog->fields->set("amount", calculatedAmount);
    }

    // The dialog stays open until `done` is called.
    void save(const CompletionHandler &done)
    {
        auto enteredRecord = readForm();
        enteredRecord.belongName = value(payeeInput->selectedItem(), "name").toString();
        if (enteredRecord.belongName.isEmpty()) {
            rejectField(payeeInput, "cms_code_cant_null");
            return;
        }
        const bool isComplete = fillCommissionWithHotelDefaults(enteredRecord); // the dates and nights have no default
        if (!isComplete) {
            TheAlert::show(Language::text("data_error"));
            return;
        }
        // After a failed try, the server may already have this commission. Then the user isn't asked whether the stay
        // should get another one.
        const bool isRetry = stayOfLastSentCommission == enteredRecord.accnt;
        if (enteredRecord.isNew() && !isRetry)
            sendIfOnlyCommissionOrConfirmed(enteredRecord, done);
        else
            sendCommission(enteredRecord, done);
    }

    // If the stay already has a commission, asks the user whether to save another one.
    void sendIfOnlyCommissionOrConfirmed(const CmsList &enteredRecord, const CompletionHandler &done)
    {
        const auto send = [=, this] { sendCommission(enteredRecord, done); };
        const auto sendOrAsk = [=, this](const Container &page) {
            const auto commissions = toRecords<CmsList>(page.results);
            const auto otherCommission = std::ranges::find_if(
                commissions, [](const CmsList &commission) { return commission.sta != CommissionSta::Cancelled; });
            if (otherCommission == commissions.end())
                send();
            else
                TheAlert::confirm(
                    Language::text("commission_twice", otherCommission->belongName, otherCommission->amount),
                    {this, send});
        };
        CmsList criteria;
        criteria.accnt = enteredRecord.accnt;
        const QDateTime anyTime;
        constexpr int firstRow = 0, maxRows = 100;
        CmsCoodeFacadeService::listCmsListWithBusyMask(criteria, anyTime, anyTime, firstRow, maxRows, {this, sendOrAsk},
                                                       done.failureCallback());
    }

    void sendCommission(const CmsList &enteredRecord, const CompletionHandler &done)
    {
        stayOfLastSentCommission = enteredRecord.accnt;
        saveCommission(enteredRecord, originalRecord, openedAt, done, done.failureCallback());
    }

    const CmsList originalRecord; // if it differs from the server's record, a colleague has changed the commission
    CmsList record;               // the original record, or the values of the selected stay
    // Values that were copied from the selected stay. They are removed when the user selects another stay.
    QString commissionCodeFromStay;
    Num payeeFromStay;
    const QDateTime openedAt = createUniqueTimestamp(); // identifies the new commission if it is sent again
    Num stayOfLastSentCommission;
    std::optional<CodeCmsDetail> appliedCommissionRule;
    QList<CmsList> earlierCommissionsOfPayee; // some rules pay a higher rate after a number of stays
    bool hasUserEdits = false;
    bool isAmountManual;          // the user pays another amount than the calculated one
    bool isAmountFromRule = true; // assumed until the rule is loaded
    SuggestDataInput *const stayInput, *const payeeInput;
    QLabel *const calculationLabel;
    FormDialog *dialog;
    StaleReplyFilter latestStayRequest, latestRulesRequest;
};

} // namespace

void openCommissionEditForm(const CmsList &record, const CompletionHandler &saved)
{
    new CommissionFormController(record, saved); // is deleted together with its dialog
}

SuggestDataInput *createCommissionStaySearchField()
{
    return new SuggestDataInput(stayListDefinition, [](const QString &typed, const SuggestedRecordsCallback &answer) {
        const HotelIds hotel;
        const auto pattern = '%' + typed + '%';
        // The classes "F" and "D" are ordinary stays and day uses, but not house accounts or groups.
        FCommonFacadeService::listBySyslistMeta(
            "list_master_f",
            bindSqlValues(
                u"a.hotel_group_id = ? AND a.hotel_id = ? AND a.rsv_class IN ('F', 'D') AND (b.name LIKE ? OR "
                u"a.rmno LIKE ? OR a.id = ?)",
                {QVariant::fromValue(hotel.group), QVariant::fromValue(hotel.hotel), pattern, pattern, typed}),
            answer);
    });
}

// A CompanyInput calls a function for the current rate kind, and finds only companies for it. With an empty rate kind,
// it finds all.
static const RateKind &rateKindOfAllPayees()
{
    static constexpr RateKind anyRateKind{};
    return anyRateKind;
}

SuggestDataInput *createCommissionPayeeSearchField()
{
    constexpr bool isForNewBookings = false;
    return new CompanyInput(rateKindOfAllPayees, isForNewBookings);
}
