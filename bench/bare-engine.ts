import { NO_BACKGROUND_LINK } from '../engine/background/api';
import { Engine } from '../engine/engine';
import type { EngineSurroundings } from '../engine/holdings';
import { NO_NOTIFICATIONS } from '../engine/notifications/api';
import { systemTiming } from '../foundation/time/timing';
import { appFront } from '../native/app-front';
import { NO_FEATURES } from '../test/no-features';

/** An engine with nothing around it, and without links unless it is given a way to build them. */
export function bareEngine(given: Partial<EngineSurroundings>): Engine {
  return new Engine({
    timing: systemTiming,
    random: Math.random,
    features: NO_FEATURES,
    notifications: NO_NOTIFICATIONS,
    background: NO_BACKGROUND_LINK,
    front: appFront,
    windowless: false,
    startAgain: async () => {},
    buildLink: () => null,
    ...given,
  });
}
