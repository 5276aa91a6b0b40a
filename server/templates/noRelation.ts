import type { MergeRelation } from "../records/Template.ts";

/** A relation between templates that offers nothing yet. */
export const noRelation: MergeRelation = {
  action: 0,
  createRemote: false,
  mapAllKeys: false,
  map: [],
  rules: [],
  skipDefaultData: false,
};
