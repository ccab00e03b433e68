/*
 * Runs a browser as a child process with a throwaway profile and drives its one page over the
 * DevTools protocol on a WebSocket. `start` has to finish before anything is asked of the page,
 * and `close` ends the process and deletes the profile. Every command goes through `call`, which
 * pairs answers with questions by number.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { CDPSession } from 'playwright-core';
import { WebSocket } from 'ws';
import { browserOptions } from '../test/browser/browser';

const STARTING_MS = 1500;

/**
 * A browser with one page, as a person has it. Playwright watches whatever its pages do, which costs them 0.2 s while they
 * load.
 */
export class PlainBrowser {
  private readonly profile = mkdtempSync(join(tmpdir(), 'quilvane-profile-'));
  /**
   * The index of an entry is the id of its command. Entries are never removed, as that would shift
   * the ids of those still waiting.
   */
  private readonly waiting: ((answer: never) => void)[] = [];
  private process: ChildProcess | null = null;
  private socket: WebSocket | null = null;
  /**
   * While this is undefined, JSON leaves `sessionId` out, and commands go to the browser itself
   * rather than to the page.
   */
  private page: string | undefined;

  async start(): Promise<void> {
    const { executablePath = '', args = [] } = browserOptions();
    const options = ['--headless', '--no-sandbox', '--remote-debugging-port=0', `--user-data-dir=${this.profile}`];
    this.process = spawn(executablePath, [...options, ...args, 'data:text/html,Hello'], { stdio: 'ignore' });
    const says = join(this.profile, 'DevToolsActivePort');
    // Until it has drawn something it is busy with itself.
    do await sleep(STARTING_MS);
    while (!existsSync(says));
    // With port 0 the browser picks a free port and writes it to this file, with the path of its
    // socket on the second line.
    const [port, path] = readFileSync(says, 'utf8').split('\n');
    this.socket = new WebSocket(`ws://127.0.0.1:${port}${path}`);
    this.socket.on('message', (text) => {
      // Events carry no id, so they find no one waiting and are dropped.
      const { id, result } = JSON.parse(String(text));
      this.waiting[id]?.(result as never);
    });
    await once(this.socket, 'open');
    const { targetInfos } = await this.call('Target.getTargets');
    const { targetId } = targetInfos.find(({ type }) => type === 'page')!;
    this.page = (await this.call('Target.attachToTarget', { targetId, flatten: true })).sessionId;
    await this.call('Page.enable');
  }

  readonly call: CDPSession['send'] = (method: string, params?: unknown) =>
    new Promise<never>((answer) => {
      const id = this.waiting.push(answer) - 1;
      this.socket?.send(JSON.stringify({ id, method, params, sessionId: this.page }));
    });

  async valueOf(expression: string): Promise<unknown> {
    return (await this.call('Runtime.evaluate', { expression, returnByValue: true })).result.value;
  }

  async close(): Promise<void> {
    // Listens before asking the browser to close, so that a quick exit is not missed.
    const ended = once(this.process!, 'exit');
    // A kill would leave its helpers, which still write into the profile.
    void this.call('Browser.close');
    await ended;
    // Only after the exit, as a running browser would still be using these files.
    rmSync(this.profile, { recursive: true, force: true, maxRetries: 5 });
  }
}
