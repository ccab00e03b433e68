import type { ListeningPlan } from './features/cloud';
import type { Holdings } from './holdings';

const IN_FRONT: ListeningPlan = { refreshMs: 60_000, lifeSeconds: 120 };
const BEHIND: ListeningPlan = { refreshMs: 600_000, lifeSeconds: 900 };

/** Tells the back-end whether this device hears by itself. While it does, its messages needn't be pushed to it. */
export async function reportListening(engine: Holdings, isLive: boolean): Promise<void> {
  const { missedMessages, front, background, config } = engine;
  const inFront = !front.isBehind();
  const hearsBehind = front.workBehind !== 'stops' || (background.available && config.backgroundRunning);
  await missedMessages?.setListening(isLive && (inFront || hearsBehind), inFront ? IN_FRONT : BEHIND);
}
