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

// One form of one record, as long as its dialog lives.
class CommissionForm : public QObject
{
public:
    CommissionForm(const CmsList &begun, const CompletionHandler &saved)
        : originalRecord(begun)
        , record(begun)
        , isAmountManual(begun.amount != begun.codeAmount)
        , stay(commissionStayField())
        , payee(commissionPayeeField())
        , calculationLabel(new QLabel)
    {
        const auto figure = [this] {
            isTyped = true;
            calculateAmount();
        };
        const auto anew = [this] { // other rules, or other stays that count for their levels
            isTyped = true;
            loadRules();
        };
        auto *automatic = new CheckBoxX("yesno_auto");
        automatic->setEnabled(false); // who made it doesn't change
        setLook(calculationLabel, "muted");
        dialog = new FormDialog(
            begun.isNew() ? "brokerage_model" : "cms_edit_label", begun,
            {{"accnt", "cms_guest_label", stay,
              FieldRules{.check = required("cms_entry_guest_name"), .onEdited = [this] { loadStay(); }}},
             {"belongId", "cms_fan_annct_label", payee,
              FieldRules{.check = required("cms_code_cant_null"), .onEdited = anew}},
             {"cmscode", "code", new SuggestDataInput(SuggestCmsCode, serverList("list_cmscode_f", "is_halt = 'F'")),
              FieldRules{.check = required("choise_correct_brokerage_code"),
                         .unknownCodeError = "choise_correct_brokerage_code",
                         .onEdited = anew}},
             {"name", "guest_name", new QLineEdit, FieldRules{.check = required("cms_entry_guest_name")}},
             {"arr", "arriving", new DateField, FieldRules{.onEdited = figure}},
             {"dep", "leaving", new DateField, FieldRules{.rangeBegin = {"arr"}, .onEdited = figure}},
             {"rmtype", "room_type", new SuggestDataInput(SuggestCodeDescript, serverList("list_rmtype_f")),
              FieldRules{.check = required("commission_no_room_type"), .onEdited = anew}},
             {"rmno", "room_no", new QLineEdit, FieldRules{.check = required("write_roomno")}},
             {"nights", "cms_day_night_lable", new NumericTextinput({.isMoney = false}), FieldRules{.onEdited = anew}},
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
        // Both are numbers, and read as names.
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
        // What came with the guest before goes with them.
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
        const auto follow = [this] {
            isTyped = true;
            isAmountManual = false;
            isAmountFromRule = true;
            show();
            loadRules();
        };
        if (!record.belongName.isEmpty() || !(record.belongId > 0))
            return follow();
        fetchPayeeName(false, follow);
    }

    // The stay knows its payee by number only. It may be one of the hotel group.
    void fetchPayeeName(bool isOfGroup, const std::function<void()> &follow)
    {
        findPayees(record.belongId, isOfGroup, {this, latestStay([=, this](const QVariantList &rows) {
                                                    for (const auto &row : rows)
                                                        if (value(row, "id").toDouble() == record.belongId.toDouble())
                                                            record.belongName = value(row, "name").toString();
                                                    if (record.belongName.isEmpty() && !isOfGroup)
                                                        return fetchPayeeName(true, follow);
                                                    follow();
                                                })});
    }

    void loadRules()
    {
        rule.reset();
        earlierCommissions.clear();
        const auto now = enteredRecord();
        if (now.cmscode.isEmpty())
            return calculateAmount();
        CmsCoodeFacadeService::listCodeCmsDetailByCode(
            now.cmscode, {this, latestRules([this, now](const QList<CodeCmsDetail> &rules) {
                              rule = CommissionRule::ruleFor(rules, now.rmtype);
                              if (!rule)
                                  return calculateAmount();
                              CommissionRule::findEarlierCommissions(
                                  *rule, now, {this, latestRules([this](const QList<CmsList> &found) {
                                                   earlierCommissions = found;
                                                   calculateAmount();
                                               })});
                          })});
    }

    CmsList enteredRecord() const
    {
        auto now = record;
        dialog->fields->writeAllTo(now);
        return now;
    }

    // A record that is only looked at keeps its amounts.
    void calculateAmount()
    {
        const auto now = enteredRecord();
        const bool isMissing = !rule && !now.rmtype.isEmpty() && !now.cmscode.isEmpty();
        calculationLabel->setText(isMissing ? Language::text("commission_no_rule") : QString());
        QVariant earned;
        if (rule) {
            const auto [amount, why] = CommissionRule::calculate(*rule, now, earlierCommissions);
            calculationLabel->setText(why + " = " + amount.toString());
            earned = amount.toDouble();
        }
        // Without a rule somebody types it, and what a rule gave before doesn't stay.
        const bool wasByRule = std::exchange(isAmountFromRule, rule.has_value());
        if (!isTyped || (!rule && !wasByRule))
            return;
        dialog->fields->set("codeAmount", earned);
        if (!isAmountManual)
            dialog->fields->set("amount", earned);
    }

    void save(const CompletionHandler &done)
    {
        auto now = enteredRecord();
        now.belongName = value(payee->selectedItem(), "name").toString();
        if (now.belongName.isEmpty()) {
            rejectField(payee, "cms_code_cant_null");
            return;
        }
        if (!completeCommission(now)) {
            TheAlert::show(Language::text("data_error"));
            return;
        }
        const auto save = [=, this] {
            confirmedStay = now.accnt; // what is known from then on may be this one
            saveCommission(now, originalRecord, startedAt, done, done);
        };
        if (!now.isNew() || confirmedStay == now.accnt)
            return save();
        CmsList others;
        others.accnt = now.accnt;
        const auto ask = [=, this](const Container &page) {
            const auto known = toRecords<CmsList>(page.results);
            const auto other =
                std::ranges::find_if(known, [](const CmsList &one) { return one.sta != CommissionSta::Cancelled; });
            if (other == known.end())
                return save();
            TheAlert::confirm(LanguageUtil::getMessage(Language::text("commission_twice"), other->belongName,
                                                       other->amount.toString()),
                              {this, save});
        };
        CmsCoodeFacadeService::listCmsListWithBusyMask(others, {}, {}, 0, 100, {this, ask}, done);
    }

    const CmsList originalRecord;
    CmsList record;
    std::pair<QString, Num> valuesFromStay; // the code and the payee that it has brought
    const QDateTime startedAt = newTimestamp();
    Num confirmedStay; // the stay whose other commissions were asked about
    std::optional<CodeCmsDetail> rule;
    QList<CmsList> earlierCommissions;    // of the payee, where the rule's levels count them
    bool isTyped = false, isAmountManual; // the amount that is paid
    bool isAmountFromRule = true;         // the amount of the code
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
