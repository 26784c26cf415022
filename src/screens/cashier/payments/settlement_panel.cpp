#include "screens/cashier/payments/settlement_panel.h"

#include "base/date_utils.h"
#include "hotel/calls/underway.h"
#include "hotel/cashier/card_payments.h"
#include "hotel/folio/folio_changes.h"
#include "hotel/folio/folio_service.h"
#include "hotel/folio/folio_view.h"
#include "hotel/reservation/blocks.h"
#include "hotel/staff/session.h"
#include "local/store/key_value_store.h"
#include "screens/cashier/bills/stay_bills.h"
#include "screens/cashier/payments/card_entry.h"
#include "screens/cashier/payments/payment_form.h"
#include "ui/fields/check_box.h"
#include "ui/forms/layout.h"
#include "ui/hands/typed_ahead.h"
#include "ui/panels/fault_message.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/label.h"
#include "ui/theme/theme.h"

#include <QCheckBox>
#include <QLabel>
#include <QPushButton>

static const QString printsBillKey = QStringLiteral("print_settlement");

// Whose chosen lines these are, if they are one guest's.
static std::optional<FMasterDto> ownerOf(const SettlementPanel::Bill &bill)
{
    const auto accnt = bill.lines.value(0).accnt;
    const bool areOne = std::ranges::all_of(bill.lines, [&](const Account &line) { return line.accnt == accnt; });
    return areOne && !bill.lines.isEmpty() ? FolioView{bill.stay}.guest(accnt) : std::nullopt;
}

static bool hasCome(const MasterBase &stay) { return takesRoom(stay.sta) && stay.sta != StaySta::RESERVED; }

bool SettlementPanel::Bill::guestsLeave() const
{
    return lines.isEmpty() && hasCome(stay.masterBase) && !stay.isReservation() &&
           stay.masterBase.rsvClass != StayClass::HOUSE_ACCOUNT;
}

SettlementPanel::SettlementPanel(const Bill &bill, const Reply<QList<Num>> &settled, const Reply<QList<Num>> &paid)
    : AbstractWnd(bill.title)
    , bill(bill)
    , settled(settled)
    , paid(paid)
    , owner(ownerOf(bill))
    , rooms(new QWidget)
    , charge(new TextLabel("charge_label"))
    , pay(new TextLabel("pay_label"))
    , owed(new TextLabel("settle_owed"))
    , note(new QLabel)
    , payment(new PaymentForm)
    , printsBill(new QCheckBox)
    , okBtn(new QPushButton)
    , cancelBtn(pushButton("cancelLabel", this, [this] { closeRequested(); }))
{
    for (const auto &line : bill.lines)
        lines += line.id;
    auto *column = new QVBoxLayout(rooms);
    column->setContentsMargins(0, 0, 0, 0);
    if (owner)
        column->addWidget(new QLabel(owner->called()));
    for (const auto &room : owner ? QList<Room>() : bill.rooms) {
        if (!bill.choosesRooms) {
            column->addWidget(new QLabel(room.name));
            continue;
        }
        auto *box = new QCheckBox(room.name);
        box->setChecked(true);
        connect(box, &QCheckBox::toggled, this, [this] {
            paidHere = {}; // for another bill
            say({});
            ask();
        });
        column->addWidget(box);
        boxes.append(box);
    }
    // The next box that is pressed stands where it stood.
    if (bill.choosesRooms) {
        auto place = payment->sizePolicy();
        place.setRetainSizeWhenHidden(true);
        payment->setSizePolicy(place);
    }
    setLook(owed->value, "title");
    setLook(note, "muted");
    note->setWordWrap(true);
    payment->setMinimumWidth(Theme::size(680));
    const auto &stay = bill.stay.masterBase;
    for (const auto partner : {stay.sourceId, stay.agentId, stay.companyId})
        if (partner > 0)
            payment->company = partner;
    payment->guestsLeave = bill.guestsLeave();
    setText(printsBill, "settle_print");
    printsBill->setChecked(EncryptedLocalStoreUtil::getItem(printsBillKey) == u"T");
    connect(printsBill, &QCheckBox::clicked, this,
            [](bool prints) { EncryptedLocalStoreUtil::setItem(printsBillKey, prints ? "T" : "F"); });
    okBtn->setDefault(true);
    setDefaultButton(okBtn);
    connect(okBtn, &QPushButton::clicked, this, &SettlementPanel::press);
    Row sums{charge, pay, owed, stretch, printsBill};
    sums->setSpacing(Theme::size(2 * Theme::Gap));
    for (auto *sum : {charge, pay, owed}) {
        sum->caption->setMinimumWidth(0);
        auto place = sum->sizePolicy();
        place.setRetainSizeWhenHidden(true);
        sum->setSizePolicy(place);
        sum->hide(); // until the hotel has added up
    }
    // Enter goes from the payment to the button.
    Column{rooms, sums, payment, note, Row{stretch, okBtn, cancelBtn}}.attachTo(content());
    printsBill->setVisible(UserManager::checkAuth("act!bill") == u"1");
    quitBtn = okBtn;
    okBtn->setEnabled(false);
    connect(CardPayments::desk(), &CardPayments::settled, this, &SettlementPanel::paidLate);
    setText(okBtn, "settle_take");
    payment->setEnabled(false);
    say(Language::text("settle_asking"));
    TypedAhead::takesMoney(this);
    ask();
}

void SettlementPanel::paidLate(const CardPayment &late)
{
    if (!cancelBtn->isEnabled())
        return;
    if (everybody().contains(late.accnt()))
        say({}); // that it wasn't known
    ask();
}

FolioRequest SettlementPanel::request() const
{
    FolioRequest request;
    request.lines = lines;
    for (int i = 0; i < bill.rooms.size(); ++i)
        if (boxes.isEmpty() || boxes[i]->isChecked())
            request.accounts.append(bill.rooms[i].accnt);
    for (const auto &line : bill.lines) // may be those of a linked room
        if (!request.accounts.contains(line.accnt))
            request.accounts.append(line.accnt);
    return request;
}

// What is paid elsewhere would still be owed here.
FMasterDto SettlementPanel::payer() const
{
    if (owner)
        return *owner;
    const auto settled = request().accounts;
    if (!settled.contains(bill.stay.masterBase.id))
        for (const auto &other : bill.stay.masterLinkList)
            if (settled.contains(other.masterBase.id))
                return other;
    return bill.stay;
}

// The hotel adds up: a colleague may post meanwhile. Who is about to pay the same as before goes on.
void SettlementPanel::ask(const std::function<void()> &goOn)
{
    okBtn->setEnabled(false);
    if (request().accounts.isEmpty())
        return;
    const auto stop = [this](const QString &why) {
        say(why);
        balance = {};
        payment->setEnabled(false);
        setText(okBtn, "underway_look");
        okBtn->setEnabled(true);
        if (!rooms->isAncestorOf(window()->focusWidget())) // what else had it is switched off
            okBtn->setFocus(Qt::TabFocusReason);
    };
    const auto failed = [=, this](const Fault &fault) {
        if (!goOn)
            return stop(faultText(fault));
        say(faultText(fault)); // nothing was taken, and the next press asks again
        okBtn->setEnabled(true);
    };
    const auto add = [=, this] {
        AccountSubFacadeService::getChargeAndPay(
            request().dto(), {this, latest([=, this](const QString &sums) { show(sums, goOn); })}, {this, failed});
    };
    if (lines.isEmpty())
        return add();
    // The hotel adds up what a colleague has closed, too.
    const auto look = [=, this](const QList<Account> &open) {
        if (const auto unheard = Deposits::takeUnheard(lines, open); !unheard.isEmpty()) {
            lines += unheard;
            paid(lines);
        }
        const auto isOpen = [&](Num id) { return std::ranges::find(open, id, &Account::id) != open.end(); };
        if (std::ranges::all_of(lines, isOpen))
            return add();
        const auto judge = [=, this](const std::optional<Num> &number) {
            if (number)
                return ended(*number);
            isInDoubt = true; // the folio is read again
            stop(Language::text("settle_lines_gone"));
        };
        isUnheard ? FolioChanges::findSettlement(request(), {this, latest(judge)}, {this, failed}) : judge({});
    };
    FolioChanges::listLines(request().accounts, true, {this, latest(look)}, {this, failed});
}

void SettlementPanel::show(const QString &sums, const std::function<void()> &goOn)
{
    const Money charged = sums.section(u',', 0, 0).toDouble(), received = sums.section(u',', 1, 1).toDouble();
    const auto owes = charged - received;
    if (goOn && balance == owes)
        return goOn();
    for (auto *sum : {charge, pay, owed})
        sum->show();
    charge->setText(charged.toString());
    pay->setText(received.toString());
    owed->setText(owes.toString());
    const bool open = owes != Money(0);
    const auto left = [&](const char *toTake, const char *toReturn) {
        return LanguageUtil::getMessage(Language::text(owes > Money(0) ? toTake : toReturn), Underway::textOf(paidHere),
                                        std::max(owes, -owes).toString());
    };
    if (goOn || !balance)
        say(!open              ? QString()
            : goOn             ? left("settle_changed", "settle_changed_back")
            : paidHere.isSet() ? left("settle_part", "settle_part_back")
                               : QString());
    payment->setVisible(open);
    payment->setEnabled(true);
    const auto before = std::exchange(balance, owes);
    // Another sum is still paid in the way that was chosen, unless what was sent so may be the part that is paid now.
    const bool isSameWay = before && (*before <=> Money(0)) == (owes <=> Money(0)) && !payment->isUnknown();
    if (before != owes && isSameWay)
        hasFailed && !goOn ? payment->askRest(owes) : payment->setDue(owes);
    else if (before != owes) // else what is typed stays, and is the same payment once more
        payment->begin(PaymentForm::Settlement, owes, bill.payWay);
    setText(okBtn, !open             ? (lines.isEmpty() ? "settle_leave" : "settle_close")
                   : owes > Money(0) ? "settle_take"
                                     : "settle_return");
    okBtn->setEnabled(true);
    TypedAhead::takesMoney(this); // nobody has seen yet what is owed now
    if (!open && paidHere.isSet())
        settle();
    else if (open)
        paidHere.isSet() || hasFailed ? payment->focusRest() : payment->focusAmount();
    else
        okBtn->setFocus(Qt::TabFocusReason);
}

// They are charged as each day is closed: who only wants to pay the evening before would leave without the last one.
static bool hasNightsLeft(const FolioView &view, const QList<Num> &rooms)
{
    return std::ranges::any_of(view.sharedBy(rooms), [&](Num accnt) {
        const auto guest = view.guest(accnt);
        return guest && guest->masterBase.rsvClass != StayClass::HOUSE_ACCOUNT && !guest->isDayuse() &&
               guest->masterBase.dep.date() > DateUtils::serverTime().date();
    });
}

void SettlementPanel::askBefore(const FolioView &view, const QList<Num> &rooms, const Done &goOn, const QString &notice)
{
    auto *login = UserManager::whileLoggedIn();
    const auto ask = [=, isOneGuest = view.isOneGuest(rooms),
                      hasNights = hasNightsLeft(view, rooms)](QStringList questions) {
        if (!notice.isEmpty())
            questions.prepend(notice);
        if (questions.isEmpty())
            return goOn();
        // Enter goes on only where one guest leaves as planned and there is one thing to know: who came for one of
        // several may not know of the others.
        const bool isPlain = isOneGuest && questions.size() == 1 && !hasNights && notice.isEmpty();
        if (hasNights)
            questions << Language::text("settle_nights_left");
        const auto question = questions.join(u'\n') + u'\n' + Language::text("settle_anyway");
        const Reply<> yes{login, [goOn] { goOn(); }};
        isPlain ? TheAlert::ask(question, yes) : TheAlert::offer(question, yes);
    };
    const auto begin = [=] { AccountSubFacadeService::getCheckOutPromp(FolioRequest{rooms}.dto(), {login, ask}); };
    FolioChanges::afterEarlier(view.sharedBy(rooms), {login, begin}, tellFault(login));
}

void SettlementPanel::press()
{
    if (!balance)
        return ask();
    if (const auto chosen = request().accounts; bill.choosesRooms && confirmed != chosen) {
        const Done sure{this, [=, this] {
                            confirmed = chosen;
                            press();
                        }};
        return askBefore({bill.stay}, chosen, sure, paidElsewhere());
    }
    if (balance == Money(0))
        return settle();
    const PaymentForm::Answers answers{{this,
                                        [this](const QList<Num> &posted) {
                                            paidHere = payment->taken();
                                            paidOn[payer().masterBase.id] += paidHere;
                                            balance = {}; // what is paid next is another payment
                                            setTaking(false);
                                            for (const auto line : lines.isEmpty() ? QList<Num>() : posted)
                                                if (!lines.contains(line)) // it may have come late
                                                    lines += line;
                                            say({});
                                            paid(lines.isEmpty() ? posted : lines);
                                            ask();
                                        }},
                                       {this, [this](const QString &why) {
                                            hasFailed = true;
                                            say(why);
                                            setTaking(false);
                                            ask();
                                        }}};
    payment->guestCards = payer().memberCards();
    payment->heldFor = everybody();
    payment->lines = lines;
    const auto take = [=, this] {
        okBtn->setEnabled(true);
        if (!payment->take(payer(), answers))
            return;
        say(Language::text("settle_taking"));
        setTaking(true);
        okBtn->setEnabled(false);
    };
    payment->confirm(bill.stay, {this, [=, this, asked = balance] {
                                     // A late payment may have changed it meanwhile.
                                     if (balance != asked)
                                         return;
                                     payment->focusRest(); // the button, switched off, would hand it on to Cancel
                                     ask(take);
                                 }});
}

QList<Num> SettlementPanel::everybody() const { return FolioView{bill.stay}.sharedBy(request().accounts); }

QList<Num> SettlementPanel::leaving() const { return lines.isEmpty() ? everybody() : QList<Num>(); }

// With other rooms, or after a new start, another sum would be asked for meanwhile, and paid as well.
void SettlementPanel::setTaking(bool taking)
{
    for (auto *widget : std::initializer_list<QWidget *>{rooms, payment, cancelBtn})
        widget->setEnabled(!taking);
}

void SettlementPanel::closeRequested()
{
    if (!cancelBtn->isEnabled())
        return;
    AbstractWnd::closeRequested();
    if (isInDoubt) // they may have left
        settled(leaving());
    else if (lines.isEmpty() || hasFailed)
        paid({}); // the hotel may have charged the last night or hours, or have what failed
}

// Who has left, if anybody: a reservation, or who never came, has only been paid back.
static QString outcomeOf(const SettlementPanel::Bill &bill, const QList<Num> &accounts)
{
    const auto &own = bill.stay.masterBase;
    const bool came = hasCome(own);
    QStringList gone, settled;
    for (const auto &room : bill.rooms)
        if (accounts.contains(room.accnt) && own.rsvClass != StayClass::HOUSE_ACCOUNT)
            (came || room.accnt != own.id ? gone : settled) << room.name;
    const auto &names = gone.isEmpty() ? settled : gone;
    return names.isEmpty()
               ? QString()
               : LanguageUtil::getMessage(Language::text(gone.isEmpty() ? "stay_settled" : "stay_checked_out"),
                                          names.join(QStringLiteral(", ")));
}

void SettlementPanel::settle()
{
    okBtn->setEnabled(false);
    setTaking(true); // what else is paid meanwhile doesn't settle it twice
    const Reply<Num> done{this, [this](Num number) { ended(number); }};
    const Reply<Fault> failed{this, [this](const Fault &fault) {
                                  paidHere = {}; // the next press asks for it
                                  isUnheard = !Underway::isRefused(fault);
                                  isInDoubt |= isUnheard;
                                  setTaking(false);
                                  // The lock window asks for the password.
                                  say(fault.kind == Fault::Refused ? QString() : faultText(fault));
                                  ask();
                              }};
    const auto send = [=, this] {
        if (!lines.isEmpty())
            return FolioChanges::settleLines(request(), done, failed);
        Account account;
        account.accnt = payer().masterBase.id;
        AccountSubFacadeService::checkOut(account, FolioRequest::listed(request().accounts), done, failed);
    };
    if (!lines.isEmpty())
        return send();
    const Reply<QString> stay{this, [this](const QString &why) {
                                  paidHere = {};
                                  setTaking(false);
                                  say(why);
                                  ask();
                              }};
    CardEntry::beforeLeaving(everybody(), {this, send}, stay);
}

void SettlementPanel::ended(Num number)
{
    CardPayments::desk()->closed(everybody(), number, lines);
    const auto settled = this->settled;
    const auto stay = payer().masterBase.id;
    const auto left = leaving();
    const auto outcome = outcomeOf(bill, left);
    const bool prints = !printsBill->isHidden() && printsBill->isChecked();
    close(false);
    settled(left);
    if (!outcome.isEmpty())
        sayInPassing(outcome);
    if (prints)
        printSettlement(stay, number, true);
}

// A room may turn out to stay after a part was paid for all, and the others would be asked for the same money again.
QString SettlementPanel::paidElsewhere() const
{
    QStringList texts;
    const auto chosen = everybody();
    for (const auto &room : bill.rooms)
        if (const auto sum = paidOn.value(room.accnt); sum.cents() && !chosen.contains(room.accnt))
            texts << LanguageUtil::getMessage(Language::text("settle_elsewhere"), Underway::textOf(sum), room.name);
    return texts.join(u'\n');
}

void SettlementPanel::say(const QString &text)
{
    note->setText((text + u'\n' + paidElsewhere()).trimmed());
    note->setVisible(!note->text().isEmpty());
}
