/*
 * Creates the Qt application object and ends at once with 0, without an event loop.
 */
#include <QApplication>

int main(int argc, char** argv)
{
    QApplication app(argc, argv);
    return 0;
}
