/*
 * Runs the list and the editor against a configured station, with the router, the storage and the
 * sending replaced by test helpers. Fields and buttons are found by their accessible names, as a
 * screen reader would find them. Time is faked and moved on by hand, which makes the saving delay,
 * the wait for the radio and the offsets of heard copies exact.
 */
import { fireEvent, screen } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { PacketCopy, StoredPacket } from '../../storage';
import { showConfigured } from '../../test/configured-station';
import { place, visits } from '../../test/screen-router';
import { pass } from '../../test/use-screen';
import { setAnimations } from '../../ui/motion';
import type { PacketDraft } from './compose-packet';
import type { ComposedSendResult } from './composed-packets';
import { PacketComposerScreen } from './composer-screen';
import { PacketEditorScreen } from './packet-editor-screen';
import type { SavedPacket } from './saved-packet';

beforeEach(() => {
  setAnimations(false);
  vi.useFakeTimers();
  // Vitest runs the returned function after each test, which gives the real timers back.
  return () => vi.useRealTimers();
});

const field = (name: string) => screen.getByRole<HTMLInputElement>('textbox', { name });
const press = (name: string, role = 'button') => fireEvent.click(screen.getByRole(role, { name }));
/**
 * Replaces the whole value in one change, so the tests always pass the full text.
 */
const type = (name: string, value: string) => fireEvent.change(field(name), { target: { value } });

const saved = (change: Partial<SavedPacket> = {}): SavedPacket => ({
  id: 'packet-1',
  name: 'Net',
  source: '',
  path: ['WIDE1-1'],
  payload: '>Net at eight',
  sendVia: [],
  repeat: false,
  repeatMinutes: 30,
  ...change,
});

test('a saved packet is saved while it is written, at the latest when its page is left', async () => {
  place.params.id = 'packet-1';
  const station = showConfigured(<PacketEditorScreen />, { savedPackets: [saved()] });
  const stored = () => station.config().savedPackets[0];
  press('Status', 'radio');
  // The payload is read into the status form, which shows the text without its leading >.
  expect(field('Status text').value).toBe('Net at eight');
  type('Status text', 'Net at n');
  await pass(400);
  type('Status text', 'Net at nine');
  await pass(400);
  // 800 ms after the first change, but only 400 ms after the second: typing starts the wait anew.
  // The 100 ms that follow complete the 500 ms.
  expect(stored()?.payload).toBe('>Net at eight');
  await pass(100);
  expect(stored()).toMatchObject({ payload: '>Net at nine', source: '', form: { type: 'status' } });

  // Going back to free text keeps the payload but drops the form, so the stored form is undefined
  // at the end.
  press('Custom', 'radio');
  type('From', 'n1call-7');
  // No time passes after the last change, so it is leaving the page that saves it.
  await station.leave();
  expect(stored()).toMatchObject({ payload: '>Net at nine', source: 'N1CALL-7', form: undefined });
});

test('a logged packet is sent again; its page tells who took it, who repeated it, and when the radio is free', async () => {
  Object.assign(place.params, { id: 'new', packet: '7' });
  // The logged path is APRS-IS routing, so the draft is expected with the configured path WIDE2-1.
  const logged = { id: 7, type: 'status', raw: 'N1CALL-9>APRS,TCPIP*,qAC,T2X:>on the hill' } as StoredPacket;
  const copy = { id: 1, packetId: 8, transportId: 'tnc', path: 'N7DIG*' } as PacketCopy;
  const sent: PacketDraft[] = [];
  // Empty at first, as the log doesn't have the packet at the moment it is sent. The mocked
  // functions read this variable anew at each call.
  let log: readonly StoredPacket[] = [];
  showConfigured(
    <PacketEditorScreen />,
    { path: ['WIDE2-1'] },
    {
      packetFor: async () => logged,
      listPackets: async () => log,
      copiesOf: async () => [{ ...copy, receivedAt: Date.now() }],
      async sendComposedPacket(draft): Promise<ComposedSendResult> {
        sent.push(draft);
        const at = Date.now();
        return {
          kind: 'sent',
          at,
          accepted: ['tnc'],
          failed: [{ transportId: 'is', error: 'gone' }],
          rfReadyAt: at + 30_000,
        };
      },
    },
  );
  // Lets the promise for the logged packet resolve before the fields are read.
  await pass(0);
  expect(field('Status text').value).toBe('on the hill');
  press('SEND');
  await pass(0);
  expect(sent).toEqual([{ source: 'N1CALL-9', path: ['WIDE2-1'], payload: '>on the hill', sendVia: [] }]);
  expect(screen.getByText('is did not take it: gone')).toBeTruthy();
  expect(screen.getByText('Not heard back yet')).toBeTruthy();
  // The log entry takes its raw line from the page, so that it matches the packet just sent.
  const raw = screen.getByText(/^N1CALL-9>/).textContent!;
  log = [{ ...logged, id: 8, raw, sentByUs: true }];
  // Three seconds later the log is asked again. The copy is stamped with that moment, hence +3.0s,
  // and 27 of the 30 seconds are left.
  await pass(3000);
  expect(screen.getByText('+3.0s · tnc · N7DIG*')).toBeTruthy();
  press('WAIT 27 S');
  await pass(27_000);
  // Pressing the button while it counted down sent nothing.
  expect(sent).toHaveLength(1);
  press('SEND');
  expect(sent).toHaveLength(2);
});

test('what was typed over a logged packet stays when the window finds its station again', async () => {
  Object.assign(place.params, { id: 'new', packet: '7' });
  const packetFor = async () => ({ id: 7, type: 'status', raw: 'N1CALL-9>APRS:>on the hill' }) as StoredPacket;
  const station = showConfigured(<PacketEditorScreen />, {}, { packetFor });
  await pass(0);
  type('Status text', 'back home');
  // A new function makes the lookup of the logged packet start over, and its answer must not
  // replace what was typed.
  await station.show({ packetFor: () => packetFor() });
  expect(field('Status text').value).toBe('back home');
});

test('a repeat is switched on in the list, unless the packet has to be mended first', async () => {
  const savedPackets = [saved(), saved({ id: 'packet-2', name: 'Empty', payload: '' })];
  const station = showConfigured(<PacketComposerScreen />, { savedPackets });
  press('Net', 'switch');
  press('Empty', 'switch');
  // Switching may finish asynchronously, so pending promises are settled first.
  await pass(0);
  expect(station.config().savedPackets.map(({ repeat }) => repeat)).toEqual([true, false]);
  // Only the packet with the empty payload opens its page, and its repeat stays off.
  expect(visits).toEqual([{ how: 'push', to: { pathname: '/packet-composer/[id]', params: { id: 'packet-2' } } }]);
  expect(screen.getByText('Every 30 min, going out now')).toBeTruthy();
});
