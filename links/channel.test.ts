/*
 * Exercises the channel model from storage to link: normalizing what was stored, converting flat
 * settings, editing the list, telling which edits need a new link, and wording a channel's
 * description, problem and filter. Many expected values start from defaultChannel, so a case names
 * just the fields that matter to it. The list tests share one starting list and rely on edits
 * leaving it unchanged.
 */
import { describe, expect, test } from 'vitest';
import {
  addChannel,
  type Channel,
  type ChannelPatch,
  channelBuildSignature,
  channelProblem,
  channelsFromLegacy,
  channelsShapeEqual,
  defaultChannel,
  defaultChannels,
  describeChannel,
  normalizeChannel,
  normalizeChannels,
  patchChannel,
  resolveChannelFilter,
  SUPERSEDED_APRS_IS_HOST,
  setChannelEnabled,
  setChannelType,
} from './channel';

describe('a stored channel', () => {
  test('keeps what can be read, and takes the default for the rest', () => {
    // Many of these values are unusable, each in its own way: a number for a flag, text for a
    // port, NaN, a port above 65535, an option in the wrong case, a field that channels don't
    // have. They give way to the default or are dropped, without spoiling the fields beside them.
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
    // An empty name counts as a value and stays. kissPort 99 is lowered to 15 rather than reset,
    // and txDelay is taken from audioTxDelay. Of the path, ' wide1-1 ' is trimmed and put in
    // capitals, while the empty text and the number go.
    const kept = { name: '', bleCompanyId: 65535, bleMode: 'text', txDelay: 25, kissPort: 15, customPath: ['WIDE1-1'] };
    expect(normalizeChannel(stored)).toEqual({ ...defaultChannel('ble'), id: 'ch-3', ...kept });
  });

  // 'constructor' is the subtle one: plain objects inherit a property of that name, so looking a
  // type up in an object without checking for its own keys would find something.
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

  test('has its id for itself, and its type where the platform carries one link of it', () => {
    const stored = [
      { id: 'a', type: 'bluetooth' },
      { id: 'a', type: 'network', enabled: true },
      { id: 'b', type: 'bluetooth', enabled: true },
      { id: 'c', type: 'bluetooth', enabled: true },
      { id: 'd', type: 'network', enabled: true },
      { id: 'e', type: 'network', enabled: true },
    ];
    const kept = normalizeChannels(stored).map(({ id, type, enabled }) => `${id} ${type} ${enabled}`);
    // The first 'a' wins although it is off and the second is on. Then b and c compete for the one
    // Bluetooth link: b comes first and keeps it, while c stays in the list switched off. Both
    // network channels may run.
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
  const channels = channelsFromLegacy(old, 'euro.example');
  expect(channels.map(({ id }) => id)).toEqual(['audio-modem', 'usb-tnc', 'bt-tnc', 'kiss-tcp', 'aprs-is']);
  // The name is trimmed, but usbName keeps its spaces as stored. Further down, port 0 is not taken
  // over, so 8001 stands, and the superseded host gives way to the server passed in.
  expect(channels[1]).toMatchObject({ enabled: true, name: 'TNC-X', usbName: ' TNC-X ', usbBaud: 9600 });
  expect(channels[3]).toMatchObject({ enabled: false, tcpHost: '', tcpPort: 8001 });
  expect(channels[4]).toMatchObject({ enabled: true, isTransmit: true, isHost: 'euro.example', isRangeKm: 150 });
  // Converted channels must already be in normal form, so normalizing them again changes nothing.
  expect(normalizeChannels(channels)).toEqual(channels);
});

describe('the channel list', () => {
  const list = [
    defaultChannel('usb', { id: 'ch-2', enabled: true }),
    defaultChannel('bluetooth', { id: 'ch-3', enabled: true, name: 'Shack' }),
    defaultChannel('network', { id: 'kiss-tcp', enabled: true }),
  ];
  const summary = (channels: readonly Channel[]) => channels.map(({ id, name, enabled }) => `${id} ${name} ${enabled}`);

  test('gives a new channel a free id and a name of its own', () => {
    const [added] = addChannel(list, 'network').slice(-1);
    expect(added).toMatchObject({ id: 'ch-4', name: 'Network TNC 2', enabled: false });
    expect(addChannel([...list.slice(0, 2)], 'ble').at(-1)?.id).toBe('ch-4');
  });

  test('changes a type and keeps the rest, and one link of each exclusive type runs', () => {
    // ch-3 is on when it becomes a USB channel, so ch-2, the other one, is switched off. The name
    // Shack survives the change, whereas ch-2 later goes from 'USB TNC' to 'Bluetooth LE TNC'
    // along with its type, as it only had the default name.
    const changed = setChannelType(list, 'ch-3', 'usb');
    expect(summary(changed)).toEqual(['ch-2 USB TNC false', 'ch-3 Shack true', 'kiss-tcp Network TNC true']);
    expect(summary(setChannelType(changed, 'ch-2', 'ble'))[0]).toBe('ch-2 Bluetooth LE TNC false');
    expect(summary(setChannelEnabled(changed, 'ch-2', true))).toEqual([
      'ch-2 USB TNC true',
      'ch-3 Shack false',
      'kiss-tcp Network TNC true',
    ]);
  });
});

describe('a running link', () => {
  const context = { callsign: 'N1CALL', usbDtrByDevice: {} };
  const changes: [type: Channel['type'], patch: ChannelPatch, isRebuilt: boolean][] = [
    ['network', { txDelay: 50 }, true],
    ['network', { kissPort: 1 }, true],
    ['network', { name: 'Shed' }, false],
    ['network', { pathMode: 'none' }, false],
    ['network', { customPath: ['WIDE1-1'] }, false],
    ['aprs-is', { isFilter: 'm/10' }, true],
    ['ble', { bleService: 'kiss' }, false],
    ['audio', { audioPttCm108Pin: 4 }, true],
  ];
  test.each(changes)('of type %s with %o is built anew: %s', (type, patch, isRebuilt) => {
    const before = [defaultChannel(type)];
    const after = patchChannel(before, before[0]!.id, patch);
    // The two functions choose their relevant fields separately, so a field treated differently by
    // them shows up here, provided it has a row above.
    expect(channelsShapeEqual(before, after)).toBe(!isRebuilt);
    expect(channelBuildSignature(before[0]!, context) === channelBuildSignature(after[0]!, context)).toBe(!isRebuilt);
  });

  test('follows the callsign on APRS-IS, and the DTR choice of its USB device', () => {
    const [internet] = defaultChannels('euro.example');
    const signature = channelBuildSignature(internet!, context);
    expect(channelBuildSignature(internet!, { ...context, callsign: 'N1CALL-9' })).not.toBe(signature);
    const usb = defaultChannel('usb', { usbVendorId: 0x1209, usbProductId: 1 });
    const raised = channelBuildSignature(usb, { ...context, usbDtrByDevice: { '1209:0001': true } });
    expect(raised).not.toBe(channelBuildSignature(usb, context));
  });
});

test('a channel says in words what it is, and what it lacks', () => {
  const described: [Channel, string, string | null][] = [
    [
      defaultChannel('aprs-is', { isHost: 'is.example', isTransmit: false }),
      'APRS-IS · is.example:14580 · receive only',
      'MYCALL is a placeholder. Set your own callsign.',
    ],
    [defaultChannel('bluetooth'), 'Bluetooth TNC · no device paired', 'No device paired'],
    [defaultChannel('ble', { bleAddress: '00:11' }), 'Bluetooth LE TNC · 00:11', null],
    [defaultChannel('usb', { usbVendorId: 1 }), 'USB TNC · selected device · 9600 baud', null],
    [defaultChannel('network', { tcpHost: 'tnc.local' }), 'Network TNC · tnc.local:8001', null],
    [defaultChannel('audio', { audioPttMode: 'cm108' }), 'Audio modem · AFSK 1200 · CM108 PTT', null],
  ];
  for (const [channel, line, problem] of described) {
    expect(describeChannel(channel)).toBe(line);
    expect(channelProblem(channel, { callsign: 'mycall-7' })).toBe(problem);
  }
});

test('a channel without a filter of its own asks for the surroundings', () => {
  const channel = defaultChannel('aprs-is', { isRangeKm: 40 });
  expect(resolveChannelFilter(channel, 'N1CALL')).toBe('b/N1CALL* m/150');
  const place = { latitude: 51.5, longitude: 0 };
  expect(resolveChannelFilter(channel, 'N1CALL', place)).toBe('b/N1CALL* r/51.5000/0.0000/40');
  // A filter of the channel's own is trimmed and replaces everything, the b/ part for the
  // station's callsign included.
  expect(resolveChannelFilter({ ...channel, isFilter: ' t/m ' }, 'N1CALL', place)).toBe('t/m');
});
