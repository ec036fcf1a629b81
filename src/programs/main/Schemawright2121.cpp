#include "platform/forms/Program.h"
#include "upgrade/ui/TfrmSchemawright.h"

// The earlier build of the upgrade tool: it stops at version 2.121 and installs nothing.
int main(int argc, char** argv)
{
    const Program program(argc, argv, "Schemawright");
    return upgrade::RunSchemawright("2.121");
}
