// Makes these messages known wherever the wire format is linked.
#include "common/messages/notices.h"
