/*
 * Drives the whole files page through its buttons and fields, with a fake radio service, file
 * picker and picture shrinker. The open function publishes the state that the page shows and
 * collects what the page asks of the service: sent files in sent, other calls in done as "what
 * id". Tests may queue refusals in answers before they press Send, and show changes the published
 * state while the page stays mounted. The bytes of picked files are noise, so their size survives
 * any attempt to compress them.
 */
import { act, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { defaultChannel } from '../../links/channels/channel';
import { Published } from '../../seam/service';
import { showConfigured } from '../../test/configured-station';
import { incomingFile, outgoingFile, receivedFile, sentFile } from '../../test/radio-files';
import { place, visits } from '../../test/screen-router';
import { press, typeInto } from '../../test/use-screen';
import { FilesScreen } from './files-screen';
import { MAX_FILE_BODY } from './pacsat/pacsat-timing';
import type { SendResult } from './transfers/channel-transfer';
import type { FileToSend, RadioFilesService, ShownRadioFiles } from './transfers/radio-files-service';

/** The file that the operator picks. Its smaller copies take a byte for each pixel of their longer side. */
const picked = vi.hoisted(() => ({ name: 'hill.png', mimeType: 'image/png', size: 5000, longestSide: 1000 }));

// The factory is lifted above the imports, but picked is read when the operator picks, so a test
// may change it up to then.
vi.mock('../../native/outside-files', () => ({
  outsideFiles: {
    savesToDownloads: () => true,
    pickFile: async () => ({ ...picked, uri: null, bytes: async () => noise(picked.size) }),
  },
}));
vi.mock('../../native/smaller-picture', () => ({
  smallerPictures: {
    canShrink: () => true,
    shrink: async (_: unknown, longestSide: number) => {
      // A copy is never larger than its source: asked for 480 it has 480 bytes, asked for 2000 it
      // has 1000.
      const width = Math.min(longestSide, picked.longestSide);
      return { bytes: noise(width), width, height: 1, sourceWidth: picked.longestSide, sourceHeight: 1 };
    },
  },
}));

/** Bytes that can't be compressed. */
function noise(length: number): Uint8Array<ArrayBuffer> {
  // A fixed seed makes the same bytes on each run. State 1 becomes 48271, whose shift by 8 gives
  // 188; the next state, 182605794, gives 713303, of which the array keeps the low eight bits, 87.
  // The products stay far below the limit for exact integers.
  const bytes = new Uint8Array(length);
  for (let at = 0, state = 1; at < length; at++) {
    state = (state * 48271) % 2147483647;
    bytes[at] = state >> 8;
  }
  return bytes;
}

// The longest side isn't reset, as no test changes it.
beforeEach(() => Object.assign(picked, { name: 'hill.png', mimeType: 'image/png', size: 5000 }));

function open(
  changes: Partial<Omit<ShownRadioFiles, 'saved'>> & { readonly saved?: Partial<ShownRadioFiles['saved']> } = {},
) {
  const channels = [{ id: 'tnc', kind: 'kiss-tcp' } as const];
  // The saved lists come after the spread of changes. The other way round, a test that gives one
  // list would lose the empty defaults of the others.
  const shown = new Published<ShownRadioFiles>({
    radio: { channels, links: new Map() },
    transfers: [],
    ...changes,
    saved: { received: [], sent: [], alwaysAccept: [], ...changes.saved },
  });
  const done: string[] = [];
  const sent: (Omit<FileToSend, 'read'> & { readonly body: number })[] = [];
  const answers: SendResult[] = [];
  const told = (what: string) => async (id: string) => void done.push(`${what} ${id}`);
  const radioFiles: Partial<RadioFilesService> = {
    shown,
    async send({ read, ...file }) {
      // Reads the file to its stated end and notes how much came, so a test can compare the
      // promised size with the real one. The read function is left out of the note, which keeps it
      // comparable with plain data.
      sent.push({ ...file, body: (await read(0, file.size)).length });
      // Queued answers are used up first, one for each send; after that sending succeeds.
      return answers.shift() ?? { id: 'out:1' };
    },
    accept: told('accept'),
    cancel: told('cancel'),
    resume: told('resume'),
    keepSending: told('keep sending'),
    savePhotoSize: told('photo size'),
    deleteReceived: told('delete'),
  };
  // Has the same id as the channel in the published radio state, which ties the configured channel
  // to the one that carries files.
  const tnc = defaultChannel('network', { id: 'tnc', name: 'Shack', enabled: true });
  showConfigured(<FilesScreen />, { channels: [tnc] }, {}, { radioFiles });
  return {
    done,
    sent,
    answers,
    show: (next: Partial<ShownRadioFiles>) => act(async () => shown.update((now) => ({ ...now, ...next }))),
  };
}

const isDisabled = (name: string) => screen.getByRole('button', { name }).getAttribute('aria-disabled') === 'true';

test('a photo goes out in the size that was chosen, to the station that was typed', async () => {
  place.params = { to: 'Q1ABC-7' };
  const { done, sent, answers } = open({ saved: { photoSize: 'large' } });
  expect(isDisabled('Send file')).toBe(true);
  await press('Choose a file');
  // The photo has fewer pixels than the large copy would have.
  await waitFor(() => screen.getByRole('radio', { name: /^Medium/, checked: true }));
  expect(screen.getAllByRole('radio', { name: /×/ })).toHaveLength(3);
  await press(/^Small/, 'radio');
  // A callsign that ends in its dash is unfinished and keeps the button off. With the 9 it is
  // complete, and the small letters and the space at the end are tidied before it is sent.
  await typeInto('To', 'q1abc-');
  expect(isDisabled('Send file')).toBe(true);
  await typeInto('To', 'q1abc-9 ');

  // One refusal is queued, so the first press fails and the second goes through with the same
  // form.
  answers.push({ refused: 'held' });
  await press('Send file');
  expect(screen.getByRole('alert').textContent).toBe('Another device is running this station right now.');
  await press('Send file');
  // The shrunken copy is sent, not the PNG that was picked, hence the new extension and type. Its
  // 480 bytes are the longer side of the small copy, at one byte a pixel.
  const file = { channelId: 'tnc', to: 'Q1ABC-9', name: 'hill.jpg', mimeType: 'image/jpeg', size: 480, body: 480 };
  expect(sent).toEqual([file, file]);
  // The chosen size is saved once, although the file was sent twice.
  expect(done).toEqual(['photo size small']);
  expect(screen.queryByRole('alert')).toBeNull();
  expect(screen.getByRole('button', { name: 'Choose a file' })).toBeTruthy();
  expect(isDisabled('Send file')).toBe(true);
});

// The limit itself still fits and one byte more doesn't. Noise is needed here, because bytes that
// compress would take less on the air than the file's size.
test.each([
  [MAX_FILE_BODY, false],
  [MAX_FILE_BODY + 1, true],
])('a file that takes %i bytes on the air is too big: %s', async (size, isTooBig) => {
  Object.assign(picked, { name: 'log.bin', mimeType: 'application/octet-stream', size });
  open();
  await press('Choose a file');
  await waitFor(() => screen.getByRole('button', { name: 'Choose another file' }));
  expect(isDisabled('Send file')).toBe(isTooBig);
  expect(screen.queryAllByText(/^Too much for the radio/)).toHaveLength(isTooBig ? 1 : 0);
});

test('without a radio that carries files the page says why', () => {
  open({ radio: { channels: [], links: new Map() } });
  expect(screen.getByText(/^Connect a radio channel first/)).toBeTruthy();
});

test('what was sent in part is given up after a question, what never left without one', async () => {
  const { done, show } = open({ transfers: [outgoingFile('Q1ABC', { state: 'offering' })] });
  await press('Cancel');
  // Taking the entries out empties the list, so the later checks see new calls alone.
  expect(done.splice(0)).toEqual(['cancel out:1']);
  // The question counts the 300 bytes that were confirmed, not the 500 that were sent.
  await show({ transfers: [outgoingFile('Q1ABC', { sentBytes: 500, confirmedBytes: 300 })] });
  await press('Cancel');
  expect(screen.getByText('300 B of 1000 B has been sent. A canceled transfer cannot be resumed.')).toBeTruthy();
  await press('Keep sending');
  expect(done).toEqual([]);
  await press('Cancel');
  await press('Cancel transfer');
  expect(done).toEqual(['cancel out:1']);
});

test('a file that waits for others on the frequency can go on there', async () => {
  // Only a pause for traffic brings the hint about a clear frequency; the stalled incoming file
  // beside it has none.
  const paused = outgoingFile('Q1ABC', { state: 'paused' }, { pausedFor: 'traffic', busyWith: ['Q3CCC'] });
  const { done } = open({ transfers: [paused, incomingFile({ state: 'stalled' })] });
  expect(screen.getAllByText(/^Move to a clear frequency/)).toHaveLength(1);
  for (const name of ['Continue anyway', 'Resume', 'Retry']) await press(name);
  // The paused file offers both ways on, and they reach different calls. Retrying the stalled
  // incoming file means accepting it again.
  expect(done).toEqual(['keep sending out:1', 'resume out:1', 'accept in:Q1ABC:1']);
});

test('stored files are opened here, and deleted after a question; one on its way stands among the transfers alone', async () => {
  const received = ['a', 'b', 'c', 'd'].map((id) => receivedFile('Q1ABC', { id, name: `${id}.jpg` }));
  // The file out:1 is both stored and among the transfers, so it could show up twice.
  const sent = [sentFile(null, { id: 'out:1', name: 'under way' }), sentFile(null, { id: 'out:2', name: 'gone out' })];
  const transfers = [outgoingFile(null, { id: 'out:1', name: 'under way' })];
  const { done } = open({ transfers, saved: { received, sent } });
  expect(screen.getAllByText('under way')).toHaveLength(1);
  await press('Open, gone out');
  expect(visits).toEqual([{ how: 'push', to: { pathname: '/files-view', params: { id: 'out:2', sent: '1' } } }]);
  // The file d.jpg is deleted from the full list, which this button unfolds.
  await press('Show all (4)');
  await press('Delete, d.jpg');
  // This one answers the question; the press before it merely asked.
  await press('Delete');
  expect(done).toEqual(['delete d']);
});
