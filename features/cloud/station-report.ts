import type { HeldRelay, ReportLink, StationReport } from '../../engine/features/cloud';
import { isRecord } from '../../foundation/json';
import type { CarryProblem } from '../../messaging/messaging-types';

// How the device that is on the air as the station tells the user's other devices of itself. The report travels with
// its calls for the lease, and the back-end hands the last one to the others.

const REPORT_VERSION = 1;
const MAX_LINKS = 6;
const MAX_HELD = 12;
const MAX_REPORT_TEXT = 200;

const HELD_REASONS: readonly CarryProblem[] = [
  'address',
  'held',
  'no-link',
  'no-radio',
  'no-internet',
  'path',
  'send-via',
];

/** The report as it is sent. */
export function reportBody(report: StationReport): StationReport & { readonly v: number } {
  const { at, background, takesRequests, links, beacon, asked, held } = report;
  // Where not all links have room, the others want to know of the radios.
  const radiosFirst = [...links.filter(({ rf }) => rf), ...links.filter(({ rf }) => !rf)];
  return {
    v: REPORT_VERSION,
    at,
    background,
    takesRequests,
    links: radiosFirst.slice(0, MAX_LINKS).map((link) => ({ ...link, name: shortened(link.name) })),
    beacon,
    asked: asked && { at: asked.at, problem: asked.problem === null ? null : shortened(asked.problem) },
    held: held.slice(0, MAX_HELD),
  };
}

/** Changes when something in the report has that others should know; time and counters don't. */
export function reportKey(report: StationReport): string {
  const links = report.links.map(({ name, rf, up }) => [name, rf, up]);
  return JSON.stringify({ ...reportBody(report), at: 0, links });
}

/** Reads what another device sent. Null for anything but a report of this version. */
export function parseStationReport(value: unknown): StationReport | null {
  if (!isRecord(value) || value.v !== REPORT_VERSION || !isTime(value.at)) return null;
  const { at, background, takesRequests, links, beacon, asked, held } = value;
  return {
    at,
    background: background === true,
    takesRequests: takesRequests !== false,
    links: recordsOf(links).flatMap(linkOf).slice(0, MAX_LINKS),
    beacon:
      isRecord(beacon) && isTime(beacon.at)
        ? {
            at: beacon.at,
            rf: beacon.rf === true,
            internet: beacon.internet === true,
            repeated: beacon.repeated === true,
          }
        : null,
    asked:
      isRecord(asked) && isTime(asked.at)
        ? { at: asked.at, problem: typeof asked.problem === 'string' ? shortened(asked.problem) : null }
        : null,
    held: recordsOf(held).flatMap(heldOf).slice(0, MAX_HELD),
  };
}

function linkOf({ name, rf, up, rx, tx }: Record<string, unknown>): ReportLink[] {
  if (typeof name !== 'string') return [];
  return [{ name: shortened(name), rf: rf === true, up: up === true, rx: countOf(rx), tx: countOf(tx) }];
}

function heldOf({ id, reason }: Record<string, unknown>): HeldRelay[] {
  const known = HELD_REASONS.find((one) => one === reason);
  return typeof id === 'string' && known ? [{ id, reason: known }] : [];
}

function recordsOf(list: unknown): Record<string, unknown>[] {
  return Array.isArray(list) ? list.filter(isRecord) : [];
}

function isTime(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0;
}

function countOf(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0 ? Math.floor(value) : 0;
}

function shortened(text: string): string {
  return text.slice(0, MAX_REPORT_TEXT);
}
