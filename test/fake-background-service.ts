import type { BackgroundFix, BackgroundLinkEvents, BackgroundLinkModule } from '../native/background-link/api';

/** A phone's background service, as Android would run it: it may refuse to start, or run without the GPS. */
export class FakeBackgroundService implements BackgroundLinkModule {
  /** The notices with which it was started, each with what it was to hold. */
  readonly starts: string[] = [];
  /** How the next starts end; one that isn't listed here gets everything. */
  readonly refusals: ('start' | 'gps' | null)[] = [];
  readonly holds: boolean[] = [];
  running = false;
  private locating = false;
  private error: string | null = null;
  private readonly listeners = new Map<string, Set<(event: never) => void>>();

  isRunning = () => this.running;
  isLocating = () => this.locating;
  lastStartError = () => this.error;

  async start(title: string, _body: string, location: boolean, ...[, , microphone]: [number, number, boolean]) {
    const held = [...(location ? ['gps'] : []), ...(microphone ? ['microphone'] : [])];
    this.starts.push([title, ...held].join(' + '));
    const refused = this.refusals.shift() ?? null;
    this.running = refused !== 'start';
    this.locating = location && refused === null;
    this.error = refused === null ? null : `no ${refused} while behind`;
  }

  async stop(): Promise<void> {
    this.running = false;
    this.locating = false;
  }

  addListener<Name extends keyof BackgroundLinkEvents & string>(
    name: Name,
    listener: (event: BackgroundLinkEvents[Name]) => void,
  ) {
    const listeners = this.listeners.get(name) ?? new Set();
    this.listeners.set(name, listeners.add(listener));
    return { remove: () => listeners.delete(listener) };
  }

  beat(): void {
    this.tell('onTick', {});
  }

  locate(fix: BackgroundFix): void {
    this.tell('onLocation', fix);
  }

  holdEngineTimers(hold: boolean): void {
    this.holds.push(hold);
  }

  isIgnoringBatteryOptimizations(): boolean {
    return false;
  }

  async requestIgnoreBatteryOptimizations(): Promise<void> {}

  private tell(name: string, event: unknown): void {
    for (const listener of this.listeners.get(name) ?? []) listener(event as never);
  }
}
