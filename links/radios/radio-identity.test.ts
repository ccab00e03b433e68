/*
 * Checks which model id a channel and its link facts lead to, and that listeners hear of facts
 * only when something changed.
 */
import { beforeEach, expect, test } from 'vitest';
import { defaultChannel } from '../channels/channel';
import { clearLinkFacts, type LinkFacts, noteLinkFacts, radioIdentity, subscribeLinkFacts } from './radio-identity';

// Facts live in a map of the module, so they would leak from one case into the next.
beforeEach(clearLinkFacts);

const ble = (bleName: string) => defaultChannel('ble', { bleName });
/**
 * "Foo" matches no known model, which leaves the decision to the address.
 */
const bluetooth = (btAddress: string) => defaultChannel('bluetooth', { btName: 'Foo', btAddress });
const usb = (usbVendorId: number, usbProductId: number, usbName = '') =>
  defaultChannel('usb', { usbVendorId, usbProductId, usbName });

// The edges are here: company 4096 is one above the highest accepted, and an address starting with
// 02 has a low bit set, so neither yields an id of its own.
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
  noteLinkFacts('ble', { service: 'kiss', companyId: 5 });
  // Clearing the facts doesn't remove listeners, so the test leaves by itself.
  leave();
  expect(told).toEqual([
    ['ble', { companyId: 5 }],
    ['ble', { companyId: 5, service: 'kiss' }],
  ]);
});
