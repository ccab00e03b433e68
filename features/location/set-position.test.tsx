/*
 * Drives the whole way from the button through the field to the saved configuration, with a
 * readable place, an unreadable one and a corrected one in turn.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { showConfigured } from '../../test/configured-station';
import { press, typeInto } from '../../test/use-screen';
import { defaultBeaconProfile } from '../beacon/beacon-profile';
import { SetPositionButton } from './set-position';

test('saving takes what stands in the field, and not the place that stood there before', async () => {
  const beacons = [defaultBeaconProfile({ symbolTable: '/', symbolCode: '-', path: [] })];
  const station = showConfigured(<SetPositionButton />, { beacons });
  const enter = async (text: string) => {
    await typeInto('Position', text);
    // The field takes or refuses its text when it is left, so typing alone wouldn't hand the place
    // over.
    await act(async () => fireEvent.blur(screen.getByRole('textbox', { name: 'Position' })));
  };
  await press('SET POSITION');
  await enter('JO40ic');
  await enter('48.2, 16.3.7');
  await press('Save');
  // The locator entered before was already taken, yet the unreadable text has since cleared what
  // would be saved.
  expect(station.saves()).toBe(0);
  await enter('48.2, 16.37');
  await press('Save');
  expect(station.config().beacons[0]).toMatchObject({ fixedLatitude: 48.2, fixedLongitude: 16.37 });
});
