import { isRecord } from '../foundation/json';
import { askBackEnd, type InstallAuth, type InstallHeaders } from '../foundation/remote/back-end';
import type { ExperimentStates } from '../foundation/reports/experiment-arms';
import { loadState, saveState } from '../foundation/state/state-file';
import type { AppMailStore, Message } from '../storage';
import {
  type AppMailFacts,
  type AppMailState,
  type AppMailSyncRequest,
  type AppMailSyncResponse,
  budgetAfterTooLarge,
  buildSyncRequest,
  DEFAULT_APP_MAIL_STATE,
  INLINE_BODY_LIMIT,
  inlineAttachmentBody,
  jsonBytes,
  parseAppMailState,
  parseSyncResponse,
  parseTooLarge,
  type ReceivedMail,
  type ScopeChange,
  SYNC_BODY_BUDGET,
  scopeChange,
  sendableOutbox,
  stateAfterFailure,
  stateAfterSync,
  stateAfterTooLarge,
  stateForScope,
} from './app-mail';

export interface AppMailClientOptions {
  readonly appMail: AppMailStore;
  readonly auth: InstallAuth;
  readonly now: () => number;
  /** What the makers learn about this install with each exchange. */
  readonly device: () => AppMailFacts;
  readonly diagnostics: () => string;
  readonly baseUrl?: string;
  readonly onExperiments?: (states: ExperimentStates) => void;
  readonly onAutoRestartUpdates?: (on: boolean) => void;
  /** The back-end has taken the device's facts. */
  readonly onDelivered?: () => void;
  readonly onScope?: (change: Exclude<ScopeChange, 'none'>, scope: string) => void;
  readonly onReadElsewhere?: (count: number) => void;
}

/** Only the timer's exchanges wait until the back-end wants the next one. */
export type AppMailSyncReason = 'timer' | 'foreground' | 'thread-open' | 'send' | 'push';

/** The mail that is new. */
export type AppMailSyncResult = readonly Message[];

const STATE_FILE = 'app-mail.json';
const UPLOAD_TIMEOUT_MS = 60_000;
/** A later exchange was planned while the clock was ahead. */
const LONGEST_WAIT_MS = 604_800_000;
const TOO_LARGE = 413;
/** The back-end has no place for attachments, or not for this one. */
const NOT_TAKEN: ReadonlySet<number> = new Set([400, 404, 503]);
/** What the user wrote, as the back-end shows it to the user's other devices. */
const OWN_WORDS_KIND = 'user';

/**
 * Exchanges the mail between the user and the app's makers with the back-end. It never fails: what didn't go through is
 * tried again later.
 */
export class AppMailClient {
  private readonly options: AppMailClientOptions;
  private kept: AppMailState | null = null;
  private syncing = false;
  /** Somebody asked for an exchange while one was under way, which may have left out what it was for. */
  private wantsAnother = false;
  private budget = SYNC_BODY_BUDGET;

  constructor(options: AppMailClientOptions) {
    this.options = options;
  }

  /** Null when there was no exchange, or it failed. */
  async syncNow(reason: AppMailSyncReason): Promise<AppMailSyncResult | null> {
    if (this.syncing) {
      this.wantsAnother ||= reason !== 'timer';
      return null;
    }
    this.syncing = true;
    try {
      const headers = await this.options.auth();
      if (!headers) return null;
      const wait = this.state.nextPollAt - this.options.now();
      if (reason === 'timer' && !this.wantsAnother && wait > 0 && wait < LONGEST_WAIT_MS) return null;
      this.wantsAnother = false;
      return await this.exchange(headers);
    } finally {
      this.syncing = false;
    }
  }

  /** `repeated` keeps a back-end that changes the scope in every answer from being asked for ever. */
  private async exchange(headers: InstallHeaders, repeated = false): Promise<AppMailSyncResult | null> {
    const { appMail, device, diagnostics } = this.options;
    const { state, budget } = this;
    const now = this.options.now();
    try {
      await this.uploadAttachments(headers);
      const outbox = await appMail.listAppMailPending();
      const readSince = await appMail.listAppMailReadSince(state.readReportedAt);
      const unread = await appMail.listAppMailUnread();
      const parts = { state, outbox, readSince, unread, device: device(), diagnostics: diagnostics(), budget };
      const request = buildSyncRequest(parts);
      const answer = await this.ask(request, headers, now);
      if (!answer) return null;

      if (!repeated && (await this.followScope(answer, now))) return await this.exchange(headers, true);

      const arrived = await this.file(answer, now);
      const readThrough = Math.max(...readSince.map(({ readAt }) => readAt ?? 0), state.readReportedAt);
      const moreWaiting = answer.stored.length > 0 && sendableOutbox(outbox).length > request.messages.length;
      this.keep(stateAfterSync(state, answer, now, { readThrough, moreWaiting }));
      return arrived;
    } catch {
      // Mostly there is no network. Nothing is lost: mail waits here, and the cursor stays where it was.
      this.keep(stateAfterFailure(this.state, now));
      return null;
    }
  }

  /** Null when the back-end refuses, or answers what is no answer. */
  private async ask(
    request: AppMailSyncRequest,
    headers: InstallHeaders,
    now: number,
  ): Promise<AppMailSyncResponse | null> {
    const { baseUrl: base, onExperiments, onAutoRestartUpdates, onDelivered } = this.options;
    const { status, ok, body } = await askBackEnd('/api/mail/sync', { headers, json: request, base });
    if (status === TOO_LARGE) {
      this.budget = budgetAfterTooLarge(jsonBytes(request), parseTooLarge(body));
      this.keep(stateAfterTooLarge(this.state, now, request.messages.length > 0));
      return null;
    }
    const answer = ok ? parseSyncResponse(body, now) : null;
    if (!answer) {
      this.keep(stateAfterFailure(this.state, now));
      return null;
    }
    if (answer.experiments) onExperiments?.(answer.experiments);
    if (answer.autoRestartUpdates !== undefined) onAutoRestartUpdates?.(answer.autoRestartUpdates);
    onDelivered?.();
    return answer;
  }

  /** Whether the mailbox has become another one, which has to be fetched from its start. */
  private async followScope(answer: AppMailSyncResponse, now: number): Promise<boolean> {
    const { appMail, onScope } = this.options;
    const change = scopeChange(this.state, answer);
    if (change === 'none' || answer.scope === undefined) return false;
    await appMail.resolveAppMailOutbound(answer.stored, now);
    if (change === 'clear') await appMail.clearAppMailFromServer();
    this.keep(stateForScope(this.state, answer.scope));
    onScope?.(change, answer.scope);
    return true;
  }

  private async file(answer: AppMailSyncResponse, now: number): Promise<AppMailSyncResult> {
    const { appMail, onReadElsewhere } = this.options;
    const arrived: Message[] = [];
    for (const mail of answer.messages) {
      const { message, isNew } = await appMail.recordAppMailInbound(inboundOf(mail, now));
      if (isNew && message.direction === 'in') arrived.push(message);
    }
    if (answer.read) {
      await appMail.markAppMailRead(answer.read, now);
      onReadElsewhere?.(answer.read.length);
    }
    for (const { id, body, editedAt } of answer.edits) {
      await appMail.applyAppMailEdit({ serverId: id, text: body, editedAt });
    }
    for (const serverId of answer.deletes) await appMail.deleteAppMailMessage(serverId);
    await appMail.resolveAppMailOutbound(answer.stored, now);
    return arrived;
  }

  private async uploadAttachments(headers: InstallHeaders): Promise<void> {
    for (const mail of await this.options.appMail.listAppMailPending()) {
      if (mail.attachment?.blob === null) await this.uploadAttachment(mail, headers);
    }
  }

  private async uploadAttachment({ id, text, attachment }: Message, headers: InstallHeaders): Promise<void> {
    if (!attachment?.text) return;
    const { appMail, baseUrl: base } = this.options;
    const json = { kind: attachment.kind, text: attachment.text };
    const answer = await askBackEnd('/api/attachments', { headers, json, base, timeoutMs: UPLOAD_TIMEOUT_MS }).catch(
      () => null, // The mail waits for its attachment until the next exchange.
    );
    if (!answer) return;
    const blob = answer.ok && isRecord(answer.body) ? answer.body.id : null;
    if (typeof blob === 'string') await appMail.markAppMailAttachmentUploaded(id, blob);
    else if (NOT_TAKEN.has(answer.status)) {
      await appMail.inlineAppMailAttachment(id, inlineAttachmentBody(text, attachment.text, INLINE_BODY_LIMIT));
    }
  }

  private get state(): AppMailState {
    this.kept ??= loadState(STATE_FILE, parseAppMailState) ?? DEFAULT_APP_MAIL_STATE;
    return this.kept;
  }

  private keep(state: AppMailState): void {
    this.kept = state;
    saveState(STATE_FILE, state);
  }
}

function inboundOf({ id, thread, kind, body, sentAt, editedAt, attachment }: ReceivedMail, receivedAt: number) {
  return {
    thread,
    serverId: id,
    kind,
    mine: kind === OWN_WORDS_KIND,
    text: body,
    sentAt,
    receivedAt,
    editedAt,
    attachment: attachment && {
      name: attachment.name,
      kind: attachment.kind,
      bytes: attachment.bytes,
      blob: attachment.id,
    },
  };
}
