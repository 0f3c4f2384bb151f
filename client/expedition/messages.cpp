// Makes these messages known wherever the wire format is linked.
#include "client/expedition/messages.h"
