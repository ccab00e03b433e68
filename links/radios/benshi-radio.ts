/*
 * Reads from a radio which memory it carries APRS on, changes that choice, and words the outcome
 * for the app log. The choice is spread over two blocks, the settings and block 2, so reading
 * combines both, and writing updates whichever differs and then reads both back. A restore that is
 * under way is kept for each link, and reading the radio or setting its APRS channel waits for it.
 * Memories count from 1 for callers and from 0 in channel requests.
 */
import { asError } from '../../foundation/as-error';
import { noteApp } from '../../foundation/logs/app-log';
import { type BenshiLink, type BenshiModelId, benshiModelLabel } from './benshi-link';
import {
  activeChannelOf,
  type BenshiChannel,
  BenshiCommand,
  type BenshiDeviceInfo,
  BLOCK2_LENGTH,
  dataChannelOf,
  dataModeOf,
  parseChannel,
  parseDeviceInfo,
  SETTINGS_LENGTH,
  VFO_CHANNELS,
  withDataChannel,
  withDataMode,
} from './benshi-protocol';

export interface BenshiRadioReading {
  readonly info: BenshiDeviceInfo;
  readonly aprs: {
    /** The memory on which the radio carries APRS, from 1; null for the channel that it is on. */
    readonly memory: number | null;
    /** What that memory holds; null when it is empty. */
    readonly channel: BenshiChannel | null;
    /** The channel that the radio is on; null when it didn't tell. */
    readonly active: BenshiChannel | null;
  };
}

export interface BenshiMemory {
  /** From 1. */
  readonly number: number;
  readonly channel: BenshiChannel;
}

/** The radio answered well and has another APRS channel than the one it was asked to take. */
export class BenshiNotTakenError extends Error {}

/** How these commands are asked for everything they have. */
const WHOLE = Uint8Array.of(3);

/** The last restore on each link: whoever reads or changes the channel waits for it. */
const restores = new WeakMap<BenshiLink, Promise<void>>();

export async function readBenshiRadio(link: BenshiLink): Promise<BenshiRadioReading> {
  // A failed restore doesn't fail this read, because its error is caught and logged before the
  // promise is stored. Without a restore there is nothing to wait for.
  await restores.get(link);
  const info = parseDeviceInfo(await link.client.request(BenshiCommand.DeviceInfo, WHOLE));
  const { settings, memory } = await readAprsChannel(link);
  // Channel requests count from 0, so memory 5 is asked for as index 4.
  const channel = memory === null ? null : await readChannel(link, memory - 1);
  // The channel in use is an extra: when reading it fails it becomes null, while a failure of the
  // reads above rejects the whole reading.
  const active = await readChannel(link, activeChannelOf(settings)).catch(() => null);
  return { info, aprs: { memory, channel, active } };
}

const MOST_MEMORIES = 250;
const USUAL_MEMORIES = 30;

/** The memories that hold something. */
export async function readBenshiMemories(link: BenshiLink, count: number): Promise<readonly BenshiMemory[]> {
  // A count of 0 or one above 250 isn't believed, and 30 memories are read instead. The limit also
  // keeps each index within the single byte that a channel request carries.
  const last = count > 0 && count <= MOST_MEMORIES ? count : USUAL_MEMORIES;
  const memories: BenshiMemory[] = [];
  for (let index = 0; index < last; index++) {
    // Empty memories come back as null and are skipped, so the list can have gaps in its numbers.
    // One read that fails rejects the whole list.
    const channel = await readChannel(link, index);
    if (channel) memories.push({ number: index + 1, channel });
  }
  return memories;
}

/** Completes when the radio says itself that it has taken the memory; null stands for the channel that it is on. */
export async function setBenshiAprsChannel(link: BenshiLink, memory: number | null): Promise<void> {
  await restores.get(link);
  await writeAprsChannel(link, memory);
}

/** Puts back the memory that the user chose, which radios forget. */
export function restoreBenshiAprsChannel(link: BenshiLink, channelName: string, memory: number): Promise<void> {
  const restore = putBack(link, channelName, memory).catch((error: unknown) => {
    noteBenshiFailure(link.model, channelName, `putting the APRS channel back to memory ${memory}`, error);
  });
  // Stored before control returns to the caller, so a read or a change that starts afterwards
  // finds it and waits.
  restores.set(link, restore);
  return restore;
}

async function putBack(link: BenshiLink, channelName: string, memory: number): Promise<void> {
  const { memory: found } = await readAprsChannel(link);
  if (found === memory) return;
  const channel = await readChannel(link, memory - 1);
  const where = placeOf(found);
  // An empty memory is never selected: the radio stays where it is and only the log tells of it.
  if (!channel) {
    note(link.model, channelName, `APRS is on ${where}; memory ${memory} is empty now, so it was not put back`);
    return;
  }
  // This must not go through setBenshiAprsChannel, which waits for the stored restore. That is
  // this very run, so neither would ever finish.
  await writeAprsChannel(link, memory);
  note(link.model, channelName, `APRS was on ${where}, put back to memory ${describeChannel(channel)}`);
}

async function writeAprsChannel(link: BenshiLink, memory: number | null): Promise<void> {
  const { client } = link;
  // The settings hold 0 for "no memory", which readAprsChannel turns into null again.
  const wanted = memory ?? 0;
  const settings = await readSettings(link);
  // Each block is written only when it differs. Asking for memory 5 needs data channel 5 here and
  // the data mode on in block 2; null needs 0 and the mode off.
  if (dataChannelOf(settings) !== wanted) {
    await client.request(BenshiCommand.WriteSettings, withDataChannel(settings, wanted));
  }
  const block2 = await readBlock2(link);
  const isMemory = memory !== null;
  if (dataModeOf(block2) !== isMemory) {
    await client.request(BenshiCommand.WriteBlock2, withDataMode(block2, isMemory));
  }
  // Both blocks are read afresh, since an answered write doesn't prove that the choice was taken.
  // If the radio kept its data mode off after a request for memory 5, this gives null and the call
  // throws.
  const { memory: found } = await readAprsChannel(link);
  if (found !== memory) {
    throw new BenshiNotTakenError(`asked for ${placeOf(memory)}, the radio says ${placeOf(found)}`);
  }
}

async function readAprsChannel(link: BenshiLink) {
  const settings = await readSettings(link);
  const block2 = await readBlock2(link);
  const channel = dataChannelOf(settings);
  // Both blocks must agree on a memory: channel 5 with the mode off is null, and so is channel 0
  // with the mode on. The settings are handed back too, so that readBenshiRadio needn't request
  // them twice.
  return { settings, memory: dataModeOf(block2) && channel > 0 ? channel : null };
}

async function readSettings({ client }: BenshiLink): Promise<Uint8Array> {
  const settings = await client.request(BenshiCommand.ReadSettings);
  // A block of another length is refused before anything is taken from it or a changed copy is
  // written back.
  if (settings.length !== SETTINGS_LENGTH) throw new Error(`settings block is ${settings.length} bytes`);
  return settings;
}

async function readBlock2({ client }: BenshiLink): Promise<Uint8Array> {
  const block2 = await client.request(BenshiCommand.ReadBlock2, WHOLE);
  if (block2.length !== BLOCK2_LENGTH) throw new Error(`block 2 is ${block2.length} bytes`);
  return block2;
}

async function readChannel({ client }: BenshiLink, index: number): Promise<BenshiChannel | null> {
  return parseChannel(await client.request(BenshiCommand.ReadChannel, Uint8Array.of(index)));
}

// How channels are shown and logged.

const APRS_FREQUENCIES_KHZ: ReadonlySet<number> = new Set([
  144390, 144800, 145175, 144575, 144640, 144660, 144930, 145570, 145525, 145825,
]);

export function isAprsFrequency(hertz: number): boolean {
  // Rounds to the nearest kHz, so 144,800,400 Hz still matches 144800, while 144,800,600 Hz
  // becomes 144801 and doesn't.
  return APRS_FREQUENCIES_KHZ.has(Math.round(hertz / 1000));
}

export function formatMhz(hertz: number): string {
  return (hertz / 1_000_000).toFixed(3);
}

/** "5 APRS · 144.800" */
export function describeChannel({ index, name, frequencyHz }: BenshiChannel): string {
  // The position in VFO_CHANNELS gives the VFO's number, the first being "VFO 1". Any other index
  // is a memory, so index 4 is shown as 5.
  const vfo = (VFO_CHANNELS as readonly number[]).indexOf(index);
  const number = vfo === -1 ? `${index + 1}` : `VFO ${vfo + 1}`;
  return `${number}${name === '' ? '' : ` ${name}`} · ${formatMhz(frequencyHz)}`;
}

export function noteBenshiRead(model: BenshiModelId, channelName: string, { info, aprs }: BenshiRadioReading): void {
  const { memory, channel, active } = aprs;
  const now = active ? ` (now ${describeChannel(active)})` : '';
  // For a memory without a channel this reads like "5 (empty)". When memory is null the text is
  // not used.
  const held = channel ? describeChannel(channel) : `${memory} (empty)`;
  const where = memory === null ? `the main channel${now}` : `memory ${held}`;
  note(model, channelName, `firmware ${info.firmware}, ${info.memoryCount} memories, APRS on ${where}`);
}

export function noteBenshiChange(model: BenshiModelId, channelName: string, memory: BenshiMemory | null): void {
  const where = memory ? `memory ${describeChannel(memory.channel)}` : 'the main channel';
  note(model, channelName, `APRS channel set to ${where}`);
}

/** The action reads like "reading its memories". */
export function noteBenshiFailure(model: BenshiModelId, channelName: string, action: string, failure: unknown): void {
  const message = asError(failure).message;
  note(model, channelName, `${action} failed: ${message}`);
}

function placeOf(memory: number | null): string {
  return memory === null ? 'the main channel' : `memory ${memory}`;
}

function note(model: BenshiModelId, channelName: string, text: string): void {
  noteApp('radio', `${benshiModelLabel(model)} on ${channelName}: ${text}`);
}
