import type { ExperimentDefinition } from './experiment-arms';

/**
 * The experiments that this version takes part in. Windows of the desktop host show the control arm of each: enrolling
 * belongs to the station, which alone knows what the user decided.
 */
export const EXPERIMENTS: readonly ExperimentDefinition[] = [];
