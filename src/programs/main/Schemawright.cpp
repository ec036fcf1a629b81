/*
 * Runs the upgrade tool with the version that Database::Version names as its target.
 */
#include "platform/data/Database.h"
#include "platform/forms/Program.h"
#include "upgrade/ui/TfrmSchemawright.h"

int main(int argc, char** argv)
{
    const Program program(argc, argv, "Schemawright");
    return upgrade::RunSchemawright(Database::Version);
}
