#include "screens/login/login_view.h"

#include "hotel/shared/constants.h"
#include "hotel/workstation/update_chain.h"
#include "hotel/workstation/version_util.h"
#include "local/language_util.h"
#include "local/login_manager.h"
#include "local/resource_util.h"
#include "screens/login/emergency_view.h"
#include "screens/login/login_form.h"
#include "screens/login/register_view.h"
#include "screens/login/switch_hotel_view.h"
#include "screens/login/switch_line_view.h"
#include "screens/login/update_view.h"
#include "ui/forms/layout.h"
#include "ui/theme/theme.h"

#include <QLabel>
#include <QPainter>
#include <QPainterPath>
#include <QStackedWidget>
#include <QSvgRenderer>
#include <QTimer>

namespace {

constexpr QSize loginCardSize(720, 450); // size including the picture
constexpr int pictureWidth = 300;

// Shows the hotel's picture if the server has sent one, otherwise a drawing of a lake in the evening.
class LoginPicture : public QWidget
{
public:
    LoginPicture()
    {
        setFixedWidth(Theme::size(pictureWidth));
        auto *name = new QLabel("Mivo"), *version = new QLabel(MIVO_VERSION);
        name->setFont(Theme::boldFont(Theme::LargeTitle));
        version->setFont(Theme::font(Theme::Secondary));
        setStyleClass(name, "bright");
        setStyleClass(version, "bright");
        const bool canInstallUpdates = bool(VersionUtil::getInstance().installFunctions);
        if (!canInstallUpdates)
            setTip(version, "basic:updated_by_system");
        connect(&UpdateChain::getInstance(), &UpdateChain::allStepsFinished, this, [this] {
            renderedPicture = {}; // an update may contain another picture of the hotel
            update();
        });
        Column column{name, stretch, version};
        const int textMargin = Theme::size(3 * Theme::Gap);
        column->setContentsMargins(textMargin, textMargin, textMargin, textMargin - Theme::size(Theme::Gap));
        column.attachTo(this);
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        if (renderedPicture.size() != size() * devicePixelRatio())
            renderPicture();
        QPainter(this).drawPixmap(0, 0, renderedPicture);
    }
    void showEvent(QShowEvent *) override { renderedPicture = {}; } // another hotel may be selected now

private:
    // The picture fills the widget. Its outer corners are rounded like those of the card.
    void renderPicture()
    {
        renderedPicture = QPixmap(size() * devicePixelRatio());
        renderedPicture.setDevicePixelRatio(devicePixelRatio());
        renderedPicture.fill(Qt::transparent);
        QPainter painter(&renderedPicture);
        painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
        const int radiusOfCard = int(6 * Theme::currentScaleFactor()); // as in the style sheet
        const double cornerRadius = radiusOfCard - 1;                  // avoids a white edge between picture and card
        // The outline extends beyond the right edge, so that only the left corners are rounded.
        QPainterPath outline;
        outline.addRoundedRect(QRectF(rect()).adjusted(0, 0, cornerRadius, 0), cornerRadius, cornerRadius);
        painter.setClipPath(outline);
        const QPixmap hotelPicture(ResourceUtil::getInstance().getFile("bg.png"));
        QSvgRenderer defaultPicture(QStringLiteral(":/pictures/evening.svg"));
        const QSizeF pictureSize =
            hotelPicture.isNull() ? defaultPicture.viewBoxF().size() : QSizeF(hotelPicture.size());
        QRectF pictureArea({}, pictureSize.scaled(size(), Qt::KeepAspectRatioByExpanding));
        pictureArea.moveCenter(QRectF(rect()).center());
        if (hotelPicture.isNull())
            defaultPicture.render(&painter, pictureArea);
        else
            painter.drawPixmap(pictureArea, hotelPicture, hotelPicture.rect());
    }

    QPixmap renderedPicture;
};

LoginWindowPage *createLoginWindowPage(const QString &pageName)
{
    if (pageName == StaticConst::REGIST_HOTEL_OPTION)
        return new RegisterView;
    if (pageName == StaticConst::SWITCH_HOTEL_OPTION)
        return new SwitchHotelView;
    if (pageName == StaticConst::SWITCH_LINE_OPTION)
        return new SwitchLineView;
    if (pageName == StaticConst::FORGET_PWD_OPTION) // despite its name, this page isn't for forgotten passwords
        return new EmergencyView;
    return new LoginForm; // StaticConst::BACK_LOGIN_MAIN
}

} // namespace

LoginView::LoginView()
    : pages(new QStackedWidget)
{
    setStyleClass(this, "backdrop");
    const auto hotel = selectedHotel();
    if (hotel)
        LanguageUtil::loadHotelTexts(hotel->code); // before the page is created, so that its texts are loaded only once
    // A new workstation has no registered hotel yet.
    const bool isNewWorkstation = !hotel && EncryptedLocalStoreUtil::listRegisteredHotel().isEmpty();
    showPage(isNewWorkstation ? StaticConst::REGIST_HOTEL_OPTION : StaticConst::BACK_LOGIN_MAIN);

    auto *loginCard = new QFrame;
    setStyleClass(loginCard, "sheet");
    loginCard->setFixedSize(loginCardSize * Theme::currentScaleFactor());
    const int margin = Theme::size(3 * Theme::Gap);
    pages->setContentsMargins(margin, margin, margin, Theme::size(2 * Theme::Gap));
    Row content{noMargin, new LoginPicture, {pages, 1}};
    content->setSpacing(0);
    content.attachTo(loginCard);

    // Reserves space for messages about updates, so that the form never moves. The same space above the card keeps it
    // in the middle.
    auto *programUpdateArea = new QWidget;
    programUpdateArea->setFixedSize(Theme::size(loginCardSize.width()), Theme::size(120));
    Column{noMargin, new UpdateView, stretch}.attachTo(programUpdateArea);
    auto *spaceAboveCard = new QWidget;
    spaceAboveCard->setFixedHeight(programUpdateArea->height());
    Column{stretch, spaceAboveCard, Row{stretch, loginCard, stretch}, Row{stretch, programUpdateArea, stretch}, stretch}
        .attachTo(this);
}

void LoginView::showPage(const QString &pageName)
{
    auto *page = pages->findChild<LoginWindowPage *>(pageName, Qt::FindDirectChildrenOnly);
    if (!page) {
        page = createLoginWindowPage(pageName);
        page->setObjectName(pageName);
        pages->addWidget(page);
        connect(page, &LoginWindowPage::pageRequested, this, &LoginView::showPage);
    }
    pages->setCurrentWidget(page);
}

void LoginView::tryTologin()
{
    auto *form = qobject_cast<LoginForm *>(pages->currentWidget());
    if (form && LoginManager::getInstance().isAuto)
        // Waits until the window is shown, because the form gets its data only when it opens.
        QTimer::singleShot(0, form, [form] {
            const auto &loginManager = LoginManager::getInstance();
            if (!loginManager.isAuto) // the form has just switched to the manual login, because the hotel is unknown
                return;
            form->doLoginClick(loginManager.isTrain ? LoginForm::Database::Training : LoginForm::Database::Real);
        });
}
