import { base64ToBytes } from '../foundation/base64';

/**
 * One ability of the machine under its name: a function from checked arguments to a result, which crosses to windows as
 * JSON, with bytes as Base64. A failure's message is a sentence for the person at the station.
 */
export interface HostCommand {
  /** Windows may call what screens need. Whatever opens files, ports or databases is for the station alone. */
  readonly forWindows: boolean;
  readonly run: (args: Arguments) => unknown;
}

/** The commands on one subject, with what they hold between two calls. */
export interface CommandGroup {
  readonly commands: Readonly<Record<string, HostCommand>>;
  /** The events of this group that a window may listen to. */
  readonly windowEvents?: readonly string[];
  /** Closes what its commands have opened. Called once, when the host stops. */
  readonly stop?: () => void | Promise<void>;
}

/** Sends an event to everybody who listens to it. */
export type EmitEvent = (event: string, payload: unknown) => void;

export function forStation(run: HostCommand['run']): HostCommand {
  return { forWindows: false, run };
}

export function forWindows(run: HostCommand['run']): HostCommand {
  return { forWindows: true, run };
}

/** The argument record of one call. Each reader answers a value of the type it names or throws, saying what was found. */
export class Arguments {
  /** As they came. */
  readonly all: Readonly<Record<string, unknown>>;

  constructor(record: unknown) {
    if (typeof record !== 'object' || record === null) throw new Error('arguments are one record');
    this.all = record as Readonly<Record<string, unknown>>;
  }

  value(name: string): unknown {
    return Object.hasOwn(this.all, name) ? this.all[name] : undefined;
  }

  text(name: string): string {
    const value = this.value(name);
    return typeof value === 'string' ? value : this.refuse(name, 'a text');
  }

  integer(name: string, least: number, most: number): number {
    const value = this.value(name);
    return Number.isInteger(value) && Number(value) >= least && Number(value) <= most
      ? Number(value)
      : this.refuse(name, `a whole number from ${least} to ${most}`);
  }

  flag(name: string): boolean {
    const value = this.value(name);
    return typeof value === 'boolean' ? value : this.refuse(name, 'true or false');
  }

  /** True, false, or null where the caller leaves it as it is. */
  flagOrNull(name: string): boolean | null {
    return (this.value(name) ?? null) === null ? null : this.flag(name);
  }

  /** Bytes, which cross as Base64. */
  bytes(name: string): Uint8Array<ArrayBuffer> {
    return base64ToBytes(this.text(name));
  }

  list(name: string): readonly unknown[] {
    const value = this.value(name);
    return Array.isArray(value) ? value : this.refuse(name, 'a list');
  }

  record(name: string): Arguments {
    return new Arguments(this.value(name));
  }

  private refuse(name: string, expected: string): never {
    const found = JSON.stringify(this.value(name)) ?? 'nothing';
    throw new Error(`"${name}" is ${found.slice(0, 40)}, expected ${expected}`);
  }
}
