/*
 * Asks the back-end for the site's pages and turns what comes back into typed results. Each
 * request goes through one function that maps statuses, unreadable bodies and exceptions to a
 * result kind, so callers branch on `kind`. The list of who is on the air is also saved to a state
 * file and handed out again when a later request fails.
 */
import { HAS_BACK_END } from '../../../foundation/build-settings';
import { askBackEnd } from '../../../foundation/remote/back-end';
import { loadState, saveState } from '../../../foundation/state/state-file';
import { baseOf } from '../bot/calls';
import {
  type OtaNow,
  type OtaPage,
  type OtaPointsLog,
  readOtaNow,
  readOtaOp,
  readOtaPoints,
  readOtaStation,
} from './site-pages';
import type { OtaFetchFailure, OtaNowResult, OtaPageResult, OtaPurpose } from './site-service';

// The station never reads the programme's site itself: our back-end does, for everybody at once.

const TIMEOUT_MS = 8000;
const CACHE = 'ota-now.json';

type OtaFetchResult<Value> =
  | { readonly kind: 'ok'; readonly value: Value; readonly body: unknown }
  | { readonly kind: 'not-found' }
  | { readonly kind: 'failed'; readonly reason: OtaFetchFailure };

/**
 * A body that `read` turns into null counts as unreachable even with a good status. The raw body
 * goes along with the value so that it can be saved.
 */
async function ask<Value>(path: string, read: (body: unknown) => Value | null): Promise<OtaFetchResult<Value>> {
  if (!HAS_BACK_END) return { kind: 'failed', reason: 'unavailable' };
  try {
    const { status, ok, body } = await askBackEnd(`/api/ota${path}`, {
      headers: { accept: 'application/json' },
      timeoutMs: TIMEOUT_MS,
    });
    // This must come before the general failure, or a station that the site does not know would
    // look like a lost connection.
    if (status === 404) return { kind: 'not-found' };
    const value = ok ? read(body) : null;
    if (value !== null) return { kind: 'ok', value, body };
    return { kind: 'failed', reason: status === 503 ? 'unavailable' : 'unreachable' };
  } catch {
    return { kind: 'failed', reason: 'unreachable' };
  }
}

async function askForPage<Page>(
  path: string,
  read: (body: unknown) => OtaPage<Page> | null,
): Promise<OtaPageResult<Page>> {
  const answer = await ask(path, read);
  return answer.kind === 'ok' ? { kind: 'ok', page: answer.value } : answer;
}

/** Who is on the air. A good answer is kept for when there is no connection. */
export async function refreshOtaNow(purpose: OtaPurpose): Promise<OtaNowResult> {
  const answer = await ask(`/now?for=${purpose}`, readOtaNow);
  if (answer.kind === 'ok') {
    // Saved as received, because cachedOtaNow runs it through readOtaNow again.
    saveState(CACHE, answer.body);
    return { kind: 'ok', now: answer.value };
  }
  // This request names no station that could be missing, so a 404 is reported as unreachable.
  const reason = answer.kind === 'failed' ? answer.reason : 'unreachable';
  return { kind: 'failed', reason, cached: cachedOtaNow() };
}

export function cachedOtaNow(): OtaNow | null {
  return loadState(CACHE, readOtaNow);
}

export function refreshOtaStation(call: string, purpose: OtaPurpose) {
  return askForPage(`/station/${pathCall(call)}?for=${purpose}`, readOtaStation);
}

export function refreshOtaOp(call: string, opNumber: number, purpose: OtaPurpose) {
  return askForPage(`/op/${pathCall(call)}/${opNumber}?for=${purpose}`, readOtaOp);
}

export function fetchOtaPoints(call: string, since: number): Promise<OtaPageResult<OtaPointsLog>> {
  // `since` is in milliseconds and must be a valid time: toISOString throws on NaN, before
  // anything is asked.
  const from = encodeURIComponent(new Date(since).toISOString());
  return askForPage(`/points/${pathCall(call)}?since=${from}&for=dashboard`, readOtaPoints);
}

function pathCall(call: string): string {
  return encodeURIComponent(baseOf(call));
}
