import { noteApp } from '../../foundation/logs/app-log';
import { spanText } from '../../foundation/time/span-text';
import type { LiveLineEvent } from '../features/cloud';

interface Said {
  readonly text: string;
  readonly since: number;
}

export const NO_ANSWER = 'no answer from the server (offline, or it failed)';

const OUTCOMES = new Map([
  ['error', NO_ANSWER],
  ['signed-out', 'signed out'],
]);

/** Logs how the exchange with the back-end goes. Only changes are worth a line: a device may be offline for days. */
export class SyncLog {
  private readonly uptime: () => number;
  private readonly said = new Map<string, Said>();

  constructor(uptime: () => number) {
    this.uptime = uptime;
  }

  /** The outcome is a status, or what went wrong in words. */
  noteSyncOutcome(area: 'settings' | 'records', outcome: string): void {
    const text = OUTCOMES.get(outcome) ?? outcome;
    const { isNew, before } = this.say(area, text);
    if (!isNew) return;
    if (text !== 'ok') noteApp('sync', `${area}: ${text}`);
    else if (before) noteApp('sync', `${area}: working again after ${this.ago(before)}`);
  }

  noteLiveLine(event: LiveLineEvent): void {
    const text = event.kind === 'refused' ? `refused (${event.reason})` : event.kind;
    const { isNew, before } = this.say('live line', text);
    if (!isNew) return;
    if (event.kind !== 'ready') noteApp('sync', `live line: ${text}`);
    else noteApp('sync', `live line: open${before ? ` again after ${this.ago(before)}` : ''}`);
  }

  private say(subject: string, text: string): { readonly isNew: boolean; readonly before?: Said } {
    const before = this.said.get(subject);
    const isNew = text !== before?.text;
    if (isNew) this.said.set(subject, { text, since: this.uptime() });
    return { isNew, before };
  }

  private ago({ text, since }: Said): string {
    return `${spanText(this.uptime() - since)} of "${text}"`;
  }
}
