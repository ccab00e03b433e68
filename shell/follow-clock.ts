import type { StationServices } from '../engine/station';
import { detached } from '../foundation/detached';
import { setTimeOfDay } from '../foundation/time/timing';
import type { Attachment } from '../seam/attach';

const ASK_AGAIN_MS = 60_000;

/**
 * Has this window tell the time as its station does. They may stand on two computers, and either clock may be put right
 * meanwhile.
 */
export async function followClock({
  services: { facts },
  link,
}: Attachment<{ readonly facts: Pick<StationServices['facts'], 'now'> }>): Promise<void> {
  const ask = async () => setTimeOfDay(await facts.now());
  const askAgain = () => {
    if (link.get().kind === 'attached') detached('window.clock', ask());
  };
  link.subscribe(askAgain);
  setInterval(askAgain, ASK_AGAIN_MS);
  // Where the station went in this very moment, the next attachment asks again.
  await ask().catch(() => undefined);
}
