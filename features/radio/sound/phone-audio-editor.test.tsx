/*
 * Renders the phone's audio editor against a mocked modem and a configured station. One group of
 * cases follows the answers to the microphone question, the other test follows the modem's
 * readings and a change of mode. Mock and tests share one hoisted object that holds the current
 * permission and the resolver of the open question, so each test sets the permission before it
 * renders.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { FLAG_DEFAULTS, followStationFlags } from '../../../foundation/remote/feature-flags';
import { type ChannelPatch, defaultChannel } from '../../../links/channels/channel';
import { stats } from '../../../links/sound/audio-modem';
import { showConfigured } from '../../../test/configured-station';
import { linkRow } from '../../../test/link-row';
import { stillDevices } from '../../../test/still-devices';
import { PhoneAudioEditor } from './phone-audio-editor';

/** The phone's question whether the app may hear its microphone, which a test answers. */
const phone = vi.hoisted(() => ({ allowed: true, answer: (_allowed: boolean) => {} }));

vi.mock(import('../../../links/sound/audio-modem'), async (original) => ({
  ...(await original()),
  // The rest of the module stays real, so stats() can still supply a full set of readings below.
  isAvailable: () => true,
  hasPermission: () => phone.allowed,
  requestPermission: () =>
    new Promise<boolean>((resolve) => {
      // The promise stays open until a test calls answer, which lets the state before the answer
      // be checked too.
      phone.answer = resolve;
    }),
}));

const WITH_HF = { ...FLAG_DEFAULTS, 'hf-packet': true };
const CHANNEL = defaultChannel('audio', { enabled: true });

test.each([
  ['allowed, which dials this one link again', true, true, ['audio-modem']],
  ['allowed before there is a link, which dials none', true, false, []],
  ['refused', false, true, []],
])('the microphone is %s', async (_, allowed, hasLink, dialled) => {
  phone.allowed = false;
  const reconnect = vi.fn(async () => {});
  const station = showConfigured(<PhoneAudioEditor channel={CHANNEL} update={() => {}} />, {}, { reconnect });
  if (hasLink) await station.showLinks([linkRow({ id: CHANNEL.id })]);
  expect(screen.queryByText(/no microphone access/)).toBeNull();
  await act(async () => phone.answer(allowed));
  expect(screen.queryAllByText(/no microphone access/)).toHaveLength(allowed ? 0 : 1);
  // Flattened, the calls give the ids that were passed, so a reconnect without an id would not
  // match 'audio-modem'.
  expect(reconnect.mock.calls.flat()).toEqual(dialled);
});

test('the way that the sound really takes is shown, and moving to HF leaves out the path', async () => {
  phone.allowed = true;
  followStationFlags({ get: () => WITH_HF, subscribe: () => () => {} });
  // The two routes are what the texts below name: 15 the phone's own microphone, 2 its speaker.
  const readings = async () => ({ ...stats(), running: true, inputRoute: 15, outputRoute: 2, burstsSent: 3 });
  const saved: ChannelPatch[] = [];
  const editor = <PhoneAudioEditor channel={CHANNEL} update={(patch) => saved.push(patch)} />;
  showConfigured(editor, {}, {}, { soundModem: { ...stillDevices.soundModem, readings } });
  // Lets the first reading settle, as it comes by a promise.
  await act(async () => {});
  screen.getByText(/^The modem is listening through the phone’s own microphone/);
  screen.getByText('Last sent through: Phone speaker.');
  await act(async () => fireEvent.click(screen.getByRole('radio', { name: 'HF 300' })));
  expect(saved).toEqual([{ audioModemMode: 'hf300', pathMode: 'none' }]);
});
