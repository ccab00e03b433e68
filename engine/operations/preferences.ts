import type { ThreadKind } from '../../storage';
import type { Holdings } from '../holdings';
import type { PreferencesModule } from '../modules';
import { saveFilterPrefs, type ViewFilter, withChannels } from '../view-filter';

/** What the operator wants to see, and whatever else screens keep at the station. */
export class Preferences implements PreferencesModule {
  private readonly engine: Holdings;

  constructor(engine: Holdings) {
    this.engine = engine;
  }

  start(): void {
    this.engine.follow(
      ({ viewFilter, config }) => [viewFilter, config.channels],
      () => this.forgetGoneChannels(),
    );
  }

  async setViewFilter(viewFilter: ViewFilter): Promise<void> {
    this.engine.publish({ viewFilter });
    await this.save();
  }

  async setThreadKinds(threadKinds: ReadonlySet<ThreadKind>): Promise<void> {
    this.engine.publish({ threadKinds });
    await this.save();
  }

  async readStoredJson<T>(key: string, fallback: T): Promise<T> {
    return (await this.engine.store.settings.getJson(key, fallback)) ?? fallback;
  }

  async writeStoredJson(key: string, value: unknown): Promise<void> {
    await this.engine.store.settings.setJson(key, value, this.engine.now());
  }

  private forgetGoneChannels(): undefined {
    const { viewFilter, config } = this.engine.state.get();
    if (viewFilter.channels === null) return;
    const configured = config.channels.map(({ id }) => id);
    const kept = withChannels(viewFilter, viewFilter.channels, configured);
    if (kept.channels?.length !== viewFilter.channels.length) void this.setViewFilter(kept);
  }

  /** What couldn't be saved holds until the next start. */
  private async save(): Promise<void> {
    const { store, state } = this.engine;
    const { viewFilter, threadKinds } = state.get();
    const prefs = { viewFilter, threadKinds: [...threadKinds] };
    await saveFilterPrefs(store.settings, prefs, this.engine.now()).catch(() => undefined);
  }
}
