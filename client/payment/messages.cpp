// Makes these messages known wherever the wire format is linked.
#include "client/payment/messages.h"
