import { isRecord } from '../foundation/json';
import { timeOfDay } from '../foundation/time/timing';
import type { SettingsStore } from '../storage';

// Feedback that an earlier version kept because it could not be sent. It is still delivered; nothing is added any more.

const OUTBOX_KEY = 'feedback.outbox';

interface FeedbackOutboxEntry {
  readonly clientId: string;
  readonly queuedAt: number;
  /** The form as the user filled it in. */
  readonly draft: Readonly<Record<string, unknown>> & { readonly comment: string };
}

type SendFeedback = (entry: FeedbackOutboxEntry) => Promise<{ readonly ok: boolean }>;

/** Sends what waits, oldest first, until one can't be sent. */
export async function flushOutbox(
  settings: SettingsStore,
  send: SendFeedback,
  now = timeOfDay(),
): Promise<{ readonly sent: number; readonly waiting: number }> {
  const entries = await loadOutbox(settings);
  let sent = 0;
  for (const entry of entries) {
    const { ok } = await send(entry);
    if (!ok) break;
    await discardQueued(settings, entry.clientId, now);
    sent++;
  }
  return { sent, waiting: entries.length - sent };
}

async function loadOutbox(settings: SettingsStore): Promise<readonly FeedbackOutboxEntry[]> {
  const stored = await settings.getJson<unknown>(OUTBOX_KEY, []);
  return Array.isArray(stored) ? stored.filter(isEntry).sort((a, b) => a.queuedAt - b.queuedAt) : [];
}

async function discardQueued(settings: SettingsStore, clientId: string, now: number): Promise<void> {
  const others = (await loadOutbox(settings)).filter((entry) => entry.clientId !== clientId);
  await settings.setJson(OUTBOX_KEY, others, now);
}

function isEntry(value: unknown): value is FeedbackOutboxEntry {
  if (!isRecord(value) || !isRecord(value.draft)) return false;
  const { clientId, queuedAt, draft } = value;
  return (
    typeof clientId === 'string' && clientId !== '' && typeof queuedAt === 'number' && typeof draft.comment === 'string'
  );
}
