/*
 * Drives the filter screen through its fields and buttons and then looks at the configuration that
 * the station ends up with. Each test opens the screen on a saved filter, types, presses APPLY and
 * compares the stored string.
 */
import { fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { defaultChannel } from '../../../links/channels/channel';
import { showConfigured } from '../../../test/configured-station';
import { place } from '../../../test/screen-router';
import { press } from '../../../test/use-screen';
import { IsFilterScreen } from './is-filter-screen';

/**
 * The second channel has no part in the filter; it is there to show that an edit leaves its
 * neighbours alone.
 */
function openFilter(isFilter: string) {
  place.params = { id: 'aprs-is' };
  const channels = [defaultChannel('aprs-is', { isFilter }), defaultChannel('network')];
  return showConfigured(<IsFilterScreen />, { channels });
}

/**
 * Sets the field's whole value at once, so a keystroke is played by passing the text as it stands
 * after it.
 */
const type = (name: string, value: string) =>
  fireEvent.change(screen.getByRole('textbox', { name }), { target: { value } });

test('a radius of one’s own may begin like one of the usual ones, and can be emptied', async () => {
  const station = openFilter('');
  // The final empty text is no radius, so 1500 stays in force and is what APPLY stores.
  for (const typed of ['', '1', '15', '150', '1500', '']) type('Custom', typed);
  await press('APPLY');
  expect(station.config().channels[0]!.isFilter).toBe('b/N1CALL* m/1500');
  screen.getByRole('button', { name: 'SAVED' });
  expect(station.config().channels[1]).toEqual(defaultChannel('network'));
});

// The field is never left here: the point must reach the filter from typing alone, and the text
// must not be rewritten meanwhile.
test('another point can be applied while it is still being typed', async () => {
  const station = openFilter('b/N1CALL* r/48.5000/11.2500/150');
  type('AROUND A POINT', '47.5, 10.25');
  await press('APPLY');
  expect(station.config().channels[0]!.isFilter).toBe('b/N1CALL* r/47.5000/10.2500/150');
  screen.getByDisplayValue('47.5, 10.25');
});

test('a filter that the builder can’t edit stays as it was typed, on one line', async () => {
  const station = openFilter('t/p');
  expect(screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Filter' }).value).toBe('t/p');
  screen.getByText(/admits every packet of these types worldwide/);
  type('Filter', ' t/p\n#filter  m/20 ');
  await press('APPLY');
  expect(station.config().channels[0]!.isFilter).toBe('t/p #filter m/20');

  // The builder can't read what was just saved, so it says so instead of passing off its own
  // choices as the stored filter.
  await press('BUILDER', 'radio');
  screen.getByText(/^Your saved filter uses terms the builder cannot edit/);
  await press('RESET TO AUTOMATIC');
  expect(station.config().channels[0]!.isFilter).toBe('');
});
