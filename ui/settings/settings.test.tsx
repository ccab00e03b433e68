/*
 * Renders the settings controls and presses them by role and spoken name, as a screen reader would
 * find them. The tests look at what the callbacks receive, when a press is felt, where divider
 * lines fall and where the back button leads. One haptics spy serves the whole file, so a test
 * that counts its calls has to clear it first.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { renderScreen } from '../../test/render-screen';
import { place, visits } from '../../test/screen-router';
import { StackedChips } from './controls';
import { SettingsGroup } from './groups';
import { SettingsPage } from './page';
import { ChoiceRow, NavRow, ToggleRow } from './rows';

/**
 * `vi.mock` is moved above the imports, and `vi.hoisted` makes the spy early enough for its
 * factory.
 */
const haptic = vi.hoisted(() => vi.fn());
vi.mock('../haptics', () => ({ hapticSelect: haptic }));

test('chips keep the order in which they were pressed, and the first one clears them', () => {
  const change = vi.fn();
  const options = ['A', 'B', 'C'].map((value) => ({ value, label: value }));
  // Nothing feeds the changes back, so each press starts from B, A again: C is added at the end, B
  // is taken out and leaves A, and Any empties the list.
  render(<StackedChips title="Channels" anyLabel="Any" values={['B', 'A']} options={options} onChange={change} />);
  for (const label of ['C', 'B', 'Any']) fireEvent.click(screen.getByRole('checkbox', { name: label }));
  expect(change.mock.calls).toEqual([[['B', 'A', 'C']], [['A']], [[]]]);
});

test('choosing what is chosen already tells so, but is not felt', () => {
  haptic.mockClear();
  const change = vi.fn();
  const options = [
    { value: 'short', label: 'Short' },
    { value: 'long', label: 'Long' },
  ] as const;
  render(<ChoiceRow title="Messages" value="short" options={options} onChange={change} />);
  fireEvent.click(screen.getByRole('radio', { name: 'Short', checked: true }));
  expect([change.mock.calls, haptic.mock.calls.length]).toEqual([[['short']], 0]);
  fireEvent.click(screen.getByRole('radio', { name: 'Long', checked: false }));
  // Both counts run on from the first press: two changes by now, but only the second was felt.
  expect([change.mock.calls.length, haptic.mock.calls.length]).toEqual([2, 1]);
});

test('the switch in a row that opens a page flips without opening it', () => {
  const [open, flip] = [vi.fn(), vi.fn()];
  render(<NavRow title="VHF" status="Connected" toggle={{ value: true, onChange: flip }} onPress={open} />);
  // The switch is named by the title alone, the button by title and status, so each can be found
  // for itself.
  fireEvent.click(screen.getByRole('switch', { name: 'VHF', checked: true }));
  expect([flip.mock.calls, open.mock.calls.length]).toEqual([[[false]], 0]);
  fireEvent.click(screen.getByRole('button', { name: 'VHF, Connected' }));
  expect(open).toHaveBeenCalledTimes(1);
});

test('a line stands between the rows of a group, and under its header where it has one', () => {
  const lines = (title?: string) => {
    const { container, unmount } = render(
      <SettingsGroup title={title}>
        <ToggleRow title="First" value onChange={() => {}} />
        {null}
        <ToggleRow title="Second" value onChange={() => {}} />
      </SettingsGroup>,
    );
    // Fragments leave no element behind, so header, rows and lines are all direct children of the
    // card. A line is the child without text. The null between the rows must not add one.
    const shape = [...container.firstElementChild!.children].map((child) => (child.textContent ? 'row' : 'line'));
    unmount();
    return shape;
  };
  expect(lines()).toEqual(['row', 'line', 'row']);
  expect(lines('Title')).toEqual(['row', 'line', 'row', 'line', 'row']);
});

test('the back button goes home from a page that nothing led to', () => {
  // No `onBack` is passed, so the press runs the default `goBack`, which here has no earlier page
  // to return to.
  place.canGoBack = false;
  renderScreen(<SettingsPage title="Display" />);
  fireEvent.click(screen.getByRole('button', { name: 'Back' }));
  expect(visits).toEqual([{ how: 'dismissTo', to: '/' }]);
});
