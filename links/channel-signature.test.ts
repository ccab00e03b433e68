/*
 * Checks that two separate judgements of a channel edit agree: channelsShapeEqual compares the
 * lists field by field, while channelBuildSignature serializes the settings a link is built from.
 * Each row of the table patches one field of a default channel and says whether its link must be
 * replaced. The last test varies the context instead, which only the signature takes in.
 */
import { describe, expect, test } from 'vitest';
import { type Channel, type ChannelPatch, defaultChannel, defaultChannels, patchChannel } from './channel';
import { channelBuildSignature, channelsShapeEqual } from './channel-signature';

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
    expect(channelsShapeEqual(before, after)).toBe(!isRebuilt);
    expect(channelBuildSignature(before[0]!, context) === channelBuildSignature(after[0]!, context)).toBe(!isRebuilt);
  });

  test('follows the callsign on APRS-IS, and the DTR choice of its USB device', () => {
    const [internet] = defaultChannels('euro.example');
    const signature = channelBuildSignature(internet!, context);
    expect(channelBuildSignature(internet!, { ...context, callsign: 'N1CALL-9' })).not.toBe(signature);
    const usb = defaultChannel('usb', { usbVendorId: 0x1209, usbProductId: 1 });
    // Vendor 0x1209 and product 1 are found under '1209:0001', both in hexadecimal and padded to
    // four digits.
    const raised = channelBuildSignature(usb, { ...context, usbDtrByDevice: { '1209:0001': true } });
    expect(raised).not.toBe(channelBuildSignature(usb, context));
  });
});
