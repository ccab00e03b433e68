/*
 * Renders the whole settings screen on a configured test station, works it through the names of
 * its fields and buttons, and then looks at what the station's config holds. The helpers wrap
 * their events in an async `act`, so each has to be awaited before the next check.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { Published } from '../../seam/service';
import { type ConfiguredStation, showConfigured } from '../../test/configured-station';
import { leaveScreen } from '../../test/screen-router';
import { OtaSettingsScreen } from './ota-settings-screen';

vi.mock('../../native/place-finder', () => ({ findPlace: async () => null }));

beforeEach(leaveScreen);

/**
 * The station starts with neither a measured place nor a home, and with no messages.
 */
async function show(): Promise<ConfiguredStation> {
  const location = { place: new Published({ measured: null, home: null }) };
  const station = showConfigured(<OtaSettingsScreen />, { units: 'metric' }, { messagesFor: async () => [] }, {
    location,
  } as object);
  // Lets the promises begun by the first render settle, so that their state changes fall inside
  // `act`.
  await act(async () => {});
  return station;
}

const field = (name: string) => screen.getByRole<HTMLInputElement>('textbox', { name });
const type = (name: string, value: string) =>
  act(async () => void fireEvent.change(field(name), { target: { value } }));
/**
 * `place` counts the matches down the page. With 0, "Distance" is the chip of the confirm message,
 * the first field.
 */
const press = (name: string | RegExp, place = 0) =>
  act(async () => void fireEvent.click(screen.getAllByRole('button', { name }).at(place)!));

test('a text with a fill-in may be longer as it is written than as it goes out', async () => {
  const { config } = await show();
  expect(field('Confirm message').maxLength).toBe(45);
  await type('Confirm message', 'Thx');
  await press('Distance');
  expect(config().otaQslMessage).toBe('Thx {distance}');
  expect(field('Confirm message').maxLength).toBe(120);
  screen.getByText('Thx 155 km');
});

test('a saved message is kept once, and can be written anew', async () => {
  const { config } = await show();
  const texts = () => config().otaSavedMessages.map(({ text }) => text);
  // The second text differs only by its outer spaces, so it has to count as the same message.
  for (const text of ['Good morning', ' Good morning ']) {
    await press('Add a message');
    await type('Message', text);
    await press('Save');
  }
  expect(texts()).toEqual(['Good morning']);
  await press(/^Good morning/);
  await type('Message', 'Good evening');
  await press('Save');
  expect(texts()).toEqual(['Good evening']);
});
