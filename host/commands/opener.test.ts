/*
 * Checks how an address becomes a command for each system, which addresses are refused, and how a
 * failing opener is reported. The first two parts only look at the command that is built, so they
 * run on any platform. The last one starts real processes from a temporary folder.
 */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { openInSystem, openingCommand } from './opener';

// The $(id) stays as it is, since no shell reads it. For Windows, quotes and spaces are encoded:
// a" "calc.exe becomes a%22%20%22calc.exe.
test.each([
  ['https://club.example/?a=1&b=$(id)', 'linux', ['xdg-open', 'https://club.example/?a=1&b=$(id)']],
  ['mailto:n0call@club.example', 'darwin', ['open', 'mailto:n0call@club.example']],
  ['mailto:a" "calc.exe', 'win32', ['rundll32', 'url.dll,FileProtocolHandler', 'mailto:a%22%20%22calc.exe']],
] as const)('%s opens on %s as one argument', (address, platform, command) => {
  expect(openingCommand(address, platform)).toEqual(command);
});

// Some of these are valid addresses with the wrong scheme, and a drive letter counts as one: C: is
// read as the scheme c. Others are no address at all.
test.each(['file:///etc/passwd', 'javascript:alert(1)', '-a Calculator', 'C:\\Windows\\calc.exe', ''])(
  '"%s" opens nothing',
  (address) => expect(() => openingCommand(address, 'linux')).toThrow('only http, https and mailto'),
);

test.skipIf(process.platform !== 'linux')('a system without a browser says so', async () => {
  const programs = mkdtempSync(join(tmpdir(), 'opener-'));
  // The folder is the whole path and still empty, so starting xdg-open fails.
  vi.stubEnv('PATH', programs);
  await expect(openInSystem('https://club.example')).rejects.toThrow('this system has no xdg-open');
  for (const [exitCode, problem] of [
    [0, undefined],
    [3, 'xdg-open found no program on this system that opens the link'],
  ] as const) {
    // The script names its shell by full path, so it runs although the path holds nothing else.
    writeFileSync(join(programs, 'xdg-open'), `#!/bin/sh\nexit ${exitCode}\n`);
    chmodSync(join(programs, 'xdg-open'), 0o755);
    // Turns a rejection into a value, so that success, which gives undefined, and failure are
    // compared in the same way.
    const failure = await openInSystem('https://club.example').catch((error: Error) => error);
    expect(failure?.message).toBe(problem);
  }
  vi.unstubAllEnvs();
  rmSync(programs, { recursive: true });
});
