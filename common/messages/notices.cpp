#include "common/messages/notices.h"
