/*
 * Renders the update card, the updates part of About and the sideload gate against hand-made
 * update sources, and checks what a user can read and press at each stage. The tests drive the
 * screens by setting Published values inside act, so a new stage has reached the screen before the
 * next query runs. The desktop cases share one fixture that also sets a global host marker; the
 * cleanup after each test removes it, since a later test would otherwise still run as a desktop.
 * Bare getByText calls are assertions too: they throw when the text is absent or found more than
 * once.
 */
import { act, screen } from '@testing-library/react';
import { Text } from 'react-native';
import { afterEach, expect, test, vi } from 'vitest';
import { Published } from '../../seam/service';
import { showConfigured } from '../../test/configured-station';
import { linkRow } from '../../test/link-row';
import { renderScreen } from '../../test/render-screen';
import { stillDevices } from '../../test/still-devices';
import { press } from '../../test/use-screen';
import { AboutUpdates } from './about-updates';
import type { DesktopBundleState } from './desktop-bundler';
import type { DesktopUpdateState } from './desktop-updater';
import type { ApkOffer } from './sideload/apk-offers';
import type { ApkUpdateState } from './sideload/apk-updater';
import type { SideloadRelease } from './sideload/release';
import type { Sideload } from './sideload/sideload';
import { SideloadGate } from './sideload/sideload-gate';
import { UpdateCard } from './update-card';

afterEach(() => {
  // Only the sideload test puts in fake timers. Undoing it here instead of at that test's end
  // means that it happens even when the test fails halfway.
  vi.useRealTimers();
  globalThis.__APRS_DESKTOP__ = undefined;
});

/**
 * Marks the host as a Linux desktop and returns update sources in which the application and its
 * bundle are both ready, so that a screen has to choose between them. The spread fills in the
 * remaining sources and must come first, because the keys after it override it. Call it within a
 * test, not at module level: the marker is cleared after each one.
 */
function desktop() {
  globalThis.__APRS_DESKTOP__ = { os: 'linux' };
  return {
    ...stillDevices.updates,
    app: new Published<DesktopUpdateState | null>({ stage: 'ready', version: '2.1', notes: null }),
    bundle: new Published<DesktopBundleState | null>({ stage: 'ready', notes: 'Faster.', builtIn: false }),
    installApp: vi.fn(async () => {
      // Rejects, so that the screens have to live through a failed install and offer it again.
      throw new Error('no room');
    }),
    applyBundle: vi.fn(async () => {}),
    check: vi.fn(async () => {}),
  };
}

test('the card offers the weightiest update, tells its price, and is put away until there is another', async () => {
  const updates = desktop();
  const { showLinks } = showConfigured(<UpdateCard />, {}, {}, { updates });
  screen.getByText('Version 2.1 is ready');
  screen.getByText('The app restarts to apply it.');
  // The line about the price now goes on with what happens to the links. The pattern is anchored
  // at its start only, so the rest of the sentence is free to vary.
  await showLinks([linkRow({ id: 'one' }), linkRow({ id: 'two', state: 'connecting' }), linkRow({ state: 'closed' })]);
  screen.getByText(/^The app restarts to apply it. The open connections drop/);

  // What can't be applied can be tried again.
  for (let n = 1; n <= 2; n++) {
    await press('Update now');
    // The count follows n, first 1 and then 2. Reaching 2 takes a second press, so the rejected
    // first install must have left the button on the card.
    expect(updates.installApp).toHaveBeenCalledTimes(n);
  }
  await press('Not now');
  // The bundle is still ready at this point, so putting away the application's offer must not
  // bring up the bundle's in its place.
  expect(screen.queryByRole('alert')).toBeNull();
  // Only the version differs from what was put away, and that is enough to bring the card back.
  await act(async () => updates.app.set({ stage: 'ready', version: '2.2', notes: null }));
  screen.getByText('Version 2.2 is ready');
});

test('while the station is being set up, nothing is offered', () => {
  // Both updates are ready in the fixture, so nothing but the unfinished onboarding can keep the
  // card away.
  showConfigured(<UpdateCard />, { onboardingCompleted: false }, {}, { updates: desktop() });
  expect(screen.queryByRole('alert')).toBeNull();
});

test('in About a restart is asked for twice, and the application goes before its bundle', async () => {
  const updates = desktop();
  showConfigured(<AboutUpdates />, {}, {}, { updates });
  screen.getByText('Version 2.1 is ready');
  await press('RESTART TO APPLY NOW');
  // Backing out has to lead to the first button again, so that the next press asks once more and
  // doesn't install. Up to the confirmation the host must not have been called at all.
  await press('Not now');
  await press('RESTART TO APPLY NOW');
  expect(updates.installApp).not.toHaveBeenCalled();
  await press('CONFIRM — RESTART NOW');
  expect(updates.installApp).toHaveBeenCalledOnce();
  // The install was rejected, and the question starts over from its first step.
  screen.getByRole('button', { name: 'RESTART TO APPLY NOW' });

  // Once the application is current, the bundle that was ready all along gets its turn. Its notes,
  // "Faster.", tell which of the two is shown, as the application has none.
  await act(async () => updates.app.set({ stage: 'current', checkedAt: Date.now() }));
  screen.getByText('Faster.');
  await press('RESTART TO APPLY NOW');
  await press('CONFIRM — RESTART NOW');
  expect(updates.applyBundle).toHaveBeenCalledOnce();

  // The application is still current here; a missed check of the bundle alone is enough for the
  // text about the failure.
  await act(async () => updates.bundle.set({ stage: 'idle', missed: true }));
  screen.getByText('Could not check for updates');
  await press('CHECK FOR UPDATES');
  expect(updates.check).toHaveBeenCalledOnce();
  // A share of 0.996 is 99.6 percent and rounds to 100, so the text can say 100% while the stage
  // is still downloading. There is no button in that stage.
  await act(async () => updates.app.set({ stage: 'downloading', version: '2.2', fraction: 0.996 }));
  screen.getByText('100% downloaded');
  expect(screen.queryByRole('button')).toBeNull();
});

test('a host that can’t replace itself says how it is updated, and has no button for it', () => {
  // Sets the desktop marker without the fixture's update sources, so the screen gets whatever
  // showConfigured supplies by default.
  globalThis.__APRS_DESKTOP__ = { os: 'linux' };
  showConfigured(<AboutUpdates />, {});
  screen.getByText('This station runs from a folder');
  expect(screen.queryByRole('button')).toBeNull();
});

/**
 * The size is 50 times 1,048,576 bytes, which the gate shows as 50 MB. The test also uses it as
 * the whole against which a download is measured, and raises versionCode to 26 for the build that
 * is required.
 */
const RELEASE: SideloadRelease = {
  feed: '',
  version: '2.5',
  versionCode: 25,
  size: 52_428_800,
  sha256: '',
  notes: 'Faster.',
  required: false,
  url: '',
};

test('a newer build is offered over the app; one that is required takes its place', async () => {
  // Has to come before the gate is rendered, so that timers set while it mounts are already the
  // fake ones that wait moves along.
  vi.useFakeTimers();
  const offer = new Published<ApkOffer>({ release: null, outcome: 'never', checkedAt: null, later: null });
  const state = new Published<ApkUpdateState>({ stage: 'idle' });
  // Replaces the release alone. What is stored under later survives, so the gate still knows what
  // was put off when the next release comes.
  const show = (release: SideloadRelease | null) => act(async () => offer.update((before) => ({ ...before, release })));
  const wait = (ms: number) => act(async () => vi.advanceTimersByTime(ms));
  // Writes to the same offer that the gate is given, so a press on Later changes what the gate
  // sees and is not merely recorded by the mock.
  const putOff = vi.fn((release: SideloadRelease) =>
    offer.update((before) => ({ ...before, later: { laterCode: release.versionCode, laterAt: Date.now() } })),
  );
  // The total is 0, so the 25% expected below can't come from it: 13,107,200 of the release's
  // 52,428,800 bytes is 0.25.
  const run = vi.fn(async () => state.set({ stage: 'downloading', received: 13_107_200, total: 0 }));
  // Only a few members of a Sideload are filled in, hence the cast through unknown where it is
  // passed on. startApkChecks starts nothing and returns a function that does nothing, so releases
  // arrive through show alone.
  const sideload = { offers: { offer, startApkChecks: () => () => {}, putOff }, updater: { state, run } };
  renderScreen(
    <SideloadGate sideload={sideload as unknown as Sideload}>
      <Text>The app</Text>
    </SideloadGate>,
  );
  await wait(1500);

  await show(RELEASE);
  screen.getByText('The app');
  screen.getByText('50 MB');
  await press('Update');
  screen.getByText('Downloading… 25%');
  // The sheet stays where the download can be seen.
  await press('Close');
  // Closing the sheet during the download doesn't count as putting the release off: the finished
  // build is offered with Install, and putOff hasn't been called. Only Later calls it.
  await act(async () => state.set({ stage: 'ready', versionCode: 25 }));
  screen.getByRole('button', { name: 'Install' });
  expect(putOff).not.toHaveBeenCalled();
  await press('Later');
  expect(putOff).toHaveBeenCalledWith(RELEASE);

  await show({ ...RELEASE, versionCode: 26, required: true });
  // For a required build the gate leaves out its children altogether, and the single button means
  // that there is no Later beside it.
  expect(screen.queryByText('The app')).toBeNull();
  expect(screen.getAllByRole('button')).toHaveLength(1);
  // Withdrawing the release is enough to get the app back; nothing has to be pressed.
  await show(null);
  screen.getByText('The app');
});
