#include "screens/reports/front_query_condition_wnd.h"

#include "local/codes/transaction_codes.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/dates/date_field.h"
#include "ui/fields/amount_inputs.h"
#include "ui/fields/choice_box.h"
#include "ui/forms/field_table.h"
#include "ui/theme/theme.h"

#include <QLineEdit>

namespace {

constexpr CodeListDefinition userListDefinition{.columns = {{SuggestLists::code, {"name|nameEn", "name", 150}}},
                                                .acceptsAnyText = true};

constexpr const char *namesOfAllFields[] = {"dateBegin", "dateEnd",    "rmno",    "accnt",    "taCode",
                                            "taNo",      "createUser", "cashier", "closeId",  "chargeBegin",
                                            "chargeEnd", "payBegin",   "payEnd",  "grpAccnt", "isOpen"};

// The numbers of the shifts.
const ChoiceBox::Choices cashierShiftChoices{{"", "all"}, {"1", "1"}, {"2", "2"}, {"3", "3"}, {"4", "4"}};

QList<CodeTransaction> allTransactionCodes() { return LocalDBUtil::getCodeTransaction(); }

} // namespace

FrontQueryConditionWnd::FrontQueryConditionWnd(QWidget *owner)
    : DialogWithResult("front_query_label", owner)
{
    auto *userCodeInput = new SuggestDataInput(userListDefinition, [this] { return userList; });
    auto *firstDayField = new DateField, *lastDayField = new DateField;
    fields = new FieldTable(
        this, {{"rmno", "room_no", new QLineEdit},
               {"accnt", "accounts", new QLineEdit},
               {"dateBegin", "front_query_from" /* "Business date" */, firstDayField},
               {"dateEnd", "to", lastDayField},
               {"taCode", "ta_code_item" /* "Code" */, new SuggestDataInput(SuggestCodeDescript, allTransactionCodes)},
               {"taNo", "taNo", new QLineEdit},
               {"createUser", "user_gridColumn_vy_front_query_label", userCodeInput},
               {"cashier", "cashier_gridColumn_vy_front_query_label" /* "Shift" */, new ChoiceBox(cashierShiftChoices)},
               {"chargeBegin", "front_query_charge_from", new OptionalAmountInput},
               {"chargeEnd", "to", new OptionalAmountInput},
               {"payBegin", "front_query_pay_from", new OptionalAmountInput},
               {"payEnd", "to", new OptionalAmountInput},
               {"closeId", "bill_close_no_gridColumn_vy_front_query_label" /* "Settlement no." */, new QLineEdit},
               {"isOpen", "status",
                new ChoiceBox({{"", "all"}, {"1", "front_query_unsettled"}, {"0", "front_query_settled"}})},
               {"grpAccnt", "front_query_group", new QLineEdit}});
    // Enter starts the search from each text field.
    for (const auto *name : namesOfAllFields)
        if (auto *line = qobject_cast<QLineEdit *>(fields->control(name)))
            connect(line, &QLineEdit::returnPressed, this, &FrontQueryConditionWnd::returnEnteredConditions);
    const auto setDatesToBusinessDate = [=] {
        firstDayField->syncWithBusinessDate();
        lastDayField->syncWithBusinessDate();
    };
    auto *resetBtn = createPushButton("reset_label", this, [=, this] {
        fields->clear();
        setDatesToBusinessDate();
        setInitialFocus();
    });
    const auto buttons = createOkCancelButtons([this] { returnEnteredConditions(); });
    auto *buttonRow = static_cast<QBoxLayout *>(buttons.layout);
    constexpr int leftmost = 0;
    buttonRow->insertWidget(leftmost, resetBtn);
    Column{fields->form(TwoFieldsPerLine), buttons}.attachTo(content());
    content()->setMinimumWidth(Theme::size(560));
    setDatesToBusinessDate();
}

void FrontQueryConditionWnd::returnEnteredConditions()
{
    const auto closeWithConditions = [this](const QVariantMap & /*previous*/, const QVariantMap &entered) {
        closeWithResult(entered);
    };
    FieldTable::submit<QVariantMap>({fields}, {this, closeWithConditions});
}
