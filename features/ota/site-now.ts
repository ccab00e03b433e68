import type { HostListFacts, OtaHostRow } from './host-list';
import type { OtaLogbookEntry, OtaNow, OtaOp, OtaOpPage } from './site-pages';
import { unbuilt } from './unbuilt';

/** The op that a station has on the air, by its base call. */
export const currentOpFor: (now: OtaNow | null, call: string) => OtaOp | null = unbuilt;
export const opStartedAtFor: (now: OtaNow | null, call: string) => number | null = unbuilt;
/** The minutes that an op has left by now. */
export const liveMinutesLeft: (op: OtaOp, fetchedAt: number, now: number) => number | null = unbuilt;
export const logbookEntryFor: (page: OtaOpPage | null, call: string) => OtaLogbookEntry | null = unbuilt;
/** The ops on the air as rows of the host list, without the station's own. */
export const hostsFromNow: (now: OtaNow, facts: Omit<HostListFacts, 'now'>) => readonly OtaHostRow[] = unbuilt;
