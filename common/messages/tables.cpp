/*
 * Registers the design-table request and its reply, whose fields tables.h defines.
 */
#include "common/messages/tables.h"

REGISTER_MESSAGE(CG_Load_Csv_Rqst)
REGISTER_MESSAGE(GC_Load_Csv_Rspd)
