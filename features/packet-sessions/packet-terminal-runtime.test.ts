/*
 * Runs packet terminals against each other over a simulated radio frequency, with real KISS
 * transports and link handling in between and only the time and the byte streams replaced. A
 * terminal's frames go through its hub into Frequency, which records their types and hands the
 * bytes to the other radios 300 ms later. Nothing moves until a test advances the shared time, so
 * the order of dialling, advancing and answering decides what a station has heard. The tests then
 * compare sessions, log notes, chat events, kept transcripts and the recorded frame types.
 */
import { beforeEach, expect, test } from 'vitest';
import { KissDeframer, parseCallsign } from '../../core';
import { readLinkFrame, writeLinkFrame } from '../../links/connected-mode/ax25-link-frame';
import { Ax25LinkManager } from '../../links/connected-mode/connected-link-manager';
import { KissTransport } from '../../links/kiss-transport';
import { ListenerSet } from '../../links/listener-set';
import type { ByteStream } from '../../links/streams/byte-stream';
import { TransportHub } from '../../links/transport-hub';
import { DrivenTime } from '../../test/driven-time';
import type { PacketTranscript } from './packet-session';
import type { PacketChatLine } from './packet-terminal-runtime';
import { PacketTerminalRuntime } from './packet-terminal-runtime';

const NORTH = 'Q1NOR';
const SOUTH = 'Q2SUD-7';

let time: DrivenTime;
let air: Frequency;
// Stations read both variables when they are built, so a new clock and an empty frequency per test
// keep timers and radios of one test out of the next.
beforeEach(() => {
  time = new DrivenTime();
  air = new Frequency();
});

test('a dial names the first thing that is in its way, and transmits nothing', async () => {
  const { terminal } = await station(NORTH);
  // Nine repeaters are one more than a path may have. The default dial below uses the last eight
  // of them, which is just allowed.
  const nine = Array.from({ length: 9 }, (_, ssid) => `Q9DIG-${ssid}`);
  const dial = (wrong: object) =>
    terminal.connect({ local: NORTH, remote: SOUTH, path: nine.slice(1).join(', '), channelId: 'radio 1', ...wrong });
  // Four things are wrong at once, and the next lines put them right one after the other. That
  // pins the order of the checks: own callsign, remote, path, channel.
  const everything = { local: 'N0CALL-1', remote: 'Q2SUD-16', path: nine.join(' '), channelId: 'radio 3' };
  expect(dial(everything)).toEqual({ problem: 'callsign' });
  expect(dial({ ...everything, local: NORTH })).toEqual({ problem: 'remote' });
  expect(dial({ path: nine.join(' '), channelId: 'radio 3' })).toEqual({ problem: 'path' });
  expect(dial({ channelId: 'radio 3' })).toEqual({ problem: 'channel' });
  expect(air.sent).toEqual([]);
  expect(dial({})).toEqual({ id: 1 });
  // The same station in lower case, with blanks around it and another path, still counts as the
  // one already being called. The single SABM below shows that this second dial sent nothing.
  expect(dial({ remote: ' q2sud-7 ', path: '' })).toEqual({ problem: 'busy' });
  expect(air.sent).toEqual(['SABM']);
});

test.each([
  ['nobody is there', async () => {}, 'timeout', `no answer from ${SOUTH} after 11 calls`],
  [
    'the call is declined',
    async ({ south }: Pair) => void south.terminal.decline(1),
    'refused',
    `${SOUTH} refused the call (DM)`,
  ],
  [
    'the other station hangs up',
    async ({ south }: Pair) => {
      south.terminal.answer(1);
      // Together with the second that callRinging takes, this makes about 91 seconds, which the
      // log rounds to 2 minutes.
      await time.advance(90_000);
      south.terminal.disconnect(1);
    },
    'ended-remote',
    `${SOUTH} disconnected, after 2 min`,
  ],
  [
    'the other station is gone all at once',
    async ({ south }: Pair) => {
      south.terminal.answer(1);
      await time.advance(5000);
      // From here on frames are still recorded but reach nobody, so north has to find out by its
      // own unanswered retries.
      air.isSilent = true;
    },
    'timeout',
    `lost ${SOUTH}: no answer after 10 retries, 6 min in`,
  ],
])('the session and the log tell how it ended when %s', async (_, act, note, log) => {
  const pair = await callRinging();
  await act(pair);
  // Fifteen minutes outlast the retries in the slowest case, where the loss is noticed 6 minutes
  // in.
  await time.advance(900_000);
  const { terminal, notes, kept } = pair.north;
  // A session that has ended stays in the list until it is closed, so its last note can still be
  // read here.
  expect(terminal.state[0]!.lines.at(-1)).toMatchObject({ from: 'note', note });
  expect(notes.at(-1)).toBe(log);
  expect(kept).toEqual([]);
});

test('who has stopped calling before the answer came is found out, and nothing counts as said', async () => {
  const { south } = await callRinging();
  air.isSilent = true;
  const session = south.terminal.answer(1);
  // The link isn't up yet, but sending is refused only when it is disconnecting or disconnected.
  // The line is therefore taken, and has to be reported as failed later.
  expect(south.terminal.send(session!.id, 'hello?')).toBe(true);
  await time.advance(900_000);
  expect(south.terminal.state).toMatchObject([{ gone: true, chat: true, incoming: true }]);
  expect(south.notes.at(-1)).toBe(`${NORTH} had stopped calling by the time the call was answered`);
  expect(south.chat).toEqual(['sent hello?', 'failed 1']);
});

test('lines are put together from what the frames bring, and are confirmed in their order', async () => {
  const { north, south } = await callRinging();
  south.terminal.answer(1);
  await time.advance(5000);
  // The line end lies across two frames of 128 bytes.
  const long = 'é'.repeat(63);
  // 63 letters of two bytes and the x make 127 bytes, so the carriage return is byte 128 and the
  // line feed opens the next frame. Were that line feed taken for a line end of its own, an empty
  // line would stand before "yes".
  north.terminal.send(1, `${long}x\r\nyes`);
  south.terminal.send(1, 'one');
  south.terminal.send(1, 'two');
  await time.advance(10_000);
  // The numbers come from the station's one counter for ids: "one" and "two" took 1 and 2 when
  // they were sent, before anything was received.
  expect(south.chat).toEqual(['sent one', 'sent two', `received ${long}x`, 'received yes', 'acked 1', 'acked 2']);
  expect(south.terminal.state[0]!.lines.map((line) => ('text' in line ? line.text : line.note))).toEqual([
    'answered',
    'connected',
    'one',
    'two',
    `${long}x`,
    'yes',
  ]);
});

test.each([64, 256])(
  'the question of a mailbox, which has no line end, stands above the answer; a line that is still coming stays whole (frames of %i bytes)',
  async (paclen) => {
    const news = 'Hello! '.repeat(20);
    const long = 'x'.repeat(1500);
    // The prompt has no line end, so the news joins it in one line. "Your name" and "City:" end in
    // short frames and are closed by the answer, whereas the 1501 bytes of the last text are still
    // arriving in full frames when "Abort" is typed.
    await mailbox(paclen, 'node>', `${news}\rYour name`, 'City:', `${long}\r`);
    const north = await station(NORTH);
    dial(north);
    for (const answer of ['Max', 'Kiel', 'Abort']) {
      await time.advance(6000);
      north.terminal.send(1, answer);
    }
    await time.advance(60_000);
    // "Abort" stands before the long line because a line is listed when it is complete, and typing
    // must not cut it in two.
    expect(saidIn(north)).toEqual([`node>${news}`, 'Your name', 'Max', 'City:', 'Kiel', 'Abort', long, 'Bye']);
  },
);

test('a question stands above its answer also where its frame is as long as a full one often is', async () => {
  // 58 characters, a carriage return and "Name:" make 64 bytes, one of the usual frame lengths.
  // Only the colon at the end tells that nothing more is coming.
  const greeting = 'x'.repeat(58);
  await mailbox(236, `${greeting}\rName:`, '');
  const north = await station(NORTH);
  dial(north);
  await time.advance(6000);
  north.terminal.send(1, 'Max');
  await time.advance(60_000);
  expect(saidIn(north)).toEqual([greeting, 'Name:', 'Max', 'Bye']);
});

test('who types while the greeting comes leaves its first line whole, also where a frame cuts a letter', async () => {
  // One byte for the G and two for each ü put the cut after 64 bytes in the middle of a letter.
  // The bytes must be joined before they are decoded.
  const greeting = `G${'ü'.repeat(100)}`;
  await mailbox(64, greeting, '\r');
  const north = await station(NORTH);
  dial(north);
  // Stops as soon as the first part of the greeting shows, so that "list" is typed while the rest
  // is still on its way.
  while (!north.terminal.state[0]!.pending) await time.advance(100);
  north.terminal.send(1, 'list');
  await time.advance(60_000);
  expect(saidIn(north)).toEqual(['list', greeting, 'Bye']);
});

test('a session that is closed while it ends leaves the next one alone', async () => {
  const { north, south } = await callRinging();
  south.terminal.answer(1);
  await time.advance(5000);
  north.terminal.send(1, 'bye');
  await time.advance(5000);
  north.terminal.disconnect(1);
  // Closing comes right after disconnecting, before the other station can have confirmed. It must
  // neither send a second DISC nor leave anything behind that reaches session 2.
  north.terminal.close(1);
  expect(north.terminal.state).toEqual([]);
  await time.advance(5000);
  expect(dial(north)).toEqual({ id: 2 });
  await time.advance(5000);
  south.terminal.answer(2);
  await time.advance(300_000);
  expect(air.sent.filter((type) => type === 'DISC')).toHaveLength(1);
  expect(north.terminal.state).toMatchObject([{ status: { state: 'connected' } }]);
  // The three lines are "calling", "connected" and "bye". A closed session no longer listens to
  // its link, so no note about the end is added.
  expect(north.kept).toMatchObject([{ remote: SOUTH, lines: { length: 3 } }]);
});

test('a station that went without a word can be called again as soon as its session is closed', async () => {
  const { north, south } = await callRinging();
  south.terminal.answer(1);
  await time.advance(5000);
  air.isSilent = true;
  north.terminal.close(1);
  // Dialling again at once must not be "busy", although the old link can never get an answer to
  // its DISC.
  expect(dial(north)).toEqual({ id: 2 });
  await time.advance(300_000);
  expect(air.sent.filter((type) => type === 'DISC')).toHaveLength(1);
});

test('a terminal that stops takes its leave once, and keeps what was said', async () => {
  const { north, south } = await callRinging();
  south.terminal.answer(1);
  await time.advance(5000);
  south.terminal.send(1, 'Your name?');
  await time.advance(5000);
  north.terminal.stop();
  await time.advance(900_000);
  expect(air.sent.filter((type) => type === 'DISC')).toHaveLength(1);
  expect(south.terminal.state).toMatchObject([{ status: { ended: 'remote' } }]);
  expect(north.kept).toMatchObject([{ radio: 'Name of radio 1', lines: { 2: { text: 'Your name?' } } }]);
  expect(north.notes.at(-1)).toBe(`connected to ${SOUTH}`);
});

test('a call rings on one radio, and not while a program answers for the callsign', async () => {
  const north = await station(NORTH);
  // Both radios of south hear each call, yet it may ring only once.
  const south = await station(SOUTH, 2);
  dial(north);
  await time.advance(10_000);
  expect(south.terminal.calls).toMatchObject([{ id: 1, remote: NORTH, channelId: 'radio 1' }]);
  south.terminal.programSpoke(SOUTH, NORTH);
  expect(south.terminal.calls).toEqual([]);

  // North goes on calling during this minute. The calls must not ring, and the log below mentions
  // them once, not at each repetition.
  south.held.add(SOUTH);
  await time.advance(60_000);
  expect(south.terminal.calls).toEqual([]);
  south.held.clear();
  await time.advance(20_000);
  expect(south.terminal.calls).toHaveLength(1);
  // Whoever dials a station that calls answers it.
  expect(dial(south)).toEqual({ id: 1 });
  expect(south.terminal).toMatchObject({ calls: [], state: [{ chat: true, incoming: true }] });
  // The same settings again leave no second "taking calls" in the log; only the change to N0CALL
  // adds a note.
  south.terminal.configure({ takeCalls: true, callsign: SOUTH });
  south.terminal.configure({ takeCalls: true, callsign: 'N0CALL' });
  expect(south.notes).toEqual([
    `taking calls for ${SOUTH}`,
    `${NORTH} is calling ${SOUTH} on Name of radio 1: waiting for an answer`,
    `the call from ${NORTH} was answered by the program on the KISS server`,
    `calls to ${SOUTH} are left to the program on the KISS server while it uses that callsign`,
    `${NORTH} is calling ${SOUTH} on Name of radio 1: waiting for an answer`,
    expect.stringMatching(/^answered Q1NOR after \d+ s$/),
    'not taking calls: N0CALL cannot be used on the air',
  ]);
});

test('a device that left the air to another one of the station does not end the sessions of that one', async () => {
  const idle = await station(SOUTH);
  // Two devices share the callsign here. The idle one knows nothing of the session, and a DM from
  // it, during the hold or after, would end the session for north.
  idle.hub.setTransmitHold('held elsewhere');
  const { north, south } = await callRinging();
  south.terminal.answer(1);
  await time.advance(300_000);
  idle.hub.setTransmitHold(null);
  await time.advance(300_000);
  expect(air.sent).not.toContain('DM');
  expect(north.terminal.state).toMatchObject([{ status: { state: 'connected' } }]);
});

test.each(['answers', 'dials'])('the device on the air does not end the session that another one %s', async (way) => {
  const onAir = await station(SOUTH);
  const [north, south] = [await station(NORTH), await station(SOUTH)];
  // The roles are turned round: the device with the session carries the hold, and onAir, which is
  // free to transmit, has to keep quiet about a session that isn't its own.
  south.hub.setTransmitHold('held elsewhere');
  const [caller, called] = way === 'dials' ? [south, north] : [north, south];
  dial(caller);
  await time.advance(1000);
  called.terminal.answer(1);
  await time.advance(600_000);
  expect(air.sent).not.toContain('DM');
  expect(onAir.terminal.calls).toEqual([]);
  // The other device's answer must not be mistaken for that of a program on the KISS server.
  expect(onAir.notes.join()).not.toContain('KISS server');
  expect(north.terminal.state).toMatchObject([{ status: { state: 'connected' } }]);
});

test('a station that still believes in a session learns that it is over, though the end of it was heard back', async () => {
  // With two radios on one frequency, the second hears what the first one sends, including south's
  // own part in ending the session.
  const south = await station(SOUTH, 2);
  const north = await station(NORTH);
  dial(north);
  await time.advance(1000);
  south.terminal.answer(1);
  await time.advance(5000);
  north.terminal.disconnect(1);
  await time.advance(5000);
  const frame = { destination: parseCallsign(SOUTH)!, source: parseCallsign(NORTH)!, path: [] };
  const poll = writeLinkFrame({ ...frame, type: 'RR', command: true, pollFinal: true });
  // Goes straight to the transport, past north's terminal, which has ended the session and would
  // not poll by itself.
  await (north.hub.get('radio 1') as KissTransport).sendLinkFrame(poll);
  await time.advance(1000);
  expect(air.sent.at(-1)).toBe('DM');
});

test('of many calls a few ring at a time', async () => {
  const south = await station(SOUTH);
  for (const letter of 'ABCDEFG') dial(await station(`Q3AA${letter}`), SOUTH);
  await time.advance(1000);
  expect(south.terminal.calls).toHaveLength(5);
  south.terminal.decline(1);
  await time.advance(20_000);
  // Declining one call frees one place, so just one of the two callers left over moves up, under
  // the next number.
  expect(south.terminal.calls.map(({ id }) => id)).toEqual([2, 3, 4, 5, 6]);
});

type Station = Awaited<ReturnType<typeof station>>;
interface Pair {
  readonly north: Station;
  readonly south: Station;
}

async function callRinging(): Promise<Pair> {
  // North is built first and dials only when south exists too, since a frame reaches just the
  // radios present when it is delivered.
  const pair = { north: await station(NORTH), south: await station(SOUTH) };
  dial(pair.north);
  await time.advance(1000);
  expect(pair.south.terminal.calls).toHaveLength(1);
  return pair;
}

function dial({ callsign, terminal }: Station, remote = callsign === NORTH ? SOUTH : NORTH) {
  return terminal.connect({ local: callsign, remote, path: '', channelId: 'radio 1' });
}

function saidIn({ terminal }: Station): readonly string[] {
  // Drops the notes, so that the tests compare only what was said, in the order of the list.
  return terminal.state[0]!.lines.flatMap((line) => (line.from === 'note' ? [] : [line.text]));
}

/** Says its first two texts to whoever calls, and one more after each answer. */
async function mailbox(paclen: number, ...texts: string[]): Promise<void> {
  const radio = new KissTransport('mailbox', () => air.radio(), { timing: time });
  await radio.connect();
  const transmit = (bytes: Uint8Array) => void radio.sendLinkFrame(bytes);
  // Uses the link manager directly, because the frame length has to be chosen per test. With a
  // window of 1, a long text needs a confirmation between frames and takes long enough to type
  // into.
  const links = new Ax25LinkManager({ timing: time, transmit, link: { window: 1, paclen } });
  radio.onLinkFrame(({ bytes }) => void links.receive(bytes));
  links.listen(parseCallsign(SOUTH)!, () => true);
  links.onIncoming((link) => {
    // Only a missing text turns into "Bye"; an empty one is sent as it is and uses up its turn.
    const speak = () => link.send(new TextEncoder().encode(texts.shift() ?? 'Bye\r'));
    link.onData(speak);
    // Both calls come before any answer, so the second text follows the first unasked.
    speak();
    speak();
  });
}

/** A terminal that takes calls, with all its radios on the one frequency. */
async function station(callsign: string, radios = 1) {
  const hub = new TransportHub({ timing: time });
  for (let number = 1; number <= radios; number++) {
    hub.add(new KissTransport(`radio ${number}`, () => air.radio(), { timing: time }));
  }
  await hub.connectAll();
  const notes: string[] = [];
  const chat: string[] = [];
  const kept: PacketTranscript[] = [];
  const held = new Set<string>();
  // Sent and received chat lines draw from this one counter, which is why the tests can name lines
  // by number.
  let ids = 0;
  const tell = (what: string) => (line: PacketChatLine) => void chat.push(`${what} ${line.text}`);
  const terminal = new PacketTerminalRuntime({
    timing: time,
    hub,
    onChange() {},
    note: (text) => notes.push(text),
    channelName: (id) => `Name of ${id}`,
    newId: () => String(++ids),
    keep: (transcript) => kept.push(transcript),
    heldByProgram: (name) => held.has(name),
    onCall() {},
    chat: {
      received: tell('received'),
      sent: tell('sent'),
      resolved: (id, state) => void chat.push(`${state} ${id}`),
    },
  });
  // The terminal gets to see the frames of its radios only through this call, so it has to be in
  // place before time moves on.
  hub.onLinkFrame((frame, meta) => terminal.noteLinkFrame(frame, meta));
  terminal.configure({ takeCalls: true, callsign });
  return { callsign, hub, terminal, notes, chat, kept, held };
}

/** Whatever one radio sends, all others hear. */
class Frequency {
  /** The kinds of all frames, in the order in which they were sent. */
  readonly sent: (string | undefined)[] = [];
  isSilent = false;
  private readonly radios = new Set<ListenerSet<[Uint8Array]>>();

  radio(): ByteStream {
    const ears = new ListenerSet<[Uint8Array]>();
    this.radios.add(ears);
    return {
      open: async () => {},
      close: async () => void this.radios.delete(ears),
      onData: (listener) => ears.add(listener),
      onClose: () => () => {},
      write: async (bytes) => {
        // A new deframer per write means that a frame is recorded only if one write holds the
        // whole of it. Recording comes before the test for silence, so frames that nobody hears
        // are counted too.
        this.sent.push(...new KissDeframer().push(bytes).map(({ data }) => readLinkFrame(data)?.type));
        if (this.isSilent) return;
        // Silence is checked at sending, so a frame already under way still arrives. The set of
        // radios is read at delivery, which leaves out one that has closed meanwhile.
        time.setTimeout(() => {
          for (const other of this.radios) if (other !== ears) other.tell(bytes);
        }, 300);
      },
    };
  }
}
