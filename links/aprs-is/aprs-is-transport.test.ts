/*
 * Exercises the APRS-IS client over two kinds of line stream. The tests under "with a server" run
 * against a fake server on a local port, and wait with `vi.waitFor` for what arrives there. Most
 * of the later transport tests hand the link a `TestLineStream` and a `DrivenTime`, so that
 * minutes and hours of redials, keepalives and expiries pass at once and to the millisecond. The
 * rest check the plain functions for login names, refusals, filters and regions.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { DrivenTime } from '../../test/driven-time';
import { FakeAprsIs } from '../../test/fake-aprs-is';
import { FakeKissTnc } from '../../test/fake-kiss-tnc';
import { frameOf } from '../../test/frame-of';
import { nodeByteStream, nodeLineStream } from '../../test/node-streams';
import { QUICK_RECONNECT } from '../../test/transport-contract';
import { KissTransport } from '../kiss-transport';
import { ListenerSet } from '../listener-set';
import { isLineStale } from '../receive-health';
import { provenanceLabel } from '../transport';
import { TransportHub } from '../transport-hub';
import { defaultFilter } from './aprs-is-filter';
import {
  aprsIsSoftware,
  deviceLogin,
  loginNameFor,
  loginNamesFrom,
  numberedLogin,
  pickDeviceLoginSuffix,
} from './aprs-is-login';
import { aprsIsRegionForCountry, regionForHost } from './aprs-is-servers';
import { type AprsIsConfig, AprsIsTransport, isLoginRefusal, type LineStream } from './aprs-is-transport';

/**
 * Its source is the default login of `linkWith`, so `lineOf` keeps the WIDE1-1 path. The same text
 * from another SSID loses it.
 */
const OWN = 'N1CALL-9>APRS,WIDE1-1:>on the air';

describe('with a server', () => {
  const server = new FakeAprsIs();
  const links: AprsIsTransport[] = [];

  beforeEach(() => server.start());
  // The links close before the server stops, so that none of them starts to redial a server that
  // is gone. `splice(0)` also empties the list for the next test. The flags are reset here because
  // one server object serves all tests of the block.
  afterEach(async () => {
    await Promise.all(links.splice(0).map((link) => link.close()));
    await server.stop();
    server.logins.length = 0;
    server.refusal = null;
    server.silent = false;
  });

  // `config` is spread last, so a test can override the callsign and the reconnect times too.
  // Without a `login` the link signs in as N1CALL-9. Only links made here are closed by
  // `afterEach`.
  const linkWith = (config: Partial<AprsIsConfig> = {}) => {
    const link = new AprsIsTransport('is', () => nodeLineStream(server.port), {
      callsign: 'N1CALL-9',
      reconnect: QUICK_RECONNECT,
      ...config,
    });
    links.push(link);
    return link;
  };

  test('logs in with passcode, software and filter, and updates the filter', async () => {
    // The login differs from the callsign here, so the ranges m/20000 and m/150 reach the server
    // as f/N1CALL-9/20000 and f/N1CALL-9/150, and g/N1CALL-9 is added for the station's messages.
    const filter = 'b/N1CALL*\r\n#filter m/20000\n m/150';
    const link = linkWith({ login: 'n1call-kq', filter, ...aprsIsSoftware('2.4.1 (build 7)') });
    await link.connect();
    await vi.waitFor(() => expect(link).toMatchObject({ loginState: 'verified', serverName: server.name }));
    // A line break in the filter must not end the login line.
    const effective = 'b/N1CALL* #filter f/N1CALL-9/20000 f/N1CALL-9/150 g/N1CALL-9';
    expect(server.logins).toEqual([
      {
        name: 'n1call-kq',
        passcode: expect.any(Number),
        software: 'Quilvane 2.4.1-(build-7)',
        filter: effective,
        verified: true,
      },
    ]);
    // Names are trimmed, put in capitals and freed of blanks and duplicates, which gives
    // b/M0ABC/G4XYZ-7. The second call yields the same term, so `add` returns early and the server
    // sees one filter line for both.
    link.setBuddies([' m0abc', 'M0ABC ', 'G4XYZ-7', '']);
    link.setBuddies(['m0abc', 'g4xyz-7']);
    // Only NET1 passes: a group has one to nine letters or digits, and the others are too long or
    // contain a hyphen.
    link.setGroups(['NET1', 'TOOLONGNAME', 'NO-GROUP']);
    link.setOwnRange({ latitude: -33.9, longitude: 151.2, km: 99.6 });
    const buddies = `#filter ${effective} b/M0ABC/G4XYZ-7`;
    await vi.waitFor(() =>
      expect(server.comments).toEqual([buddies, `${buddies} g/NET1`, `${buddies} g/NET1 r/-33.90/151.20/100`]),
    );
  });

  test('sends packets of its own login as they are, and those of others as coming over the internet', async () => {
    const link = linkWith();
    await link.connect();
    await vi.waitFor(() => expect(link.loginState).toBe('verified'));
    await link.send(frameOf(OWN));
    // N1CALL-7 is not the login, so its path becomes TCPIP*. The carriage return at the end is
    // dropped; one inside the text, as below, makes the send fail.
    await link.send(frameOf(`${OWN.replace('-9', '-7')}\r`));
    await link.sendRaw('M0ABC>APRS,WIDE1*,qAR,N1CALL-9:>heard on the air');
    await expect(link.send(frameOf('N1CALL-9>APRS:>two\rlines'))).rejects.toThrow('line break');
    // The count rises only after a line has been written, so the rejected packet is not in it.
    expect(link.framesSent).toBe(3);
    await vi.waitFor(() =>
      expect(server.packets).toEqual([
        OWN,
        'N1CALL-7>APRS,TCPIP*:>on the air',
        'M0ABC>APRS,WIDE1*,qAR,N1CALL-9:>heard on the air',
      ]),
    );
  });

  test('sends nothing with a login that the server does not trust', async () => {
    const link = linkWith({ passcode: 12345 });
    await link.connect();
    await vi.waitFor(() => expect(link.loginState).toBe('unverified'));
    await expect(link.send(frameOf(OWN))).rejects.toThrow('login for N1CALL-9 is unverified');
    // With passcode -1 `canTransmit` is false. That is checked before the login state, so this
    // send fails the same way whether or not the server has answered yet.
    const listener = linkWith({ passcode: -1 });
    await listener.connect();
    await expect(listener.send(frameOf(OWN))).rejects.toThrow('receive-only');
  });

  test.each(['ends', 'holds'])('tells of a refused login, and recovers where the server %s the line', async (does) => {
    server.refusal = '# Login by user N1CALL-9 not allowed';
    // Matters where the server holds the line: no close event comes then, and only `pumpKeepalive`
    // gives up a refused login and dials again. At the usual ten minutes `vi.waitFor` would run
    // out first.
    const link = linkWith({ keepaliveMs: 500 });
    await link.connect();
    await vi.waitFor(() => expect(link.state).toBe('error'));
    expect(link.lastError?.message).toBe('APRS-IS refused the login for N1CALL-9: Login by user N1CALL-9 not allowed');
    server.refusal = null;
    if (does === 'ends') server.dropClients();
    await vi.waitFor(() => expect(link).toMatchObject({ state: 'connected', loginState: 'verified', lastError: null }));
  });

  test('notices a server that takes the call and says nothing, and waits for one that has to wait', async () => {
    const time = new DrivenTime();
    server.silent = true;
    const link = linkWith({ timing: time });
    await link.connect();
    const isStale = () => isLineStale({ kind: link.kind, state: link.state, lineSilenceMs: link.linkSilenceMs() });
    // The silence counts from the end of the dial, since no line has come. Exactly 120,000 ms is
    // still in order, and one more is stale.
    time.sleep(120_000);
    expect(isStale()).toBe(false);
    time.sleep(1);
    expect(isStale()).toBe(true);
    // Pausing and resuming both set the time of the last line to now, and while paused the silence
    // is null. So ten paused minutes don't count, and after resuming the full 120,001 ms must pass
    // again.
    for (const isPaused of [true, false]) {
      link.pauseReceiving(isPaused);
      expect(isStale()).toBe(false);
      time.sleep(isPaused ? 600_000 : 120_001);
      expect(isStale()).toBe(!isPaused);
    }
  });

  test('a packet heard on the air and over the internet is one packet with both ways in it', async () => {
    const tnc = new FakeKissTnc();
    await tnc.start();
    const hub = new TransportHub();
    hub.add(linkWith());
    hub.add(new KissTransport('tnc', () => nodeByteStream(tnc.port)));
    const packets: string[] = [];
    const ways: string[] = [];
    hub.onFrame(({ frame }) => packets.push(frame.payload));
    // Each event adds two entries, the label and the gateway of the second way. The exact list
    // expected below therefore also shows that there was a single event.
    hub.onProvenance(({ provenance }) => ways.push(provenanceLabel(provenance), provenance[1]?.igate ?? ''));
    expect(await hub.connectAll()).toEqual([]);
    // Both ends must have their client first, or what is heard next would reach nobody.
    await vi.waitFor(() => expect([server.logins.length, tnc.clientCount]).toEqual([1, 1]));

    tnc.hear('M0ABC>APRS,WIDE1-1:>h\xf6re');
    await vi.waitFor(() => expect(packets).toEqual(['>h\xf6re']));
    // Only the path differs from the copy heard on the air; source, destination and text are the
    // same, which makes it the same packet to the hub.
    server.say('M0ABC>APRS,DIGI*,qAR,GATE-1:>h\xf6re');
    await vi.waitFor(() => expect(ways).toEqual(['both', 'GATE-1']));
    expect(packets).toHaveLength(1);

    await hub.closeAll();
    await tnc.stop();
  });
});

test.each([
  ['verified', true],
  ['unverified', false],
])('a server that soon ends each %s login is dialled ever later', async (login, isNamesakeSuspected) => {
  const time = new DrivenTime();
  const streams: TestLineStream[] = [];
  const createStream = () => {
    streams.push(new TestLineStream());
    return streams.at(-1)!;
  };
  // A fixed `random` makes the waits exact.
  const link = new AprsIsTransport('is', createStream, { callsign: 'N1CALL', timing: time, random: () => 0 });
  await link.connect();
  const logIn = () => streams.at(-1)?.lines.tell(`# logresp N1CALL ${login}, server T2TEST`);

  const waits: number[] = [];
  for (let losses = 1; losses <= 4; losses++) {
    logIn();
    // Checked before the loss of this round, so the fourth round is the first with three short
    // verified logins behind it. An unverified login lengthens the waits too, but never raises the
    // suspicion.
    expect(link.duplicateLoginSuspected).toBe(isNamesakeSuspected && losses > 3);
    // Ten seconds are too short to prove the link. Each welcome sets `attempt` to 0, and
    // `linkLost` raises it again to the short drops less one: 0, 1, 2, 3, hence 1, 2, 4 and 8
    // seconds.
    await time.advance(10_000);
    streams.at(-1)?.closed.tell();
    const [wait = 0] = time.waits;
    waits.push(wait);
    await time.advance(wait);
  }
  expect(waits).toEqual([1000, 2000, 4000, 8000]);

  logIn();
  // Thirty seconds prove the link: the suspicion ends at once, and the next loss clears the count,
  // so the wait is back at one second.
  await time.advance(30_000);
  expect(link.duplicateLoginSuspected).toBe(false);
  streams.at(-1)?.closed.tell();
  expect(time.waits).toEqual([1000]);
});

test.each([
  ['the login', 0],
  ['a packet', 1],
])('a server that takes the call and never reads %s is dialled anew', async (_, linesRead) => {
  const time = new DrivenTime();
  let dials = 0;
  const createStream = () => {
    dials++;
    const stream = new TestLineStream();
    const read = stream.writeLine.bind(stream);
    // Takes the first `linesRead` lines and leaves any later write pending for good, as a
    // connection does whose other end no longer reads.
    stream.writeLine = (line) => (stream.written.length < linesRead ? read(line) : new Promise(() => {}));
    return stream;
  };
  const link = new AprsIsTransport('is', createStream, { callsign: 'N1CALL', timing: time, random: () => 0 });
  // Not awaited: where the login itself is never read, this promise never settles.
  void link.connect();
  await time.advance(0);
  if (link.state === 'connected') void link.send(frameOf('N1CALL>APRS:>here'));
  // As long as one write may take before `writeLine` gives the link up.
  await time.advance(30_000);
  expect(link).toMatchObject({ state: 'reconnecting', lastError: { message: 'The server has stopped reading.' } });
  await time.advance(1000);
  expect(dials).toBe(2);
});

test('what is asked for while the login is being written reaches the server too', async () => {
  const stream = new TestLineStream();
  const link = new AprsIsTransport('is', () => stream, { callsign: 'N1CALL', filter: 'm/50' });
  const write = stream.writeLine.bind(stream);
  // The link is not yet connected at this point, so `setBuddies` only stores its term. `dial` then
  // finds that the login line has changed and sends the filter. Writing that filter comes through
  // here again, but the term is the same, so nothing loops.
  stream.writeLine = async (line) => {
    await write(line);
    link.setBuddies(['M0ABC']);
  };
  await link.connect();
  expect(stream.written.slice(1)).toEqual(['#filter m/50 b/M0ABC']);
  await link.close();
});

test('tells what a server that is full has said before it hung up', async () => {
  const time = new DrivenTime();
  const stream = new TestLineStream();
  const link = new AprsIsTransport('is', () => stream, { callsign: 'N1CALL', timing: time });
  await link.connect();
  stream.lines.tell('# Port full');
  stream.closed.tell();
  expect(link.lastError?.message).toMatch(/without answering the login: Port full$/);
  // Covers the redial and then enough time for the new link to be proven, after which a hang-up no
  // longer counts as an unanswered login.
  await time.advance(60_000);
  // This time it never answers, but serves the station.
  stream.closed.tell();
  expect(link).toMatchObject({ state: 'reconnecting', lastError: null });
  await link.close();
});

test('knows by the packets in its name whether another client has it on the same server', async () => {
  const time = new DrivenTime();
  const stream = new TestLineStream();
  const link = new AprsIsTransport('is', () => stream, { callsign: 'N1CALL-9', login: 'N1CALL-KQ', timing: time });
  await link.connect();
  stream.lines.tell('# logresp N1CALL-KQ verified, server T2TEST');
  // Tells of one packet and answers what the link then believes. The order of calls matters, as
  // each starts from the state the last one left.
  const isTakenAfter = (source: string, way: string) => {
    stream.lines.tell(`${source}>APRS,TCPIP*,${way}:>here`);
    return link.isCallsignTaken;
  };
  expect(isTakenAfter('N1CALL-7', 'qAC,T2TEST')).toBe(false);
  expect(isTakenAfter('N1CALL-9', 'qAC,T2TEST')).toBe(true);
  // Still true because another source leaves the finding untouched; only a packet in the station's
  // own name can set or clear it.
  expect(isTakenAfter('N1CALL-7', 'qAC,T2OTHER')).toBe(true);
  for (const way of ['qAC,T2OTHER', 'qAS,N1CALL-K2', 'qAR,GATE-1']) {
    expect(isTakenAfter('N1CALL-9', way)).toBe(false);
    // Sets the finding again, so that the next way has something to clear, and the last round
    // leaves it set for the expiry below.
    isTakenAfter('N1CALL-9', 'qAC,T2TEST');
  }
  // The finding lasts 2,400,000 ms. After 1,800,000 it holds, and 600,000 later the limit is
  // reached exactly, which already counts as over.
  await time.advance(1_800_000);
  expect(link.isCallsignTaken).toBe(true);
  await time.advance(600_000);
  expect(link.isCallsignTaken).toBe(false);

  isTakenAfter('N1CALL-9', 'qAC,T2TEST');
  // A new dial forgets the finding, since the link may reach a different server.
  await link.connect();
  expect(link.isCallsignTaken).toBe(false);
  await link.close();
});

test('what makes the filter too long for a line is asked for with a new login', async () => {
  const time = new DrivenTime();
  const streams: TestLineStream[] = [];
  const createStream = () => {
    streams.push(new TestLineStream());
    return streams.at(-1)!;
  };
  // 498 characters, so "#filter " and this make 506, within the limit of 510. With " b/M0ABC" it
  // would be 514, and only a login may be that long.
  const filter = `b/${'N2CALL/'.repeat(70)}N3CALL`;
  const link = new AprsIsTransport('is', createStream, { callsign: 'N1CALL', filter, timing: time });
  await link.connect();
  link.setBuddies(['M0ABC']);
  // The new login is already due three seconds after `setBuddies`, so this joins it and costs no
  // login of its own.
  link.setGroups(['NET1']);
  await time.advance(60_000);
  expect(streams.map(({ written }) => written)).toEqual([
    [expect.stringMatching(/ filter b\S+$/)],
    [expect.stringMatching(/ filter b\S+ b\/M0ABC g\/NET1$/)],
  ]);
  link.setBuddies(['M0ABC', 'M0XYZ']);
  // New logins keep 120 seconds apart. The last was at 3 s and it is now 60 s, so this one waits
  // 63 s instead of three.
  await time.advance(120_000);
  expect(streams).toHaveLength(3);
  // Another order and fewer groups ask for nothing the server doesn't already send, so no login is
  // spent on them.
  link.setBuddies(['M0XYZ', 'M0ABC']);
  link.setGroups([]);
  await time.advance(300_000);
  expect(streams).toHaveLength(3);
  // Leaves a new login pending, which `close` has to cancel along with the keepalive.
  link.setGroups(['NET2']);
  await link.close();
  expect(time.waits).toEqual([]);
});

test('keeps a quiet line open', async () => {
  const time = new DrivenTime();
  const stream = new TestLineStream();
  const link = new AprsIsTransport('is', () => stream, { callsign: 'N1CALL', timing: time });
  await link.connect();
  await time.advance(500_000);
  await link.send(frameOf('N1CALL>APRS:>here'));
  // The timer fires every 600 s. At 600 s the packet is only 100 s old and nothing is written; at
  // 1200 s and 1800 s the silence is long enough, which makes two lines by 2000 s.
  await time.advance(1_500_000);
  expect(stream.written.slice(2)).toEqual(['# Quilvane keepalive', '# Quilvane keepalive']);
  await link.close();
  expect(time.waits).toEqual([]);
});

describe('login names', () => {
  // The numbered form steps past the station's own SSID: AA gives 16, but 17 for N1CALL-16. The
  // suffix 9Z, and a text that is no callsign, leave the name as it is.
  test.each([
    ['N1CALL-9', 'KQ', 'N1CALL-KQ', 'N1CALL-56'],
    ['N1CALL', 'AA', 'N1CALL-AA', 'N1CALL-16'],
    ['N1CALL-16', 'AA', 'N1CALL-AA', 'N1CALL-17'],
    ['N1CALL', 'Z9', 'N1CALL-Z9', 'N1CALL-27'],
    ['N1CALL', '9Z', 'N1CALL', 'N1CALL'],
    ['MY STATION', 'AA', 'MY STATION', 'MY STATION'],
  ])('%s with %s is %s or %s', (callsign, suffix, login, numbered) => {
    expect(deviceLogin(callsign, suffix)).toBe(login);
    expect(numberedLogin(callsign, suffix)).toBe(numbered);
  });

  test('are kept, and picked anew only where another station has the suffix', () => {
    expect(loginNameFor('KQ', 'N1CALL-9')).toEqual({ suffix: 'KQ', login: 'N1CALL-KQ', picked: false });
    const drawn = () => 0;
    // The station itself is N1CALL-AA, so AA can't serve as the login's suffix. The draw of 0
    // gives AA again, and the next free one is AB.
    expect(loginNameFor('AA', 'N1CALL-AA', drawn)).toEqual({ suffix: 'AB', login: 'N1CALL-AB', picked: true });
    expect(pickDeviceLoginSuffix(() => 0.9999999, ['Z9'])).toBe('ZA');
  });

  test('differ from link to link', () => {
    // K9 is the station's own, so it is skipped. After 9 the second character goes on with A while
    // the first one stays.
    expect(loginNamesFrom('K8', 'N1CALL-K9', 3)).toEqual(['N1CALL-K8', 'N1CALL-KA', 'N1CALL-KB']);
    expect(loginNamesFrom('AA', 'N1CALL-17', 3, true)).toEqual(['N1CALL-16', 'N1CALL-18', 'N1CALL-19']);
    // One name for two links, as there is no suffix to tell them apart by.
    expect(loginNamesFrom('AA', 'NOT A CALL', 2)).toEqual(['NOT A CALL']);
  });
});

// An unverified login is no refusal, since the link stays up and receives. The last line shows
// that "failed" must be a whole word.
test.each([
  ['# Login by user N1CALL not allowed', true],
  ['#login failed', true],
  ['# logresp N1CALL unverified, server T2TEST', false],
  ['# login failedover to another server', false],
])('"%s" refuses the login: %s', (line, refuses) => expect(isLoginRefusal(line)).toBe(refuses));

test('the default filter asks for the own calls, messages to them, and the surroundings', () => {
  expect(defaultFilter('N1CALL-9')).toBe('b/N1CALL* m/150');
  const place = { latitude: 51.5, longitude: -0.12345, rangeKm: 80 };
  // N1CALL-7 needs no entry under b/, where N1CALL* covers it, but gets its own under g/. Entries
  // without a name, such as "-*", are dropped, and a known place replaces m/150 by a range around
  // it.
  expect(defaultFilter('N1CALL-9', place, ['n1call-7', 'EVENT-*', ' ', '-*'])).toBe(
    'b/N1CALL*/EVENT* g/N1CALL-7/EVENT/EVENT-* r/51.5000/-0.1235/80',
  );
});

test('a country leads to the servers of its region', () => {
  expect(['de', 'BR', 'JP', 'nz', 'US', 'XX', null].map((country) => aprsIsRegionForCountry(country).id)).toEqual([
    'euro',
    'soam',
    'asia',
    'aunz',
    'noam',
    'noam',
    'noam',
  ]);
  // A host is recognised despite capitals and blanks around it.
  expect(regionForHost(` ${aprsIsRegionForCountry('DE').host.toUpperCase()}`)?.id).toBe('euro');
});

/**
 * A stream in memory: `written` keeps what the link sends, and a test plays the server through
 * `lines.tell` and `closed.tell`. It can stand last because the tests that use it run only after
 * the whole module has been evaluated.
 */
class TestLineStream implements LineStream {
  readonly written: string[] = [];
  readonly lines = new ListenerSet<[string]>();
  readonly closed = new ListenerSet<[Error?]>();

  async open(): Promise<void> {}
  /**
   * Does not tell `closed`, which is for connections that end by themselves.
   */
  async close(): Promise<void> {}
  async writeLine(line: string): Promise<void> {
    this.written.push(line);
  }
  onLine(listener: (line: string) => void) {
    return this.lines.add(listener);
  }
  onClose(listener: (error?: Error) => void) {
    return this.closed.add(listener);
  }
}
