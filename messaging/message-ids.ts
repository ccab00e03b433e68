import { nextMessageId } from '../core';
import type { SettingsStore } from '../storage';

/** A count that no message has had yet: numbering resumes here after a restart. */
const COUNTER_KEY = 'messaging.wireIdCounter';
const SLOT_KEY = 'messaging.wireIdSlot';

const SLOTS = 4;
const NUMBERS_PER_SLOT = (36 * 36) / SLOTS;
/** How far the stored count lies ahead, so that not every message costs a write. */
const COUNTS_AHEAD = 16;
const NO_SLOT = -1;

/**
 * Hands out the numbers that messages carry on the air. A number comes round again only when all others have been
 * used. Devices that transmit for one station each keep to a quarter of the numbers, their slot.
 */
export class MessageIdAllocator {
  private readonly settings: SettingsStore;
  private readonly now: () => number;
  private counter = 0;
  private storedCounter = 0;
  private slot: number | null = null;
  private loaded = false;

  constructor(settings: SettingsStore, now: () => number) {
    this.settings = settings;
    this.now = now;
  }

  get value(): number {
    return this.counter;
  }

  get currentSlot(): number | null {
    return this.slot;
  }

  async load(): Promise<void> {
    this.counter = Math.max(0, Math.trunc(await this.settings.getNumber(COUNTER_KEY, 0)));
    this.storedCounter = this.counter;
    this.slot = asSlot(await this.settings.getNumber(SLOT_KEY, NO_SLOT));
    this.loaded = true;
  }

  async next(): Promise<string> {
    if (!this.loaded) await this.load();
    // Nothing may wait between reading the count and raising it, or two messages get one number.
    const id = this.idOf(this.counter++);
    if (this.counter >= this.storedCounter) {
      this.storedCounter = this.counter + COUNTS_AHEAD;
      await this.settings.set(COUNTER_KEY, String(this.storedCounter), this.now());
    }
    return id;
  }

  async setSlot(slot: number | null): Promise<void> {
    if (!this.loaded) await this.load();
    const wanted = slot === null ? null : asSlot(slot);
    if (wanted === this.slot) return;
    this.slot = wanted;
    await this.settings.set(SLOT_KEY, String(wanted ?? NO_SLOT), this.now());
  }

  private idOf(count: number): string {
    return nextMessageId(this.slot === null ? count : this.slot * NUMBERS_PER_SLOT + (count % NUMBERS_PER_SLOT));
  }
}

function asSlot(value: number): number | null {
  return value >= 0 && value < SLOTS ? Math.trunc(value) : null;
}
