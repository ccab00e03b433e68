/*
 * Checks what the radio screen, the header's cells and the notice about missing links show for
 * given link rows. Each test renders one component on a configured station, and most then feed it
 * rows through showLinks and read back texts, labels or opacity. The clock is faked throughout,
 * because flashes and notices depend on exact waits.
 */
import { fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LinkStatusRow } from '../../engine/app-engine';
import { defaultChannel } from '../../links/channels/channel';
import { showConfigured } from '../../test/configured-station';
import { linkRow } from '../../test/link-row';
import { visits } from '../../test/screen-router';
import { pass } from '../../test/use-screen';
import { FrameContext } from '../../ui/navigation/frame';
import { ConnectionStatus, LINK_FLASH_MS, PageConnectionStatus } from './connection-status';
import { NO_LINK_NOTICE_WAIT_MS, NoLinkNotice } from './notices';
import { RadioScreen } from './radio-screen';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const SERVER: Partial<LinkStatusRow> = { kind: 'aprs-is', isLocalRF: false };
const LAST_ATTEMPT = 'Last attempt: connect ETIMEDOUT';

/**
 * Each entry holds what differs from the default row, the expected state word, and further texts
 * that must appear. The first two stand on either side of the quiet limit: 600,000 ms is still
 * plain CONNECTED, while one more is QUIET and reads as 10m 1s.
 */
const SAYINGS: readonly [Partial<LinkStatusRow>, string, readonly (string | RegExp)[]][] = [
  [{ silenceMs: 600_000 }, 'CONNECTED', []],
  [{ silenceMs: 600_001 }, 'CONNECTED · QUIET', [/^Link is up, but nothing heard in 10m 1s/]],
  [{ bytesNotKiss: 4 }, 'CONNECTED', [/check the radio is in KISS mode\.$/]],
  [{ state: 'reconnecting', error: 'connect ETIMEDOUT' }, 'RECONNECTING', [LAST_ATTEMPT]],
  [{ state: 'error', error: 'closed', errorCode: 'ERR_HUNG_UP' }, 'ERROR', [/^The radio ended the connection/]],
  [{ ...SERVER, lineSilenceMs: 120_001, error: 'connect ETIMEDOUT' }, 'RECONNECTING', []],
  [{ ...SERVER, verified: false }, 'CONNECTED', [/^The server accepted the connection but not the login/]],
  [{ ...SERVER, verified: false, canTransmit: false }, 'CONNECTED', [/RECEIVE ONLY$/]],
  [{ ...SERVER, verified: true, callsignTaken: true }, 'CONNECTED', [/^Another program logs in to this server/]],
];

test.each(SAYINGS)('a link with %o says %s', async (link, word, texts) => {
  const channel = defaultChannel('network', { id: 'ch-1', enabled: true, tcpHost: 'tnc.local' });
  const station = showConfigured(<RadioScreen />, { channels: [channel] });
  // Before any row arrives, an enabled channel without a link reads as connecting.
  screen.getByText('CONNECTING');
  await station.showLinks([linkRow(link)]);
  // getByText throws unless exactly one element matches, so the bare call is the assertion.
  screen.getByText(word);
  for (const text of texts) screen.getByText(text);
  // A link that explains itself, or is up, has no use for an old error.
  expect(screen.queryByText(LAST_ATTEMPT) !== null).toBe(texts.includes(LAST_ATTEMPT));
});

test('a header shows the best link of each side, and which of them is worth a look', async () => {
  const station = showConfigured(<ConnectionStatus />, {});
  const spoken = () => screen.getAllByRole('button').map((cell) => cell.getAttribute('aria-label'));
  expect(spoken()).toEqual(['RF, Radio not connected', 'IS, APRS-IS not connected']);
  expect(screen.getByRole('button', { name: 'RF, Radio not connected' }).getAttribute('aria-description')).toBe(
    'Opens Radio',
  );
  fireEvent.click(screen.getByRole('button', { name: 'IS, APRS-IS not connected' }));

  // Stamped with the faked present, so the reading isn't too old to count.
  const battery = { batteryMv: 3600, batteryAt: Date.now() };
  const stale = linkRow({ ...SERVER, id: 'is', lineSilenceMs: 120_001 });
  // The failed radio comes first, yet the cell speaks for the connected one behind it. The low
  // battery belongs to the failed radio and is still reported, since radioSide looks at all
  // radios.
  await station.showLinks([linkRow({ state: 'error', ...battery }), linkRow({ id: 'ch-2' }), stale]);
  expect(spoken()).toEqual(['RF, Radio connected, TNC battery low', 'IS, APRS-IS connecting']);
  fireEvent.click(screen.getByRole('button', { name: 'IS, APRS-IS connecting' }));
  // The click made without a link opened the radio page; the later one opened the page of the link
  // that the cell speaks for.
  expect(visits.map(({ to }) => to)).toEqual(['/radio', { pathname: '/radio/channel/[id]', params: { id: 'is' } }]);
});

// Beside the messages list both cells are gone; beside services, or with no section, they stay.
test.each([
  [null, 2],
  ['services', 2],
  ['messages', 0],
] as const)('beside the list of %s a page has %i cells', (section, cells) => {
  const frame = { split: true, section, asideRoom: false, asideShown: false, offerAside() {}, wantFullWidth() {} };
  showConfigured(
    <FrameContext value={frame}>
      <PageConnectionStatus />
    </FrameContext>,
    {},
  );
  // The query variant is needed here, as getAllByRole throws when it finds nothing.
  expect(screen.queryAllByRole('button')).toHaveLength(cells);
});

test('a header flashes for what is sent and heard while the link is up', async () => {
  const station = showConfigured(<ConnectionStatus />, {});
  // Several elements read "RF". The checks skip the first and compare the opacity of the two
  // overlays after it.
  const lit = () => {
    const overlays = screen.getAllByText('RF').map((label) => label.parentElement!);
    return overlays.map((overlay) => getComputedStyle(overlay).opacity);
  };
  const hear = (framesReceived: number, state: LinkStatusRow['state'] = 'connected') =>
    station.showLinks([linkRow({ framesReceived, state })]);

  // The count is already 4 when the link comes up, so the unchanged 4 on connecting must not
  // flash.
  await hear(4, 'reconnecting');
  await hear(4);
  expect(lit().slice(1)).toEqual(['0', '0']);
  // Going from 4 to 5 lights the first overlay; the second stays dark, as nothing was sent.
  await hear(5);
  expect(lit().slice(1)).toEqual(['1', '0']);
  await pass(LINK_FLASH_MS - 20);
  // A packet just before the flash ends must start it afresh: it is still lit 20 ms short of a
  // full flash after this one, and dark 20 ms later.
  await hear(6);
  await pass(LINK_FLASH_MS - 20);
  expect(lit().slice(1)).toEqual(['1', '0']);
  await pass(20);
  expect(lit().slice(1)).toEqual(['0', '0']);
});

test('a link has time to come up before the messages tab says that there is none', async () => {
  const notice = () => screen.queryByRole('button', { name: /^APRS-IS is off and no radio is connected/ });
  const tnc = defaultChannel('network', { id: 'ch-1', enabled: true, tcpHost: 'tnc.local' });
  const station = showConfigured(<NoLinkNotice />, { channels: [tnc] });
  // The link comes up one millisecond before the wait ends, and the notice must then stay away.
  await pass(NO_LINK_NOTICE_WAIT_MS - 1);
  await station.showLinks([linkRow({})]);
  await pass(NO_LINK_NOTICE_WAIT_MS);
  expect(notice()).toBeNull();

  // Losing the link starts a full new wait: nothing at one millisecond short of it, the notice
  // right at its end.
  await station.showLinks([linkRow({ state: 'reconnecting' })]);
  await pass(NO_LINK_NOTICE_WAIT_MS - 1);
  expect(notice()).toBeNull();
  await pass(1);
  expect(notice()).not.toBeNull();

  // An enabled APRS-IS channel removes the notice at once, though no row for it has arrived.
  await station.change({ channels: [tnc, defaultChannel('aprs-is', { enabled: true })] });
  expect(notice()).toBeNull();
  await station.change({ channels: [] });
  expect(notice()).not.toBeNull();

  // Leaves the first station before the next is shown, so the query finds nothing left over from
  // it.
  await station.leave();
  // With a lease holder named, the notice stays away even though there are no channels.
  showConfigured(<NoLinkNotice />, { channels: [] }, { leaseHolder: 'Shack' });
  expect(notice()).toBeNull();
});
