// Makes these messages known wherever the wire format is linked.
#include "common/messages/tables.h"

ANNOUNCE(CG_Load_Csv_Rqst)
ANNOUNCE(GC_Load_Csv_Rspd)
