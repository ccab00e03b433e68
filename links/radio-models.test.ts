/*
 * Checks how a radio is put down to a model: by its device name alone or, for a channel, by that
 * name together with numbers, addresses and facts noted about the link. Those facts are module
 * state shared by the tests, so they are cleared before each one. The battery cases cover the way
 * from a voltage to a percentage and a warning.
 */
import { beforeEach, expect, test } from 'vitest';
import { defaultChannel } from './channel';
import { clearLinkFacts, type LinkFacts, noteLinkFacts, radioIdentity, subscribeLinkFacts } from './radio-identity';
import { batteryPercent, looksLikeAilunceHa2, looksLikeTncName, lowBatteryNow, radioModelOfName } from './radio-models';

test.each([
  ['B.B. Link Adapter', 'bb-link'],
  ['TNC3', 'mobilinkd'],
  ['Mobilinkd TNC4', 'mobilinkd'],
  ['NinoTNC', 'tnc-generic'],
  ['TNC34', 'tnc-generic'],
  ['VR-N76', 'uv-pro'],
  ['GA-5WB', 'uv-pro'],
  ['VR-N7600', 'vr-n7600'],
  ['UV-50 PRO', 'uv-50pro'],
  ['TH-D74', 'kenwood-thd7x'],
  ['LoRa APRS', 'lora-tracker'],
  ['my uv-p', null],
  ['  ', null],
])('a device called "%s" is %s', (name, model) => expect(radioModelOfName(name)).toBe(model));

test('names that are no model', () => {
  expect(['Ailunce HA-2', 'Ailunce HA-20', 'HA2'].map(looksLikeAilunceHa2)).toEqual([true, false, false]);
  expect(['APRS box', 'Headset'].map(looksLikeTncName)).toEqual([true, false]);
});

test('the battery of a TNC', () => {
  const voltages = [4300, 4175, 4000, 3745, 3700, 3650, 3600, 3270, 3000];
  // The curve isn't straight: from 4175 to 4000 it loses 20 points, from 4000 to 3745 it loses 54.
  expect(voltages.map(batteryPercent)).toEqual([100, 98, 78, 24, 13, 8, 5, 0, 0]);
  const minutesAgo = (minutes: number) => -minutes * 60_000;
  // Both limits are inclusive: 3600 read 30 minutes ago still counts, while a minute more or 3601
  // doesn't.
  expect(lowBatteryNow(3600, minutesAgo(30), 0)).toBe(true);
  expect(lowBatteryNow(3600, minutesAgo(31), 0)).toBe(false);
  expect(lowBatteryNow(3601, 0, 0)).toBe(false);
});

beforeEach(clearLinkFacts);

const ble = (bleName: string) => defaultChannel('ble', { bleName });
const bluetooth = (btAddress: string) => defaultChannel('bluetooth', { btName: 'Foo', btAddress });
const usb = (usbVendorId: number, usbProductId: number, usbName = '') =>
  defaultChannel('usb', { usbVendorId, usbProductId, usbName });

// A known name wins over the company number, as TNC3 shows. An address counts by its first three
// bytes, but 02 has the bit of a locally administered address, which names no maker.
test.each([
  [ble('Foo'), { companyId: 0x4c, service: 'kiss' }, 'co-004c-kiss'],
  [ble('Foo'), { companyId: 4096 }, 'other'],
  [ble('Foo'), { service: 'text' }, 'other-text'],
  [ble(' '), {}, 'unknown'],
  [ble('TNC3'), { companyId: 0x4c }, 'mobilinkd'],
  [bluetooth('00:11:22:33:44:55'), {}, 'oui-001122'],
  [bluetooth('02:11:22:33:44:55'), {}, 'other'],
  [usb(0x1209, 1, 'Foo'), {}, 'mobilinkd'],
  [usb(0x0403, 0x6001), {}, 'usb-0403:6001'],
  [usb(0, 0), {}, 'unknown'],
] as const)('%o with %o counts as %s', (channel, facts: LinkFacts, model) => {
  noteLinkFacts(channel.id, facts);
  expect(radioIdentity(channel)).toEqual({ type: channel.type, model });
});

test('facts about a link add up, and only news are told', () => {
  const told: unknown[] = [];
  const leave = subscribeLinkFacts((id, facts) => told.push([id, facts]));
  noteLinkFacts('ble', { companyId: 5 });
  noteLinkFacts('ble', { service: 'kiss' });
  // Both facts are held already, so this call tells nobody.
  noteLinkFacts('ble', { service: 'kiss', companyId: 5 });
  leave();
  expect(told).toEqual([
    ['ble', { companyId: 5 }],
    ['ble', { companyId: 5, service: 'kiss' }],
  ]);
});
