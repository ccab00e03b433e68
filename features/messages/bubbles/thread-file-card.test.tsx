/*
 * Renders the file card of a conversation against a made-up radio file service and checks what it
 * says, where a press leads and when its picture appears. `show` sets up the station and returns
 * the list of accepted ids, while opened pages are read from `visits`.
 */
import { act, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { ATTACHED } from '../../../engine/window-engine';
import { defaultChannel } from '../../../links/channels/channel';
import type { StationLink } from '../../../seam/attach';
import { Published } from '../../../seam/service';
import { ConnectionLost } from '../../../seam/socket-end';
import { showConfigured } from '../../../test/configured-station';
import { incomingFile, outgoingFile, receivedFile, sentFile } from '../../../test/radio-files';
import { visits } from '../../../test/screen-router';
import { press } from '../../../test/use-screen';
import type { ShownRadioFiles } from '../../radio-files/transfers/radio-files-service';
import { ThreadFileCard } from './thread-file-card';
import type { ThreadFile } from './thread-files';

/**
 * Fills in whatever the test leaves out, by default an outgoing file with neither a transfer nor a
 * record. The default `address` resolves to null, so there is no picture to show.
 */
async function show(file: Partial<ThreadFile>, address: () => Promise<string | null> = async () => null) {
  const done: string[] = [];
  const shown = new Published<ShownRadioFiles>({
    radio: { channels: [], links: new Map() },
    transfers: [],
    saved: { received: [], sent: [], alwaysAccept: [] },
  });
  // The name given here is the "Shack" that the expected labels end with.
  const tnc = defaultChannel('network', { id: 'tnc', name: 'Shack' });
  const radioFiles = { shown, accept: async (id: string) => void done.push(id), address };
  const complete: ThreadFile = { key: '', at: 0, direction: 'out', live: null, record: null, ...file };
  showConfigured(<ThreadFileCard file={complete} />, { channels: [tnc] }, {}, { radioFiles });
  // Lets promises that are already pending, such as the one from `address`, settle inside `act`
  // before the test looks at the screen.
  await act(async () => {});
  return done;
}

const offeredAt = Date.now();

// The columns are the expected route, the file, the expected status or null, and the page a press
// opens. Saved records lead to `/files-view`, live transfers to `/files`.
test.each([
  ['Received by radio · Shack', { direction: 'in', record: receivedFile('Q1ABC') }, null, '/files-view'],
  ['Sent by radio · Shack', { record: sentFile('Q1ABC', { outcome: 'done' }) }, 'Confirmed by Q1ABC', '/files-view'],
  ['By radio · Shack', { record: sentFile(null, { outcome: 'declined' }) }, 'No station accepted', '/files-view'],
  ['By radio · Shack', { live: outgoingFile('Q1ABC') }, 'Sending to Q1ABC', '/files'],
  [
    'Sent by radio · Shack',
    { live: outgoingFile(null, { state: 'done', completed: ['Q2AAA', 'Q3BBB'] }) },
    'Confirmed by Q2AAA, Q3BBB',
    '/files',
  ],
] as const)('%s: %o', async (via, file, status, page) => {
  await show(file);
  const card = screen.getByRole('button', { name: /^photo\.jpg/ });
  // Splits the label at commas, except before a Q, so "Confirmed by Q2AAA, Q3BBB" stays in one
  // piece. The third piece is skipped and not compared.
  const [name, how, , ...rest] = card.getAttribute('aria-label')!.split(/, (?!Q)/);
  expect([name, how, ...rest]).toEqual(['photo.jpg', via, ...(status === null ? [] : [status])]);
  await press(/^photo\.jpg/);
  // The quotes around the page matter: without the closing one, `/files` would also match
  // `/files-view`.
  expect(JSON.stringify(visits[0]?.to)).toContain(`"${page}"`);
});

test('an offer is answered on its card, which then opens nothing', async () => {
  const done = await show({ direction: 'in', live: incomingFile({ offeredAt, offerHeardAt: offeredAt }) });
  expect(screen.queryByRole('button', { name: /^photo\.jpg/ })).toBeNull();
  await press('Accept');
  expect(done).toEqual(['in:Q1ABC:1']);
  expect(visits).toEqual([]);
});

test('a picture that was opened while the station was away shows once it is back', async () => {
  // This link is shared by the module, so the test must set it back to attached, which its last
  // step does.
  const link = ATTACHED as Published<StationLink>;
  link.set({ kind: 'lost', since: 0 });
  const address = async () => {
    // The first request fails while the link is lost. The picture can appear only if the card asks
    // again after the link returns.
    if (link.get().kind === 'lost') throw new ConnectionLost();
    return 'data:,';
  };
  await show({ direction: 'in', record: receivedFile('Q1ABC') }, address);
  await act(async () => link.set({ kind: 'attached' }));
  expect(document.querySelector('img')).not.toBeNull();
});
