import { expect, test } from 'vitest';
import { SQLITE_CONTRACT } from './contract';
import { sqlite } from './index';

test.each(Object.keys(SQLITE_CONTRACT))('%s', async (title) => {
  await expect(SQLITE_CONTRACT[title]!(sqlite, `${title.replace(/\W+/g, '-')}.db`)).resolves.toBeUndefined();
});
