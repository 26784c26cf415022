#pragma once

#include <QString>

class QWidget;

// A toast is a short message that disappears after some seconds; an InProgress toast stays until hideToast() is called.
// It never takes the focus, so the user can go on typing. Use it to report a success, or the failure of something that
// the user doesn't wait for. Only one toast is shown at a time.
enum class ToastKind { Success, Error, InProgress };
void showToast(const QString &text, ToastKind kind = ToastKind::Success);
// Returns the toast that is shown now, or null. The caller may delete it when its message doesn't apply any more.
QWidget *currentToast();
// Whether the toast that is shown now reports a failure.
bool isErrorToastShown();
void hideToast();
// Makes toasts appear higher on the screen than this widget while it is visible, so that they don't cover it.
void preventToastsFromCovering(QWidget *widget);
