import { build } from 'esbuild';
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { invoke, listen } from '../foundation/desktop';
import { FOR_NODE } from '../scripts/build.mjs';
import { lendHostCommands } from '../test/host-bridge';
import { type CommandGroup, forStation } from './command';
import { inOwnProcess } from './own-process';

const PROGRAM = 'build/tests/own-process.mjs';

const DRIVER = `
import { serveCommands } from './host/own-process';
serveCommands((emit) => ({
  commands: {
    measure: { run: (args) => (emit('measured', args.integer('volts', 0, 9)), { volts: args.value('volts') }) },
    fall: { run: () => process.kill(process.pid, 'SIGKILL') },
    identify: { run: () => process.pid },
    wait: { run: () => new Promise(() => {}) },
    hang: { run: () => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0) },
  },
}));`;

const broken = vi.fn();
let takeBack: () => Promise<void>;

beforeAll(() => build({ ...FOR_NODE, stdin: { contents: DRIVER, resolveDir: '.' }, outfile: PROGRAM }));
beforeEach(() => {
  broken.mockClear();
  const run = forStation(() => expect.unreachable());
  const group: CommandGroup = { commands: { measure: run, identify: run, wait: run, fall: run, hang: run } };
  takeBack = lendHostCommands((emit) => inOwnProcess(group, { program: PROGRAM, emit, broken, brokenOff: 'It fell.' }));
});
afterEach(() => takeBack());

test('a driver that falls starts anew, rests when it falls again at once, and the station goes on', async () => {
  const measured: unknown[] = [];
  await listen('measured', (volts) => measured.push(volts));

  expect(await invoke('measure', { volts: 5 })).toEqual({ volts: 5 });
  await expect(invoke('measure', { volts: 12 })).rejects.toThrow('"volts" is 12, expected a whole number from 0 to 9');
  const ends = ['wait', 'fall'].map((command) => expect(invoke(command)).rejects.toThrow('It fell.'));
  await Promise.all(ends);
  expect(broken).toHaveBeenCalledOnce();
  expect(await invoke('measure', { volts: 1 })).toEqual({ volts: 1 });
  expect(measured).toEqual([5, 1]);

  await expect(invoke('fall')).rejects.toThrow('It fell.');
  await expect(invoke('measure', { volts: 1 })).rejects.toThrow('It fell.');
  expect(broken).toHaveBeenCalledTimes(2);
});

test('a driver that hangs is ended, and starts anew, and does not outlive the station', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  expect(await invoke('measure', { volts: 5 })).toEqual({ volts: 5 });
  const ended = expect(invoke('hang')).rejects.toThrow('It fell.');
  vi.advanceTimersByTime(30_000);
  expect(broken).not.toHaveBeenCalled();
  vi.advanceTimersByTime(10_000);
  await ended;

  const pid = Number(await invoke('identify'));
  void invoke('hang');
  const stopping = takeBack();
  await vi.advanceTimersByTimeAsync(4000);
  await stopping;
  await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow('ESRCH'));
});
