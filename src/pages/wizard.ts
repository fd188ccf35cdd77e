// The set-up window's composition root.
import { connectWindowDrag } from "../desktop/page/window-drag";
import { applyAccentPalette } from "../looks/page/theme";
import { fetchUpdateStatus, onUpdateStatusChanged } from "../system/page/update-check";
import { startWizard } from "../wizard/page/wizard-page";

connectWindowDrag();
void startWizard({ applyAccent: applyAccentPalette, fetchUpdateStatus, onUpdateStatusChanged });
