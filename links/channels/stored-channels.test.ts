/*
 * Checks that damaged, partial and older stored settings become usable channels. Single channels
 * are read first, then whole lists with their rules on ids and exclusive types, and last the flat
 * settings from before the list.
 */
import { describe, expect, test } from 'vitest';
import { defaultChannel } from './channel';
import { channelsFromLegacy, normalizeChannel, normalizeChannels, SUPERSEDED_APRS_IS_HOST } from './stored-channels';

describe('a stored channel', () => {
  test('keeps what can be read, and takes the default for the rest', () => {
    // Nearly every field is wrong in its own way: a number for a boolean, text for a number, a
    // value just out of range, wrong case, or an unknown key.
    const stored = {
      id: 'ch-3',
      type: 'ble',
      name: '',
      enabled: 1,
      isTransmit: 0,
      isPort: '14580',
      isRangeKm: Number.NaN,
      bleCompanyId: 65535,
      bleMode: 'text',
      benshiAprsMemory: 251,
      tcpPort: 70000,
      usbBaud: 9601,
      audioPttMode: 'VOX',
      audioPttCm108Pin: 5,
      audioTxDelay: 25,
      kissPort: 99,
      customPath: [' wide1-1 ', '', 5],
      favourite: true,
    };
    // An empty name is still text and stays, 65535 is the highest company id allowed, and port 99
    // is lowered to 15 instead of falling back to 0.
    const kept = { name: '', bleCompanyId: 65535, bleMode: 'text', txDelay: 25, kissPort: 15, customPath: ['WIDE1-1'] };
    expect(normalizeChannel(stored)).toEqual({ ...defaultChannel('ble'), id: 'ch-3', ...kept });
  });

  // 'constructor' would be found on any plain object, so it shows that types are looked up in the
  // list of choices.
  test.each([null, [], { id: '', type: 'usb' }, { id: 'x', type: 'constructor' }])('%o is none', (value) => {
    expect(normalizeChannel(value)).toBeNull();
  });

  test('comes back from storage as it was', () => {
    const channel = defaultChannel('audio', {
      audioModemMode: 'hf300',
      pathMode: 'none',
      txDelay: 70,
      isTransmit: false,
    });
    expect(normalizeChannel(JSON.parse(JSON.stringify(channel)))).toEqual(channel);
  });

  // Without a stored tcpSendTncConfig, a delay other than the usual 30 turns it on, unless
  // sendTncConfig is off; a stored value wins.
  test.each([
    [{ txDelay: 30 }, false],
    [{ txDelay: 45 }, true],
    [{ txDelay: 45, sendTncConfig: false }, false],
    [{ txDelay: 45, tcpSendTncConfig: false }, false],
  ])('of a TNC in the network, %o, has it told its delay: %s', (stored, isSent) => {
    expect(normalizeChannel({ id: 'x', type: 'network', ...stored })?.tcpSendTncConfig).toBe(isSent);
  });

  test('has its id for itself, and its type where the platform carries one link of it', () => {
    // The second 'a' is dropped although it is enabled, 'c' loses to 'b', and both network
    // channels stay on.
    const stored = [
      { id: 'a', type: 'bluetooth' },
      { id: 'a', type: 'network', enabled: true },
      { id: 'b', type: 'bluetooth', enabled: true },
      { id: 'c', type: 'bluetooth', enabled: true },
      { id: 'd', type: 'network', enabled: true },
      { id: 'e', type: 'network', enabled: true },
    ];
    const kept = normalizeChannels(stored).map(({ id, type, enabled }) => `${id} ${type} ${enabled}`);
    expect(kept).toEqual([
      'a bluetooth false',
      'b bluetooth true',
      'c bluetooth false',
      'd network true',
      'e network true',
    ]);
  });
});

test('the flat settings of an older version become five channels', () => {
  const old = {
    aprsIsEnabled: true,
    aprsIsHost: SUPERSEDED_APRS_IS_HOST,
    usbEnabled: true,
    usbName: ' TNC-X ',
    kissTcpPort: 0,
  };
  // The superseded host gives way to the one passed in, and port 0 to the default.
  const channels = channelsFromLegacy(old, 'euro.example');
  expect(channels.map(({ id }) => id)).toEqual(['audio-modem', 'usb-tnc', 'bt-tnc', 'kiss-tcp', 'aprs-is']);
  expect(channels[1]).toMatchObject({ enabled: true, name: 'TNC-X', usbName: ' TNC-X ', usbBaud: 9600 });
  expect(channels[3]).toMatchObject({ enabled: false, tcpHost: '', tcpPort: 8001 });
  expect(channels[4]).toMatchObject({ enabled: true, isTransmit: true, isHost: 'euro.example', isRangeKm: 150 });
  // Converted channels must pass through normalizing unchanged, or they would differ after the
  // next load.
  expect(normalizeChannels(channels)).toEqual(channels);
});
