/*
 * Drives a hub through fake links and a hand-moved clock, and checks how it sorts incoming copies
 * and where it sends packets. A test builds hub and links together, makes a link hear or refuse
 * frames, and reads either the hub's events as short lines of text or the outcome of a send. The
 * clock is shared by hub and links, so windows and timeouts pass without real waiting. Event order
 * matters, because the lines are compared as one list.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import type { Frame } from '../core';
import { DrivenTime } from '../test/driven-time';
import { frameOf } from '../test/frame-of';
import { BaseTransport, type FrameMeta, type TransportCapabilities } from './transport';
import { type SendTarget, TransportHub, type TransportHubOptions } from './transport-hub';

const POSITION = 'M0ABC-9>APRS,WIDE1-1:!5130.00N/00007.00W>';
/**
 * The same packet as above after a repeater changed its path. The path is no part of the hub's
 * key, so both lines must count as one packet.
 */
const SAME_REPEATED = 'M0ABC-9>APRS,DIGI*,WIDE1*:!5130.00N/00007.00W>';
const OWN = 'N1CALL>APRS,WIDE1-1:>on the air';
const OWN_REPEATED = 'N1CALL>APRS,DIGI*,WIDE1*:>on the air';

/**
 * Replaced before each test, and read by hub and links alike, so a hub has to be built inside the
 * test that uses it.
 */
let time: DrivenTime;
beforeEach(() => {
  time = new DrivenTime();
});

describe('copies of one packet', () => {
  test('from several links are one packet with its provenance, and from one link repeats', () => {
    const { links, events } = hubWith({ radio: {}, is: { isLocalRF: false } });
    links.radio.hear(POSITION);
    links.is.hear(SAME_REPEATED, { qConstruct: 'qAR', igate: 'GATE' });
    links.radio.hear(SAME_REPEATED);
    links.is.hear(POSITION);
    expect(events()).toEqual(['new: radio', 'copy: radio is', 'repeat: radio', 'repeat: is']);
  });

  // Age is measured from the first copy and must exceed the window: at 30,000 ms the second link
  // still adds a copy, at 30,001 ms the third starts a new packet. The copy in between doesn't
  // extend the window.
  test('belong together for 30 seconds after the first one, however many came since', () => {
    const { links, events } = hubWith({ radio: {}, other: {}, third: {} });
    links.radio.hear(POSITION);
    time.sleep(30_000);
    links.other.hear(POSITION);
    time.sleep(1);
    links.third.hear(POSITION);
    expect(events()).toEqual(['new: radio', 'copy: radio other', 'new: third']);
  });

  // The second send replaces the record of the first, so age counts from 400,000 ms. At 1,000,000
  // ms it is exactly 600,000 and the packet still an echo; one millisecond later it is new. The
  // hub's own transmission doesn't count as heard, which is why the first return on the same link
  // is an echo and only the next a repeat.
  test('of a packet of our own are echoes for ten minutes after the latest try', async () => {
    const { hub, links, events } = hubWith({ radio: {} });
    await hub.send(frameOf(OWN));
    time.sleep(400_000);
    await hub.send(frameOf(OWN));
    time.sleep(600_000);
    links.radio.hear(OWN_REPEATED);
    links.radio.hear(OWN_REPEATED);
    time.sleep(1);
    links.radio.hear(OWN_REPEATED);
    expect(events()).toEqual(['sent: radio', 'sent: radio', 'echo: radio radio', 'repeat: radio', 'new: radio']);
  });

  test('in a capture that is being imported all count', () => {
    const { links, events } = hubWith({ radio: {}, replay: {} });
    // Heard live first, to show that a recorded copy neither joins a packet already known nor is
    // held back by it.
    links.radio.hear(POSITION);
    links.replay.hear(POSITION, { fromCapture: true });
    links.replay.hear(POSITION, { fromCapture: true });
    expect(events()).toEqual(['new: radio', 'new: replay', 'new: replay']);
  });
});

test('frames of other protocols are told apart from APRS', () => {
  const { hub, links, events } = hubWith({ radio: {} });
  const others: Frame[] = [];
  hub.onOtherFrame((other) => others.push(other));
  // A frame with a protocol id goes to the other listeners and never reaches the APRS events; the
  // recorded one below is dropped altogether.
  const fileFrame = { ...frameOf(POSITION), pid: 0xbb };
  links.radio.hear(fileFrame);
  links.radio.hear(fileFrame, { fromCapture: true });
  expect(others).toEqual([fileFrame]);
  expect(events()).toEqual([]);
});

describe('a packet is sent', () => {
  // Accepted ids follow the order in which the links were added, so "first" means vhf here.
  const targets: [target: SendTarget, packet: string, sentOn: string[]][] = [
    ['all', OWN, ['vhf', 'is', 'hf']],
    ['first', OWN, ['vhf']],
    ['rf', OWN, ['vhf', 'hf']],
    ['internet', OWN, ['is']],
    ['internet-only', OWN, ['is']],
    [{ transportId: 'hf' }, OWN, ['hf']],
    [{ transportId: 'listener' }, OWN, []],
    // Whoever writes this into the path wants the packet kept off the internet.
    ['all', 'N1CALL>APRS,RFONLY:>here', ['vhf', 'hf']],
    ['internet-only', 'N1CALL>APRS,NOGATE:>here', []],
  ];

  test.each(targets)('to %o: %s', async (target, packet, sentOn) => {
    const { hub } = hubWith({
      vhf: {},
      listener: { canTransmit: false },
      is: { isLocalRF: false },
      hf: {},
      unplugged: { isConnected: false },
    });
    expect(await hub.send(frameOf(packet), target)).toEqual({ accepted: sentOn, failed: [] });
  });

  test('by radio where there is no internet, unless the internet alone was asked for', async () => {
    const { hub } = hubWith({ radio: {} });
    expect((await hub.send(frameOf(OWN), 'internet')).accepted).toEqual(['radio']);
    expect((await hub.send(frameOf(OWN), 'internet-only')).accepted).toEqual([]);
  });

  test('with the path of each link', async () => {
    // An empty path is a path of its own and strips the hops, while null leaves the frame as it
    // is. With pathAsWritten the hub doesn't ask at all.
    const linkPath = (id: string) => (id === 'hf' ? [] : null);
    const { hub, links } = hubWith({ vhf: {}, hf: {} }, { linkPath });
    await hub.send(frameOf(OWN));
    await hub.send(frameOf(OWN), 'all', [], { pathAsWritten: true });
    expect(links.vhf.sent).toEqual([OWN, OWN]);
    expect(links.hf.sent).toEqual(['N1CALL>APRS:>on the air', OWN]);
  });

  test('and the fastest link may end the wait, while the outcome tells of all', async () => {
    const { hub, links } = hubWith({ broken: {}, slow: {}, quick: {} });
    let finishSlow = () => {};
    links.broken.takes = () => Promise.reject(new Error('out of paper'));
    links.slow.takes = () =>
      new Promise((resolve) => {
        finishSlow = resolve;
      });
    const settled = new Promise<unknown>((onSettled) => {
      // The slow link is released only after the send has returned, so a send that waited for
      // every link would never get there. The broken link's refusal must not end the wait either.
      const sending = hub.send(frameOf(OWN), 'all', [], { until: 'first', onSettled });
      void sending.then((outcome) => {
        expect(outcome.accepted).toEqual(['quick']);
        finishSlow();
      });
    });
    const failed = [{ transportId: 'broken', error: new Error('out of paper') }];
    expect(await settled).toEqual({ accepted: ['quick', 'slow'], failed });
  });

  test('and a link that has hung holds up nobody for more than a minute', async () => {
    const { hub, links } = hubWith({ hung: {}, quick: {} });
    links.hung.takes = () => new Promise(() => {});
    const sending = hub.send(frameOf(OWN));
    await time.advance(60_000);
    const failed = [{ transportId: 'hung', error: new Error('The link did not take the packet.') }];
    expect(await sending).toEqual({ accepted: ['quick'], failed });
    // The time limit is cleared for the quick link too, so no timer outlives the send.
    expect(time.waits).toEqual([]);
  });
});

/** A link in the hands of a test. */
class TestLink extends BaseTransport {
  readonly sent: string[] = [];
  /**
   * Replaced by a test to refuse or stall a frame; one that isn't taken never shows up in the sent
   * list.
   */
  takes: () => Promise<void> = async () => {};

  async connect(): Promise<void> {
    this.setState('connected');
  }

  async close(): Promise<void> {
    this.setState('closed');
  }

  async send(sent: Frame): Promise<void> {
    await this.takes();
    this.sent.push(sent.raw);
  }

  hear(heard: string | Frame, extra?: Partial<FrameMeta>): void {
    this.emitFrame(typeof heard === 'string' ? frameOf(heard) : heard, this.meta(time.now(), extra));
  }
}

function hubWith<Id extends string>(
  given: Record<Id, Partial<TransportCapabilities> & { readonly isConnected?: boolean }>,
  options: TransportHubOptions = {},
) {
  const hub = new TransportHub({ timing: time, ...options });
  const links = {} as Record<Id, TestLink>;
  for (const id in given) {
    const { isConnected = true, ...capabilities } = given[id];
    links[id] = new TestLink(id, 'loopback', {
      canTransmit: true,
      isLocalRF: true,
      supportsPath: true,
      ...capabilities,
    });
    hub.add(links[id]);
    // Connecting sets the state before its first wait, so the link is ready to send when this
    // function returns.
    if (isConnected) void links[id].connect();
  }
  const events: string[] = [];
  const ids = (provenance: readonly FrameMeta[]) => provenance.map(({ transportId }) => transportId).join(' ');
  hub.onFrame(({ provenance }) => events.push(`new: ${ids(provenance)}`));
  hub.onProvenance(({ provenance, echo }) => events.push(`${echo ? 'echo' : 'copy'}: ${ids(provenance)}`));
  hub.onRepeatHeard(({ meta }) => events.push(`repeat: ${meta.transportId}`));
  hub.onSent(({ sentOn }) => events.push(`sent: ${sentOn.transportId}`));
  return { hub, links, events: () => events };
}
