/*
 * Tests the picker as a user works it, from search to choice to reopening, and the glyph by the
 * file names of the pictures it draws.
 */
import { fireEvent, screen, within } from '@testing-library/react';
import { beforeEach, expect, test } from 'vitest';
import { renderScreen } from '../test/render-screen';
import { setAnimations } from './motion';
import { SymbolGlyph } from './symbol-glyph';
import { SymbolPicker } from './symbol-picker';

// Without animations the closed sheet can be checked right after the rerender, with no waiting.
beforeEach(() => setAnimations(false));

test('the picker marks the symbol in use, hands over the chosen one and remembers the search', () => {
  const said: string[] = [];
  const picker = (visible: boolean) => (
    <SymbolPicker
      visible={visible}
      selected={{ table: 'S', code: '#' }}
      onPick={({ table, code }) => said.push(table + code)}
      onClose={() => said.push('close')}
    />
  );
  const { rerender } = renderScreen(picker(true));
  const inUse = screen.getByText('IN USE').closest<HTMLElement>('[role=button]');
  expect(within(inUse as HTMLElement).getByText('Digipeater (overlay)')).toBeTruthy();

  const search = (text: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value: text } });
  // The leading space stays in the message: only the search trims the query, not the field.
  search(' no such symbol');
  expect(screen.getByText('Nothing matches “ no such symbol”.')).toBeTruthy();
  search('car');
  fireEvent.click(screen.getByText('Car (overlay)'));
  // The order matters too: the choice is reported before the close.
  expect(said).toEqual(['\\>', 'close']);

  // Rerendering keeps the same picker mounted, so "car" is still its query when it opens again.
  rerender(picker(false));
  expect(screen.queryByRole('textbox')).toBeNull();
  rerender(picker(true));
  expect(screen.getAllByText(/^Car/).map((label) => label.textContent)).toEqual(['Car', 'Car (overlay)']);
});

// "S" is 0x53, hence overlay-53. "é" enters the name but has no overlay cell. An empty code and a
// space both fall outside the cells, so no picture is drawn.
test.each([
  [undefined, '>', 'Car', ['primary-3e']],
  ['\\', '>', 'Car (overlay)', ['alternate-3e']],
  ['S', '>', 'Car (S overlay)', ['alternate-3e', 'overlay-53']],
  ['', '>', 'Car (overlay)', ['alternate-3e']],
  ['é', '>', 'Car (é overlay)', ['alternate-3e']],
  ['/', '', undefined, []],
  ['/', ' ', undefined, []],
])('table %s with code "%s" is drawn from its cells', (table, code, name, cells) => {
  const { container } = renderScreen(<SymbolGlyph table={table} code={code} spoken />);
  const pictures = [...container.querySelectorAll('img')];
  expect(pictures.map((picture) => /[a-z]+-[0-9a-f]+(?=\.png)/.exec(picture.src)?.[0])).toEqual(cells);
  if (name) expect(screen.getByRole('img', { name })).toBeTruthy();
});
