/*
 * Tests the alias sheet against a still engine whose send is replaced. openSheet renders the
 * sheet, records each command and the closing in one list, and leaves each send pending until the
 * test answers it. That makes the order visible: what was sent before an answer, and what only
 * after it.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { beforeEach, expect, test } from 'vitest';
import { EngineContext } from '../../../engine/use-engine';
import { renderScreen } from '../../../test/render-screen';
import { stillEngine } from '../../../test/still-engine';
import { storedMessage } from '../../../test/stored-message';
import { setAnimations } from '../../../ui/motion';
import type { ServiceField, ServiceManifest } from '../../services/manifest';
import type { ServiceRegistry } from '../../services/service-directory';
import { SaveAliasSheet } from './save-alias-sheet';

const FIELDS: readonly ServiceField[] = [
  { name: 'name', label: 'Short name', type: 'text', required: true, maxLength: 10, transform: 'lower' },
  { name: 'number', label: 'Phone number', type: 'phone', required: true, maxLength: 15 },
];
/**
 * Builds both commands from one template, so they differ in their verb alone.
 */
const command = (verb: string) => ({
  id: `alias-${verb}`,
  label: verb,
  description: '',
  template: `#alias #${verb} {name} {number}`,
  fields: FIELDS,
});
const GATEWAY = { id: 'sms', callsign: 'SMS', commands: [command('add'), command('remove')] };

beforeEach(() => setAnimations(false));

/** Opens the sheet for a number that may have an alias. Each message to the gateway waits for its answer. */
async function openSheet(known: string | null) {
  const said: string[] = [];
  // One entry for each send that is still pending; null lets it succeed and an error makes it
  // fail.
  const answers: ((refusal: Error | null) => void)[] = [];
  const engine = stillEngine({
    registry: { get: () => GATEWAY as unknown as ServiceManifest } as unknown as ServiceRegistry,
    // A known alias comes from an earlier outgoing command in the thread, so the sheet has to find
    // it there as it would in use.
    messagesFor: async () =>
      known ? [storedMessage({ direction: 'out', text: `#alias #add ${known} 5551234567` })] : [],
    send: (to, text) => {
      said.push(`${to}: ${text}`);
      return new Promise((sent, refused) => answers.push((refusal) => (refusal ? refused(refusal) : sent())));
    },
  });
  renderScreen(
    <EngineContext value={engine}>
      <SaveAliasSheet visible number="5551234567" onClose={() => said.push('closed')} />
    </EngineContext>,
  );
  // Lets the promise of messagesFor settle, so that a known alias is in the form before the test
  // types.
  await act(async () => {});
  return {
    said,
    // Answers the oldest pending send; with none pending it does nothing.
    answer: (refusal: Error | null = null) => act(async () => answers.shift()?.(refusal)),
    type: (value: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value } }),
    press: (label: string) => act(async () => void fireEvent.click(screen.getByText(label))),
  };
}

// "Bob By" loses its space and its capitals while it is typed, which gives "bobby". The closing is
// recorded last because it waits for the answer.
test('a name is saved as the gateway takes it', async () => {
  const { said, answer, type, press } = await openSheet(null);
  type('Bob By');
  await press('SAVE NAME');
  await answer();
  expect(said).toEqual(['SMS: #alias #add bobby 5551234567', 'closed']);
});

test('a renaming sends the new name once the old one is gone, and says when that fails', async () => {
  const { said, answer, type, press } = await openSheet('bobby');
  type('rob');
  await press('RENAME');
  // Only the removal has gone out so far: the new name waits until this send is answered.
  expect(said).toEqual(['SMS: #alias #remove bobby 5551234567']);
  await answer();
  expect(said.at(-1)).toBe('SMS: #alias #add rob 5551234567');
  await answer(new Error('no link'));
  expect(screen.getByRole('alert').textContent).toBe('The alias could not be sent.');
  // A failure in the second step keeps the sheet open, with the problem in sight.
  expect(said).not.toContain('closed');
});
