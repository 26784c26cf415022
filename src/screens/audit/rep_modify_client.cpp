#include "screens/audit/rep_modify_client.h"

#include "app/records/list_actions.h"
#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/report/report_service.h"
#include "ui/dates/date_field.h"
#include "ui/forms/stored.h"
#include "ui/grids/figure_sheet.h"
#include "ui/panels/the_alert.h"

#include <QLabel>

using namespace RepJourHistoryCustomFacadeService;

namespace {

QString amount(const QVariant &row, const QByteArray &field)
{
    return QString::number(value(row, field).toDouble(), 'f', 2);
}

GridColumn figure(const QByteArray &field, const char *title)
{
    return {.field = field, .title = title, .text = [field](const QVariant &row) { return amount(row, field); }};
}

void listFigures(const QDateTime &day, const ListAnswer &rows)
{
    RepJourHistoryCustom example;
    example.bizDate = day;
    listRepJourHistoryCustom({}, example, rows);
}

const Stored<RepJourHistoryCustom> corrections{
    .find = foundIn<RepJourHistoryCustom>(
        [](const RepJourHistoryCustom &one, const ListAnswer &rows) { listFigures(one.bizDate, rows); }),
    .change = saveOrUpdateRepJourHistoryCustom};

const QList<GridColumn> figures{figure("day", "rep_jour_custom_day"), figure("month", "rep_jour_custom_month"),
                                figure("year", "rep_jour_custom_year")};

} // namespace

RepModifyClient::RepModifyClient()
    : selectedDate(new DateField)
    , reDate(new DateField)
    , before(new QLabel)
    , dg(new FigureSheet({.source =
                              [this](const QString &sheet, const ListAnswer &show) {
                                  const auto take = [this, show](const Container &answer) {
                                      for (const auto &row : answer.results)
                                          if (const auto id = plainText(value(row, "id")); !first.contains(id))
                                              first[id] = row;
                                      show(answer.results);
                                  };
                                  listFigures(DateUtils::parseDateString(sheet), Reply<Container>{this, take});
                              },
                          .names = {{"descript|descriptEn", "rep_jour_custom_biz_jour", 200}},
                          .figures = figures,
                          .store =
                              [](const Figure &figure, const Reply<> &stored) {
                                  const auto correct = [figure](RepJourHistoryCustom &now) {
                                      auto row = QVariant::fromValue(now);
                                      setValue(row, figure.field, value(figure.row, figure.field));
                                      now = toRecord<RepJourHistoryCustom>(row);
                                  };
                                  corrections.act(figure.row, correct, stored);
                              },
                          .now =
                              [](const Figure &figure, const Reply<QVariant> &now) {
                                  corrections.with(figure.row, [=](const RepJourHistoryCustom &row) {
                                      now(value(QVariant::fromValue(row), figure.field));
                                  });
                              },
                          .isRowRecord = true,
                          .isSigned = true,
                          .onward = Qt::Vertical}))
{
    setRefreshEnable(true);
    before->setWordWrap(true);
    connect(selectedDate, &DateField::selectedDateChanged, this, [this] {
        refresh();
        reDate->setSelectedDate(selectedDate->selectedDate());
    });
    connect(dg, &FigureSheet::changed, this, &RepModifyClient::showChanges);
    followLanguage(this, [this] { showChanges(); });
    Column{Row{noMargin, "biz_date", selectedDate, spacing(Theme::size(3 * Theme::Gap)), "rep_jour_custom_rebuild_day",
               reDate, pushButton("handle_report_again", this, [this] { rebuild(); }), stretch,
               pushButton("quit", this, [] { Views::openClient(StaticConst::CLIENT_HOME); })},
           {dg, 1},
           before}
        .attachTo(this);
}

void RepModifyClient::opened()
{
    const QSignalBlocker notByUser(selectedDate);
    selectedDate->setSelectedDate(DateUtils::addDays(DateUtils::bizDate, -1));
    refresh();
    dg->setFocus();
}

void RepModifyClient::refresh()
{
    first.clear();
    dg->load(DateUtils::format(selectedDate->selectedDate(), dayFormat));
}

// What was, and what is now.
void RepModifyClient::showChanges()
{
    QStringList changes;
    for (const auto &row : dg->rows()) {
        const auto was = first.value(Num(value(row, "id").toDouble()).toString());
        for (const auto &figure : figures)
            if (was.isValid() && amount(was, figure.field) != amount(row, figure.field))
                changes << localValue(row, "descript|descriptEn").toString() + ", " + Language::text(figure.title) +
                               ": " + amount(was, figure.field) + " → " + amount(row, figure.field);
    }
    before->setText(changes.join(u'\n'));
}

void RepModifyClient::rebuild()
{
    const auto date = reDate->selectedDate();
    if (!date.isValid() || date >= DateUtils::bizDate)
        return void(TheAlert::show(Language::text("rep_jour_custom_date_error")));
    const auto send = [this, date] {
        updateReBuildReport({}, date, {whileOpen(), [this] {
                                           refresh();
                                           TheAlert::show(Language::text("rep_jour_custom_reBuild"));
                                       }});
    };
    if (date == selectedDate->selectedDate() && !before->text().isEmpty())
        TheAlert::ask(Language::text("rep_jour_custom_lost"), {this, send});
    else
        send();
}
