/*
 * Pins down which stage wins when several parts of an update's state hold at once, and how an
 * update's id is shortened. Each row of the first table lays a few fields over one base state.
 */
import { expect, test } from 'vitest';
import type { Translate } from '../../foundation/locale/i18n-provider';
import { t } from '../../foundation/locale/language';
import { NOTHING } from '../../native/script-updates/none';
import { describeUpdate, shortUpdateId, type UpdateInput } from './update-words';

/**
 * A store build outside development, with updates enabled and none waiting. The empty row shows
 * that this reads as idle, so the outcome of another row comes from the fields it sets.
 */
const ENABLED: UpdateInput = { ...NOTHING, isDev: false, isEnabled: true, isWaiting: false, isFromStore: true };

test.each<[Partial<UpdateInput>, string, string, boolean]>([
  [{ isWaiting: true, isDownloading: true }, 'ready', 'Update ready', false],
  [{ isDownloading: true, progress: 1.3, downloadError: 'x' }, 'downloading', 'Downloading… 100%', false],
  [{ isDownloading: true, progress: -0.2 }, 'downloading', 'Downloading… 0%', false],
  [{ isDownloading: true }, 'downloading', 'Downloading…', false],
  [{ isChecking: true, checkError: 'x' }, 'checking', 'Checking…', false],
  [{ downloadError: 'x', checkError: 'y' }, 'failed', 'Download failed', true],
  [{ checkError: 'y', isAvailable: true }, 'failed', 'Could not check', true],
  [{ isAvailable: true, checkedAt: 1 }, 'available', 'Update available', true],
  [{ checkedAt: 1 }, 'current', 'Up to date', true],
  [{}, 'idle', 'Not checked yet', true],
  [{ isEnabled: false, isWaiting: true }, 'unsupported', 'This build cannot be updated', false],
])('%o is told as %s', (state, stage, headline, mayCheck) => {
  const { stage: told, headline: words, canCheck } = describeUpdate({ ...ENABLED, ...state }, t as Translate);
  expect([told, words, canCheck]).toEqual([stage, headline, mayCheck]);
});

// A blank id must end as null just like a missing one, not as an empty text.
test.each([
  [' AB12-cd34 ', 'ab12'],
  ['AB12', 'ab12'],
  [' ', null],
  [null, null],
])('the id %o is shortened to %o', (id, short) => {
  expect(shortUpdateId(id)).toBe(short);
});
