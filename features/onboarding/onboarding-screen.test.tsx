/*
 * Runs the first-run screen against a configured test station and checks what ends up in the
 * station's config, in the router's visits and in the usage reports. The tests walk through the
 * steps by role and visible name, so step order and wording are part of what they check. Presses
 * are awaited one at a time, because the next button can be found only once its step is drawn. The
 * reports collect in one list that is shared by the tests and emptied before each of them.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, test } from 'vitest';
import type { AppEngine } from '../../engine/app-engine';
import { type AnalyticsEvent, followStationUsage } from '../../foundation/reports/usage-queue';
import { MENDED_FROM_KEY } from '../../storage/sql';
import { showConfigured } from '../../test/configured-station';
import { place, visits } from '../../test/screen-router';
import { OnboardingScreen } from './onboarding-screen';

/**
 * Reports and consent changes land in the same list, so a test can also check their order relative
 * to each other.
 */
const events: string[] = [];

beforeEach(() => {
  events.length = 0;
  followStationUsage({
    terms: { isConfigured: true, consentModel: 'opt-in' },
    take: (event) => events.push(wordsOf(event)),
    setConsent: (consent) => events.push(consent),
  });
});

/**
 * A screen becomes its path, anything else its action and name. The filter drops a missing name,
 * so the result is 'completed' without a trailing space, but 'back 13-showcase' where there is a
 * name.
 */
function wordsOf(event: AnalyticsEvent): string {
  return event.kind === 'screen' ? event.path : [event.action, event.name].filter(Boolean).join(' ');
}

const open = (shown: Partial<AppEngine> = {}) =>
  showConfigured(<OnboardingScreen />, { callsign: '', onboardingCompleted: false }, shown);
/**
 * getByRole throws unless exactly one element matches, so a bare call of this is an assertion in
 * itself.
 */
const control = (role: string, name: string | RegExp) => screen.getByRole(role, { name });
const press = (role: string, name: string | RegExp) => act(async () => fireEvent.click(control(role, name)));
const goBack = () => act(async () => fireEvent.keyDown(document, { key: 'Escape' }));

async function goToIdentity(): Promise<void> {
  // Four presses pass the four telling steps. No radio is chosen on the way, which is why a
  // finished run reports 'radio unanswered'.
  for (const name of ['Get started', 'Next', 'Next', 'Set up my station']) await press('button', name);
}

async function identify(callsign: string): Promise<void> {
  fireEvent.change(control('textbox', 'Your callsign'), { target: { value: callsign } });
  await press('checkbox', /^I hold/);
}

/** The browser's history answers a moment later. */
const leftFor = (to: string) => waitFor(() => expect(visits).toEqual([{ how: 'dismissTo', to }]));

test('the station is set up once, however often the last button is pressed', async () => {
  const station = open();
  await goToIdentity();
  await identify('n1call-9');
  await press('button', 'Agree and continue');
  await press('button', 'Not now');
  await press('button', 'Continue');
  // Drops the reports of the way here, so that the list below holds just what finishing sends.
  events.length = 0;
  // Both clicks happen in one act with no await between them, so the second comes before an
  // awaited save could have finished.
  await act(async () => {
    fireEvent.click(control('button', 'Done'));
    fireEvent.click(control('button', 'Done'));
  });
  expect(station.saves()).toBe(1);
  // The callsign was typed as 'n1call-9' and is stored in capitals.
  expect(station.config()).toMatchObject({ callsign: 'N1CALL-9', onboardingCompleted: true });
  await leftFor('/');
  expect(events).toEqual([
    'denied',
    'completed',
    'beaconing on',
    'radio unanswered',
    'aprs_is on',
    'recent_messages off',
  ]);
});

test('a place that was typed over by something that is none is left open', async () => {
  const station = open();
  await goToIdentity();
  await identify('N1CALL');
  await press('button', 'Agree and continue');
  // The first value is a grid locator and gives a place, the second gives none. The second must
  // undo the first, or the station would be saved at a position that the field no longer shows.
  for (const value of ['JO40ic', 'Athens']) {
    const field = control('textbox', 'Position');
    await act(async () => void fireEvent.change(field, { target: { value } }));
    await act(async () => void fireEvent.blur(field));
  }
  for (const name of ['Not now', 'Continue', 'Done']) await press('button', name);
  // No beacon at all and a beacon without a latitude both count as open; toBeNull alone would
  // refuse undefined.
  expect(station.config().beacons[0]?.fixedLatitude ?? null).toBeNull();
});

test('a station that has lost its settings says why it asks for the callsign again', async () => {
  const stored: Readonly<Record<string, unknown>> = { [MENDED_FROM_KEY]: 'quilvane.db.damaged' };
  // Any other key gets its fallback, so the mark of a mended database is the one thing that
  // differs from a usual first run.
  open({ readStoredJson: async <T,>(key: string, fallback: T) => (stored[key] ?? fallback) as T });
  await goToIdentity();
  screen.getByText(/^The station’s memory was damaged/);
});

test('what can’t be saved is not called done, and can be tried again', async () => {
  let full = true;
  open({
    async updateConfig() {
      // The flag is read on each call, so clearing it later lets the same engine save without
      // drawing the screen anew.
      if (full) throw new Error('disk full');
    },
  });
  await goToIdentity();
  await identify('N1CALL');
  for (const name of ['Agree and continue', 'Not now', 'Continue', 'Done']) await press('button', name);
  expect(visits).toEqual([]);
  expect(events).not.toContain('completed');
  full = false;
  // Finding the button again also shows that the failed save left the last step open.
  await press('button', 'Done');
  await leftFor('/');
});

test('a callsign that doesn’t look like one has to be confirmed; a placeholder is none', async () => {
  open();
  await goToIdentity();
  // The suffix does not make a placeholder acceptable: N0CALL-7 is refused like N0CALL.
  await identify('N0CALL-7');
  await press('button', 'Agree and continue');
  screen.getByText(/^N0CALL, NOCALL and MYCALL are placeholders/);

  // The same field is still there to be changed, so the press before did not leave the step.
  fireEvent.change(control('textbox', 'Your callsign'), { target: { value: 'wxbot' } });
  screen.getByText(/^This does not look like a callsign/);
  await press('button', 'Agree and continue');
  screen.getByText('WXBOT does not look like a callsign');
  await press('button', 'Change it');
  // Declining the question leads back to the field. The next press asks again, and only the
  // confirmation goes on to the position.
  control('textbox', 'Your callsign');
  await press('button', 'Agree and continue');
  await press('button', 'Use it anyway');
  control('heading', 'Where is your station?');
});

test('Enter goes on from a box that was ticked, and leaves the tick', async () => {
  open();
  await goToIdentity();
  await identify('N1CALL');
  await act(async () => fireEvent.keyDown(control('checkbox', /^I hold/), { key: 'Enter' }));
  control('heading', 'Where is your station?');
});

test('the way back leads from step to step, and on the first one out of the app', async () => {
  open();
  await press('button', 'Get started');
  await press('button', 'Next');
  // Escape leaves the showcase and the Back button leaves the step before it. The last Escape, on
  // the first step, adds no report and leaves that step in place.
  await goBack();
  await press('button', 'Back');
  await goBack();
  control('button', 'Get started');
  expect(events).toEqual([
    'started',
    '/onboarding/1-welcome',
    '/onboarding/12-how',
    '/onboarding/13-showcase',
    'back 13-showcase',
    '/onboarding/12-how',
    'back 12-how',
    '/onboarding/1-welcome',
  ]);
});

test('a step back finds what was answered there', async () => {
  open();
  await goToIdentity();
  await identify('N1CALL');
  await press('button', 'Agree and continue');
  // The step is mounted anew when it is shown again, so the value has to come from the answers,
  // not from the field's own state.
  await press('button', 'Back');
  expect((control('textbox', 'Your callsign') as HTMLInputElement).value).toBe('N1CALL');
});

test('whoever only looks at it again changes nothing and is not counted', async () => {
  // Has to be set before the screen is drawn, as the screen takes its preview mode from there.
  place.params = { preview: '1' };
  const station = showConfigured(<OnboardingScreen />, { callsign: 'N1CALL-9' });
  await goToIdentity();
  // The callsign is filled in from the station's config, so ticking the box is enough to go on.
  await press('checkbox', /^I hold/);
  for (const name of ['Agree and continue', 'Not now', 'Continue', 'Done']) await press('button', name);
  expect(station.saves()).toBe(0);
  expect(events).toEqual([]);
  await leftFor('/');
});

test('a window that is still asking gives way when another one has set the station up', async () => {
  const station = open();
  // No button is pressed here: the changed config alone has to make the screen leave.
  await station.change({ callsign: 'N1CALL', onboardingCompleted: true });
  await leftFor('/');
});
