import { startFeatureFlagChecks } from '../foundation/feature-flags';
import { beginReporting, startReporting } from '../foundation/reporting';
import { loadMailImage } from '../messaging/mail-images';
import { type SharedServices, sharedServices } from './shared-services';
import { type StationFactsService, stationFacts } from './station-facts';

/** The station's services, as its screens hold them. A new service is a line here and one in `startStation`. */
export interface StationServices extends SharedServices {
  readonly facts: StationFactsService;
  readonly mailImages: {
    /** Answers the address of a picture that came with app mail, fetched if need be. */
    load(blob: string): Promise<string>;
  };
}

/** The one station of a runtime: the desktop host's process, a page alone, or a phone's script. */
export interface Station {
  /** The services for one window; the signal tells when it has gone. */
  servicesFor(gone: AbortSignal): StationServices;
  stop(): Promise<void>;
}

export interface StationOptions {
  /** What the machine is called, where the system tells. */
  readonly machine: string | null;
}

export async function startStation({ machine }: StationOptions): Promise<Station> {
  beginReporting();
  const ends = [startReporting(), startFeatureFlagChecks()];
  const facts = stationFacts(machine);
  return {
    servicesFor: (gone) => ({ ...sharedServices(gone), facts, mailImages: { load: loadMailImage } }),
    async stop() {
      for (const end of ends) end();
    },
  };
}
