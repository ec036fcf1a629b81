#pragma once
#include "platform/system/Try.h"
#include <QApplication>

// Delivers every event inside Try, so that no exception ends the program. Code calls Try itself only where it must go on after a failure.
// The class has no source file, since its library links no widgets.
class Application : public QApplication {
public:
    using QApplication::QApplication;

    bool notify(QObject* receiver, QEvent* event) override
    {
        try {
            return QApplication::notify(receiver, event);
        } catch (...) {
            const auto again = [failure = std::current_exception()] { std::rethrow_exception(failure); };
            // The message waits until this event is over. One for a failed paint would cause the next paint, so that is only logged.
            if (event->type() == QEvent::Paint)
                reportFault(QString("Painting failed in ") + receiver->metaObject()->className());
            else
                QMetaObject::invokeMethod(
                    this, [again] { Try(again); }, Qt::QueuedConnection);
            return true;
        }
    }
};
