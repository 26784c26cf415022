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

constexpr CodeList stays{.key = "masterId",
                         .descript = "name",
                         .match = {"name", "rmno"},
                         .columns = {{{"masterId", "accounts", 80},
                                      {"name", "guest_name", 140},
                                      {"rmno", "room_no", 70},
                                      {"arr", "arr_date", 130},
                                      {"dep", "dep_date", 130}}},
                         .isServerSearch = true,
                         .hidesCode = true};
void findPayees(Num id, bool isOfGroup, const Callback<QVariantList> &found)
{
    FCommonFacadeService::listBySyslistMeta({}, "list_company_f",
                                            MivoUtil::companyCondition({}, id.toString(), isOfGroup, false), found);
}

// Contains the logic of the dialog for a commission, and is deleted together with the dialog.
class CommissionForm : public QObject
{
public:
    CommissionForm(const CmsList &initial, const CompletionHandler &saved)
        : originalRecord(initial)
        , record(initial)
        , isAmountManual(initial.amount != initial.codeAmount)
        , stay(commissionStayField())
        , payee(commissionPayeeField())
        , calculationLabel(new QLabel)
    {
        const auto figure = [this] {
            isTyped = true;
            calculateAmount();
        };
        // Other rules may apply after a change, or other stays may count for the levels of a rule.
        const auto reloadRules = [this] {
            isTyped = true;
            loadRules();
        };
        auto *automatic = new CheckBoxX("yesno_auto");
        automatic->setEnabled(false); // it only shows how the record was created
        setLook(calculationLabel, "muted");
        dialog = new FormDialog(
            initial.isNew() ? "brokerage_model" : "cms_edit_label", initial,
            {{"accnt", "cms_guest_label", stay,
              FieldRules{.check = required("cms_entry_guest_name"), .onEdited = [this] { loadStay(); }}},
             {"belongId", "cms_fan_annct_label", payee,
              FieldRules{.check = required("cms_code_cant_null"), .onEdited = reloadRules}},
             {"cmscode", "code", new SuggestDataInput(SuggestCmsCode, serverList("list_cmscode_f", "is_halt = 'F'")),
              FieldRules{.check = required("choise_correct_brokerage_code"),
                         .unknownCodeError = "choise_correct_brokerage_code",
                         .onEdited = reloadRules}},
             {"name", "guest_name", new QLineEdit, FieldRules{.check = required("cms_entry_guest_name")}},
             {"arr", "arriving", new DateField, FieldRules{.onEdited = figure}},
             {"dep", "leaving", new DateField, FieldRules{.rangeBegin = {"arr"}, .onEdited = figure}},
             {"rmtype", "room_type", new SuggestDataInput(SuggestCodeDescript, serverList("list_rmtype_f")),
              FieldRules{.check = required("commission_no_room_type"), .onEdited = reloadRules}},
             {"rmno", "room_no", new QLineEdit, FieldRules{.check = required("write_roomno")}},
             {"nights", "cms_day_night_lable", new NumericTextinput({.isMoney = false}),
              FieldRules{.onEdited = reloadRules}},
             {"negoRate", "cms_company_price_label", new NumericTextinput, FieldRules{.emptyError = "not_is_null"}},
             {"realRate", "cms_real_price_label", new NumericTextinput,
              FieldRules{.emptyError = "not_is_null", .onEdited = figure}},
             {"rmFeeTtl", "total_price", new NumericTextinput},
             {"rmFeeNet", "clean_house_price", new NumericTextinput},
             {"rmFeeSrv", "cahrge_rsv_gridColumn", new NumericTextinput, FieldRules{.onEdited = figure}},
             {"rmFeeTax", "tax_fee", new NumericTextinput},
             {"rmFeePack", "bao_price", new NumericTextinput, FieldRules{.onEdited = figure}},
             {"rmFeeOther", "charge_other_gridColumn", new NumericTextinput},
             {"isAuto", nullptr, automatic},
             {"codeAmount", "cms_calc_charge_label", new NumericTextinput, FieldRules{.emptyError = "not_is_null"}},
             {"amount", "cms_real_charge_label", new NumericTextinput,
              FieldRules{.emptyError = "not_is_null", .onEdited = [this] { isAmountManual = true; }}},
             {"", "commission_how", calculationLabel, FieldRules{.wide = true}},
             {"remark", "remark", new TextAreaCanEnter, FieldRules{.wide = true}}},
            [this](const CmsList &, const CompletionHandler &done) { save(done); }, 3);
        setParent(dialog);
        show();
        loadRules();
        dialog->open(saved);
    }

private:
    void show()
    {
        dialog->fields->show(record);
        // Both fields contain an id but display a name, so they need a list with the current record's id and name.
        if (record.accnt > 0)
            stay->setSuggestDatas(
                QVariantList{QVariantMap{{"masterId", record.accnt.toString()}, {"name", record.name}}});
        if (record.belongId > 0)
            payee->setSuggestDatas(
                QVariantList{QVariantMap{{"id", record.belongId.toString()}, {"name", record.belongName}}});
    }

    void loadStay()
    {
        const auto row = stay->selectedItem();
        if (!row.isValid())
            return;
        const HotelIds hotel;
        const Num id = value(row, "masterId").toDouble();
        const Callback<std::optional<FMasterDto>> found{this, latestStay([this](const std::optional<FMasterDto> &stay) {
                                                            if (stay)
                                                                applyStay(*stay);
                                                            else
                                                                TheAlert::show(Language::text("data_error"));
                                                        })};
        if (value(row, "mstype") == QVariant("history"))
            FMasterFacadeService::findHistoryByMasterId(QVariant::fromValue(hotel.group),
                                                        QVariant::fromValue(hotel.hotel), id, found);
        else
            FMasterFacadeService::findByMasterId(hotel, id, found);
    }

    void applyStay(const FMasterDto &stay)
    {
        dialog->fields->writeAllTo(record);
        record.belongName = value(payee->selectedItem(), "name").toString();
        // Removes the values that came from the previous guest's stay.
        if (const auto &[code, belongId] = valuesFromStay; !code.isEmpty() && record.cmscode == code)
            record.cmscode = "";
        if (valuesFromStay.second > 0 && record.belongId == valuesFromStay.second) {
            record.belongId = 0;
            record.belongName = "";
        }
        const auto typed = record;
        fillFromStay(record, stay);
        valuesFromStay = {typed.cmscode.isEmpty() ? record.cmscode : QString(),
                          typed.belongId > 0 ? Num() : record.belongId};
        const auto updateForm = [this] {
            isTyped = true;
            isAmountManual = false;
            isAmountFromRule = true;
            show();
            loadRules();
        };
        if (!record.belongName.isEmpty() || !(record.belongId > 0))
            return updateForm();
        fetchPayeeName(false, updateForm);
    }

    // The stay contains only the payee's id, which may belong to the hotel group.
    void fetchPayeeName(bool isOfGroup, const std::function<void()> &updateForm)
    {
        findPayees(record.belongId, isOfGroup, {this, latestStay([=, this](const QVariantList &rows) {
                                                    for (const auto &row : rows)
                                                        if (value(row, "id").toDouble() == record.belongId.toDouble())
                                                            record.belongName = value(row, "name").toString();
                                                    if (record.belongName.isEmpty() && !isOfGroup)
                                                        return fetchPayeeName(true, updateForm);
                                                    updateForm();
                                                })});
    }

    void loadRules()
    {
        rule.reset();
        earlierCommissions.clear();
        const auto entered = enteredRecord();
        if (entered.cmscode.isEmpty())
            return calculateAmount();
        CmsCoodeFacadeService::listCodeCmsDetailByCode(
            entered.cmscode, {this, latestRules([this, entered](const QList<CodeCmsDetail> &rules) {
                                  rule = CommissionRule::ruleFor(rules, entered.rmtype);
                                  if (!rule)
                                      return calculateAmount();
                                  CommissionRule::findEarlierCommissions(
                                      *rule, entered, {this, latestRules([this](const QList<CmsList> &found) {
                                                           earlierCommissions = found;
                                                           calculateAmount();
                                                       })});
                              })});
    }

    CmsList enteredRecord() const
    {
        auto entered = record;
        dialog->fields->writeAllTo(entered);
        return entered;
    }

    // Changes the amounts only after the user has edited the record.
    void calculateAmount()
    {
        const auto entered = enteredRecord();
        const bool isMissing = !rule && !entered.rmtype.isEmpty() && !entered.cmscode.isEmpty();
        calculationLabel->setText(isMissing ? Language::text("commission_no_rule") : QString());
        QVariant earned;
        if (rule) {
            const auto [amount, formula] = CommissionRule::calculate(*rule, entered, earlierCommissions);
            calculationLabel->setText(formula + " = " + amount.toString());
            earned = amount.toDouble();
        }
        // Without a rule, the user types the amount. An amount from the previous rule is cleared.
        const bool wasByRule = std::exchange(isAmountFromRule, rule.has_value());
        if (!isTyped || (!rule && !wasByRule))
            return;
        dialog->fields->set("codeAmount", earned);
        if (!isAmountManual)
            dialog->fields->set("amount", earned);
    }

    void save(const CompletionHandler &done)
    {
        auto entered = enteredRecord();
        entered.belongName = value(payee->selectedItem(), "name").toString();
        if (entered.belongName.isEmpty()) {
            rejectField(payee, "cms_code_cant_null");
            return;
        }
        if (!completeCommission(entered)) {
            TheAlert::show(Language::text("data_error"));
            return;
        }
        const auto save = [=, this] {
            confirmedStay = entered.accnt; // later commissions of the stay may include this one
            saveCommission(entered, originalRecord, startedAt, done, done);
        };
        if (!entered.isNew() || confirmedStay == entered.accnt)
            return save();
        CmsList others;
        others.accnt = entered.accnt;
        const auto checkOthers = [=, this](const Container &page) {
            const auto known = toRecords<CmsList>(page.results);
            const auto other = std::ranges::find_if(
                known, [](const CmsList &commission) { return commission.sta != CommissionSta::Cancelled; });
            if (other == known.end())
                return save();
            TheAlert::confirm(LanguageUtil::getMessage(Language::text("commission_twice"), other->belongName,
                                                       other->amount.toString()),
                              {this, save});
        };
        CmsCoodeFacadeService::listCmsListWithBusyMask(others, {}, {}, 0, 100, {this, checkOthers}, done);
    }

    const CmsList originalRecord;
    CmsList record;
    std::pair<QString, Num> valuesFromStay; // the commission code and the payee that were copied from the stay
    const QDateTime startedAt = newTimestamp();
    Num confirmedStay; // the stay for which the user has confirmed a further commission
    std::optional<CodeCmsDetail> rule;
    QList<CmsList> earlierCommissions; // earlier commissions of the payee, which determine the rule's level
    bool isTyped = false, isAmountManual;
    bool isAmountFromRule = true;
    SuggestDataInput *const stay, *const payee;
    QLabel *const calculationLabel;
    FormDialog *dialog;
    StaleReplyFilter latestStay, latestRules;
};

} // namespace

void editCommission(const CmsList &record, const CompletionHandler &saved) { new CommissionForm(record, saved); }

SuggestDataInput *commissionStayField()
{
    return new SuggestDataInput(stays, [](const QString &typed, const SuggestCallback &answer) {
        const HotelIds hotel;
        const auto part = '%' + typed + '%';
        FCommonFacadeService::listBySyslistMeta(
            {}, "list_master_f",
            bindSqlValues(
                u"a.hotel_group_id = ? AND a.hotel_id = ? AND a.rsv_class IN ('F', 'D') AND (b.name LIKE ? OR "
                u"a.rmno LIKE ? OR a.id = ?)",
                {QVariant::fromValue(hotel.group), QVariant::fromValue(hotel.hotel), part, part, typed}),
            answer);
    });
}

SuggestDataInput *commissionPayeeField()
{
    static constexpr RateKind anybody{0, 0};
    return new CompanyInput([]() -> const RateKind & { return anybody; }, false);
}
