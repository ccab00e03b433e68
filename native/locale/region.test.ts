/*
 * Tests the locale facts for Node.js by faking what they read: environment variables, the time
 * zone, the platform and the program `defaults`. The table checks which source wins for the
 * region, the last test where a Mac without variables gets its languages. These fakes reach the
 * whole process, so they are undone after each test.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { localeFacts } from './index.node';

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

// In the first row, "en_US.UTF-8" becomes en-US; as English with US tells little, the clock
// decides, and Europe/Berlin is found under DE. For de-CH the tag's own region stands, whatever
// the clock in Tokyo says.
test.each([
  ['American English in Berlin', { LANG: 'en_US.UTF-8' }, 'Europe/Berlin', 'DE'],
  ['American English in Denver', { LANG: 'en_US.UTF-8' }, 'America/Denver', 'US'],
  ['English with the habits of Austria', { LANG: 'en_GB.UTF-8', LC_MEASUREMENT: 'de_AT.UTF-8' }, 'UTC', 'AT'],
  ['dates as in Japan', { LANG: 'en_US.UTF-8', LC_MEASUREMENT: 'C', LC_TIME: 'ja_JP.UTF-8' }, 'UTC', 'JP'],
  ['miles by choice', { LANG: 'de_DE.UTF-8', LC_MEASUREMENT: 'en_US.UTF-8' }, 'Europe/Berlin', 'US'],
  ['one setting over all others', { LC_ALL: 'fr_CA.UTF-8', LC_MEASUREMENT: 'en_US.UTF-8' }, 'UTC', 'CA'],
  ['a Swiss on a journey', { LANG: 'de_CH.UTF-8' }, 'Asia/Tokyo', 'CH'],
  ['a language of no region', { LANGUAGE: 'pt', LANG: 'C.UTF-8' }, 'America/Sao_Paulo', 'BR'],
  ['a server that knows nothing', { LANG: 'C.UTF-8' }, 'UTC', null],
])('%s', (_, environment, timeZone, region) => {
  // Blanks what the machine running the tests has set, so that only the row's variables count.
  for (const name of ['LANGUAGE', 'LC_ALL', 'LC_MESSAGES', 'LC_MEASUREMENT', 'LC_TIME', 'LANG']) vi.stubEnv(name, '');
  for (const [name, value] of Object.entries(environment)) vi.stubEnv(name, value);
  // Read before the spy takes over the method; only the zone is replaced.
  const options = Intl.DateTimeFormat().resolvedOptions();
  vi.spyOn(Intl.DateTimeFormat.prototype, 'resolvedOptions').mockReturnValue({ ...options, timeZone });
  expect(localeFacts.region()).toBe(region);
});

const { platform } = process;

// The fake program is a shell script, which Windows can't run.
test.skipIf(platform === 'win32')(
  'a station that a Mac has started at login, without variables, asks for its languages',
  () => {
    const programs = mkdtempSync(join(tmpdir(), 'mac-'));
    onTestFinished(() => {
      Object.defineProperty(process, 'platform', { value: platform });
      rmSync(programs, { recursive: true });
    });
    Object.defineProperty(process, 'platform', { value: 'darwin' });
    // Answers to exactly these arguments only; any other call prints nothing and would yield an
    // empty list.
    const script = `#!/bin/sh\n[ "$*" != 'read -g AppleLanguages' ] || echo '("de-AT", fr)'`;
    writeFileSync(join(programs, 'defaults'), script, { mode: 0o755 });
    vi.stubEnv('PATH', `${programs}:${process.env.PATH}`);
    for (const name of ['LANGUAGE', 'LC_ALL', 'LC_MESSAGES', 'LANG']) vi.stubEnv(name, '');
    expect(localeFacts.preferredLanguages()).toEqual(['de-AT', 'fr']);
  },
);
