import { type StationFactsService, stationFacts } from './station-facts';

/** The station's services, as its screens hold them. A new service is a line here and one in `startStation`. */
export interface StationServices {
  readonly facts: StationFactsService;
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
  const facts = stationFacts(machine);
  return {
    servicesFor: () => ({ facts }),
    async stop() {},
  };
}
