#include "screens/login/emergency_view.h"

#include "base/date_utils.h"
#include "base/text/language.h"
#include "hotel/workstation/emergency_plan.h"
#include "local/login_manager.h"
#include "ui/fields/file_choice.h"
#include "ui/forms/layout.h"
#include "ui/forms/single_choice_button_bar.h"
#include "ui/grids/grid.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/theme.h"

#include <QDesktopServices>
#include <QFileDialog>
#include <QHeaderView>
#include <QSaveFile>
#include <QStandardPaths>

static bool writeFile(const QString &path, const QByteArray &content)
{
    QSaveFile file(path);
    if (!file.open(QFile::WriteOnly))
        return false;
    const bool isComplete = file.write(content) == content.size();
    return isComplete && file.commit();
}

// If the hotel's server can't be reached, the front desk works with lists that the program has downloaded before.
EmergencyView::EmergencyView()
    : title(new QLabel)
    , status(new QLabel)
    , realOrTrainingDatabaseButtons(new SingleChoiceButtonBar({"basic:official", "basic:training"}))
    , exportableListsGrid(new Grid({{"name", "basic:emergency_treatment", 320}}))
    , backButton(createBackButton("basic:back_label"))
{
    title->setFont(Theme::boldFont(Theme::Title));
    status->setWordWrap(true); // says when the lists were downloaded, or why there are none
    exportableListsGrid->setRowIdentity("entry");
    exportableListsGrid->horizontalHeader()->hide();
    auto *saveAsButton = createPushButton("basic:emergency_save", this, [this] { exportSelectedList(); });
    setStyleClass(saveAsButton, "primary");
    connect(exportableListsGrid, &Grid::rowActivated, this, &EmergencyView::exportSelectedList);
    connect(realOrTrainingDatabaseButtons, &SingleChoiceButtonBar::changedByUser, this,
            &EmergencyView::showDownloadedLists);
    const Row titleRow{noMargin, {title, 1}, realOrTrainingDatabaseButtons};
    const Row buttonRow{{saveAsButton, 2}, {backButton, 1}};
    Column{noMargin, titleRow, status, {exportableListsGrid, 1}, buttonRow, fixedSpace(Theme::size(Theme::Gap))}
        .attachTo(this);
}

void EmergencyView::opened()
{
    hotel = hotelCodeWithoutSuffix(selectedHotelCode()); // the ":2" of "HOTEL:2" only exists on this workstation
    realOrTrainingDatabaseButtons->setSelectedIndex(Real);
    showDownloadedLists();
    // showDownloadedLists() only enables and focuses the lists if there are any.
    const bool hasFocusedLists = exportableListsGrid->isEnabled();
    if (!hasFocusedLists)
        backButton->setFocus(); // otherwise, the focus would stay in the login form
}

void EmergencyView::closed()
{
    archiveWithLists = ZipArchiveReader();
    exportableListsGrid->setRows(QVariantList());
}

void EmergencyView::showDownloadedLists()
{
    const bool isTraining = realOrTrainingDatabaseButtons->selectedIndex() == Training;
    const auto archiveFilePath = EmergencyPlanUtil::archivePath(hotel, isTraining);
    const QFileInfo archiveFile(archiveFilePath);
    const bool isDownloadEnabled = EmergencyPlanUtil::downloadIntervalMinutes(hotel, isTraining) > 0;
    title->setText(BasicLanguage::text("emergency_treatment") +
                   QStringLiteral(" (%1)").arg(BasicLanguage::text(isTraining ? "training" : "official")));
    if (!isDownloadEnabled)
        status->setText(BasicLanguage::text("not_open_emergency_set"));
    else if (!archiveFile.exists())
        status->setText(BasicLanguage::text("action_opened_but_not_data"));
    else
        status->setText(BasicLanguage::text("system_last_sync") +
                        DateUtils::format(archiveFile.lastModified(), DateUtils::dateAndSecondsMask));
    // The archive is empty if the file doesn't exist. Lists from before the download was switched off aren't shown.
    archiveWithLists = isDownloadEnabled ? EmergencyPlanUtil::decryptoFile(archiveFilePath) : ZipArchiveReader();
    QVariantList rows;
    for (const auto &entry : archiveWithLists.names())
        rows << QVariantMap{{"entry", entry}, {"name", EmergencyPlanUtil::titleOfListFile(entry)}};
    exportableListsGrid->setRows(rows);
    exportableListsGrid->setEnabled(!rows.isEmpty());
    if (!rows.isEmpty()) {
        exportableListsGrid->select(rows.first());
        exportableListsGrid->setFocus();
    }
}

void EmergencyView::exportSelectedList()
{
    const auto selectedList = exportableListsGrid->selectedItem();
    if (!selectedList.isValid())
        return;
    const QDir documentsFolder(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
    const QString fileName = FileUtil::fileNameWithoutFolders(value(selectedList, "name").toString()) + ".csv";
    auto *dialog = new QFileDialog(this, BasicLanguage::text("synchronous_data_save_as"),
                                   documentsFolder.filePath(fileName), "*.csv");
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setAcceptMode(QFileDialog::AcceptSave);
    dialog->setDefaultSuffix("csv");
    const auto entry = value(selectedList, "entry").toString();
    connect(dialog, &QFileDialog::fileSelected, this,
            [this, entry](const QString &path) { saveAndOpenList(entry, path); });
    dialog->open();
}

void EmergencyView::saveAndOpenList(const QString &archiveEntry, QString path)
{
    if (!path.endsWith(u".csv")) // the dialog only adds this suffix if the user has typed no other one
        path += ".csv";
    const auto content = archiveWithLists.content(archiveEntry);
    const bool isSaved = content && writeFile(path, *content);
    if (isSaved)
        QDesktopServices::openUrl(QUrl::fromLocalFile(path));
    else
        TheAlert::show(BasicLanguage::text("fault_synchronous_data_save_as"), BasicLanguage::text("warning_alert"));
}
