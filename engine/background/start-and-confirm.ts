export const START_TRIES = 3;

/** A service as whoever starts it sees it. */
interface StartableService {
  /** Answers what went wrong, or null. */
  start(): Promise<string | null>;
  /** It can say whether its start has got everything. */
  readonly confirms: boolean;
  isRunning(): boolean;
  isLocating(): boolean;
  lastError(): string | null;
}

/** At most one of them is set. */
export interface ServiceStartResult {
  /** Why the service doesn't run. */
  readonly problem: string | null;
  /** Why it runs without the GPS that was asked for. */
  readonly gpsRefused: string | null;
}

const COMPLETE: ServiceStartResult = { problem: null, gpsRefused: null };

/** Android lets a service start and stops it a moment later, so it is looked at afterwards and started again if need be. */
export async function startAndConfirm(
  service: StartableService,
  wantsLocation: boolean,
  log: (line: string) => void,
  tries: number = START_TRIES,
): Promise<ServiceStartResult> {
  let result = COMPLETE;
  for (let attempt = 1; attempt <= tries; attempt++) {
    const problem = await service.start();
    if (!service.confirms) return { problem, gpsRefused: null };
    result = problem === null ? check(service, wantsLocation) : { problem, gpsRefused: null };
    const count = `try ${attempt} of ${tries}`;
    if (result.problem !== null) {
      log(`background service did not come up: ${result.problem} (${count})`);
    } else if (result.gpsRefused !== null) {
      log(`background service is up without the GPS: ${result.gpsRefused} (${count})`);
    } else {
      if (attempt > 1) log(`background service came up on ${count}`);
      const missing = service.lastError();
      if (missing !== null) log(`background service is up without all it asked for: ${missing}`);
      return result;
    }
  }
  return result;
}

function check(service: StartableService, wantsLocation: boolean): ServiceStartResult {
  if (!service.isRunning()) {
    return { problem: service.lastError() ?? 'Android stopped it as it started', gpsRefused: null };
  }
  if (wantsLocation && !service.isLocating()) {
    return { problem: null, gpsRefused: service.lastError() ?? 'Android did not let it hold the GPS' };
  }
  return COMPLETE;
}
