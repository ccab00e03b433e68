import { appFacts } from '../native/app-facts';
import type { ListeningPlan } from './features/cloud';
import type { Holdings } from './holdings';

const IN_FRONT: ListeningPlan = { refreshMs: 60_000, lifeSeconds: 120 };
const BEHIND: ListeningPlan = { refreshMs: 600_000, lifeSeconds: 900 };

/** Tells the back-end whether this device hears by itself. While it does, its messages needn't be pushed to it. */
export async function reportListening({ missedMessages, front, config }: Holdings, isLive: boolean): Promise<void> {
  const inFront = front.isInFront();
  const hears = isLive && (inFront || hearsBehind(config.backgroundRunning));
  await missedMessages?.setListening(hears, inFront ? IN_FRONT : BEHIND);
}

/** Phones stop an app behind the screen, unless one of them was asked to let it run. */
function hearsBehind(backgroundRunning: boolean): boolean {
  if (appFacts.platform === 'ios') return false;
  return appFacts.platform !== 'android' || backgroundRunning;
}
