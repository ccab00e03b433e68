/*
 * Builds rows for lists of radio files: transfers under way in either direction, and files already
 * received or sent. Each builder lays its parameters over fixed defaults, and the later spread
 * wins, so a test names just the fields it cares about. Nothing here goes over a radio.
 */
import { parseCallsign } from '../core';
import type { IncomingRadioTransfer, OutgoingRadioTransfer } from '../features/radio-files/pacsat/radio-transfer';
import type { ChannelTransfer } from '../features/radio-files/transfers/channel-transfer';
import type { ReceivedRadioFile, SentRadioFile } from '../features/radio-files/transfers/radio-files-state';

// Files by radio as a station tells of them, for tests of what shows them.

const FACTS = {
  fileId: 1,
  name: 'photo.jpg',
  mimeType: 'image/jpeg',
  size: 1000,
  totalBytes: 1000,
  compressed: false,
  finishedAt: null,
  linkBps: 1200,
  linkMeasured: false,
  bytesPerSecond: null,
} as const;

/**
 * An offer of which nothing has arrived yet. `{ state: 'offered', receivedBytes: 500 }` would make
 * it half of the 1000 bytes.
 */
export function incomingFile(more: Partial<IncomingRadioTransfer> = {}): ChannelTransfer {
  const transfer: IncomingRadioTransfer = {
    ...FACTS,
    id: 'in:Q1ABC:1',
    direction: 'in',
    from: 'Q1ABC',
    toAll: false,
    state: 'offered',
    receivedBytes: 0,
    offeredAt: 0,
    offerHeardAt: 0,
    problem: null,
    resumed: false,
    restarts: 0,
    ...more,
  };
  return { transfer, channelId: 'tnc' };
}

/**
 * Null as `to` addresses everybody. Anything else must be a callsign that `parseCallsign` can
 * read, as its result is used unchecked.
 */
export function outgoingFile(
  to: string | null,
  more: Partial<OutgoingRadioTransfer> = {},
  row: Partial<ChannelTransfer> = {},
): ChannelTransfer {
  const transfer: OutgoingRadioTransfer = {
    ...FACTS,
    id: 'out:1',
    direction: 'out',
    target: to === null ? { kind: 'all' } : { kind: 'one', to: parseCallsign(to)! },
    state: 'sending',
    sentBytes: 0,
    resendBytes: 0,
    confirmedBytes: 0,
    accepted: [],
    completed: [],
    createdAt: 0,
    held: null,
    noAnswer: null,
    answerableUntil: 0,
    restored: false,
    ...more,
  };
  // Spread last, so a `transfer` in `row` replaces the one built here, along with `more`.
  return { transfer, channelId: 'tnc', ...row };
}

const STORED = { name: 'photo.jpg', mimeType: 'image/jpeg', size: 1000, channelId: 'tnc' } as const;

/**
 * The id comes from the sender: two files from Q1ABC are both `Q1ABC-1` unless `more` tells them
 * apart.
 */
export function receivedFile(from: string, more: Partial<ReceivedRadioFile> = {}): ReceivedRadioFile {
  return { ...STORED, id: `${from}-1`, from, toAll: false, receivedAt: 0, transferId: '', ...more };
}

export function sentFile(to: string | null, more: Partial<SentRadioFile> = {}): SentRadioFile {
  return { ...STORED, id: 'out:2', to, sentAt: 0, outcome: null, ...more };
}
