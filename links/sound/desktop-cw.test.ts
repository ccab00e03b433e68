import { beforeEach, expect, test, vi } from 'vitest';
import type { EventHandler } from '../../foundation/desktop';

const invoke = vi.fn(async (_command: string, _args?: object): Promise<unknown> => 'sound-card');
const handlers = new Map<string, Set<EventHandler>>();
let bridge: typeof import('./desktop-cw');

beforeEach(async () => {
  vi.stubGlobal('__APRS_DESKTOP__', { os: 'linux', cw: true });
  vi.stubGlobal('__APRS_BRIDGE__', {
    invoke,
    async listen(event: string, handler: EventHandler) {
      const set = handlers.get(event) ?? new Set();
      handlers.set(event, set.add(handler));
      return () => set.delete(handler);
    },
  });
  // The bridge keeps its last answers in module variables, so each test imports a fresh copy.
  vi.resetModules();
  invoke.mockClear();
  bridge = await import('./desktop-cw');
});

test('figures are those of the last answer, and asked for once at a time', async () => {
  await bridge.startDesktopCw({ minHz: 600, maxHz: 800 });
  invoke.mockClear();
  invoke.mockResolvedValueOnce({ level: 0.2 });
  // This read answers what the start stored and sends the one query; the next read finds it still
  // under way.
  expect(bridge.desktopCwStats()).toMatchObject({ listening: true, source: 'sound-card', markMsAgo: -1 });
  expect(bridge.desktopCwStats().level).toBe(0);
  expect(invoke).toHaveBeenCalledOnce();
  // The answer is laid over the idle figures, so `listening` falls back to false.
  await vi.waitFor(() => expect(bridge.desktopCwStats()).toMatchObject({ level: 0.2, listening: false, source: '' }));
});

test('a text is on its way until the host tells how it ended', async () => {
  const sendFinished = vi.fn();
  const end = bridge.subscribeDesktopCw({ sendFinished });
  await bridge.sendDesktopCw({ text: 'K', wpm: 20, spacingWpm: 0, pitchHz: 700, hold: false });
  const options = { holdLevel: 0, channel: null, outputId: '', outputName: '' };
  expect(invoke).toHaveBeenCalledWith('cw_send', { options: expect.objectContaining(options) });
  invoke.mockRejectedValue(new Error('busy'));
  expect(bridge.isSendingDesktopCw()).toBe(true);
  for (const handler of handlers.get('cw-send-finished')!) handler({ result: 'sent' });
  expect([bridge.isSendingDesktopCw(), sendFinished.mock.calls]).toEqual([false, [[{ result: 'sent' }]]]);
  end();
  // The first call emptied the list of endings, so a second one does nothing.
  end();
  await vi.waitFor(() => expect(handlers.get('cw-send-finished')!.size).toBe(0));
});
