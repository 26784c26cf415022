#include "ui/dates/weekday_check_boxes.h"

#include "ui/dates/date_pads.h"
#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QCheckBox>

WeekdayCheckBoxes::WeekdayCheckBoxes(QWidget *parent)
    : QWidget(parent)
{
    Row row{noMargin};
    for (size_t day = 0; day < checkBoxes.size(); ++day) {
        checkBoxes[day] = new QCheckBox;
        callNowAndOnLanguageChange(checkBoxes[day],
                                   [box = checkBoxes[day], day] { box->setText(weekdayHeaders()[int(day)]); });
        connect(checkBoxes[day], &QCheckBox::clicked, this, &WeekdayCheckBoxes::changedByUser);
        row->addWidget(checkBoxes[day]);
    }
    row->setSpacing(Theme::size(6));
    row.attachTo(this);
    setMinimumHeight(Theme::size(Theme::ControlHeight)); // the checkboxes are as high as the other fields of a form
    setFocusProxy(checkBoxes[0]);
}

QString WeekdayCheckBoxes::value() const
{
    QStringList days;
    for (size_t day = 0; day < checkBoxes.size(); ++day)
        if (checkBoxes[day]->isChecked())
            days << QString::number(day + 1); // for the server, Sunday is 1
    return days.join(u',');
}

void WeekdayCheckBoxes::setValue(const QString &days)
{
    for (size_t day = 0; day < checkBoxes.size(); ++day)
        checkBoxes[day]->setChecked(days.contains(QString::number(day + 1))); // each number has only one digit
}
