#include "ui/theme_style.h"

#include "ui/theme.h"

ThemeStyle::ThemeStyle()
    : QProxyStyle("Fusion")
{}

int ThemeStyle::pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const
{
    switch (metric) {
    case PM_LayoutHorizontalSpacing:
    case PM_LayoutVerticalSpacing:
        return Theme::size(Theme::Gap);
    case PM_LayoutLeftMargin:
    case PM_LayoutTopMargin:
    case PM_LayoutRightMargin:
    case PM_LayoutBottomMargin:
        return Theme::size(Theme::Gap * 2);
    case PM_SmallIconSize:
    case PM_ButtonIconSize:
    case PM_ToolBarIconSize:
    case PM_ListViewIconSize:
    case PM_TabBarIconSize:
        return Theme::size(Theme::Icon);
    case PM_MessageBoxIconSize:
        return Theme::size(Theme::IconButton);
    case PM_FocusFrameHMargin: // with one more, the room beside the texts of a grid
        return Theme::size(Theme::Gap) - 1;
    case PM_ScrollBarExtent:
        return Theme::size(Theme::ScrollBar);
    default:
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

int ThemeStyle::styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                          QStyleHintReturn *data) const
{
    switch (hint) {
    case SH_ComboBox_Popup: // the list opens below the field, not over it
    case SH_ItemView_ActivateItemOnSingleClick:
    case SH_EtchDisabledText:
    case SH_UnderlineShortcut:
        return 0;
    case SH_DialogButtonLayout:
        return 0; // OK, Yes, No, Cancel, as in Windows
    case SH_ToolTip_WakeUpDelay:
        return 400;
    case SH_ScrollBar_LeftClickAbsolutePosition:
        return 1;
    default:
        return QProxyStyle::styleHint(hint, option, widget, data);
    }
}
