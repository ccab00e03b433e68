import { HOUR_MS } from '../../foundation/time/durations';

/** What the bot asks, and a message that is open there, are forgotten after this time. */
export const LAPSE_MS = 2 * HOUR_MS;

// The Winlink bot says everything in plain sentences. These are the ones that the station reads something from.

export type BotReply =
  | { readonly kind: 'challenge'; readonly digits: string }
  | { readonly kind: 'wrong-answer'; readonly attemptsRemaining: number }
  | { readonly kind: 'hello'; readonly hours: number }
  | { readonly kind: 'locked'; readonly hours: number }
  | { readonly kind: 'no-account'; readonly callsign: string }
  | { readonly kind: 'logged-out' }
  | { readonly kind: 'no-mail' }
  | { readonly kind: 'entry'; readonly number: number; readonly date: string; readonly text: string }
  | { readonly kind: 'deleted'; readonly number: number }
  | { readonly kind: 'waiting'; readonly count: number }
  | { readonly kind: 'gateway'; readonly gateway: WinlinkGateway }
  /** A message: the bot takes whatever follows for a line of it. */
  | { readonly kind: 'opened'; readonly to: string }
  | { readonly kind: 'sent'; readonly to: string }
  /** Some refusals end the message that was open, or show that there is none. */
  | { readonly kind: 'refused'; readonly closes: boolean }
  /** A line that the bot was asked for, or mail that looks like one: "Re: I am late". */
  | { readonly kind: 'labelled' }
  /** Any other sentence of the bot's own. */
  | { readonly kind: 'answer' }
  /** Not the bot's words: mail, or more of what the line before began. */
  | { readonly kind: 'text' };

export interface WinlinkGateway {
  readonly callsign: string;
  readonly grid: string;
  readonly miles: number;
  readonly bearing: number;
  readonly frequency: string;
  readonly speed: string;
}

const DATE = String.raw`[0-9]{2}\/[0-9]{2}\/[0-9]{4} [0-9]{2}:[0-9]{2}:[0-9]{2}`;

/** The first that fits decides. */
const FORMS: readonly (readonly [RegExp, (...parts: readonly string[]) => BotReply])[] = [
  // Winlink's own description writes it "LOGIN[425]".
  [/^Login ?\[([1-9]{3})\]:?$/i, (digits = '') => ({ kind: 'challenge', digits })],
  [
    /^Invalid login challenge response -- ([0-9]+) attempts? remaining$/,
    (count) => ({ kind: 'wrong-answer', attemptsRemaining: Number(count) }),
  ],
  [
    /^Hello [A-Za-z0-9-]{1,12}\. Login valid for ~([0-9]+) hours?$/,
    (hours) => ({ kind: 'hello', hours: Number(hours) }),
  ],
  [
    /^Too many login attempts -- try again later \(~([0-9]+)H\)\.?$/,
    (hours) => ({ kind: 'locked', hours: Number(hours) }),
  ],
  [
    /^Callsign account \((.+)\) does not exist\.?$/s,
    (callsign = '') => ({ kind: 'no-account', callsign: callsign.toUpperCase() }),
  ],
  [/^(?:Log off successful|Not logged in)$/, () => ({ kind: 'logged-out' })],
  [new RegExp(`^${DATE} No messages$`), () => ({ kind: 'no-mail' })],
  [
    new RegExp(`^([1-9])\\) (${DATE}) (.*)$`, 's'),
    (number, date = '', text = '') => ({ kind: 'entry', number: Number(number), date, text }),
  ],
  [/^Message ([0-9]+) Deleted$/, (number) => ({ kind: 'deleted', number: Number(number) })],
  [/^You have ([0-9]+) Winlink mail messages? pending$/, (count) => ({ kind: 'waiting', count: Number(count) })],
  [
    /^Gateway: (\S+) (\S+) ([0-9]+) miles (-?[0-9]+) deg, (\S+) (\S+)$/,
    (callsign = '', grid = '', miles, bearing, frequency = '', speed = '') => ({
      kind: 'gateway',
      gateway: {
        callsign: callsign.toUpperCase(),
        grid,
        miles: Number(miles),
        bearing: Number(bearing),
        frequency,
        speed,
      },
    }),
  ],
  // Behind a long address, the rest of these comes in a message of its own.
  [/^New message to: (.*?)\.? ?Send \/EX/s, (to = '') => ({ kind: 'opened', to })],
  [/^Reply to: (.*?) ?Send \/EX/s, (to = '') => ({ kind: 'opened', to })],
  [/^(?:New message|Reply) to: (?=\S{40})(\S+@\S+?)\.?(?: S.*)?$/, (to = '') => ({ kind: 'opened', to })],
  [/^Message sent to: (.*)$/s, (to = '') => ({ kind: 'sent', to })],
  [
    /^(?:Missing subject and\/or address$|Message to message sender not allowed|Unknown request\. Send \? for help$)/,
    () => ({ kind: 'refused', closes: true }),
  ],
  [
    /^(?:Invalid message (?:number|request)|Message not found: |Too many login attempts)/,
    () => ({ kind: 'refused', closes: false }),
  ],
];

/** Lines of its help, such as "Read message #: R#1", and of the message that is open, which it reads out. */
const LABELLED: readonly RegExp[] = [
  /^[A-Z][A-Za-z #]+: (?:SP|SMS|L|R#|K#|Y#|F#|P|G|G#|A|AL|I|PR|B)\b/,
  /^Msg To: /,
  /^Subject: /,
  /^Line #[0-9]+ /,
];

const ANSWERS: readonly RegExp[] = [
  /^Message [0-9]+ Forwarded to /,
  /^Alias updated: /,
  /^no alias found$/i,
  /^Position report submitted successfully$/,
  /^No position report received for your station\.?$/,
  /^APRSLink v[0-9.]+$/,
  /^SP, SMS, L, /,
];

export function readReply(text: string): BotReply {
  for (const [form, read] of FORMS) {
    const found = form.exec(text);
    if (found) return read(...found.slice(1));
  }
  if (LABELLED.some((form) => form.test(text))) return { kind: 'labelled' };
  return { kind: ANSWERS.some((form) => form.test(text)) ? 'answer' : 'text' };
}

/** A message that was read, as the bot writes it: "Picnic Fm:N2CALL Msg:Bring the tent". */
interface WrittenMail {
  readonly subject: string;
  readonly from: string;
  readonly body: string;
}

export function readMail(text: string): WrittenMail | null {
  const [, subject, from, body] = /^(.*?) ?Fm:(\S+?) ?Msg:(.*)$/s.exec(text) ?? [];
  if (subject === undefined || from === undefined || body === undefined) return null;
  return { subject: subject.trim(), from, body: body.trim() };
}

/** The rest of a line of the mailbox: "Picnic 120 bytes". It may take several messages until its size has come. */
export function readEntryText(text: string): { readonly subject: string; readonly bytes: number | null } {
  const [, subject = text, bytes] = /^(.*?) ?([0-9]+) ?bytes$/s.exec(text) ?? [];
  return { subject: subject.trim(), bytes: bytes === undefined ? null : Number(bytes) };
}

/** When a message of the mailbox was written. The bot writes month, day, year and the time in UTC. */
export function readDate(date: string): number | null {
  const [month = 0, day = 0, year = 0, hours = 0, minutes = 0, seconds = 0] = date.split(/[/ :]/).map(Number);
  const time = Date.UTC(year, month - 1, day, hours, minutes, seconds);
  return Number.isNaN(time) ? null : time;
}
