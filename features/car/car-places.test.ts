/*
 * Checks which places a driver is offered, in what order a search lists them, and what the card of
 * one place says. The builders take positions and times from one shared counter, so the order in
 * which a test makes its stations and objects decides the order it expects. Lists are compared by
 * id, while cards are compared whole, with their English texts.
 */
import { expect, test } from 'vitest';
import { unitsFor } from '../../foundation/locale/format-measure';
import type { Translate } from '../../foundation/locale/i18n-provider';
import { translate } from '../../foundation/locale/language';
import type { AprsObject, Station } from '../../storage';
import { nearbyPlaces, type PlaceInput, searchPlaces } from './car-places';
import { objectCard, stationCard } from './station-card';

const t: Translate = Object.assign((...[key, params]: Parameters<Translate>) => translate('en', key, params), {
  language: 'en' as const,
});
const HERE = { latitude: 47, longitude: 8 };

/** Each is heard before the one that was made before it, and stands further north. */
let made = 0;
/**
 * The counter runs on from test to test, so only the relative order may be relied on. The third
 * one made stands at latitude 47.03 and was heard at -180,000 ms. The changes are spread last and
 * so win over these defaults.
 */
function station(callsign: string, changes: Partial<Station> = {}): Station {
  made++;
  const place = { latitude: 47 + made / 100, longitude: 8, lastHeardAt: -made * 60_000, symbol: null, pinned: false };
  const heard = { heardRF: true, heardInternet: false, speed: null, course: null, lastTocall: 'APRS' };
  const texts = { comment: null, status: null, micEStatus: null };
  return { ...place, ...heard, ...texts, callsign, ...changes } as Station;
}

/**
 * Takes its turn on the same counter through station, so an object made after the stations stands
 * north of them.
 */
function object(name: string, changes: Partial<AprsObject> = {}): AprsObject {
  return { ...station(name), name, live: true, ...changes } as AprsObject;
}

function input(changes: Partial<PlaceInput>): PlaceInput {
  return { stations: [], objects: [], here: HERE, ownCallsign: 'q0own', t, ...changes };
}

const idsOf = (places: readonly { readonly id: string }[]) => places.map(({ id }) => id);

test('a driver sees what is nearest, or was heard last, but neither the own car nor what is gone', () => {
  const stations = [
    station('Q0OWN'),
    station('Q0OWN-7', { lastHeardAt: -9_000_000 }),
    station('Q1FAR', { latitude: 60, pinned: true }),
    station('Q2NOWHERE', { latitude: null }),
    station('Q3ABC'),
  ];
  const objects = [object('FAIR'), object('GONE', { live: false })];
  // Q0OWN-7 is at 47.02, Q3ABC at 47.05 and FAIR at 47.06. Without a position the times decide
  // instead: -300,000, then -360,000, then -9,000,000.
  const nearby = nearbyPlaces(input({ stations, objects }));
  expect(idsOf(nearby.pinned)).toEqual(['Q1FAR']);
  expect(idsOf(nearby.nearby)).toEqual(['Q0OWN-7', 'Q3ABC', 'FAIR']);
  expect(idsOf(nearbyPlaces(input({ stations, objects, here: null })).nearby)).toEqual(['Q3ABC', 'FAIR', 'Q0OWN-7']);

  // 25 are pinned and 30 are not, so both lists must be cut.
  const many = Array.from({ length: 55 }, (_, n) => station(`Q9M${n}`, { pinned: n < 25 }));
  const lists = nearbyPlaces(input({ stations: many }));
  expect([lists.pinned.length, lists.nearby.length]).toEqual([20, 20]);
});

test('a search finds a callsign however it is typed, the closest match first', () => {
  const stations = ['XQ1AB', 'Q1AB-9', 'Q1AB', 'Q1AB-1'].map((callsign) => station(callsign));
  // XQ1AB is the nearest but has the match inside, so it comes last. Q1AB-9 was made before Q1AB-1
  // and is therefore the nearer of two equal matches.
  expect(idsOf(searchPlaces('q1 ab', input({ stations })))).toEqual(['Q1AB', 'Q1AB-9', 'Q1AB-1', 'XQ1AB']);
  expect(searchPlaces(' ', input({ stations }))).toEqual([]);
});

test('a card says who it is, how it was heard, where it is and what it uses', () => {
  const acme = { vendor: 'Acme', model: 'X1', os: null, deviceClass: null, className: null, matched: 'APZ*' };
  const card = {
    here: HERE,
    units: unitsFor('metric'),
    t,
    now: 0,
    lookupDevice: () => acme,
    lookupMicEDevice: () => null,
  };
  const moving = station('Q4ABC', {
    latitude: 47.09,
    lastHeardAt: -300_000,
    symbol: { table: '/', code: '>' },
    heardInternet: true,
    speed: 20,
    course: 89.6,
    comment: 'QRV 145.500MHz',
  });
  expect(stationCard(moving, card)).toEqual({
    title: 'Q4ABC',
    rows: [
      { title: 'QRV 145.500MHz' },
      { title: 'Heard 5m ago · RF and APRS-IS · 37 km/h heading 90°' },
      { title: '10 km away · N' },
      { title: 'Acme X1 · 145.500 MHz' },
    ],
    symbol: { icon: 'p29' },
    latitude: 47.09,
    longitude: 8,
    navigate: 'Navigate',
  });
  // With no comment and no symbol the row falls back to the general word, and the missing position
  // removes the distance row.
  expect(objectCard(object('FAIR', { latitude: null }), card)).toEqual({ title: 'FAIR', rows: [{ title: 'Object' }] });
});
