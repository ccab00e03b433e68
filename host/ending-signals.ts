import { once } from 'node:events';
import { fstatSync } from 'node:fs';
import { isatty } from 'node:tty';

interface EndingSignals {
  /** Settles when somebody signs out, closes the terminal, or types Ctrl-C in it. */
  readonly stopAsked: Promise<unknown>;
  /** For a host that has closed: where its terminal is gone, the process ends at once. */
  endWithTerminal(): void;
}

/** Hears the signals by which the system and a terminal end a station. */
export function hearEndingSignals({ atLogin }: { readonly atLogin: boolean }): EndingSignals {
  const outlives = !atLogin && outlivesTerminal();
  const signals = ['SIGINT', 'SIGTERM', ...(outlives ? [] : ['SIGHUP'])];
  const stopAsked = Promise.race(signals.map((signal) => once(process, signal)));
  // They come twice when a terminal is closed or somebody signs out. Only a second Ctrl-C is to cut the closing off.
  let hasTerminal = true;
  process.on('SIGTERM', () => {});
  process.on('SIGHUP', () => {
    // One that goes on never had it, and has to answer its exit code, by which a newer release follows.
    hasTerminal = outlives;
  });
  return {
    stopAsked,
    endWithTerminal() {
      if (hasTerminal || process.platform === 'win32') return;
      // Node.js crashes when it exits without the terminal that it had. Unheard, the signal ends it.
      process.removeAllListeners('SIGHUP');
      process.kill(process.pid, 'SIGHUP');
    },
  };
}

/**
 * Whether somebody has started it with "nohup", as one does over SSH. Node.js hears the signal all the same, but of what
 * it reads and writes nothing is a terminal then. A program that reads what it prints may end it so. Windows ends it anyway.
 */
function outlivesTerminal(): boolean {
  if (process.platform === 'win32' || [0, 1, 2].some(isatty)) return false;
  const output = fstatSync(1);
  return !output.isSocket() && !output.isFIFO();
}
