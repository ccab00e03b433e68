import { spawnSync } from 'node:child_process';
import type { LocaleFacts } from './api';
import { regionOf, regionOfTag } from './region';

export const localeFacts: LocaleFacts = {
  preferredLanguages() {
    const { LANGUAGE = '', LC_ALL, LC_MESSAGES, LANG } = process.env;
    const tags = [...LANGUAGE.split(':'), LC_ALL || LC_MESSAGES || LANG || ''].map(tagOf).filter((tag) => tag !== '');
    // Windows has no such variables, and neither has a program that a Mac starts at login.
    if (tags.length === 0 && process.platform === 'darwin') return languagesOfMac();
    const isOpen = tags.length === 0 && process.platform !== 'linux';
    return isOpen ? [Intl.DateTimeFormat().resolvedOptions().locale] : tags;
  },
  region() {
    const { LC_ALL, LC_MEASUREMENT = '', LC_TIME = '' } = process.env;
    // People who read English where they live measure and write dates as their neighbours do.
    const habits = LC_ALL ? [] : [LC_MEASUREMENT, LC_TIME];
    const regions = habits.map((name) => regionOfTag(tagOf(name)));
    return regions.find((region) => region !== null) ?? regionOf(localeFacts.preferredLanguages());
  },
  setPageLanguage() {},
};

let ofMac: readonly string[] | undefined;

/** Without the variables Node.js takes every Mac for an American one. Where this fails, it speaks English as well. */
function languagesOfMac(): readonly string[] {
  // Answers a list such as ("de-DE", fr).
  const ask = () => spawnSync('defaults', ['read', '-g', 'AppleLanguages'], { encoding: 'utf8', timeout: 5000 });
  ofMac ??= ask().stdout?.match(/\w[\w-]*/g) ?? [];
  return ofMac;
}

/** "de_AT.UTF-8@euro" is de-AT; "C" and "POSIX" name no language. */
function tagOf(name: string): string {
  const tag = name.replace(/[.@].*$/, '').replaceAll('_', '-');
  return tag === 'POSIX' || tag === 'C' ? '' : tag;
}
