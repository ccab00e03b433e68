/*
 * Checks the built-in manifests as data, then the text that goes out and the command recognised in
 * a text. The cases use the real manifests, so changing a template, default or transform there can
 * fail a case here.
 */
import { expect, test } from 'vitest';
import { BUILT_IN_SERVICES } from './built-in';
import { commandForText, findCommand, renderCommand } from './command-text';
import { validateManifest } from './manifest-issues';

/**
 * An unknown id gives undefined despite the assertion, and the case then fails where the manifest
 * is used.
 */
const service = (id: string) => BUILT_IN_SERVICES.find((manifest) => manifest.id === id)!;

test('every built-in service is sound', () => {
  expect(BUILT_IN_SERVICES.flatMap(validateManifest)).toEqual([]);
});

// Values left out come from the field defaults: the "apspot spot" case passes only a reference and
// a frequency, and POTA, SSB and CQ are filled in. Optional fields without a default vanish along
// with their space, as in "spots POTA".
test.each<[string, Readonly<Record<string, string>>, string]>([
  ['ansrvr cq', { group: 'hotg', message: 'hello  there' }, 'CQ HOTG hello there'],
  ['mail group-send', { group: 'Bigfoot', message: 'hi' }, '#bigfoot hi'],
  ['irc join', {}, '/join #lounge'],
  ['irc say', { message: 'hi' }, 'hi'],
  ['qrx ident', { ssid: '9', kind: 'mobile' }, 'SET IDENT 9 MOBILE'],
  ['apspot spot', { reference: 'us-2178', frequency: '14.285' }, '! POTA US-2178 14.285 SSB CQ'],
  ['apspot spots', {}, 'spots POTA'],
  ['aprs2sota spots', {}, '/spots/5'],
  ['sms send', { to: '(555) 123-4567', message: 'hi' }, '@5551234567 hi'],
  ['sms send-alias', { to: 'Bobby', message: 'hi' }, '@bobby hi'],
  ['wlnk alias-remove', { name: 'Sam' }, 'A sam='],
  [
    'ntsgte preamble',
    { number: '101', originator: 'n0call', check: '10', place: 'maynard ma', date: 'sep 12' },
    'N#\\101\\R\\\\N0CALL\\10\\MAYNARD MA\\\\SEP 12',
  ],
  ['wxbot location', { location: '30040', when: 'tomorrow' }, '30040 tomorrow'],
  ['repeat nearest', { count: '3', band: '70cm', filter: '+echo' }, 'n 3 70cm +echo'],
  ['wxnow nearest', {}, 'n'],
  ['wtsapp send', { number: '+1 555 123 4567', message: 'hi' }, '@+15551234567 hi'],
])('%s sends what its service understands', (command, values, text) => {
  const [id = '', name = ''] = command.split(' ');
  expect(renderCommand(findCommand(service(id), name)!, values)).toMatchObject({ ok: true, text });
});

test('a name of two words is refused, as the SMS gateway would take the second one for the number', () => {
  const save = findCommand(service('sms'), 'alias-add')!;
  // The number stays valid in all three cases, so the name alone decides the result.
  const named = (name: string) => renderCommand(save, { name, number: '555 123 4567' });
  expect(named('Bobby')).toMatchObject({ ok: true, text: '#alias #add bobby 5551234567' });
  expect(named('my mom').ok).toBe(false);
  expect(named('mary-ann').ok).toBe(true);
});

test.each([
  ['ansrvr', ' d', 'allgroups'],
  ['quorvik', 'info! n0call', 'info'],
  ['whois', 'n0call', undefined],
  ['ansrvr', ' ', undefined],
])('%s takes "%s" for its command %s', (id, text, command) => {
  // Optional chaining turns "no command found" into undefined, which the last two rows expect. The
  // "info!" row shows that the machine form leads to the same command.
  expect(commandForText(service(id), text)?.id).toBe(command);
});
