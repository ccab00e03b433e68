import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Page } from 'playwright-core';
import { type AppConfig, DEFAULT_CONFIG } from '../../config/app-config';
import { saveConfig } from '../../config/load-config';
import { WHATS_NEW } from '../../features/whats-new/entries';
import { AprsStore } from '../../storage';

/** The desktop host as people start it, in a process and with a data directory of its own. */
export class DesktopHost {
  readonly data = mkdtempSync(join(tmpdir(), 'quilvane-host-'));
  private readonly command: readonly string[];
  private process: ChildProcess | null = null;
  private port = 0;
  /** The address that lets a browser in. */
  address = '';

  constructor(command: readonly string[] = [process.execPath, 'scripts/host.mjs']) {
    this.command = command;
  }

  /** Spares the station its first run, and the news since: it starts with these settings, and what `fill` has stored. */
  async configure(settings: Partial<AppConfig>, fill?: (store: AprsStore) => Promise<void>): Promise<void> {
    process.env.QUILVANE_DATA = this.data;
    const { openDatabase } = await import('../../storage/database');
    const store = new AprsStore(await openDatabase(), { identities: [] });
    await store.open();
    await saveConfig(store.settings, { ...DEFAULT_CONFIG, onboardingCompleted: true, ...settings });
    await fill?.(store);
    await store.close();
    const { whatsNewService } = await import('../../features/whats-new/seen-entries');
    await whatsNewService.markSeen(WHATS_NEW.map(({ id }) => id));
  }

  /** Started again, it has the port that it had before. */
  async start(environment: Readonly<Record<string, string>> = {}): Promise<void> {
    const [program = '', ...args] = this.command;
    const options = ['--port', String(this.port), '--data', this.data, '--no-open'];
    const started = spawn(program, [...args, ...options], {
      stdio: ['ignore', 'pipe', 'inherit'],
      env: {
        ...process.env,
        NODE_OPTIONS: '--import ./test/browser/towards-fake-server.mjs',
        ...environment,
      },
    });
    this.process = started;
    for await (const line of createInterface(started.stdout)) {
      const [address] = /http:\S+/.exec(line) ?? [];
      if (!address) continue;
      this.address = address;
      this.port = Number(new URL(address).port);
      started.stdout.resume();
      return;
    }
    throw new Error('The host ended before it had said where its page is');
  }

  /** Leads a page anywhere at once, where the printed address leads to the first screen. */
  async open(page: Page, path: string): Promise<void> {
    await page.request.get(this.address);
    await page.goto(new URL(path, this.address).href);
  }

  /** Ends the process as a power cut would. */
  async kill(): Promise<void> {
    if (!this.process || this.process.exitCode !== null || this.process.signalCode !== null) return;
    const ended = once(this.process, 'exit');
    this.process.kill('SIGKILL');
    await ended;
  }

  /** Stops it as Ctrl-C does, forgets its data, and answers its exit code. */
  async stop(): Promise<number | null> {
    let code: number | null = null;
    if (this.process && this.process.exitCode === null && this.process.signalCode === null) {
      const ended = once(this.process, 'exit');
      this.process.kill('SIGINT');
      [code] = await ended;
    }
    rmSync(this.data, { recursive: true, force: true });
    return code;
  }
}
