#include <QtCore/qglobal.h>

// A static library's resources are linked in only when somebody asks for them.
void LoadResources() { Q_INIT_RESOURCE(carried); }
