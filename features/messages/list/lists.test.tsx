import { act, fireEvent, screen } from '@testing-library/react';
import { Text } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { DEFAULT_CONFIG } from '../../../config/app-config';
import type { AppEngine, ThreadsView } from '../../../engine/app-engine';
import { EngineContext } from '../../../engine/use-engine';
import type { Published } from '../../../seam/service';
import type { SearchHit, Station, Thread } from '../../../storage';
import { renderScreen } from '../../../test/render-screen';
import { stillEngine } from '../../../test/still-engine';
import { storedMessage } from '../../../test/stored-message';
import { pass } from '../../../test/use-screen';
import { setAnimations } from '../../../ui/motion';
import { ComposeScreen } from '../new/compose-screen';
import { ArchivedListPane } from './archived-screen';
import { SearchScreen } from './search-screen';
import { ThreadMenu } from './thread-menu';
import { useInbox } from './use-inbox';

// Without a layout the real list finds room for no row.
vi.mock('../../../native/long-list', () => import('../../../test/whole-list'));

beforeEach(() => {
  setAnimations(false);
  // The clock has to be faked before a screen is rendered, because ages and the typing pause set
  // their timers from then on.
  vi.useFakeTimers();
});
afterEach(() => void vi.useRealTimers());

test('blocking a conversation blocks every SSID that wrote in it, once the operator has confirmed', async () => {
  const blocked: string[] = [];
  const engine: Partial<AppEngine> = {
    // N0CALL-7 comes twice, so that blocking it a second time would show in the result.
    messagesFor: async () => ['N0CALL-7', 'N0CALL-9', 'N0CALL-7'].map((peer) => storedMessage({ peer })),
    block: async (callsign) => void blocked.push(callsign),
  };
  const thread = { id: 'direct:N0CALL', kind: 'direct', peer: 'N0CALL', muted: false, archivedAt: null } as Thread;
  renderScreen(
    <EngineContext value={stillEngine(engine)}>
      <ThreadMenu thread={thread} title="N0CALL" visible onClose={() => {}} />
    </EngineContext>,
  );
  fireEvent.click(screen.getByText('Block N0CALL'));
  await pass(0);
  // Choosing the menu entry only opens the dialog; nothing may reach the engine before its own
  // button is pressed.
  expect(blocked).toEqual([]);
  fireEvent.click(screen.getByText('Block'));
  await pass(0);
  // The conversation's peer comes first, though no message carries it bare, then each SSID once in
  // the order of its first message.
  expect(blocked).toEqual(['N0CALL', 'N0CALL-7', 'N0CALL-9']);
});

test('archived conversations grow older while their list stays open', async () => {
  const thread = { id: 'direct:N0CALL', kind: 'direct', peer: 'N0CALL', lastActivityAt: Date.now() } as Thread;
  renderScreen(
    <EngineContext value={stillEngine({ archivedThreads: async () => [thread] })}>
      <ArchivedListPane />
    </EngineContext>,
  );
  await pass(60_000);
  screen.getByText('1m');
  // Together 3,660,000 ms have passed, which is 61 minutes and shows as one hour.
  await pass(3_600_000);
  screen.getByText('1h');
});

/**
 * Puts the hook's result on the screen as a number, so that the inbox can be tested without
 * drawing rows.
 */
function CountOfInbox() {
  return <Text>{useInbox(new Set(['direct']), '').threads.length}</Text>;
}

test('an old conversation that is deleted leaves the list, though nothing changes in the latest ones', async () => {
  const thread = (age: number) => ({ id: `direct:Q${age}`, lastActivityAt: 1000 - age }) as Thread;
  // Ages 0 to 99 give activity times from 1000 down to 901; the conversation of age 100, at 900,
  // is older than them all and comes from `listThreads` instead of the view.
  const threads = Array.from({ length: 100 }, (_, age) => thread(age));
  let older = [thread(100)];
  const engine = stillEngine({ listThreads: async () => older }, { threads: { threads, changedAt: 1 } });
  renderScreen(
    <EngineContext value={engine}>
      <CountOfInbox />
    </EngineContext>,
  );
  await pass(0);
  screen.getByText('101');
  older = [];
  const view = engine.threads as Published<ThreadsView>;
  // The array of threads stays the same and only `changedAt` moves from 1 to 2, which must be
  // enough for the older ones to be read again.
  await act(async () => view.set({ ...view.get(), changedAt: 2 }));
  await pass(0);
  screen.getByText('100');
});

test('arrow keys lead from what was typed to the stations that it may mean, and on', async () => {
  const stations = ['N2CALL-9', 'N2PEER-7'].map((callsign) => ({ callsign, lastHeardAt: 0 }) as Station);
  const config = { ...DEFAULT_CONFIG, callsign: 'Q0OWN' };
  renderScreen(
    <EngineContext value={stillEngine({ config }, { stations: { stations } })}>
      <ComposeScreen />
    </EngineContext>,
  );
  const field = screen.getByRole('textbox');
  fireEvent.change(field, { target: { value: 'n2' } });
  // The first key goes to the text field, each later one to whatever has the focus by then, as a
  // real keyboard would send it.
  const reached = ['ArrowDown', 'ArrowDown', 'ArrowUp', 'ArrowUp'].map((key, at) => {
    fireEvent.keyDown(at === 0 ? field : document.activeElement!, { key });
    // The optional part lets one pattern read both a station such as N2CALL-9 and the bare N2 of
    // an element that shows just what was typed.
    return /N2(\w+-\d)?/.exec(document.activeElement?.textContent ?? '')?.[0];
  });
  expect(reached).toEqual(['N2CALL-9', 'N2PEER-7', 'N2CALL-9', 'N2']);
});

test('a search asks when typing pauses, and shows the answer to the last question alone', async () => {
  // Keeps the resolver of each question, so that the test can answer them in any order.
  const asked = new Map<string, (found: readonly SearchHit[]) => void>();
  const searchGrouped = (query: string) => new Promise<readonly SearchHit[]>((answer) => void asked.set(query, answer));
  renderScreen(
    <EngineContext value={stillEngine({ searchGrouped })}>
      <SearchScreen />
    </EngineContext>,
  );
  const type = (value: string) => fireEvent.change(screen.getByLabelText('Search all messages'), { target: { value } });

  // Trimmed, this is one character and too short to be asked, however long the pause. The next
  // text is replaced after 219 ms, one short of the 220 that a question waits for.
  type(' a ');
  await pass(1000);
  type('ab');
  await pass(219);
  type('abc');
  await pass(220);
  type('abcd');
  await pass(220);
  expect([...asked.keys()]).toEqual(['abc', 'abcd']);

  asked.get('abcd')?.([]);
  await pass(0);
  // The earlier question is answered last and with a hit; the status below must still speak of the
  // later one.
  asked.get('abc')?.([{ message: storedMessage(), archived: false }]);
  await pass(0);
  expect(screen.getByRole('status').textContent).toBe('Nothing matches “abcd”.');
});
