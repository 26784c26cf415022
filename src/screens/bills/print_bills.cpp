#include "screens/bills/print_bills.h"

#include "app/desk_devices.h"
#include "base/language.h"
#include "hotel/staff/session.h"
#include "hotel/system/common_service.h"
#include "hotel/system/sql.h"
#include "local/key_value_store.h"
#include "ui/codes/suggest_data_input.h"
#include "ui/codes/suggest_lists.h"
#include "ui/fields/inputs.h"
#include "ui/forms/form_dialog.h"
#include "ui/panels/the_alert.h"

namespace {

constexpr CodeList SuggestBill{.key = "billCode",
                               .columns = {{{"billCode", "bill_define_no", 130}, SuggestLists::descript}}};

QString keptAs(const BillScene &scene) { return "print_" + scene.sceneCode; }

// The bill that is offered first, and how it was printed last time.
QVariantMap offer(const BillScene &scene, const QVariantList &bills)
{
    const auto last = EncryptedLocalStoreUtil::getItem(keptAs(scene)).split(u'|');
    auto chosen = bills.first();
    for (const auto &bill : bills)
        if (value(bill, "isDefault") == QVariant("T"))
            chosen = bill;
    for (const auto &bill : bills)
        if (last.size() == 3 && value(bill, "billCode") == QVariant(last[0]))
            return {{"billCode", last[0]}, {"copies", last[1].toInt()}, {"language", last[2]}};
    return {{"billCode", value(chosen, "billCode")},
            {"copies", qMax(1, value(chosen, "copies").toInt())},
            {"language", "C"}};
}

Document document(const BillScene &scene, const QVariantMap &choice)
{
    return {choice["billCode"].toString(), scene.billDataId, scene.listMetaCode,
            scene.filterSql,               scene.parameters, choice["language"].toString()};
}

void choose(const BillScene &scene, const QVariantList &bills)
{
    if (bills.isEmpty()) {
        TheAlert::show(Language::text("print_no_bill"));
        return;
    }
    const auto first = offer(scene, bills);
    if (scene.parameters.value("isAutoPrint") == QVariant("T")) {
        BillUtil::print(document(scene, first), first["copies"].toInt());
        return;
    }
    auto *bill = new SuggestDataInput(SuggestBill, [bills] { return SuggestDatas(bills); });
    auto *dialog = new FormDialog("bills_print_choise", first,
                                  {{"billCode", "bill_define", bill, {.check = required("bill_define")}},
                                   {"copies", "print_num", new CusNumericStepper(1)},
                                   {"language", "language", new CodeBaseInput("language")}},
                                  [scene](const QVariantMap &choice, const FormDialog::Done &done) {
                                      const auto copies = choice["copies"].toInt();
                                      const auto kept = QStringList{choice["billCode"].toString(),
                                                                    QString::number(copies),
                                                                    choice["language"].toString()};
                                      EncryptedLocalStoreUtil::setItem(keptAs(scene), kept.join(u'|'));
                                      BillUtil::print(document(scene, choice), copies);
                                      done();
                                  });
    dialog->open();
}

} // namespace

void BillPrintWndPM::printBill(const BillScene &scene)
{
    FCommonFacadeService::listBySyslistMeta({}, "list_bill_sceneCode_yun",
                                            sqlText(u"a.is_halt = 'F' AND a.scene_code = ?", {scene.sceneCode}),
                                            {UserManager::whileLoggedIn(),
                                             [scene](const QVariantList &bills) { choose(scene, bills); }});
}

void BillUtil::print(const Document &bill, int copies)
{
    DeskDevices::print(IntSocketUtil::printBill(DeskDevices::workplace(), bill, copies));
}
