import { parseJson } from '../../../foundation/json';
import type { SecureStore } from '../../../native/secure-store/api';

/** It belongs to a callsign, whatever SSID the station has. */
interface PasswordRecord {
  readonly callsign: string;
  readonly password: string;
  /** Winlink didn't take it. Every further try would bring the callsign closer to being locked out. */
  readonly refused?: true;
}

const WINLINK_PASSWORD_KEY = 'winlink.password';

/** Where earlier versions kept the password, for everybody to read who had the database. */
interface OldPlace {
  read(key: string): Promise<unknown>;
  clear(key: string): Promise<void>;
}

/** The password that the station answers Winlink's login checks with. It never leaves this device whole. */
export class SavedPassword {
  private readonly store: SecureStore;
  private record: PasswordRecord | null = null;

  constructor(store: SecureStore) {
    this.store = store;
  }

  async load(old: OldPlace): Promise<void> {
    this.record = readRecord(parseJson((await this.store.read(WINLINK_PASSWORD_KEY)) ?? ''));
    const plain = await old.read(WINLINK_PASSWORD_KEY);
    if (plain === null) return;
    const moved = readRecord(plain);
    if (moved && !this.record) await this.keep(moved);
    await old.clear(WINLINK_PASSWORD_KEY);
  }

  /** Null when none is saved for this callsign. */
  for(callsign: string): { readonly password: string; readonly refused: boolean } | null {
    const { record } = this;
    return record?.callsign === callsign ? { password: record.password, refused: record.refused === true } : null;
  }

  save(callsign: string, password: string): Promise<void> {
    return this.keep({ callsign, password });
  }

  async refuse(): Promise<void> {
    if (!this.record) return;
    // It holds at once, also where it can't be written down.
    this.record = { ...this.record, refused: true };
    await this.keep(this.record);
  }

  async forget(): Promise<void> {
    await this.store.delete(WINLINK_PASSWORD_KEY);
    this.record = null;
  }

  private async keep(record: PasswordRecord): Promise<void> {
    await this.store.write(WINLINK_PASSWORD_KEY, JSON.stringify(record));
    this.record = record;
  }
}

function readRecord(value: unknown): PasswordRecord | null {
  if (typeof value !== 'object' || value === null) return null;
  const { callsign, password, refused } = value as Readonly<Record<string, unknown>>;
  if (typeof callsign !== 'string' || typeof password !== 'string' || password === '') return null;
  return { callsign: callsign.toUpperCase(), password, ...(refused === true && { refused }) };
}
