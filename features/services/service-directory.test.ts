/*
 * Tests how services are found by address, how services from outside are merged over the built-in
 * ones, and how the list for the screen is divided into sections. The expectations are written
 * against the real built-in services, so adding, moving or re-addressing one of those changes the
 * counts and orders here. Each test makes its own directory, since merge and remove alter it.
 */
import { expect, test } from 'vitest';
import { t } from '../../foundation/locale/language';
import { BUILT_IN_SERVICES } from './built-in';
import type { ServiceManifest } from './manifest';
import { ServiceDirectory, serviceRegistry } from './service-directory';
import { BOT_SCREEN_ROWS, listServices } from './service-list';

const ids = (services: readonly ServiceManifest[]) => services.map(({ id }) => id);
/**
 * The id has to be a built-in one: for another, find gives undefined, which the "!" hides from the
 * type checker.
 */
const builtIn = (id: string) => BUILT_IN_SERVICES.find((service) => service.id === id)!;
/**
 * Its alias is there to be ignored, as the id "club" isn't built in.
 */
const club: ServiceManifest = { ...builtIn('joke'), id: 'club', name: 'Club', callsign: 'CLUB', aliases: ['WHO-15'] };

test('a service is found by every address that it answers at', () => {
  const directory = new ServiceDirectory();
  // Spaces and case don't matter, and two services share this address, so both come back in
  // directory order.
  expect(ids(directory.byCallsign(' ansrvr '))).toEqual(['aprsthursday', 'ansrvr']);
  expect(ids(directory.byCallsign('wlnk'))).toEqual(['wlnk']);
  // Addresses are compared whole: WLNK is an alias and WLNK-1 the callsign, but another suffix
  // matches neither.
  expect(ids(directory.byCallsign('WLNK-2'))).toEqual([]);
  expect([...directory.serviceAliases()]).toEqual([['WLNK', 'WLNK-1']]);
  // Distinct addresses, aliases included; one shared by two services counts once.
  expect(directory.serviceCallsigns().size).toBe(22);
});

test('services from outside replace built-in ones in their place, and never take over an address', () => {
  const directory = new ServiceDirectory();
  // The small letters are no change of callsign, because both sides are compared in capitals.
  const renamed = { ...builtIn('ansrvr'), name: 'Mine', callsign: 'ansrvr' };
  // The first club is added and the second replaces it, so its id appears in both lists. The
  // refused entries don't stop the rest.
  const merged = directory.merge([renamed, club, club, { ...builtIn('wlnk'), callsign: 'Q7BAD' }, { ...club, id: '' }]);
  expect(merged).toMatchObject({
    added: ['club'],
    replaced: ['ansrvr', 'club'],
    rejected: [
      { id: 'wlnk', reason: expect.stringMatching(/^callsign: changes the callsign .* from WLNK-1 to Q7BAD/) },
      { id: '', reason: 'id: id must not be empty' },
    ],
  });
  expect(directory.all[3]?.name).toBe('Mine');
  expect(directory.byCallsign('WHO-15')).toEqual([]);

  // Removal frees the place, so the service counts as added when it returns, and it goes to the
  // end.
  directory.remove('joke');
  expect(directory.merge([builtIn('joke')]).added).toEqual(['joke']);
  expect(directory.all.at(-1)?.id).toBe('joke');
  // Their conversations are found by this name.
  expect(serviceRegistry([{ ...club, callsign: 'club' }]).get('club')?.callsign).toBe('CLUB');
});

/**
 * Object.assign sets the language on t itself and returns that same function, not a copy.
 */
const translate = Object.assign(t, { language: 'en' as const });

function sections(query: string, favorites: readonly string[] = [], screens = BOT_SCREEN_ROWS) {
  const facts = { query, favorites, screens, services: new ServiceDirectory(), winlinkAddress: 'WLNK' };
  return listServices(facts, translate).map(({ heading, entries }) => [heading, entries.map(({ id }) => id).join(' ')]);
}

test('the list puts favourites first, then the screens of services, then the others by category', () => {
  expect(sections('')).toEqual([
    [null, 'quorvik screen:groups whois qrx wlnk repeat wxnow apspot'],
    ['Nets & Groups', 'aprsthursday aprsph ansrvr mail irc cqsrvr'],
    ['On the Air', 'joke'],
    ['Gateways', 'sms email2 wtsapp ntsgte'],
    ['Weather', 'wxbot'],
    ['Utilities', 'mpad allinone'],
  ]);
  // Favourites keep the order given, an id without a service is passed over, and the first section
  // now gets a heading.
  expect(sections('', ['joke', 'gone', 'whois']).slice(0, 2)).toEqual([
    ['Favorites', 'joke whois'],
    ['More services', 'quorvik screen:groups qrx wlnk repeat wxnow apspot'],
  ]);
  expect(sections(' WLNK-1')).toEqual([]);
  expect(sections('wlnk')).toEqual([[null, 'wlnk']]);
  expect(sections('utility')).toEqual([['Utilities', 'mpad allinone']]);
});

test('a service whose screen is not built stands among the others', () => {
  expect(sections('sotawatch', [], [])).toEqual([['Activations', 'aprs2sota']]);
});
