#pragma once

// Everything that windows are made of.
#include "engine/toolkit/button.h"
#include "engine/toolkit/component.h"
#include "engine/toolkit/controller.h"
#include "engine/toolkit/graph.h"
#include "engine/toolkit/group.h"
#include "engine/toolkit/image.h"
#include "engine/toolkit/input_field.h"
#include "engine/toolkit/list.h"
#include "engine/toolkit/loader.h"
#include "engine/toolkit/package.h"
#include "engine/toolkit/progress_bar.h"
#include "engine/toolkit/root.h"
#include "engine/toolkit/scroll_pane.h"
#include "engine/toolkit/text_field.h"
#include "engine/toolkit/transition.h"
#include "engine/toolkit/window.h"
