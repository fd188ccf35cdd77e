// Pieces that the page calls and that are not built yet. Whoever builds one hands the real functions to
// `connectFeatures` in the composition root, and deletes it here.
import type { Features } from "./features";

export const NOT_BUILT_YET: Pick<Features, "packs"> = {
  packs: {
    syncPackDesign: async () => {},
    activePackKey: () => null,
    readPackConfig: () => null,
  },
};
