#include "screens/login/emergency_view.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/workstation/emergency_plan.h"
#include "local/login_manager.h"
#include "ui/fields/file_choice.h"
#include "ui/forms/button_bar.h"
#include "ui/forms/layout.h"
#include "ui/grids/grid.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QDesktopServices>
#include <QFileDialog>
#include <QHeaderView>
#include <QSaveFile>
#include <QStandardPaths>

EmergencyView::EmergencyView()
    : title(new QLabel)
    , status(new QLabel)
    , tab(new ButtonBar({"basic:official", "basic:training"}))
    , list(new Grid({{"name", "basic:emergency_treatment", 320}}))
    , back(backButton("basic:back_label"))
{
    title->setFont(Theme::font(Theme::Title, true));
    status->setWordWrap(true);
    list->setIdentity("entry");
    list->horizontalHeader()->hide();
    auto *saveAs = pushButton("basic:emergency_save", this, [this] { save(); });
    setLook(saveAs, "primary");
    connect(list, &Grid::picked, this, &EmergencyView::save);
    connect(tab, &ButtonBar::changed, this, &EmergencyView::showDatabase);
    const Row head{noMargin, {title, 1}, tab}, buttons{{saveAs, 2}, {back, 1}};
    Column{noMargin, head, status, {list, 1}, buttons, spacing(Theme::size(Theme::Gap))}.attachTo(this);
}

void EmergencyView::opened()
{
    hotel = serverCode(currentHotelCode());
    tab->setSelectedIndex(0);
    showDatabase();
    if (!list->isEnabled()) // else the keyboard is still in the login's form
        back->setFocus();
}

void EmergencyView::closed()
{
    archive = ZipFile();
    list->setRows(QVariantList());
}

void EmergencyView::showDatabase()
{
    const bool training = tab->selectedIndex() == 1;
    const auto path = EmergencyPlanUtil::path(hotel, training);
    const QFileInfo file(path);
    const bool isOn = EmergencyPlanUtil::minutes(hotel, training) > 0;
    title->setText(BasicLanguage::text("emergency_treatment") +
                   QStringLiteral(" (%1)").arg(BasicLanguage::text(training ? "training" : "official")));
    status->setText(!isOn           ? BasicLanguage::text("not_open_emergency_set")
                    : file.exists() ? BasicLanguage::text("system_last_sync") +
                                          DateUtils::format(file.lastModified(), "YYYY-MM-DD JJ:NN:SS")
                                    : BasicLanguage::text("action_opened_but_not_data"));
    archive = isOn ? EmergencyPlanUtil::decryptoFile(path) : ZipFile();
    QVariantList rows;
    for (const auto &entry : archive.names())
        rows << QVariantMap{{"entry", entry}, {"name", EmergencyPlanUtil::nameOf(entry)}};
    list->setRows(rows);
    list->setEnabled(!rows.isEmpty());
    if (!rows.isEmpty()) {
        list->select(rows.first());
        list->setFocus();
    }
}

void EmergencyView::save()
{
    const auto row = list->selectedItem();
    if (!row.isValid())
        return;
    const QDir documents(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
    auto *dialog =
        new QFileDialog(this, BasicLanguage::text("synchronous_data_save_as"),
                        documents.filePath(FileUtil::safeName(value(row, "name").toString()) + ".csv"), "*.csv");
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setDefaultSuffix("csv");
    connect(dialog, &QFileDialog::fileSelected, this, [this, entry = value(row, "entry").toString()](QString path) {
        if (!path.endsWith(u".csv"))
            path += ".csv";
        const auto content = archive.content(entry);
        QSaveFile file(path);
        if (content && file.open(QFile::WriteOnly) && file.write(*content) == content->size() && file.commit())
            QDesktopServices::openUrl(QUrl::fromLocalFile(path));
        else
            TheAlert::show(BasicLanguage::text("fault_synchronous_data_save_as"), BasicLanguage::text("warning_alert"));
    });
    dialog->open();
}
