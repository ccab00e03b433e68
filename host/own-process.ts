import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { asError } from '../foundation/as-error';
import { uptime } from '../foundation/time/uptime';
import { answered } from './answered';
import { Arguments, type CommandGroup, type EmitEvent, type HostCommand } from './command';

/** Falling twice in a row as soon as that, a process would do so again, and systems show their users each fall. */
const SHORT_LIFE_MS = 10_000;
const REST_MS = 10 * 60_000;
/** How often it is asked for a sign of life, and how many of these questions it may leave unanswered. */
const ASK_MS = 10_000;
const MOST_UNANSWERED = 3;
const LEAVES_WITHIN_MS = 4000;

/** Whatever else comes from the process is a sign of life, too. */
const ARE_YOU_THERE: Call = { id: 0, command: '', args: {} };

interface Call {
  readonly id: number;
  readonly command: string;
  readonly args: unknown;
}

type Told =
  | { readonly id: number; readonly result: unknown }
  | { readonly id: number; readonly error: string }
  | { readonly event: string; readonly payload: unknown };

interface OwnProcess {
  /** What runs there; it calls `serveCommands`. */
  readonly program: string;
  readonly emit: EmitEvent;
  /** What the user reads when the process has ended by itself. */
  readonly brokenOff: string;
  readonly broken: () => void;
}

/**
 * Runs the commands of a group in a process of their own, which starts with the first call. A fault in a driver, or a
 * system that ends whoever uses a device without leave, then costs the station one device and not its life. One that
 * hangs is ended, and told of like one that has fallen.
 */
export function inOwnProcess(group: CommandGroup, { program, emit, brokenOff, broken }: OwnProcess): CommandGroup {
  let child: ChildProcess | null = null;
  let shortLives = 0;
  let restsUntil = 0;
  let calls = 0;
  const waiting = new Map<number, { resolve(result: unknown): void; reject(error: Error): void }>();

  function start(): ChildProcess {
    const startedAt = uptime();
    const started = spawn(process.execPath, [program], {
      stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
      windowsHide: true,
    });
    let unanswered = 0;
    const asking = setInterval(() => {
      if (unanswered++ < MOST_UNANSWERED) started.send(ARE_YOU_THERE, () => {});
      else started.kill('SIGKILL');
    }, ASK_MS);
    started.on('message', (told: Told) => {
      unanswered = 0;
      if ('event' in told) return emit(told.event, told.payload);
      const call = waiting.get(told.id);
      waiting.delete(told.id);
      if ('error' in told) call?.reject(new Error(told.error));
      else call?.resolve(told.result);
    });
    const ended = () => {
      clearInterval(asking);
      if (child !== started) return;
      child = null;
      shortLives = uptime() - startedAt < SHORT_LIFE_MS ? shortLives + 1 : 0;
      if (shortLives > 1) restsUntil = uptime() + REST_MS;
      for (const { reject } of waiting.values()) reject(new Error(brokenOff));
      waiting.clear();
      broken();
    };
    return started.once('exit', ended).once('error', ended);
  }

  const call = (command: string, args: Arguments) =>
    new Promise((resolve, reject) => {
      if (uptime() < restsUntil) throw new Error(brokenOff);
      child ??= start();
      const id = ++calls;
      waiting.set(id, { resolve, reject });
      // A process that has just ended is told of by its end; without somebody to take the error, the station would end too.
      child.send({ id, command, args: args.all } satisfies Call, () => {});
    });

  const elsewhere = ([name, { forWindows }]: readonly [string, HostCommand]) =>
    [name, { forWindows, run: (args: Arguments) => call(name, args) }] as const;
  return {
    ...group,
    commands: Object.fromEntries(Object.entries(group.commands).map(elsewhere)),
    async stop() {
      const left = child;
      child = null;
      if (!left) return;
      const ended = once(left, 'exit');
      left.disconnect();
      // One that hangs would keep its device from the next station.
      await answered(ended, LEAVES_WITHIN_MS).catch(() => left.kill('SIGKILL'));
    },
  };
}

/** The other end: answers calls until the station's process has gone. */
export function serveCommands(open: (emit: EmitEvent) => CommandGroup): void {
  const tell = (told: Told) => process.connected && process.send?.(told);
  const { commands, stop } = open((event, payload) => tell({ event, payload }));
  process.on('message', async ({ id, command, args }: Call) => {
    try {
      tell({ id, result: await commands[command]?.run(new Arguments(args)) });
    } catch (error) {
      tell({ id, error: asError(error).message });
    }
  });
  process.once('disconnect', async () => {
    await stop?.();
    process.exit();
  });
  // Ctrl-C reaches every process of the terminal, and the station has yet to close its links.
  process.on('SIGINT', () => {});
}
