#include "ui/dates/weekday_boxes.h"

#include "ui/dates/date_pads.h"
#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QCheckBox>

WeekdayBoxes::WeekdayBoxes(QWidget *parent)
    : QWidget(parent)
{
    Row row{noMargin};
    for (size_t day = 0; day < boxes.size(); ++day) {
        boxes[day] = new QCheckBox;
        callOnLanguageChange(boxes[day], [box = boxes[day], day] { box->setText(weekdayHeaders()[int(day)]); });
        connect(boxes[day], &QCheckBox::clicked, this, &WeekdayBoxes::changed);
        row->addWidget(boxes[day]);
    }
    row->setSpacing(Theme::size(6));
    row.attachTo(this);
    setMinimumHeight(Theme::size(Theme::ControlHeight)); // the checkboxes are as high as the other fields of a form
    setFocusProxy(boxes[0]);
}

QString WeekdayBoxes::value() const
{
    QStringList days;
    for (size_t day = 0; day < boxes.size(); ++day)
        if (boxes[day]->isChecked())
            days << QString::number(day + 1);
    return days.join(u',');
}

void WeekdayBoxes::setValue(const QString &days)
{
    for (size_t day = 0; day < boxes.size(); ++day)
        boxes[day]->setChecked(days.contains(QString::number(day + 1)));
}
