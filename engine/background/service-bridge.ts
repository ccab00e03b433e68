import { asError } from '../../foundation/as-error';
import { TaskQueue } from '../../foundation/task-queue';
import type { BackgroundLinkModule } from '../../native/background-link/api';

/** What one start asks of the service. */
export interface BackgroundLinkOptions {
  readonly title: string;
  readonly body: string;
  readonly location: boolean;
  readonly locationIntervalMs: number;
  readonly locationMinDistanceM: number;
  readonly microphone: boolean;
}

/** The way to the phone's service, whatever the one of this build can do. */
export class ServiceBridge {
  private readonly module: BackgroundLinkModule;
  private readonly calls = new TaskQueue();
  private readonly timerHolders = new Set<string>();

  constructor(module: BackgroundLinkModule) {
    this.module = module;
  }

  get canHoldGps(): boolean {
    return this.module.isLocating !== undefined;
  }

  get confirms(): boolean {
    return this.module.lastStartError !== undefined;
  }

  /** Answers what went wrong, or null. */
  start(options: BackgroundLinkOptions): Promise<string | null> {
    const { title, body, location, locationIntervalMs, locationMinDistanceM, microphone } = options;
    return this.calls.run(async () => {
      try {
        await this.module.start(title, body, location, locationIntervalMs, locationMinDistanceM, microphone);
        return null;
      } catch (error) {
        return asError(error).message;
      }
    });
  }

  /** A service that doesn't stop runs on, and the next start finds it. */
  stop(): Promise<void> {
    return this.calls.run(() => this.module.stop()).catch(() => undefined);
  }

  isRunning(): boolean {
    return this.module.isRunning();
  }

  isLocating(): boolean {
    return this.module.isLocating?.() ?? false;
  }

  lastError(): string | null {
    return this.module.lastStartError?.() ?? null;
  }

  holdEngineTimers(hold: boolean, holder: string): void {
    const wereHeld = this.timerHolders.size > 0;
    if (hold) this.timerHolders.add(holder);
    else this.timerHolders.delete(holder);
    const areHeld = this.timerHolders.size > 0;
    if (areHeld !== wereHeld) this.module.holdEngineTimers?.(areHeld);
  }
}
