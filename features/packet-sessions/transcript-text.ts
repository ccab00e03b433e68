/*
 * Turns packet sessions and conversations into plain text for export. Kept transcripts and stored
 * messages are both reduced to the same layout of time, speaker and text, which one function then
 * writes out under a common heading. Times pass through `stamp`, which also supplies the time in
 * file names. A caller may give the UTC offset for each time; otherwise the device's own applies.
 */
import { type MessageParams, t } from '../../foundation/locale/language';
import { MINUTE_MS } from '../../foundation/time/durations';
import { timeOfDay } from '../../foundation/time/timing';
import type { MessageKey } from '../../i18n/catalog';
import type { Message } from '../../storage';
import type { PacketNote, PacketTranscript } from './packet-session';

/** What the notes between the lines say; they take the other station as {remote}. */
const NOTE_LABEL: Readonly<Record<PacketNote, MessageKey>> = {
  calling: 'packetTerminal.note.calling',
  answered: 'packetTerminal.note.answered',
  connected: 'packetTerminal.note.connected',
  refused: 'packetTerminal.note.refused',
  timeout: 'packetTerminal.note.timeout',
  gone: 'packetTerminal.note.gone',
  'ended-local': 'packetTerminal.note.endedLocal',
  'ended-remote': 'packetTerminal.note.endedRemote',
};

/** What a note says. One that another version has left in a kept session speaks for itself. */
export function noteText(
  note: PacketNote,
  remote: string,
  translate: (key: MessageKey, values: MessageParams) => string = t,
): string {
  // An own-property check, because a plain lookup would also find inherited names such as
  // `constructor`.
  return Object.hasOwn(NOTE_LABEL, note) ? translate(NOTE_LABEL[note], { remote }) : note;
}

/** Minutes east of UTC at a time; the device's own without one. */
type OffsetAt = (at: number) => number;

const NOTE_SPEAKER = '***';

export function transcriptText(transcript: PacketTranscript, offsetAt?: OffsetAt): string {
  const { local, remote, radio, path, startedAt, endedAt, lines } = transcript;
  const where = [
    ...(radio === '' ? [] : [t('packetExport.onRadio', { radio })]),
    ...(path.length === 0 ? [] : [t('packetExport.via', { path: path.join(', ') })]),
  ];
  return layOut({
    title: t('packetExport.session'),
    local,
    remote,
    where,
    from: startedAt,
    to: endedAt,
    offsetAt,
    lines: lines.map((line) =>
      line.from === 'note'
        ? { at: line.at, speaker: NOTE_SPEAKER, text: noteText(line.note, remote) }
        : { at: line.at, speaker: line.from === 'me' ? local : remote, text: line.text },
    ),
  });
}

/** A conversation that was held in connected mode, the oldest message first. */
export function chatText(
  chat: { readonly local: string; readonly remote: string; readonly messages: readonly Message[] },
  offsetAt?: OffsetAt,
): string {
  const { local, remote, messages } = chat;
  // Start and end are read from the first and last message, so the list must come in order. An
  // empty one gets a single time for both.
  const from = messages[0]?.createdAt ?? timeOfDay();
  return layOut({
    title: t('packetExport.chat'),
    local,
    remote,
    where: [],
    from,
    to: messages.at(-1)?.createdAt ?? from,
    offsetAt,
    lines: messages.map(({ createdAt, direction, state, text }) => ({
      at: createdAt,
      speaker: direction === 'out' ? local : remote,
      text: direction === 'out' && state === 'failed' ? `${text} ${t('packetExport.notDelivered')}` : text,
    })),
  });
}

/** Without a colon, which some file systems don't take. */
export function transcriptFileName(remote: string, at: number): string {
  // The first 16 characters end with the minutes and hold a single colon, so 14:07 becomes 1407.
  return `Packet ${remote} ${stamp(at).slice(0, 16).replace(':', '')}.txt`;
}

/** The time on a clock that goes so many minutes before UTC, with that difference. */
export function stamp(at: number, offset = deviceOffset(at)): string {
  // `toISOString` always writes UTC, so the time is shifted first and its `Z` cut off below: 10:00
  // UTC at offset 120 reads 12:00.
  const wallClock = new Date(at + offset * MINUTE_MS).toISOString();
  const ahead = Math.abs(offset);
  // Splitting the absolute value keeps the sign out of the rounding: -210 gives 3 and 30, hence
  // -03:30, where flooring -3.5 would give -4.
  const difference = [Math.floor(ahead / 60), ahead % 60].map((part) => String(part).padStart(2, '0')).join(':');
  return `${wallClock.slice(0, 10)} ${wallClock.slice(11, 19)} ${offset < 0 ? '-' : '+'}${difference}`;
}

interface Layout {
  readonly title: string;
  readonly local: string;
  readonly remote: string;
  readonly where: readonly string[];
  readonly from: number;
  readonly to: number;
  /**
   * May be undefined but not left out; undefined selects the device's offset in `layOut`.
   */
  readonly offsetAt: OffsetAt | undefined;
  readonly lines: readonly { readonly at: number; readonly speaker: string; readonly text: string }[];
}

function layOut({ title, local, remote, where, from, to, offsetAt = deviceOffset, lines }: Layout): string {
  // Notes count too, so the texts line up: beside a callsign of seven characters, `***` is padded
  // with four spaces.
  const width = Math.max(local.length, remote.length, NOTE_SPEAKER.length);
  // The offset is asked anew for each time, so a session that spans a clock change shows both
  // differences.
  const stamped = (at: number) => stamp(at, offsetAt(at));
  return [
    title,
    [t('packetExport.between', { local, remote }), ...where].join(', '),
    t('packetExport.span', { from: stamped(from), to: stamped(to) }),
    '',
    ...lines.map(({ at, speaker, text }) => `${stamped(at)}  ${speaker.padEnd(width)}  ${text}`),
  ]
    .map((line) => `${line}\n`)
    .join('');
}

function deviceOffset(at: number): number {
  // JavaScript counts minutes west of UTC as positive, the opposite of `OffsetAt`.
  return -new Date(at).getTimezoneOffset();
}
