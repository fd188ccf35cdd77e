// The main window's composition root: connects the features with the frame and starts the page.
import { connectFeatures } from "../frame/page/features";

connectFeatures({});
