// The set-up window's composition root.

import { connectWindowDrag } from "../desktop/page/window-drag";
import { wireDropDowns } from "../frame/page/menus/drop-down";
import { applyAccentPalette } from "../looks/page/theme";
import { fetchUpdateStatus, onUpdateStatusChanged } from "../system/page/update-check";
import { startWizard } from "../wizard/page/wizard-page";

connectWindowDrag();
wireDropDowns();
void startWizard({ applyAccent: applyAccentPalette, fetchUpdateStatus, onUpdateStatusChanged });
