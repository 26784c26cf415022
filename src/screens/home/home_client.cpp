#include "screens/home/home_client.h"

#include "app/window/menu_bar.h"
#include "base/constants.h"
#include "base/program/config.h"
#include "base/text/language.h"
#include "hotel/rate/rate_categories.h"
#include "hotel/shared/event_types.h"
#include "hotel/shared/shared_state.h"
#include "hotel/staff/session.h"
#include "local/codes/code_table_cache.h"
#include "local/options.h"
#include "local/store/key_value_store.h"
#include "local/sync.h"
#include "screens/home/assist_info.h"
#include "screens/home/cash_info.h"
#include "screens/home/main_data_grid.h"
#include "screens/home/two_chart.h"
#include "screens/login/staff_links.h"
#include "ui/forms/layout.h"
#include "ui/input/type_ahead.h"
#include "ui/panels/the_alert.h"
#include "ui/theme/icon.h"

#include <QLabel>
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QScrollArea>
#include <QTimer>

// The progress of downloading the code tables, or the reason why it failed.
class CodeTableDownloadNotice : public QWidget
{
    Q_OBJECT

public:
    explicit CodeTableDownloadNotice(std::function<void()> onRetry)
        : warningIcon(new QLabel)
        , messageLabel(new QLabel)
        , downloadProblemLabel(new QLabel)
        , progressBar(new QProgressBar)
        , retryButton(new QPushButton)
    {
        auto *noticeFrame = new QFrame;
        setStyleClass(noticeFrame, "card");
        noticeFrame->setFixedWidth(Theme::size(460));
        warningIcon->setPixmap(icon("warning", Theme::Warning).pixmap(Theme::size(32)));
        setStyleClass(messageLabel, "title");
        messageLabel->setWordWrap(true);
        setStyleClass(downloadProblemLabel, "muted");
        downloadProblemLabel->setWordWrap(true);
        progressBar->setRange(0, 100);
        setStyleClass(retryButton, "primary");
        setText(retryButton, "try_again");
        connect(retryButton, &QPushButton::clicked, this, onRetry);
        Column noticeLayout{Row{noMargin, warningIcon, {Column{noMargin, messageLabel, downloadProblemLabel}, 1}},
                            progressBar, Row{noMargin, stretch, retryButton}};
        const int margin = Theme::size(2 * Theme::Gap);
        noticeLayout->setContentsMargins(margin, margin, margin, margin);
        noticeLayout.attachTo(noticeFrame);
        Column{stretch, Row{stretch, noticeFrame, stretch}, stretch}.attachTo(this);
    }

    void showProgress(int percent)
    {
        progressBar->setValue(percent);
        constexpr auto noProblem = std::nullopt;
        showMessage(downloadingText, noProblem);
    }
    void showSlowDownload() { showMessage(downloadingText, Language::text("home_sync_slow")); }
    void showFailure(const QString &details) { showMessage("home_sync_failed", details); }

private:
    static constexpr auto downloadingText = "basic:local_store_loading"; // "Updating the hotel's codes and settings"

    void showMessage(const QString &key, const std::optional<QString> &problem)
    {
        setText(messageLabel, key);
        const bool hasProblem = problem.has_value();
        downloadProblemLabel->setText(problem.value_or(QString()));
        progressBar->setHidden(hasProblem);
        for (auto *part : std::initializer_list<QWidget *>{warningIcon, downloadProblemLabel, retryButton})
            part->setVisible(hasProblem);
        show();
        if (hasProblem)
            retryButton->setFocus();
    }

    QLabel *warningIcon, *messageLabel, *downloadProblemLabel;
    QProgressBar *progressBar;
    QPushButton *retryButton;
};

// Walk-ins are guests without a reservation. An option of the hotel contains the rate category that they get by
// default.
static void warnAboutUnknownWalkInRateCategory()
{
    const auto walkInRateCategory = optionValue("walkin", StaticConst::DEFAULT_CODERATETYPE);
    if (!MivoUtil::getRatecodeCatagoryByCode(walkInRateCategory))
        TheAlert::show(Language::text("home_rate_category_wrong"));
}

HomeClient::HomeClient()
    : downloadNotice(new CodeTableDownloadNotice([this] { downloadCodeTables(); }))
    , menu(new MivoMenuBar)
    , mainDataGrid(new MainDataGrid)
    , roomCharts(new TwoChart)
    , cashInfo(new CashInfo)
{
    setRefreshButtonEnabled(true);
    downloadNotice->hide();
    auto *timeAndWeather = new AssistInfo;
    Row panelRow{noMargin, {roomCharts, 1}, Column{noMargin, cashInfo, timeAndWeather, stretch}};
    panelRow->setSpacing(Theme::size(3 * Theme::Gap));
    // If the window is too low for this height, for example on a small screen, the page scrolls.
    mainDataGrid->setMinimumHeight(Theme::size(240));
    auto *page = new QWidget;
    Column{noMargin, {mainDataGrid, 1}, panelRow}.attachTo(page);
    panelsNeedingCodeTables = makeScrollArea(page);
    Column{menu, {panelsNeedingCodeTables, 1}, {downloadNotice, 1}}.attachTo(this);
}

void HomeClient::opened()
{
    const bool areCodeTablesDownloaded = StaticVar::syncOk;
    if (!areCodeTablesDownloaded && !codeTableDownload)
        downloadCodeTables();
    refresh();
}

void HomeClient::refresh()
{
    const bool areCodeTablesDownloaded = StaticVar::syncOk;
    if (!areCodeTablesDownloaded)
        return;
    mainDataGrid->init();
    roomCharts->init();
    cashInfo->init();
}

void HomeClient::downloadCodeTables()
{
    panelsNeedingCodeTables->hide();
    downloadNotice->showProgress(0);
    delete codeTableDownload; // the previous download may hang
    // The download continues while the user is on another screen, until the logout.
    codeTableDownload = new SyncDBUtil;
    codeTableDownload->setParent(UserManager::sessionContext());
    connect(codeTableDownload, &SyncDBUtil::progressChanged, downloadNotice, &CodeTableDownloadNotice::showProgress);
    const bool isNewWorkstation = findCodeRowsByCondition<SysOption>().isEmpty(); // nothing was ever downloaded
    if (isNewWorkstation)
        pauseInputUntilDownloadEnds();
    connect(codeTableDownload, &SyncDBUtil::syncSuccess, this, &HomeClient::handleCodeTablesDownloaded);
    connect(codeTableDownload, &SyncDBUtil::syncFailed, downloadNotice, &CodeTableDownloadNotice::showFailure);
    connect(codeTableDownload, &SyncDBUtil::syncSuccess, codeTableDownload, &QObject::deleteLater);
    connect(codeTableDownload, &SyncDBUtil::syncFailed, codeTableDownload, &QObject::deleteLater);
    constexpr std::chrono::seconds usualDownloadTime{10};
    // The timer is cancelled if the download ends earlier.
    QTimer::singleShot(usualDownloadTime, codeTableDownload, [this] { offerToRestartSlowDownload(); });
    codeTableDownload->run();
}

// No screen works without code tables, so key presses are queued until they arrive.
void HomeClient::pauseInputUntilDownloadEnds()
{
    inputPauseToken = TypeAhead::pauseInput(this);
    menu->setEnabled(false);
    connect(codeTableDownload, &QObject::destroyed, this, [this] {
        inputPauseToken.reset();
        menu->setEnabled(true);
    });
}

void HomeClient::offerToRestartSlowDownload()
{
    if (inputPauseToken) {
        inputPauseToken.reset();
        TypeAhead::discardQueuedInput(); // otherwise the queued keys would press the button of the notice
    }
    downloadNotice->showSlowDownload();
}

void HomeClient::handleCodeTablesDownloaded()
{
    StaticVar::syncOk = true;
    EventLocator::dispatchEvent(EventTypes::SYNC_SUCCESS); // starts the tasks that wait for the code tables
    if (LoadConfig::isTrain) // the training database: the next login downloads all tables again, not only the changes
        EncryptedLocalStoreUtil::fetchAllCodeTablesAtNextSync();
    downloadNotice->hide();
    panelsNeedingCodeTables->show();
    if (isVisible())
        mainDataGrid->setFocus();
    refresh();
    const bool offersPhoneLink = isOptionOn("interface", "qrCode_check_link");
    if (offersPhoneLink)
        MessagingAccountLinkWindow::checkPopFirst(); // only shows the offer if the user has no linked phone yet
    warnAboutUnknownWalkInRateCategory();
}

#include "home_client.moc"
