/*
 * Turns test lines into an Access database with the tables and columns of either program, and
 * returns the path of the temporary file. One pass over the lines collects families, members and
 * policies, numbered from 1 in order of appearance; the chosen program then decides under which
 * names the same rows are written.
 */
#pragma once
#include "import/sources/MdbFile.h"
#include "import/sources/OtherProgram.h"
#include "platform/system/Files.h"
#include "support/DataFile.h"
#include "support/MdbWriter.h"

// The same book as one of the two other programs keeps it. Each address is a family, named after its first holder.
inline QString WriteOtherProgram(importing::OtherProgram program, const std::vector<DataLine>& lines, const QString& password = {})
{
    MdbWriter::Rows families, members, details, policies;
    QStringList addresses, holders;
    for (const DataLine& line : lines) {
        if (!addresses.contains(line.add1)) {
            addresses << line.add1;
            families.push_back(
                {int(addresses.size()), line.holder, "", line.add1, line.add2, line.add3, line.pin, "2550 1234", "", "", "9822012345, 98220 54321"});
        }
        const int family = int(addresses.indexOf(line.add1)) + 1;
        // Holders are told apart by name alone and numbered through the whole book, not afresh in
        // each family.
        if (!holders.contains(line.holder)) {
            holders << line.holder;
            members.push_back({family, int(holders.size()), line.holder, line.birth, "F"});
            // Height and wedding day stay apart from the member because Magic has a second client
            // table for them. Both rows begin with the same two keys.
            details.push_back({family, int(holders.size()), 172.5, QDate(2005, 12, 1)});
        }
        const QHash<int, QString> modes{{12, "Yearly"}, {6, "Half-Yearly"}, {3, "Quaterly"}, {1, "SSS"}, {0, "Single"}};
        // Cells go by position, so their order has to suit the column lists of both programs
        // below. A single premium, with 0 months, has a paying term of 1.
        policies.push_back({line.policyNo, line.plan, line.term, line.modeMonths ? line.term : 1, line.commencement, modes[line.modeMonths],
                            double(line.sumAssured), line.paise / 100.0, "", line.fup, "", line.nominee, 1.0, line.agency, family,
                            int(holders.indexOf(line.holder)) + 1});
    }
    MdbWriter writer;
    const auto add = [&](const QString& table, const QString& columns, const MdbWriter::Rows& rows) { writer.Add(table, columns.split(' '), rows); };
    if (program == importing::OtherProgram::Magic) {
        add("Agmast", "AgencyCd ActualCode", {{"0123A", "0123A"}});
        add("Family", "FamilyCode HeadName Desig RAdd1 RAdd2 RAdd3 RPin RTel CTel FaxNo PagerMobile", families);
        add("Client1", "FamilyCode PersCode Name DobR Sex", members);
        add("Client2", "FamilyCode PersCode Height MarDt", details);
        add("Policies", "PolicyNo Plan Term PremTerm ComDate Payment Sum Premium Status FUPDate BranchNo Nominee DAB AgencyCd FamilyCode PersCode",
            policies);
    } else {
        // Here one table holds both halves of a client: mid(2) drops the repeated keys, and 5
        // cells plus 2 fill the 7 columns.
        for (size_t i = 0; i < members.size(); ++i) members[i] << details[i].mid(2);
        add("M_Agn", "Agent_Code", {{"0123A"}});
        // This program has no column for the pin, which lands in Resid_Address4.
        add("M_Grp",
            "Group_Code Group_Head Designation Resid_Address1 Resid_Address2 Resid_Address3 Resid_Address4 Resid_Tele Office_Tele FaxNo Mobile",
            families);
        add("M_Clnt", "Group_Code Customer_Code Customer_Name Date_Of_Birth Sex Height Marriage_Date", members);
        add("T_Policy",
            "Policy_No Plan Term PPT Commen_Dt Mode Sum_Proposed Prem_Amount Policy_Status F_U_P Branch_Code Nominee_Name dblDABAmount Agent_Code "
            "Group_Code Customer_Code",
            policies);
    }
    QByteArray bytes = writer.Finish(password);
    importing::MdbFile::ToggleHeaderMask(bytes);
    const QString file = CreateTempFile("mdb");
    ReplaceFile(file, bytes);
    return file;
}
