#include "screens/cashier/receivables/write_off_wnd.h"

#include "app/records/list_actions.h"
#include "base/text/language.h"
#include "hotel/calls/underway.h"
#include "hotel/folio/folio_summary.h"
#include "hotel/receivable/receivable_changes.h"
#include "hotel/receivable/receivable_service.h"
#include "hotel/receivable/write_off.h"
#include "hotel/shared/event_types.h"
#include "screens/cashier/receivables/entry_wnd.h"
#include "ui/fields/amount_inputs.h"
#include "ui/grids/grid.h"
#include "ui/panels/dialog.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

namespace {

GridColumn partColumn()
{
    auto column = amountColumn("part", "ar_write_off_part", 100);
    column.editor = NumericTextinputEditor;
    return column;
}

// What a payment covers is marked, and the rest of it shrinks.
class WriteOffWnd : public AbstractWnd
{
public:
    WriteOffWnd(const QList<ArAccount> &entries, const WriteOff &chosen, const Done &written)
        : AbstractWnd("hexiao_lable")
        , writeOff(entries)
        , hasCharges(!chosen.charges.isEmpty())
        , given(new TextLabel("pay_label"))
        , covered(new TextLabel("ar_write_off_part"))
        , rest(new TextLabel("ar_write_off_rest"))
        , payments(new Grid({{"used", "ar_write_off_use", 60, GridColumn::Tick},
                             {"bizDate", "biz_date", 95, GridColumn::Text, dayFormat},
                             {"taDescript|taDescriptEn", "descript", 220},
                             {"taRemark", "remark", 260},
                             amountColumn("open", "amount", 100)}))
        , charges(new Grid({{"used", "ar_write_off_use", 60, GridColumn::Tick},
                            {"bizDate", "biz_date", 95, GridColumn::Text, dayFormat},
                            {"rmno", "room_no", 70},
                            {"guestName", "guest_name", 130},
                            {"taDescript|taDescriptEn", "descript", 180},
                            amountColumn("open", "ar_owed", 100),
                            partColumn()}))
    {
        for (auto *sum : {given, covered, rest})
            sum->caption->setMinimumWidth(0);
        setLook(rest->value, "title");
        setText(unpaid, "ar_write_off_choose");
        setLook(unpaid, "warning");
        payments->setRows(rowsOf(writeOff.payments));
        charges->setRows(rowsOf(writeOff.charges));
        payments->setEditTriggers(QAbstractItemView::AnyKeyPressed); // so that its boxes can be pressed
        payments->setMinimumSize(Theme::size(760), Theme::size(110));
        payments->setMaximumHeight(Theme::size(130));
        charges->setMinimumHeight(Theme::size(290));
        connect(payments, &Grid::edited, this, [this](int row, const QByteArray &) {
            const auto now = payments->model()->row(row);
            writeOff.use(value(now, "place").toInt(), value(now, "used").toString() == u"T");
            coverChosen();
        });
        connect(charges, &Grid::edited, this, [this](int row, const QByteArray &field) {
            const auto now = charges->model()->row(row);
            const int charge = value(now, "place").toInt();
            if (field == "part")
                writeOff.cover(charge, value(now, "part").toDouble());
            else
                writeOff.cover(charge,
                               value(now, "used").toString() == u"T" ? writeOff.charges[charge].owed() : Money(0));
            show();
        });
        Row sums{given, covered, rest, unpaid, stretch, pushButton("ar_write_off_oldest", this, [this] {
                     writeOff.coverOldest();
                     show();
                 })};
        sums->setSpacing(Theme::size(2 * Theme::Gap));
        Column{payments, charges, sums, okCancel([=, this] { send(written); })}.attachTo(content());
        for (int payment = 0; payment < writeOff.payments.size(); ++payment)
            writeOff.use(payment, !chosen.payments.isEmpty() || writeOff.payments.size() == 1);
        quitBtn = writeOff.given() > Money(0) ? charges : payments;
        coverChosen();
    }

private:
    static QVariantList rowsOf(const QList<ArAccount> &entries)
    {
        QVariantList rows;
        for (int place = 0; place < entries.size(); ++place) {
            const auto &entry = entries[place];
            rows << QVariantMap{{"id", entry.id.toString()},
                                {"place", place},
                                {"used", "F"},
                                {"bizDate", entry.bizDate},
                                {"rmno", entry.rmno},
                                {"guestName", entry.guestName},
                                {"taDescript", entry.taDescript},
                                {"taDescriptEn", entry.taDescriptEn},
                                {"taRemark", shownRemark(QVariant::fromValue(entry))},
                                {"open", std::abs(entry.owed().toDouble())},
                                {"part", QVariant::fromValue(Money())}};
        }
        return rows;
    }

    // Who has chosen guests means these.
    void coverChosen()
    {
        if (hasCharges)
            writeOff.coverOldest();
        show();
    }

    void show()
    {
        for (auto *grid : {payments, charges})
            for (int row = 0; row < grid->model()->rowCount(); ++row) {
                const auto &shown = grid->model()->row(row);
                const int place = value(shown, "place").toInt();
                const auto part = grid == charges ? writeOff.covered(place) : Money(0);
                const QString used = part > Money(0) || (grid == payments && writeOff.isUsed(place)) ? "T" : "F";
                const auto amount = part == Money(0) ? Money() : part;
                if (value(shown, "part").value<Money>() != amount)
                    grid->model()->setValue(row, "part", QVariant::fromValue(amount));
                if (value(shown, "used").toString() != used)
                    grid->model()->setValue(row, "used", used);
            }
        given->setText(writeOff.given().toString());
        covered->setText(writeOff.covered().toString());
        rest->setText(writeOff.rest().toString());
        unpaid->setVisible(writeOff.given() == Money(0));
    }

    void send(const Done &written)
    {
        const auto pairs = writeOff.pairs();
        if (pairs.isEmpty())
            return void(TheAlert::show(
                Language::text(writeOff.given() == Money(0) ? "ar_write_off_choose" : "ar_write_off_none")));
        // What is sent again after a lost answer is the same, unless something else was marked.
        if (std::exchange(sent, pairs) != pairs)
            begun = newMoment();
        defaultButton()->setEnabled(false);
        const auto done = [this, written] {
            close(false);
            written();
        };
        const auto failed = [this, written](const Fault &fault) {
            defaultButton()->setEnabled(true);
            written.failed()(fault);
            if (fault.kind != Fault::Business)
                return;
            close(false); // other entries are open by now
            EventLocator::dispatchEvent(EventTypes::ARMASTERREFRESH);
        };
        ReceivableChanges::writeOff(pairs, begun, {this, done}, {this, failed});
    }

    WriteOff writeOff;
    const bool hasCharges;
    TextLabel *const given, *const covered, *const rest;
    QLabel *const unpaid = new QLabel; // nothing is covered before a payment is chosen
    Grid *const payments, *const charges;
    QDateTime begun;
    QList<ArApplyDetailDto> sent;
};

} // namespace

void writeOffEntries(const ReceivableView &account, const Done &done)
{
    // Chosen charges are covered by any payment, and chosen payments cover any charge.
    const WriteOff chosen(account.chosen);
    auto entries = account.chosen;
    for (const auto &entry : account.entries)
        if (entry.isAudited() && (entry.owed() < Money(0) ? chosen.payments.isEmpty() : chosen.charges.isEmpty()))
            entries << entry;
    if (!WriteOff(entries).payments.isEmpty())
        return (new WriteOffWnd(entries, chosen, done))->open();
    TheAlert::show(Language::text("ar_write_off_no_payment"));
    EventLocator::dispatchEvent(EventTypes::ARMASTERREFRESH); // a colleague may have audited one meanwhile
}

void showWriteOffs(const QString &account, const Reply<> &changed)
{
    auto *window = new AbstractWnd("hexiao_history_lable");
    auto *list = new ListView(
        {.source = [account](const ListQuery &,
                             const ListAnswer &show) { ArAccountFacade::findArApplyByAccount(account, show); },
         .columns = {{"createDatetime", "datetime", 110, GridColumn::Text, "YY-MM-DD JJ:NN"},
                     amountColumn("charge", "yihexiao_label", 90),
                     {"createUser", "user", 60}},
         .identity = "closeId",
         .nothingFound = "no_hex_note"});
    auto *pairs = new ListView({.source =
                                    [account, list](const ListQuery &, const ListAnswer &show) {
                                        ArApplyDetailDto like;
                                        like.accnt = account.toDouble();
                                        like.closeId = value(list->grid->selectedItem(), "closeId").toDouble();
                                        like.closeId > 0 ? listCovered(like, show) : show(QVariantList());
                                    },
                                .columns = coveredColumns()});
    pairs->showDetailsOf(list, "a.close_id = ?", "closeId");
    auto *actions = new ListActions(
        list, {{.caption = "cancel_hex",
                .icon = "undo",
                .works = [](const QVariant &row) { return row.isValid(); },
                .right = "ar!apply",
                .question =
                    [](const QVariant &row) {
                        return LanguageUtil::getMessage(Language::text("ar_write_off_back_sure"),
                                                        Money(value(row, "charge").toDouble()).toString());
                    },
                .call =
                    [account, changed](const QVariant &row, const Done &done) {
                        const auto failed = [=](const Fault &fault) {
                            done.failed()(fault);
                            if (fault.kind == Fault::Business)
                                EventLocator::dispatchEvent(EventTypes::ARMASTERREFRESH); // a colleague was quicker
                        };
                        ReceivableChanges::takeBack(account, value(row, "closeId").toDouble(), newMoment(),
                                                    done.after(changed), {done, failed});
                    }}});
    list->setMinimumSize(Theme::size(290), Theme::size(400));
    pairs->setMinimumWidth(Theme::size(630));
    Column{Row{noMargin, {list, 2}, {pairs, 3}}, Row{noMargin, new ActionBar(actions), stretch}}.attachTo(
        window->content());
    window->showCloseButton(true);
    window->open();
    list->search();
}
