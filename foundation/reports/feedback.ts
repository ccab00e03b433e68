/*
 * Checks a feedback draft, sends it to the back-end and turns every outcome into a result that the
 * form can show. The draft is checked first, and a problem ends the matter without a request.
 * Otherwise the fields are tidied into a flat JSON body, and a refusal or a thrown error becomes a
 * translated message. Every text goes through the same trimming, so the check and the body agree
 * on what counts as empty.
 */
import { API_BASE_URL } from '../build-settings';
import { isRecord } from '../json';
import { t } from '../locale/language';
import { askBackEnd, BackEndTimeout } from '../remote/back-end';

/** What the user filled in. */
export interface FeedbackDraft {
  readonly comment: string;
  readonly email?: string;
  readonly callsign?: string;
  readonly screen?: string;
  readonly appVersion?: string;
  readonly platform?: string;
}

export type FeedbackResult = { readonly ok: true } | { readonly ok: false; readonly message: string };

interface FeedbackOptions {
  readonly baseUrl?: string;
  readonly headers?: Readonly<Record<string, string>>;
  /** Tells the back-end that it has this one already. */
  readonly clientId?: string;
}

const FEEDBACK_TIMEOUT_MS = 15_000;
/**
 * Counted in UTF-16 units after trimming. What goes beyond is cut off without a word to the user.
 */
const MAX_COMMENT_LENGTH = 4000;

const RATE_LIMITED = 429;

/** Why the form can't be sent yet; null when it can. */
export function feedbackProblem(draft: FeedbackDraft): string | null {
  if (wordsOf(draft.comment) === '') return t('feedback.problem.empty');
  const email = wordsOf(draft.email);
  return email === '' || /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email) ? null : t('feedback.problem.email');
}

/** Never fails: whatever goes wrong is a text for the user. */
export async function submitFeedback(draft: FeedbackDraft, options: FeedbackOptions = {}): Promise<FeedbackResult> {
  const problem = feedbackProblem(draft);
  if (problem !== null) return { ok: false, message: problem };
  const { baseUrl = API_BASE_URL, headers, clientId } = options;
  try {
    const json = buildPayload(draft, clientId);
    const request = { base: baseUrl, headers, json, timeoutMs: FEEDBACK_TIMEOUT_MS };
    const { ok, status, body } = await askBackEnd('/api/feedback', request);
    return ok ? { ok } : { ok, message: refusal(status, body) };
  } catch (error) {
    // Anything but a timeout counts as unreachable, whatever was thrown.
    const reason = error instanceof BackEndTimeout ? 'feedback.error.timeout' : 'feedback.error.unreachable';
    return { ok: false, message: t(reason) };
  }
}

function refusal(status: number, body: unknown): string {
  if (status === RATE_LIMITED) return t('feedback.error.rateLimited');
  const complaints = isRecord(body) && isRecord(body.errors) ? Object.values(body.errors) : [];
  // Takes the first text of each field's list and then the first that is a string. With { email:
  // [], comment: ['Too short', 'x'] } that is "Too short"; without any, the status is named
  // instead.
  const first = complaints.map((texts) => (Array.isArray(texts) ? texts[0] : null)).find((x) => typeof x === 'string');
  return first ?? t('feedback.error.status', { status });
}

/** What the user left empty is left out. */
export function buildPayload(draft: FeedbackDraft, clientId?: string): Readonly<Record<string, string>> {
  // Callsign and email are brought to one case here, so " q0abc" is sent as "Q0ABC".
  const fields = {
    callsign: wordsOf(draft.callsign).toUpperCase(),
    email: wordsOf(draft.email).toLowerCase(),
    screen: wordsOf(draft.screen),
    appVersion: wordsOf(draft.appVersion),
    platform: wordsOf(draft.platform),
    clientId: wordsOf(clientId),
  };
  // The comment stands outside the filter and is in the body even when empty; feedbackProblem
  // keeps submitFeedback from getting that far.
  return {
    comment: wordsOf(draft.comment).slice(0, MAX_COMMENT_LENGTH),
    ...Object.fromEntries(Object.entries(fields).filter(([, text]) => text !== '')),
  };
}

/** Drafts that an earlier version has stored may hold anything. */
function wordsOf(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}
