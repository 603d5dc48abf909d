#include "platform/host/rx.h"
