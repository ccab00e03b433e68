import { test } from 'vitest';
import { SQLITE_CONTRACT } from './contract';
import { sqlite } from './index';

test.each(Object.keys(SQLITE_CONTRACT))('%s', (title) => SQLITE_CONTRACT[title]!(sqlite));
