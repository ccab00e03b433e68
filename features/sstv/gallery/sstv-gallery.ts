import { isRecord } from '../../../foundation/json';
import { filledText, isFiniteNumber, oneOf } from '../../../foundation/state/stored-values';
import { DAY_MS } from '../../../foundation/time/durations';
import type { SstvEvents } from '../../../native/link-modules/api';
import { localDay } from '../../../storage/statistics/local-days';
import type { IssPass } from '../../iss/passes/iss-pass';

/** A picture that was received. */
export interface SstvPicture {
  /** The name of its file. */
  readonly id: string;
  /** Where screens find the file, which holds the received lines alone. */
  readonly uri: string;
  readonly mode: string;
  readonly width: number;
  /** As many as were received. */
  readonly lines: number;
  /** As many as the mode has. */
  readonly height: number;
  readonly finish: SstvFinish;
  /** It began with its header. */
  readonly fromVis: boolean;
  readonly slantPpm: number;
  readonly startedAt: number;
  readonly finishedAt: number;
  /** The pass of the ISS that it came in. */
  readonly iss?: Pick<IssPass, 'riseAt' | 'maxElevation'>;
  readonly sender?: string;
  /** Nobody typed the sender. */
  readonly senderFromCw?: true;
  /** Morse code that was heard around the picture. */
  readonly cwBefore?: string;
  readonly cwAfter?: string;
  /** Where screens find the sound. */
  readonly recording?: string;
  readonly recordingSeconds?: number;
  readonly savedAt?: number;
  readonly album?: string;
  readonly recordingSavedAt?: number;
}

type SstvFinish = SstvEvents['onSstvFinished']['finish'];
type Gallery = readonly SstvPicture[];

const SSTV_KEEP_DAYS = 30;
const SSTV_MAX_PICTURES = 300;

const AROUND_PASS_MS = 120_000;
const SENDER_LENGTH = 12;

/** Null when so little was received that the modem kept nothing. */
export function pictureFromEvent(event: SstvEvents['onSstvFinished'], passes: readonly IssPass[]): SstvPicture | null {
  const { uri, mode, width, linesDone, height, finish, fromVis, slantPpm, startedAt, finishedAt } = event;
  if (uri === '') return null;
  const pass = issPassAt(passes, startedAt);
  return {
    id: pictureIdOf(uri),
    ...{ uri, mode, width, lines: linesDone, height, finish, fromVis, slantPpm, startedAt, finishedAt },
    ...(pass && { iss: { riseAt: pass.riseAt, maxElevation: pass.maxElevation } }),
  };
}

export function pictureIdOf(uri: string): string {
  return uri.slice(uri.lastIndexOf('/') + 1);
}

/** The name of the file with the picture's sound. */
export function recordingId(pictureId: string): string {
  return `${pictureId.replace(/\.png$/i, '')}.wav`;
}

/** The pass that a picture belongs to which starts at that time. */
export function issPassAt(passes: readonly IssPass[], time: number): IssPass | undefined {
  return passes.find(({ riseAt, setAt }) => riseAt - AROUND_PASS_MS <= time && time <= setAt + AROUND_PASS_MS);
}

/** What a picture and its sound are called outside the app: "SSTV PD120 2024-03-09 07.05". */
export function photoName({ mode, startedAt }: Pick<SstvPicture, 'mode' | 'startedAt'>): string {
  return soundName(mode, startedAt);
}

export function soundName(mode: string, time: number): string {
  const date = new Date(time);
  const [hours, minutes] = [date.getHours(), date.getMinutes()].map((part) => String(part).padStart(2, '0'));
  return `SSTV ${mode} ${localDay(time)} ${hours}.${minutes}`;
}

/** Undefined when nothing of a callsign is in it. */
export function asSender(text: string): string | undefined {
  return (
    text
      .toUpperCase()
      .replace(/[^A-Z0-9/-]/g, '')
      .slice(0, SENDER_LENGTH) || undefined
  );
}

/** The newest picture first. One that the gallery holds already is replaced. */
export function addPicture(pictures: Gallery, picture: SstvPicture): Gallery {
  return newestFirst([picture, ...pictures.filter(({ id }) => id !== picture.id)]);
}

export function updatePicture(pictures: Gallery, id: string, change: (picture: SstvPicture) => SstvPicture): Gallery {
  return pictures.map((picture) => (picture.id === id ? change(picture) : picture));
}

/** What may stay, and what its days or its number take out of the gallery. */
export function prune(pictures: Gallery, now: number): { readonly kept: Gallery; readonly removed: Gallery } {
  const fresh = newestFirst(pictures).filter((picture) => now < clearsAt(picture));
  const kept = fresh.slice(0, SSTV_MAX_PICTURES);
  return { kept, removed: pictures.filter((picture) => !kept.includes(picture)) };
}

export function clearsAt({ finishedAt }: Pick<SstvPicture, 'finishedAt'>): number {
  return finishedAt + SSTV_KEEP_DAYS * DAY_MS;
}

export function daysLeft(picture: Pick<SstvPicture, 'finishedAt'>, now: number): number {
  return Math.max(0, Math.ceil((clearsAt(picture) - now) / DAY_MS));
}

function newestFirst(pictures: Gallery): Gallery {
  return pictures.toSorted((a, b) => b.startedAt - a.startedAt);
}

// What screens show of it at a time.

export type SstvGalleryGroup =
  { readonly kind: 'all' } | { readonly kind: 'iss' } | { readonly kind: 'sender'; readonly sender: string };

export const ALL_PICTURES: SstvGalleryGroup = { kind: 'all' };
const SENDER_KEY = 'sender:';

export function galleryGroups(pictures: Gallery): readonly SstvGalleryGroup[] {
  const senders = new Set(pictures.flatMap(({ sender }) => (sender ? [sender] : [])));
  return [
    ALL_PICTURES,
    ...(pictures.some(({ iss }) => iss) ? [{ kind: 'iss' } as const] : []),
    ...[...senders].sort().map((sender) => ({ kind: 'sender', sender }) as const),
  ];
}

export function inGroup(picture: SstvPicture, group: SstvGalleryGroup): boolean {
  if (group.kind === 'sender') return picture.sender === group.sender;
  return group.kind === 'all' || picture.iss !== undefined;
}

export function sameGroup(one: SstvGalleryGroup, other: SstvGalleryGroup): boolean {
  return groupKey(one) === groupKey(other);
}

/** The group as addresses name it. */
export function groupKey(group: SstvGalleryGroup): string {
  return group.kind === 'sender' ? SENDER_KEY + group.sender : group.kind;
}

export function groupFromKey(key?: string): SstvGalleryGroup {
  if (key === 'iss') return { kind: 'iss' };
  const sender = key?.startsWith(SENDER_KEY) ? asSender(key.slice(SENDER_KEY.length)) : undefined;
  return sender ? { kind: 'sender', sender } : ALL_PICTURES;
}

interface SstvDay {
  /** Its first moment. */
  readonly day: number;
  readonly pictures: Gallery;
}

/** By the local day on which they started, the newest one first. */
export function byDay(pictures: Gallery): readonly SstvDay[] {
  const days = new Map<number, SstvPicture[]>();
  for (const picture of newestFirst(pictures)) {
    const day = new Date(picture.startedAt).setHours(0, 0, 0, 0);
    days.set(day, [...(days.get(day) ?? []), picture]);
  }
  return [...days].map(([day, pictures]) => ({ day, pictures }));
}

// The gallery as its file holds it.

export function asGallery(stored: unknown): Gallery {
  return Array.isArray(stored) ? stored.flatMap(readPicture) : [];
}

function readPicture(stored: unknown): Gallery {
  if (!isRecord(stored)) return [];
  const { id, uri, mode, width, lines, height, slantPpm, startedAt, finishedAt, iss } = stored;
  if (typeof id !== 'string' || typeof uri !== 'string' || typeof mode !== 'string') return [];
  if (!isFiniteNumber(width) || !isFiniteNumber(lines) || !isFiniteNumber(height)) return [];
  if (!isFiniteNumber(slantPpm) || !isFiniteNumber(startedAt) || !isFiniteNumber(finishedAt)) return [];
  const sender = typeof stored.sender === 'string' ? asSender(stored.sender) : undefined;
  return [
    {
      ...{ id, uri, mode, width, lines, height, slantPpm, startedAt, finishedAt },
      finish: oneOf(stored.finish, ['complete', 'signal_lost', 'interrupted'], 'interrupted'),
      fromVis: stored.fromVis === true,
      ...(isRecord(iss) &&
        isFiniteNumber(iss.riseAt) &&
        isFiniteNumber(iss.maxElevation) && { iss: { riseAt: iss.riseAt, maxElevation: iss.maxElevation } }),
      ...(sender && { sender }),
      ...(stored.senderFromCw === true && { senderFromCw: true }),
      ...present(stored, ['cwBefore', 'cwAfter', 'recording', 'album'], filledText),
      ...present(stored, ['savedAt', 'recordingSeconds', 'recordingSavedAt'], (value) =>
        isFiniteNumber(value) ? value : null,
      ),
    },
  ];
}

/** Those of the members that `read` understands. */
function present<Name extends string, Value>(
  stored: Readonly<Record<string, unknown>>,
  names: readonly Name[],
  read: (value: unknown) => Value | null,
): { readonly [Key in Name]?: Value } {
  const members = names.flatMap((name) => {
    const value = read(stored[name]);
    return value === null ? [] : [[name, value] as const];
  });
  return Object.fromEntries(members) as { readonly [Key in Name]?: Value };
}
