// The set-up window's composition root.

import { connectWindowDrag } from "../desktop/page/window-drag";
import { keepFocus } from "../frame/page/focus-keeper";
import { wireDropDowns } from "../frame/page/menus/drop-down";
import { initEllipsisTooltips } from "../frame/page/tooltip";
import { applyAccentPalette } from "../looks/page/theme";
import { fetchUpdateStatus, onUpdateStatusChanged } from "../system/page/update-check";
import { startWizard } from "../wizard/page/wizard-page";

connectWindowDrag();
keepFocus();
initEllipsisTooltips();
wireDropDowns();
// The palette and update functions are passed in as arguments, so the wizard's dependencies on
// them are joined here. The window's own behaviour is wired first, and nothing waits for the
// wizard to end.
void startWizard({ applyAccent: applyAccentPalette, fetchUpdateStatus, onUpdateStatusChanged });
