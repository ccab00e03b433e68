import { bytesToLatin1, type Callsign, decodeWireText, formatCallsign, latin1ToBytes, utf8Encode } from '../../core';
import { MINUTE_MS } from '../../foundation/time/durations';
import type { Ax25Link, Ax25LinkState, Ax25LinkStatus } from '../../links/connected-mode/connected-link';
import type { PacketLine, PacketNote, PacketSession } from './packet-session';
import type { PacketTerminalDeps } from './packet-terminal-runtime';

const MAX_LINES = 2000;
/** A station may send on for hours without a line end. */
const MAX_LINE_BYTES = 10_000;
/** The lengths at which most TNCs, nodes and mailboxes cut long texts. */
const USUAL_FRAME_BYTES: readonly number[] = [64, 80, 128, 236, 255, 256];

interface OpenedSession {
  readonly id: number;
  readonly link: Ax25Link;
  readonly channelId: string;
  readonly since: number;
  readonly chat: boolean;
  readonly incoming: boolean;
}

interface SessionDeps extends Pick<PacketTerminalDeps, 'note' | 'newId' | 'chat'> {
  readonly now: () => number;
  readonly onChange: () => void;
  /** Once, after the last line. */
  readonly onEnded: () => void;
}

/** A line of a chat that the other station hasn't confirmed yet. */
interface WaitingLine {
  readonly id: string;
  /** How many bytes had been sent when it was. */
  readonly upTo: number;
}

/** What is said on one link, and what becomes of it. */
export class PacketSessionEntry {
  readonly opened: OpenedSession;
  private readonly deps: SessionDeps;
  private leaveLink = () => {};
  private linkState: Ax25LinkState;
  private lines: readonly PacketLine[] = [];
  /** The bytes after the last line end. */
  private pending = '';
  private endedInReturn = false;
  private lastFrameBytes = 0;
  /** Each station cuts long texts at a length of its own, which shows when a line goes on in the next frame. */
  private fullFrameBytes = 0;
  private wasUp = false;
  private ended = false;
  private gone = false;
  private sentBytes = 0;
  private waiting: readonly WaitingLine[] = [];

  constructor(opened: OpenedSession, deps: SessionDeps) {
    this.opened = opened;
    this.deps = deps;
    this.linkState = opened.link.state;
  }

  start(): void {
    const { link, incoming } = this.opened;
    this.addNote(incoming ? 'answered' : 'calling');
    const ends = [link.onData((bytes) => this.receive(bytes)), link.onChange((status) => this.follow(status))];
    this.leaveLink = () => {
      for (const end of ends) end();
    };
  }

  /** Gives the link up, whatever still becomes of it. */
  stop(): void {
    this.leaveLink();
    this.opened.link.disconnect();
    this.failWaiting();
  }

  view(): PacketSession {
    const { id, link, channelId, since, chat, incoming } = this.opened;
    const { lines, gone } = this;
    return {
      id,
      local: formatCallsign(link.local),
      remote: formatCallsign(link.remote),
      path: link.path.map((hop) => formatCallsign(hop)),
      channelId,
      since,
      status: link.status,
      lines,
      pending: decodeWireText(this.pending),
      chat,
      incoming,
      gone,
    };
  }

  /** False when the session has ended, or is about to. */
  send(text: string): boolean {
    const { link, chat } = this.opened;
    if (link.state === 'disconnected' || link.state === 'disconnecting') return false;
    // Mailboxes and nodes know a line by its carriage return alone.
    const bytes = latin1ToBytes(utf8Encode(`${text}\r`.replace(/(?<!\r)\n/g, '\r')));
    // A mailbox asks without a line end, and its question stands above the answer. A chat is made of whole lines.
    if (!chat && !this.isLineComing()) this.endLine();
    const at = this.deps.now();
    this.add({ at, from: 'me', text });
    if (chat) {
      const id = this.deps.newId();
      this.sentBytes += bytes.length;
      this.waiting = [...this.waiting, { id, upTo: this.sentBytes }];
      this.deps.chat.sent({ id, remote: link.remote, local: link.local, text, at });
    }
    link.send(bytes);
    return true;
  }

  private receive(bytes: Uint8Array): void {
    // A longer frame is no rest of a cut text, but news that came behind a prompt.
    const wasCut = this.pending !== '' && bytes.length <= this.lastFrameBytes;
    if (wasCut) this.fullFrameBytes = Math.max(this.fullFrameBytes, this.lastFrameBytes);
    this.lastFrameBytes = bytes.length;
    const text = bytesToLatin1(bytes);
    // One line end of two characters may come in two frames.
    const isCut = this.endedInReturn && text.startsWith('\n');
    this.endedInReturn = text.endsWith('\r');
    const { lines, rest } = splitLines(this.pending + (isCut ? text.slice(1) : text));
    const isTooLong = rest.length > MAX_LINE_BYTES;
    this.pending = isTooLong ? '' : rest;
    for (const line of isTooLong ? [...lines, rest] : lines) this.hear(decodeWireText(line));
    this.deps.onChange();
  }

  /** It is behind a full frame. */
  private isLineComing(): boolean {
    const { lastFrameBytes, fullFrameBytes } = this;
    if (fullFrameBytes > 0) return lastFrameBytes === fullFrameBytes;
    // A greeting may happen to be that long, and then at each call.
    const endsInQuestion = /[>:?] ?$/.test(this.pending);
    return USUAL_FRAME_BYTES.includes(lastFrameBytes) && !endsInQuestion;
  }

  /** Takes what came after the last line end for a line. */
  private endLine(): void {
    if (this.pending === '') return;
    const last = decodeWireText(this.pending);
    this.pending = '';
    this.hear(last);
  }

  private hear(text: string): void {
    const { link, chat } = this.opened;
    const at = this.deps.now();
    this.add({ at, from: 'them', text });
    if (!chat || text.trim() === '') return;
    this.deps.chat.received({ id: this.deps.newId(), remote: link.remote, local: link.local, text, at });
  }

  private follow(status: Ax25LinkStatus): void {
    this.settleWaiting(status.acked);
    const before = this.linkState;
    this.linkState = status.state;
    if (status.state === 'connected' && !this.wasUp) this.comeUp();
    if (status.state === 'disconnected' && !this.ended) this.end(status, before);
    this.deps.onChange();
  }

  private comeUp(): void {
    this.wasUp = true;
    this.addNote('connected');
    this.deps.note(`connected to ${stationName(this.opened.link.remote)}`);
  }

  private end(status: Ax25LinkStatus, before: Ax25LinkState): void {
    this.ended = true;
    this.endLine();
    this.failWaiting();
    const { note, log } = this.ending(status, before);
    this.gone = note === 'gone';
    this.addNote(note);
    this.deps.note(log);
    this.deps.onEnded();
  }

  private ending(
    { ended, retries }: Ax25LinkStatus,
    before: Ax25LinkState,
  ): { readonly note: PacketNote; readonly log: string } {
    const { link, incoming, since } = this.opened;
    const remote = stationName(link.remote);
    const minutes = Math.round((this.deps.now() - since) / MINUTE_MS);
    if (incoming && !this.wasUp && ended !== 'local') {
      return { note: 'gone', log: `${remote} had stopped calling by the time the call was answered` };
    }
    switch (ended) {
      case 'refused':
        return { note: 'refused', log: `${remote} refused the call (DM)` };
      case 'timeout':
        return {
          note: 'timeout',
          log:
            before === 'connecting'
              ? `no answer from ${remote} after ${retries + 1} calls`
              : `lost ${remote}: no answer after ${retries} retries, ${minutes} min in`,
        };
      case 'remote':
        return { note: 'ended-remote', log: `${remote} disconnected, after ${minutes} min` };
      default:
        return { note: 'ended-local', log: `disconnected from ${remote}, after ${minutes} min` };
    }
  }

  /** Lines are confirmed in the order in which they were sent. */
  private settleWaiting(acked: number): void {
    const confirmed = this.waiting.filter(({ upTo }) => upTo <= acked);
    this.waiting = this.waiting.slice(confirmed.length);
    for (const { id } of confirmed) this.deps.chat.resolved(id, 'acked', this.deps.now());
  }

  private failWaiting(): void {
    const failed = this.waiting;
    this.waiting = [];
    for (const { id } of failed) this.deps.chat.resolved(id, 'failed', this.deps.now());
  }

  private addNote(note: PacketNote): void {
    this.add({ at: this.deps.now(), from: 'note', note });
  }

  private add(line: PacketLine): void {
    this.lines = [...this.lines, line].slice(-MAX_LINES);
  }
}

/** The whole lines of a text, and what follows the last line end. */
export function splitLines(text: string): { readonly lines: readonly string[]; readonly rest: string } {
  const pieces = text.split(/\r\n|\r|\n/);
  return { lines: pieces.slice(0, -1), rest: pieces.at(-1) ?? '' };
}

/** As the log names stations. */
export function stationName(callsign: Callsign): string {
  return formatCallsign(callsign).toUpperCase();
}
