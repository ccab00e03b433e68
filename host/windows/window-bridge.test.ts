import { getEventListeners } from 'node:events';
import { expect, test } from 'vitest';
import { CommandTable } from '../command-table';
import { windowBridge } from './window-bridge';

test('what a window listens to ends when it says so, and all of it when it has gone', async () => {
  const commands = new CommandTable();
  commands.add({ commands: {}, windowEvents: ['heard'] });
  const gone = new AbortController();
  const { listen } = windowBridge(commands, gone.signal);
  const heard: string[] = [];
  for (let scan = 0; scan < 20; scan++) (await listen('heard', () => heard.push('ended')))();
  expect(getEventListeners(gone.signal, 'abort')).toEqual([]);

  await listen('heard', () => heard.push('lasting'));
  commands.emit('heard', null);
  gone.abort();
  await listen('heard', () => heard.push('too late'));
  commands.emit('heard', null);
  expect(heard).toEqual(['lasting']);
});
