import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { PROJECT } from './project.mjs';

const NOT_OURS = /^(\..*|node_modules|build|dist|coverage|public)$/;
/** Routes are read by the router, and the helpers of tests also serve whoever tries something out. */
const OPEN_TO_ALL = /^(routes|test|bench|scripts)\/|\.test\.tsx?$/;
const EXPORT = /^export (?:async |abstract )?(const|function|class|interface|type) (\w+)/gm;

/** Part of what a module is made to offer, though nothing in the app needs it today. */
const OFFERED = new Set([
  'accountDeviceLabel',
  'APRS_IS_SERVERS',
  'channelReport',
  'channelTags',
  'crashesWaiting',
  'DEFAULT_TEMPLATES',
  'describeBeaconRate',
  'describeDeliveryVia',
  'describePath',
  'FORUM_PLACES',
  'IconRadar',
  'inArm',
  'isExperimentalTocall',
  'isManifestValid',
  'isOwnOtherSsid',
  'isTcpAvailable',
  'knownExperiments',
  'MARKER_ICON_SIZE',
  'MAX_BEACON_AMBIGUITY',
  'navIcon',
  'policyAllowsToInternet',
  'RADIO_MODEL_IDS',
  'readAudioLog',
  'sameGroup',
  'TID_HELLO',
  'TID_HELLO_ANSWER',
  'TID_HELLO_SERVICE',
  'trackOnboardingSkipped',
  'updateRowStatus',
]);

/**
 * A line for each export that no other file names. Only constants have to be closed for that: a function or a type that
 * its own file uses stays open to tests and signatures.
 */
export function needlessExports() {
  const filesNaming = new Map();
  const exported = [];
  for (const path of codeFiles()) {
    const text = readFileSync(join(PROJECT, path), 'utf8');
    for (const word of new Set(text.match(/\w+/g))) filesNaming.set(word, (filesNaming.get(word) ?? 0) + 1);
    if (OPEN_TO_ALL.test(path)) continue;
    for (const [, kind, name] of text.matchAll(EXPORT)) {
      const usedHere = text.match(new RegExp(`\\b${name}\\b`, 'g')).length > 1;
      if (kind === 'const' || !usedHere) exported.push({ path, name, usedHere });
    }
  }
  return exported
    .filter(({ name }) => filesNaming.get(name) === 1 && !OFFERED.has(name))
    .map(({ path, name, usedHere }) => `${path}: ${usedHere ? 'only this file uses' : 'nobody uses'} ${name}`);
}

function codeFiles(folder = '') {
  return readdirSync(join(PROJECT, folder), { withFileTypes: true }).flatMap((entry) => {
    if (NOT_OURS.test(entry.name)) return [];
    const path = folder === '' ? entry.name : `${folder}/${entry.name}`;
    if (entry.isDirectory()) return codeFiles(path);
    return /\.[cm]?[jt]sx?$/.test(path) ? [path] : [];
  });
}
