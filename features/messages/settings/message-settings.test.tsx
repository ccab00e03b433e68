/*
 * Works the message settings screens as a user would and checks what a whole station then sends,
 * files and answers. One station is started before the first test and shared by all of them, so
 * its config, threads and packets carry over and the order of the steps matters. `open` draws one
 * screen on that station, a press or a typed text changes a setting, and `hear`, `send` and `pass`
 * bring out the effect.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { DEFAULT_MESSAGE_TEMPLATES, MAX_TEMPLATES } from '../../../config/message-templates';
import { EngineContext } from '../../../engine/use-engine';
import { type DrivenStation, startDrivenStation, until } from '../../../test/driven-station';
import { renderScreen } from '../../../test/render-screen';
import { place, visits } from '../../../test/screen-router';
import { press } from '../../../test/use-screen';
import { ThreadScreen } from '../conversation/thread-screen';
import { IdentityEditorScreen } from './identity-editor-screen';
import { MessageGroupScreen } from './message-group-screen';
import { MessageGroupsScreen } from './message-groups-screen';
import { MessagesSettingsScreen } from './messages-settings-screen';
import { StationQueriesScreen } from './station-queries-screen';
import { MessageTemplatesScreen } from './templates-screen';

// The screens are drawn as in a page, but their station is a whole one that runs in Node.js.
vi.mock('../../../native/sqlite', () => import('../../../native/sqlite/index.node'));
// The rest of the module stays as it is. Only these two calls are replaced, by ones that do
// nothing.
vi.mock('../../../native/tab-lock', async (original) => ({
  ...(await original<object>()),
  holdTabLock: async () => {},
  askToKeepStorage: () => {},
}));

let station: DrivenStation;
beforeAll(async () => {
  station = await startDrivenStation();
  // The first test expects packets both by radio and over the internet, so no test may begin
  // before the station is connected.
  await station.connected();
});
afterAll(() => station.stop());

function open(page: ReactNode, params: Record<string, string> = {}) {
  // The last screen is taken down first, or a search such as the one for the only textbox could
  // find two. Params default to none, so those of the last screen don't linger.
  cleanup();
  place.params = params;
  renderScreen(<EngineContext value={station.window}>{page}</EngineContext>);
}
/**
 * The text begins with the addressee, padded with spaces to nine characters, and a colon. `{` and
 * a number at the end ask for an acknowledgement, as in 'Q0OWN    :hello{1'.
 */
const hear = (text: string) => act(() => station.hearOnline(`Q1ABC-7>APRS,TCPIP*,qAC,T2FAKE::${text}`));
const pass = (ms: number) => act(() => station.time.advance(ms));
const threads = () => station.window.threads.get().threads.map(({ id }) => id);

/** Sends a text, and answers what followed it in each packet: by radio, and over the internet. */
async function send(text: string): Promise<(readonly string[])[]> {
  // All packets sent so far are searched for the text, so a text that has already gone out would
  // bring its earlier packets back too. In the answer, [[''], []] means one packet by radio with
  // nothing after the text, and none over the internet.
  await act(() => station.app.send('Q1ABC', text));
  await act(() => station.shown());
  return [station.radio.packets, station.internet.packets].map((packets) =>
    packets.filter((packet) => packet.includes(text)).map((packet) => packet.split(text)[1]!),
  );
}

test('the next message goes out as it was just chosen', async () => {
  open(<MessagesSettingsScreen />);
  // The three forms differ in what follows the text: '{00}' with a closing brace, '{01' without
  // one, and nothing at all. The count goes on from 00 to 01 when the form changes.
  expect(await send('first')).toEqual([['{00}'], ['{00}']]);
  await press(/^Numbered/, 'radio');
  expect(await send('older form')).toEqual([['{01'], ['{01']]);
  await press(/^No number/, 'radio');
  expect(await send('unnumbered')).toEqual([[''], ['']]);

  await press(/^RF only/, 'radio');
  expect(await send('by radio')).toEqual([[''], []]);
  await press(/^APRS-IS only/, 'radio');
  expect(await send('online')).toEqual([[], ['']]);
  await press(/^All channels/, 'radio');
  await press('RADIO', 'checkbox');
  // The route is back at all channels here, so it is the named channel alone that keeps this
  // message off the internet.
  expect(await send('named')).toEqual([[''], []]);
  await press('RADIO', 'checkbox');
  // Taking away the last named channel leads back to everywhere, not to nowhere.
  screen.getByRole('checkbox', { name: 'EVERYWHERE', checked: true });

  // A list that names only a channel that is gone isn't an empty list: the message goes out on
  // neither link instead of on both.
  await act(() => station.app.updateConfig({ messageSendVia: ['removed'] }));
  screen.getByText(/^None of the channels chosen for this exists any more/);
  expect(await send('kept')).toEqual([[], []]);
  await press('EVERYWHERE', 'checkbox');

  // 'long ' is 5 characters, so 30 of them make 150, and 149 once the last space is trimmed. That
  // is more than the 67 that one ordinary message holds.
  const long = 'long '.repeat(30).trim();
  expect(await send(long)).toEqual([[], []]);
  await press(/^Always. To every/, 'radio');
  expect(await send(long)).toEqual([[''], ['']]);

  await press(/^Reply-ack/, 'radio');
  await press('10 s', 'radio');
  await press('3 attempts', 'radio');
  screen.getByText('The last attempt goes out about a minute after the first.');
  await send('repeated');
  // Twelve steps of 10 s reach 120 s, well past the minute in which the last attempt is due, so a
  // fourth packet would be counted too.
  for (let second = 0; second < 120; second += 10) await pass(10_000);
  expect(station.radio.packets.filter((packet) => packet.includes('repeated'))).toHaveLength(3);
});

test('what the station listens for, files and answers is what was just chosen', async () => {
  open(<MessagesSettingsScreen />);
  // This message is heard once, before the switch is pressed, and no other follows. That its own
  // thread then appears shows that messages already received are filed anew.
  await hear('Q0OWN    :hello{1');
  expect(threads()).not.toContain('direct:Q1ABC-7');
  await press('Group a station’s SSIDs', 'switch');
  await act(() => station.shown());
  expect(threads()).toContain('direct:Q1ABC-7');

  open(<MessageGroupsScreen />);
  await hear('CLUB1    :nobody listens');
  expect(threads()).not.toContain('group:CLUB1');
  // The name is typed in small letters and with spaces around it, and still has to match CLUB1 on
  // the air.
  fireEvent.change(screen.getByRole('textbox'), { target: { value: ' club1 ' } });
  await press('Add');
  await hear('CLUB1    :in the room');
  open(<MessageGroupScreen />, { name: 'club1' });
  // `hear` brings messages in over the internet, so a group that receives only from RADIO must not
  // file the next one. The search is kept to the receiving channels by the name of their group.
  await press('RADIO', 'checkbox', screen.getByRole('group', { name: 'Receive from' }));
  await hear('CLUB1    :from far away');
  const room = await station.app.messagesFor('group:CLUB1');
  expect(room.map(({ text }) => text)).toEqual(['in the room']);

  // Without the group in the config, its thread can still be read and written to; the screen only
  // says that the group is missing.
  await act(() => station.app.updateConfig({ messageGroups: [] }));
  open(<ThreadScreen />, { id: 'group:CLUB1' });
  screen.getByText('CLUB1 is not in your groups');
  await screen.findByText(/in the room/);
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'good bye' } });
  await press('Send');
  await act(() => until(() => station.radio.packets.some((packet) => packet.endsWith('::CLUB1    :good bye'))));
  await act(() => station.shown());
  await screen.findByText(/good bye/);

  open(<StationQueriesScreen />);
  // The acknowledgement goes first.
  const told = (count: number) => act(() => until(() => station.app.stationQueries.length === count));
  await hear('Q0OWN    :?APRST{2');
  await told(1);
  await press('Answer other queries', 'switch');
  // Ten minutes pass on the station's clock. The two queries differ only in their number.
  await pass(600_000);
  await hear('Q0OWN    :?APRST{3');
  await told(2);
  // The rows stand in the order in which the queries were heard. The first keeps the outcome it
  // had, although answering has been switched on since.
  const outcomes = screen.getAllByText(/^(Not answered|Answered)/).map(({ textContent }) => textContent);
  expect(outcomes).toEqual(['Not answered: answering is off', 'Answered']);
});

test('another callsign answers once its field is left, in the form in which it is kept', async () => {
  const identities = () => station.app.config.extraIdentities;
  const type = (text: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value: text } });
  const leaveField = () => fireEvent.blur(screen.getByRole('textbox'));
  // Counted before anything is changed, so that a later login can be told from those already made.
  const logins = station.internet.logins.length;
  open(<IdentityEditorScreen />, { id: 'new' });
  type('q0own-05');
  // Leaving the field and pressing come together, before anything is drawn again.
  await act(async () => {
    leaveField();
    fireEvent.click(screen.getByRole('switch', { name: 'Acknowledge messages' }));
  });
  // Typed as 'q0own-05', the callsign is kept in capitals and without the leading zero. A single
  // entry with both values shows that the press neither lost the callsign nor made a second entry.
  expect(identities()).toEqual([{ callsign: 'Q0OWN-5', ack: true }]);
  // The server has to know the new callsign, so the station logs in anew.
  await until(() => station.internet.logins.length > logins);
  await station.connected();
  await hear('Q0OWN-5  :to the other one{4');
  await until(() => /^Q0OWN-5>.*:ack4$/.test(station.internet.packets.at(-1) ?? ''));

  type('q0own');
  await act(async () => leaveField());
  screen.getByText('That is your station callsign. Messages to it already arrive here.');
  // The wildcard takes the place of Q0OWN-5 in the same entry instead of adding another.
  type('q0own-*');
  await act(async () => leaveField());
  expect(identities()).toEqual([{ callsign: 'Q0OWN-*', ack: true }]);
  type('q0own-6');
  await act(async () => {
    leaveField();
    fireEvent.click(screen.getByRole('button', { name: 'REMOVE THIS CALLSIGN' }));
  });
  await vi.waitFor(() => expect(visits).toEqual([{ how: 'back', to: null }]));
  // Removing wins over the callsign that was left in the field just before, so q0own-6 isn't kept
  // either.
  expect(identities()).toEqual([]);

  // The page is loaded again.
  place.canGoBack = false;
  open(<IdentityEditorScreen />, { id: 'new' });
  expect(visits.at(-1)).toEqual({ how: 'replace', to: '/radio/beacon/primary' });
});

test('a template can be added while there is room for one, also beside those that only a newer version shows', async () => {
  // These count towards the limit although the screen can't show them, so the list is full and the
  // button for adding is gone until one template is deleted.
  const unknown = Array.from({ length: MAX_TEMPLATES - 15 }, (_, index) => ({ id: `newer-${index}`, group: 'net' }));
  await station.app.updateConfig({ messageTemplates: [...DEFAULT_MESSAGE_TEMPLATES, ...unknown] });
  open(<MessageTemplatesScreen />);
  expect(screen.queryByRole('button', { name: 'Add a template' })).toBeNull();
  await press(/^QSL/);
  await press('Delete');
  await press('Add a template');
  fireEvent.change(screen.getByRole('textbox', { name: 'Message' }), { target: { value: 'Soup {} is ready' } });
  // Lets the work that the typing set off run before the config is read.
  await act(async () => {});
  expect(station.app.config.messageTemplates.at(-1)).toMatchObject({ group: 'common', text: 'Soup {} is ready' });
  // The text has 16 characters, and the placeholder `{}` isn't counted: 16 - 2 = 14.
  screen.getByText('14 of 67');
});
