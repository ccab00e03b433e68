import type { ListeningPlan } from '../features/cloud';
import type { Holdings } from '../holdings';

const LISTENING_IN_FRONT: ListeningPlan = { refreshMs: 60_000, lifeSeconds: 120 };
const LISTENING_BEHIND: ListeningPlan = { refreshMs: 600_000, lifeSeconds: 900 };

/** Tells the back-end whether this device hears by itself. While it does, its messages needn't be pushed to it. */
export async function reportListening(engine: Holdings, isLive: boolean): Promise<void> {
  const plan = engine.front.isBehind() ? LISTENING_BEHIND : LISTENING_IN_FRONT;
  await engine.missedMessages?.setListening(isListening(engine, isLive), plan);
}

/** Links that are live are of no use to an app that stands still behind others. */
function isListening({ front, background, config }: Holdings, isLive: boolean): boolean {
  if (!isLive) return false;
  return (
    !front.isBehind() ||
    front.workBehind !== 'stops' ||
    (background.isBackgroundLinkAvailable && config.backgroundRunning)
  );
}
