/*
 * Words the log's notes on the speaker copy of received sound and of sent pictures. Each of the
 * two exported functions hands its pair of tables to one lookup, which picks the table by the kind
 * of device and the entry by the event's state. The entry then builds the sentence from the event,
 * and a state without an entry gives null.
 */
import type { SstvEvents } from '../../../native/link-modules/api';

/**
 * Taken from the native module's events, so a table entry for a state that doesn't exist there
 * fails to compile.
 */
type SpeakerEvent = SstvEvents['onSstvSpeaker'];

/** What became of playing a sound on the speaker besides, for the log. What a state has no words for isn't logged. */
type Notes = { readonly [State in SpeakerEvent['state']]?: (event: SpeakerEvent) => string };

const HEARD_ON_COMPUTER: Notes = {
  playing: () => 'playing what it hears on the speakers',
  refused: ({ detail }) => `speakers not played: "${detail}" is on the radio's sound card`,
  failed: ({ detail }) => `speakers not played: ${detail}`,
};

const HEARD_ON_PHONE: Notes = {
  playing: () => "playing what it hears on the phone's speaker",
  microphone: () => "phone speaker held: the input is the phone's microphone, which would hear it",
  // A missing route counts as 0, which is worded as unknown. A route of 3 would read "put the
  // sound on device type 3".
  refused: ({ route = 0 }) =>
    route === 0
      ? 'phone speaker stopped: Android never said where the sound was going'
      : `phone speaker stopped: Android put the sound on device type ${route}, not the speaker`,
  'no-speaker': () => 'phone speaker not played: this device has none',
  failed: () => 'phone speaker not played: it would not open',
};

/**
 * A state that is absent here, such as "moved", gives no note for a computer.
 */
const SENT_ON_COMPUTER: Notes = {
  playing: () => 'picture playing on the speakers too',
  'on-speaker': () => 'picture not copied to the speakers: it is going out on that output already',
  refused: ({ detail }) => `picture not copied to the speakers: "${detail}" is on the radio's sound card`,
  failed: ({ detail }) => `picture not copied to the speakers: ${detail}`,
};

const SENT_ON_PHONE: Notes = {
  playing: () => "picture playing on the phone's speaker too",
  'on-speaker': () => "picture not copied to the phone's speaker: it is going out of the speaker already",
  refused: ({ route = 0 }) =>
    route === 0
      ? "picture's speaker copy stopped: Android never said where it was going"
      : `picture's speaker copy stopped: Android put it on device type ${route}, not the speaker`,
  // Here the picture's own sound changed its route, not just the copy. With an unknown route the
  // words "from device type" are left out and the sentence still reads whole.
  moved({ route = 0 }) {
    const from = route === 0 ? '' : ` from device type ${route}`;
    return `picture's speaker copy stopped: Android moved the picture itself onto the speaker${from}, so it went back to the cable`;
  },
  'no-speaker': () => "picture's speaker copy not played: this device has none",
  failed: () => "picture's speaker copy not played: it would not open",
};

export function heardCopyNote(event: SpeakerEvent): string | null {
  return noteOf(event, HEARD_ON_COMPUTER, HEARD_ON_PHONE);
}

export function sentCopyNote(event: SpeakerEvent): string | null {
  return noteOf(event, SENT_ON_COMPUTER, SENT_ON_PHONE);
}

/** Only computers tell details. */
function noteOf(event: SpeakerEvent, onComputer: Notes, onPhone: Notes): string | null {
  // Only undefined means a phone; an empty detail still selects the computer's table.
  const notes = event.detail === undefined ? onPhone : onComputer;
  // The lookup may find nothing, and callers get null for that, not undefined.
  return notes[event.state]?.(event) ?? null;
}
