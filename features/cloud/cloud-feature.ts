import type { CloudFeature } from '../../engine/features/cloud';

/** What stands of the feature so far. Once nothing is missing, `CLOUD` is made of it and joins the station. */
export const CLOUD_PARTS = {} satisfies Partial<CloudFeature>;
