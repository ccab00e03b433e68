/*
 * Trades the account's headers for a back-end address that opens the forum signed in. State set
 * from outside decides who asks: once a station is followed, the question goes to it and the
 * account state here is not read. Otherwise a request is sent when the operator is signed in, the
 * target lies in the forum and there are headers to send; a plain answer without a reason means
 * that one of these was lacking.
 */
import { API_BASE_URL, FORUM_ORIGIN } from '../build-settings';
import { isRecord } from '../json';

const TIMEOUT_MS = 4000;

export type AuthHeaders = Readonly<Record<string, string>>;
export type AuthSource = () => AuthHeaders | null | Promise<AuthHeaders | null>;

/** An address that opens the forum signed in, or the plain one; `why` tells what went wrong, if anything was tried. */
export type ForumHandoff =
  { readonly kind: 'handoff'; readonly url: string } | { readonly kind: 'plain'; readonly why: string | null };

let authSource: AuthSource | null = null;
let signedIn = false;
let askStation: ((to: string) => Promise<ForumHandoff>) | null = null;

export function setForumHandoffAuth(source: AuthSource | null): void {
  authSource = source;
}

export function setForumHandoffSignedIn(next: boolean): void {
  signedIn = next;
}

/** For a window of the desktop host: its station knows the account. */
export function followStationHandoff(ask: (to: string) => Promise<ForumHandoff>): void {
  askStation = ask;
}

export function isForumAddress(address: string, origin = FORUM_ORIGIN): boolean {
  return origin !== '' && (address === origin || address.startsWith(`${origin}/`) || address.startsWith(`${origin}?`));
}

/** Asks the back-end to let the operator into the forum without signing in again. Never fails. */
export async function askForumHandoff(to: string, request: typeof fetch = fetch): Promise<ForumHandoff> {
  if (askStation) return askStation(to).catch(() => plain('the station could not be reached'));
  if (!signedIn || !isForumAddress(to)) return plain(null);
  const auth = await authSource?.();
  if (!auth) return plain(null);

  const base = API_BASE_URL.replace(/\/+$/, '');
  const canceller = new AbortController();
  // Cleared only in `finally`, so the 4 seconds cover reading the body as well as waiting for the
  // response.
  const timer = setTimeout(() => canceller.abort(), TIMEOUT_MS);
  try {
    const response = await request(`${base}/api/account/forum-handoff`, {
      method: 'POST',
      headers: { ...auth, 'Content-Type': 'application/json' },
      body: JSON.stringify({ to }),
      signal: canceller.signal,
    });
    if (!response.ok) return plain(`the server answered ${response.status}`);
    const answer: unknown = await response.json();
    const { status, url } = isRecord(answer) ? answer : {};
    if (status !== 'ok') return plain(`the server said ${status}`);
    // The address must lie under the same base that was asked; one that leads elsewhere is not
    // passed on.
    if (typeof url === 'string' && url.startsWith(`${base}/connect/forum?code=`)) return { kind: 'handoff', url };
    return plain('the server answered with an address that is not its own');
  } catch {
    // An abort lands here like a network failure does, and the signal tells the two apart.
    return plain(canceller.signal.aborted ? 'the server took too long' : 'the server could not be reached');
  } finally {
    clearTimeout(timer);
  }
}

function plain(why: string | null): ForumHandoff {
  return { kind: 'plain', why };
}
