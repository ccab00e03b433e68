import type { TimerHandle, Timing } from '../../foundation/time/timing';
import type { NamedRequest } from './back-end';

const DESKTOP_SCHEDULE_TICK_MS = 30_000;
/** A reminder that comes later than this, after the computer slept, says nothing any more. */
const DESKTOP_SCHEDULE_GRACE_MS = 300_000;

export type TimedRequest = NamedRequest & { readonly at: number };

interface DesktopScheduleDeps {
  readonly timing: Timing;
  readonly show: (request: TimedRequest) => Promise<unknown>;
  readonly onDropped?: (request: TimedRequest, latenessMs: number) => void;
}

/** Keeps reminders where the system can't. They last as long as the app runs. */
interface DesktopSchedule {
  add(request: TimedRequest): void;
  cancel(identifier: string): void;
  list(): readonly TimedRequest[];
}

export function createDesktopSchedule({ timing, show, onDropped }: DesktopScheduleDeps): DesktopSchedule {
  const requests = new Map<string, TimedRequest>();
  let timer: TimerHandle | null = null;

  const keepTicking = () => {
    if (requests.size > 0) {
      timer ??= timing.setTimeout(() => {
        timer = null;
        tick();
      }, DESKTOP_SCHEDULE_TICK_MS);
    } else if (timer !== null) {
      timing.clearTimeout(timer);
      timer = null;
    }
  };
  const tick = () => {
    const now = timing.now();
    for (const request of [...requests.values()]) {
      const lateness = now - request.at;
      if (lateness < 0) continue;
      requests.delete(request.identifier);
      if (lateness > DESKTOP_SCHEDULE_GRACE_MS) onDropped?.(request, lateness);
      else void show(request).catch(() => undefined);
    }
    keepTicking();
  };
  return {
    add(request) {
      requests.set(request.identifier, request);
      if (request.at <= timing.now()) tick();
      else keepTicking();
    },
    cancel(identifier) {
      requests.delete(identifier);
      keepTicking();
    },
    list() {
      // Whoever asks is about to make a new plan, which leaves out what is due by now.
      tick();
      return [...requests.values()];
    },
  };
}
