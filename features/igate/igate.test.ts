/*
 * Drives a connected station from both ends: packets come in with hearOnAir, hearOnline or raw
 * bytes, and what leaves is read from station.radio.packets and station.internet.packets. Passing
 * on goes on in the background, so the cases wait with until() before they compare. A refusal
 * leaves nothing to wait for. It shows in a later packet that does get through, or in the
 * counters, and so the order of the packets within a case matters.
 */
import { expect, test } from 'vitest';
import { APP_TOCALL } from '../../config/app-tocall';
import { DEFAULT_IGATE, type IgateSettings } from '../../config/igate-settings';
import { type DrivenStation, RADIO_CHANNEL, until } from '../../test/driven-station';
import { startConnectedStation } from '../../test/start-station';
import { Igate } from './igate';

const gateways = { igate: (deps: ConstructorParameters<typeof Igate>[0]) => new Igate(deps), digipeater: null };

function startGate(settings: Partial<IgateSettings> = {}): Promise<DrivenStation> {
  return startConnectedStation({
    features: { gateways: { ...gateways, kissServer: null } },
    config: { igate: { ...DEFAULT_IGATE, toInternet: true, toRf: true, ...settings } },
  });
}

/**
 * The padding matters: an addressee fills nine characters between its colons, so "Q1ABC-7" is
 * followed by two blanks here and again in the transmitted text expected below.
 */
function messageTo(addressee: string, text: string, from = 'Q2FAR'): string {
  return `${from}>APRS,TCPIP*,qAC,T2FAKE::${addressee.padEnd(9)}:${text}`;
}

test('what a radio hears reaches the internet once, and says whether an answer can come back', async () => {
  const station = await startGate();
  await station.hearOnAir('Q1ABC-7>APRS,WIDE1-1:>direct');
  await station.hearOnAir('Q1ABC-7>APRS,Q5DIGI*:>direct');
  await station.hearOnAir('Q3DEF>APRS,Q5DIGI*:>repeated');
  await station.hearOnAir('Q3DEF>APRS,RFONLY:>not for everybody');
  await station.hearOnAir('Q5DIGI>APRS:}Q4GHI>APRS,Q5DIGI*:>forwarded');
  await until(() => station.app.igate.events.length === 3 && station.internet.packets.length > 2);
  expect(station.internet.packets).toEqual([
    'Q1ABC-7>APRS,WIDE1-1,qAR,Q0OWN:>direct',
    'Q3DEF>APRS,Q5DIGI*,qAO,Q0OWN:>repeated',
    'Q4GHI>APRS,Q5DIGI*,qAO,Q0OWN:>forwarded',
  ]);
  // Three stations are Q1ABC-7, Q3DEF and Q5DIGI. Q3DEF counts through its RFONLY packet, which
  // came directly though it wasn't passed on. Its earlier packet came by the digipeater alone and
  // therefore still carries qAO.
  expect(station.app.igate.counters).toMatchObject({ toInternet: 3, toRf: 0, heard: 3 });
  const [newest] = station.app.igate.events;
  await station.shown();
  expect(station.window.packets.get().packets.find(({ id }) => id === newest?.packetId)).toMatchObject({
    handled: expect.arrayContaining(['gate-is']),
  });

  // The change of settings keeps the list of heard stations, and the digipeated packet that
  // follows is now held back.
  await station.app.updateConfig(({ igate }) => ({ igate: { ...igate, directOnly: true } }));
  await station.hearOnAir('Q3DEF>APRS,Q5DIGI*:>again');
  await station.hearOnAir('Q3DEF>APRS:>here');
  await until(() => station.internet.packets.length > 3);
  expect(station.internet.packets.slice(3)).toEqual(['Q3DEF>APRS,qAR,Q0OWN:>here']);

  // Half an hour without them.
  await station.time.advance(1_800_001);
  // Falling silent reports nothing by itself. This packet makes the gate count its neighbours
  // again, one millisecond after the half hour has passed.
  await station.hearOnline('Q2FAR>APRS,TCPIP*,qAC,T2FAKE:>somewhere');
  expect(station.app.igate.counters.heard).toBe(0);
});

test('a message for a station nearby goes out by radio, and no burst fills the channel', async () => {
  // The "?" can't be read as a callsign, so the path on the air is WIDE1-1 alone.
  const station = await startGate({ txPath: ['WIDE1-1', '?'] });
  await station.hearOnline(messageTo('Q1ABC-7', 'too early'));
  await station.hearOnAir('Q1ABC-7>APRS:>here');
  await station.hearOnline(messageTo('Q4GHI', 'not heard here'));
  // From here on the addressee is known nearby, so what stops this message and the next is the way
  // they came by the internet.
  await station.hearOnline(messageTo('Q1ABC-7', 'not verified').replace('qAC', 'qAX'));
  await station.hearOnline(messageTo('Q1ABC-7', 'came by this gate').replace('qAC,T2FAKE', 'qAR,Q0OWN'));
  // One piece of a connection often brings many packets.
  station.internet.sendBytes([1, 2, 3, 4, 5, 6, 7].map((n) => `${messageTo('Q1ABC-7', `no. ${n}`)}\r\n`).join(''));
  // Seven events are the one packet that went up, "here", and the six messages that went down.
  await until(() => station.app.igate.events.length === 7 && station.radio.packets.length > 5);
  await station.shown();
  expect(station.radio.packets).toEqual(
    [1, 2, 3, 4, 5, 6].map((n) => `Q0OWN>${APP_TOCALL},WIDE1-1:}Q2FAR>APRS,TCPIP,Q0OWN*::Q1ABC-7  :no. ${n}`),
  );
  // The seventh message meets the limit of six a minute. Those refused earlier never reached the
  // limiter and don't count as limited.
  expect(station.app.igate.counters).toMatchObject({ toRf: 6, messagesToRf: 6, limited: 1 });

  // Its own transmission, repeated by somebody, goes neither way.
  await station.hearOnAir(station.radio.packets[0]!.replace('WIDE1-1', 'Q5DIGI*'));
  expect(station.internet.packets).toEqual(['Q1ABC-7>APRS,qAR,Q0OWN:>here']);
});

test('a message goes out by the second radio that hears its addressee where the first one takes nothing', async () => {
  const station = await startGate();
  await station.app.updateConfig(({ channels }) => ({ channels: [...channels, { ...channels[1]!, id: 'second' }] }));
  await station.connected();
  await station.hearOnAir('Q1ABC>APRS:>heard on both');
  await station.hearOnAir('Q1ABC>APRS:>heard on both again');
  const tried: string[] = [];
  // push() answers the new length, so whichever radio is asked first rejects and the other one
  // really sends.
  for (const radio of [RADIO_CHANNEL, 'second'].map((id) => station.engine.holdings.hub!.get(id)!)) {
    const send = radio.send.bind(radio);
    radio.send = (frame) => (tried.push(radio.id) === 1 ? Promise.reject(new Error('busy')) : send(frame));
  }
  await station.hearOnline(messageTo('Q1ABC', 'come home'));
  await until(() => station.radio.packets.length === 1);
  // Two radios were asked, but the message counts once.
  expect(station.app.igate.counters).toMatchObject({ toRf: 1 });
});

test('while another station of the operator transmits, packets go to the internet alone', async () => {
  const station = await startGate({ positions: true, roster: ['Q7PAL-*'] });
  const position = (text: string) => `Q7PAL-9>APRS,TCPIP*,qAC,T2FAKE:!4903.50N/07201.75W>${text}`;
  await station.hearOnline(position('one'));
  await until(() => station.radio.packets.length === 1);
  // With the hold on, no radio can carry an answer. That is why Q1ABC-7 goes up with qAO below,
  // although it was heard directly.
  station.engine.holdings.hub?.setTransmitHold('held elsewhere');
  await station.hearOnline(position('two'));
  await station.hearOnAir('Q1ABC-7>APRS:>here');
  await until(() => station.internet.packets.length === 1);
  expect(station.radio.packets).toHaveLength(1);
  expect(station.internet.packets).toEqual(['Q1ABC-7>APRS,qAO,Q0OWN:>here']);
});
