import { isRecord } from '../../foundation/json';
import { noteApp } from '../../foundation/logs/app-log';
import { askBackEnd, type InstallAuth } from '../../foundation/remote/back-end';
import { loadState, saveState } from '../../foundation/state/state-file';
import {
  type DirectoryNet,
  type NetsDirectory,
  readNetCheck,
  readNetRoster,
  readNetSummary,
  readNetsDirectory,
  readNetTrends,
} from './nets-directory';

const NETS_PATH = '/api/nets';
const NETS_TIMEOUT_MS = 8000;
const CACHE = 'nets.json';
const NETS_NAMED = 12;

export type NetsFailure =
  /** No answer, or none that makes sense. */
  | 'unreachable'
  /** The site doesn't list the net. */
  | 'not-found'
  /** The back-end itself could not read the site. */
  | 'unavailable'
  /** Nets are switched off for everybody. */
  | 'off';

export type NetsAnswer<Value> =
  | { readonly kind: 'ok'; readonly value: Value; readonly body: unknown }
  | { readonly kind: 'failed'; readonly reason: NetsFailure };

/** Asks our back-end about nets. Never fails otherwise than by its answer. */
export async function fetchNets<Value>(
  auth: InstallAuth,
  path: string,
  read: (body: unknown) => Value | null,
): Promise<NetsAnswer<Value>> {
  const failed = (reason: NetsFailure) => ({ kind: 'failed', reason }) as const;
  try {
    const headers = await auth();
    if (!headers) return failed('unreachable');
    const { status, ok, body } = await askBackEnd(NETS_PATH + path, {
      headers: { ...headers, accept: 'application/json' },
      timeoutMs: NETS_TIMEOUT_MS,
    });
    if (status === 404) return failed('not-found');
    if (status === 503) return failed(isRecord(body) && body.enabled === false ? 'off' : 'unavailable');
    const value = ok ? read(body) : null;
    return value === null ? failed('unreachable') : { kind: 'ok', value, body };
  } catch {
    return failed('unreachable');
  }
}

export function fetchNetCheck(auth: InstallAuth, slug: string, call: string) {
  const callsign = encodeURIComponent(call.trim().toUpperCase());
  return fetchNets(auth, `/${encodeURIComponent(slug)}/check?call=${callsign}`, readNetCheck);
}

/** Without a session's key these tell of the current one. */
export function fetchNetRoster(auth: InstallAuth, slug: string, session: string | null = null) {
  return fetchNets(auth, partPath(slug, 'roster', session), readNetRoster);
}

export function fetchNetSummary(auth: InstallAuth, slug: string, session: string | null = null) {
  return fetchNets(auth, partPath(slug, 'summary', session), readNetSummary);
}

export function fetchNetTrends(auth: InstallAuth, slug: string) {
  return fetchNets(auth, partPath(slug, 'trends', null), readNetTrends);
}

function partPath(slug: string, part: 'roster' | 'summary' | 'trends', session: string | null): string {
  const query = session === null ? '' : `?session=${encodeURIComponent(session)}`;
  return `/${encodeURIComponent(slug)}/${part}${query}`;
}

export type NetsRefresh =
  | { readonly kind: 'ok'; readonly list: NetsDirectory }
  | { readonly kind: 'failed'; readonly reason: NetsFailure; readonly cached: NetsDirectory | null };

/** Reads the list of nets anew, and keeps it for when there is no connection. */
export async function refreshNets(auth: InstallAuth): Promise<NetsRefresh> {
  const answer = await fetchNets(auth, '', readNetsDirectory);
  if (answer.kind === 'failed') return { ...answer, cached: await cachedNets() };
  noteDoorsLeftOut(answer.value.nets);
  saveState(CACHE, answer.body);
  return { kind: 'ok', list: answer.value };
}

/** The list as it was last read. */
export async function cachedNets(): Promise<NetsDirectory | null> {
  return loadState(CACHE, readNetsDirectory);
}

let noted = '';

/** Ways to check in that this app doesn't understand show nowhere, so the log names them: once, until others are. */
function noteDoorsLeftOut(nets: readonly DirectoryNet[]): void {
  const line = doorsLeftOutLine(nets);
  if (line === noted) return;
  noted = line;
  noteApp(
    'app',
    line === ''
      ? 'nets: no check-in method is left out of the list now'
      : `nets: check-in methods left out, as not ones the app will send by: ${line}`,
  );
}

export function doorsLeftOutLine(nets: readonly Pick<DirectoryNet, 'slug' | 'doorsLeftOut'>[]): string {
  const lacking = nets.filter(({ doorsLeftOut }) => doorsLeftOut > 0);
  const named = lacking.slice(0, NETS_NAMED).map(({ slug, doorsLeftOut }) => `${slug} ${doorsLeftOut}`);
  const others = lacking.length - named.length;
  return named.join(', ') + (others > 0 ? ` and ${others} more nets` : '');
}
