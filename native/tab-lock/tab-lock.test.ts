/*
 * Plays several tabs in one process, each a `PageTabLock` on a shared fake browser. Requests for
 * the lock stand in one line, whose head holds it, and a message reaches the other tabs before
 * `postMessage` returns. Fake timers step past the waits.
 */
import { expect, test, vi } from 'vitest';
import { PageTabLock } from './page-tab-lock';

/** A browser whose tabs share one lock and hear each other. */
class Browser {
  /**
   * The first place is the holder's. A place is granted when it becomes the first, either on
   * joining an empty line or after a reload.
   */
  private readonly line: { readonly page: object; readonly grant: () => unknown }[] = [];
  private readonly pages: { onmessage: ((event: MessageEvent) => void) | null }[] = [];

  openTab(onReload: () => void): PageTabLock {
    const page = { onmessage: null as ((event: MessageEvent) => void) | null };
    this.pages.push(page);
    const request = async (_: string, { signal }: LockOptions, grant: () => unknown) => {
      const place = { page, grant };
      // Only a waiting tab aborts its place, when it hears that another wants the lock; it then
      // asks again and so joins the end of the line.
      signal?.addEventListener('abort', () => this.line.splice(this.line.indexOf(place), 1));
      this.line.push(place);
      if (this.line.length === 1) grant();
    };
    return new PageTabLock({
      locks: { request: request as LockManager['request'] },
      openChannel: () =>
        Object.assign(page, {
          postMessage: (data: unknown) => {
            for (const other of this.pages) if (other !== page) other.onmessage?.({ data } as MessageEvent);
          },
        }),
      // The page that reloads is the holder, so its place is the first. The next tab is granted
      // the lock before `onReload` runs, which is why 'second goes on' comes before 'reloaded' in
      // the log.
      reload: () => {
        this.line.splice(0, 1);
        this.line[0]?.grant();
        onReload();
      },
    });
  }
}

test('one tab has the database, and another takes it over once everything is written', async () => {
  vi.useFakeTimers();
  const browser = new Browser();
  const log: string[] = [];
  const first = browser.openTab(() => log.push('reloaded'));
  await first.hold(async () => void log.push('written'));
  const second = browser.openTab(() => {});
  // Not awaited yet: it resolves only when the first tab has let go.
  const held = second.hold(async () => {});
  second.whenHeld(() => log.push('second goes on'));
  expect([first.state, second.state]).toEqual(['held', 'waiting']);
  vi.advanceTimersByTime(1000);
  expect(second.state).toBe('elsewhere');

  const taking = second.takeOver();
  // The first tab has the message already, but it waits for its `onLost` before it reloads, so the
  // second is still taking over.
  expect(second.state).toBe('taking');
  await taking;
  await held;
  expect([first.state, second.state]).toEqual(['elsewhere', 'held']);
  expect(log).toEqual(['written', 'second goes on', 'reloaded']);
  vi.useRealTimers();
});

test('of several tabs that wait, the one in which the user asks for the database gets it', async () => {
  vi.useFakeTimers();
  const browser = new Browser();
  const [first, second, third] = [browser.openTab(() => {}), browser.openTab(() => {}), browser.openTab(() => {})];
  for (const tab of [first, second, third]) void tab.hold(async () => {});
  vi.advanceTimersByTime(1000);
  // The message makes the second tab ask anew, so the line goes from first, second, third to
  // first, third, second before the first one reloads.
  await third.takeOver();
  expect([second.state, third.state]).toEqual(['elsewhere', 'held']);
  vi.useRealTimers();
});

test('says so when the other tab does not answer', async () => {
  vi.useFakeTimers();
  const browser = new Browser();
  // An `onLost` that never resolves keeps this tab from reloading, and so from handing on the
  // lock.
  await browser.openTab(() => {}).hold(() => new Promise(() => {}));
  const second = browser.openTab(() => {});
  void second.hold(async () => {});
  vi.advanceTimersByTime(1000);
  void second.takeOver();
  vi.advanceTimersByTime(8000);
  expect(second.state).toBe('stuck');
  vi.useRealTimers();
});
