import type { IssTleState } from '../../features/iss/orbit-service';
import { Published, type Snapshot } from '../../seam/service';

/** Keeps the orbit of the space station. */
export interface IssFeature {
  readonly orbit: Snapshot<Pick<IssTleState, 'tle'>>;
  /** Loads the kept elements once and fetches newer ones when it is time. */
  ensureIssTle(now: number): void;
}

export const NO_ISS: IssFeature = { orbit: new Published({ tle: null }), ensureIssTle() {} };
