/*
 * Renders the beacon editor on a configured station and checks both what the fields show and what
 * ends up in the configuration. Most tests open the second of two beacons, type into a field,
 * leave it and compare. The count of saves tells whether refused input was kept out. Location
 * comes from a stub with a fixed place and an accuracy that each test can choose.
 */
import { act, fireEvent, screen, within } from '@testing-library/react';
import { beforeEach, expect, test } from 'vitest';
import type { AppConfig } from '../../config/app-config';
import type { StationServices } from '../../engine/station';
import { Published } from '../../seam/service';
import { type ConfiguredStation, showConfigured } from '../../test/configured-station';
import { leaveScreen, place, visits } from '../../test/screen-router';
import { press } from '../../test/use-screen';
import { type BeaconProfile, defaultBeaconProfile, newBeaconProfile } from '../beacon/beacon-profile';
import { BeaconEditorScreen } from './beacon-editor-screen';

beforeEach(leaveScreen);

const STATION = defaultBeaconProfile({ symbolTable: '/', symbolCode: '-', path: ['WIDE1-1'] });
/**
 * Derived from a list that already holds the station's beacon, then given a name that the tests
 * can recognise.
 */
const OTHER: BeaconProfile = { ...newBeaconProfile([STATION]), name: 'Car' };

/**
 * Knows no place to begin with, but finds one when asked. The accuracy is in metres.
 */
const nowhere = (accuracy: number) =>
  ({
    place: new Published({ position: null, measured: null, home: null }),
    askForPermission: async () => ({ granted: true }),
    locate: async () => ({ coords: { latitude: 47.05, longitude: 8.3, accuracy } }),
  }) as unknown as StationServices['location'];

/**
 * The route is set before rendering, because the screen reads the id from it. The edited beacon
 * stands second in the list, which the helper below relies on.
 */
function open(changed: Partial<BeaconProfile> = {}, config: Partial<AppConfig> = {}, accuracy = 5): ConfiguredStation {
  place.params = { id: OTHER.id };
  const beacons = [STATION, { ...OTHER, ...changed }];
  return showConfigured(<BeaconEditorScreen />, { beacons, ...config }, {}, { location: nowhere(accuracy) } as object);
}

const edited = (station: ConfiguredStation) => station.config().beacons[1]!;
const box = (name: string) => screen.getByLabelText<HTMLInputElement>(name, { selector: 'input' });

/**
 * Typing alone doesn't commit these fields, leaving them does. The result is the text after the
 * commit, which may differ from what was typed.
 */
async function type(name: string, text: string): Promise<string> {
  fireEvent.change(box(name), { target: { value: text } });
  await act(async () => fireEvent.blur(box(name)));
  return box(name).value;
}

// Each row gives what is typed, what the field shows after it is left, and what is stored. An
// interval of 5 is raised to 10, a word in its place leaves 600, and a comma passes for a decimal
// point.
test.each<[field: string, typed: string, shown: string, kept: Partial<BeaconProfile>]>([
  ['Beacon name', '  ', 'Car', { name: 'Car' }],
  ['Callsign', ' n1call-9', 'N1CALL-9', { callsign: 'N1CALL-9' }],
  ['Position', 'S 38.25 E 8,5', '-38.25000, 8.50000', { fixedLatitude: -38.25, fixedLongitude: 8.5 }],
  ['Position', '', '', { fixedLatitude: null, fixedLongitude: null }],
  ['Custom interval, seconds', '5', '10', { intervalSeconds: 10 }],
  ['Custom interval, seconds', 'soon', '600', { intervalSeconds: 600 }],
  ['Voice frequency', '146,520', '146.520', { frequency: '146.520' }],
  ['PHG (fixed antenna)', '5a32', '532', { phg: '532' }],
  ['Digipeater path', 'wide1-1,wide2-1', 'WIDE1-1, WIDE2-1', { path: ['WIDE1-1', 'WIDE2-1'] }],
])('%s, typed as "%s"', async (field, typed, shown, kept) => {
  // Starts with a fixed position, so that the row with empty text proves that both coordinates are
  // cleared.
  const station = open({ source: 'fixed', rateMode: 'fixed', fixedLatitude: 50, fixedLongitude: 8 });
  expect(await type(field, typed)).toBe(shown);
  expect(edited(station)).toMatchObject(kept);
});

test('a path says which of its hops no radio sends, and when it is too long for one', async () => {
  open();
  await type('Digipeater path', 'wide1-1 hilltopdigi');
  screen.getByText('HILLTOPDIGI is not a digipeater or alias a radio can send.');
  // Nine hops, one more than a path may have.
  await type('Digipeater path', 'A B C D E F G H I');
  screen.getByText('A path can name at most 8 digipeaters.');
  await type('Digipeater path', 'WIDE1-1, WIDE2-1');
  // The pattern covers both complaints, the one about length by its beginning and the one about a
  // hop by its end.
  expect(screen.queryByText(/^A path can|can send\.$/)).toBeNull();
});

test('a place that is none stays to be mended, until another one comes from elsewhere', async () => {
  const station = open({ source: 'fixed', fixedLatitude: 38, fixedLongitude: 8 });
  // 93.9 is beyond the pole, so the text stays in the field as typed and nothing is saved.
  expect(await type('Position', '93.9, 8')).toBe('93.9, 8');
  screen.getByText(/^A latitude from -90 to 90/);
  expect(station.saves()).toBe(0);
  // The located place is saved and also replaces the refused text, along with its message.
  await press(/^USE /);
  expect(edited(station)).toMatchObject({ fixedLatitude: 47.05, fixedLongitude: 8.3 });
  expect(box('Position').value).toBe('47.05000, 8.30000');
  expect(screen.queryByText(/^A latitude from/)).toBeNull();
});

test('a location that the browser only guesses is named as such and not taken over', async () => {
  // 50,000 metres is the 50 km that the message names.
  const station = open({ source: 'fixed' }, { units: 'metric' }, 50_000);
  await press(/^USE /);
  screen.getByText(/^This location is only a guess, within 50 km/);
  expect(station.saves()).toBe(0);
});

test('a speed is kept in knots within its bounds, and isn’t shifted by being looked at', async () => {
  const station = open({}, { units: 'imperial' });
  // The field shows 60 already, so leaving it must not convert and save the speed again, which
  // could shift it by rounding.
  expect(await type('High speed (fast rate applies), mph', '60')).toBe('60');
  expect(station.saves()).toBe(0);
  // 300 mph is about 261 knots and is held to 200, which is shown as 230 mph.
  expect(await type('High speed (fast rate applies), mph', '300')).toBe('230');
  expect(edited(station).smart.highSpeedKnots).toBe(200);
});

test('an overlay is on the symbol at once, and stays when another symbol is chosen', async () => {
  const station = open({ symbolTable: '\\', symbolCode: '#' });
  // This field acts on each change without being left: a sign that is no overlay is refused at
  // once, and a small letter is stored as a capital.
  fireEvent.change(box('Overlay'), { target: { value: '?' } });
  screen.getByText('A letter from A to Z or a digit from 0 to 9.');
  expect(station.saves()).toBe(0);
  await act(async () => fireEvent.change(box('Overlay'), { target: { value: 'e' } }));
  expect([edited(station).symbolTable, box('Overlay').value]).toEqual(['E', 'E']);

  const choose = async (name: RegExp) => {
    await press(/Tap to change/);
    // A search by role takes seconds among so many symbols.
    const picker = within(screen.getByLabelText('Symbol', { selector: 'dialog' }));
    await act(async () => fireEvent.click(picker.getAllByText(name)[0]!));
  };
  // A symbol from the table marked by the backslash takes on the overlay E. One from the other
  // table, chosen next, can't carry it and gets its own table back.
  await choose(/\\>/);
  expect(edited(station)).toMatchObject({ symbolTable: 'E', symbolCode: '>' });
  await choose(/\/-/);
  expect(edited(station)).toMatchObject({ symbolTable: '/', symbolCode: '-' });
});

test('of two beacons that say they are the same station, the one that is switched on last is on the air', async () => {
  const station = open();
  // Switching on the second beacon switches the first one off, as both would transmit as the same
  // station.
  await press('Enabled', 'switch');
  expect(station.config().beacons.map(({ enabled }) => enabled)).toEqual([false, true]);
  // Both are switched on directly in the configuration, past the switch that would have turned one
  // off, so that the warning has something to show.
  await station.change({ beacons: station.config().beacons.map((one) => ({ ...one, enabled: true })) });
  screen.getByText(/^Another enabled beacon transmits as the same station/);
});

test('a deleted beacon is gone with its page, and what was typed there too', async () => {
  const station = open();
  // Typed but not committed, as the field isn't left before the button is pressed.
  fireEvent.change(box('Beacon name'), { target: { value: 'Van' } });
  await press('DELETE THIS BEACON');
  expect(visits).toEqual([{ how: 'back', to: null }]);
  // Taking the page down must not save the typed name, which would bring the deleted beacon back.
  await station.leave();
  expect(station.config().beacons).toEqual([STATION]);
});

test('the station’s own beacon changes the callsign of everything, and only to one that can go on the air', async () => {
  const station = open();
  await station.leave();
  place.params = { id: 'primary' };
  const own = showConfigured(<BeaconEditorScreen />, { beacons: [STATION] }, {}, { location: nowhere } as object);
  screen.getByRole('heading', { name: 'Station identity' });
  expect(screen.queryByRole('button', { name: 'DELETE THIS BEACON' })).toBeNull();
  // The placeholder stays in the field to be corrected, while the station keeps its former
  // callsign.
  expect(await type('Callsign', 'N0CALL')).toBe('N0CALL');
  screen.getByText(/^N0CALL, NOCALL and MYCALL are placeholders/);
  expect(own.config().callsign).toBe('N1CALL-9');
  expect(await type('Callsign', 'n2call-7')).toBe('N2CALL-7');
  expect(own.config().callsign).toBe('N2CALL-7');
  // An empty callsign is no choice either: the field returns to the last one that was accepted.
  expect(await type('Callsign', ' ')).toBe('N2CALL-7');
});
