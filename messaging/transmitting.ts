import {
  type Callsign,
  callsignEquals,
  encodeMessage,
  type Frame,
  formatCallsign,
  MAX_LONG_MESSAGE_TEXT,
} from '../core';
import type { Transport } from '../links/transport';
import { type SendOutcome, type SendTarget, sendUntilTaken, type TransportHub } from '../links/transport-hub';
import type { DeliveryVia } from '../storage';
import type { AskedBy } from './answer-allowance';
import { sendRefusal } from './carry-problems';
import type { TrackedMessage } from './delivery-tracker';
import { type MessagingContext, reportError } from './messaging-context';
import { buildFrame, linksFor, policyFor, replyAckFor, singleTarget } from './settings-per-message';

/** Gets single copies of messages on their way, and has each one counted. */
export class Transmitter {
  private readonly context: MessagingContext;
  /** A slow link may still be taking a copy when the next retry pass comes by. */
  private readonly underWay = new Set<string>();

  constructor(context: MessagingContext) {
    this.context = context;
  }

  /** True when a link took the copy. Otherwise the message stays as it was, and the listeners are told why. */
  async transmit(message: TrackedMessage): Promise<boolean> {
    const { id } = message;
    if (this.underWay.has(id)) return false;
    this.underWay.add(id);
    try {
      return await this.transmitCopy(message);
    } catch (error) {
      reportError(this.context, `transmitting ${id}`, error, { messageId: id });
      return false;
    } finally {
      this.underWay.delete(id);
    }
  }

  /** Sends a frame and counts it as one copy of the message, however many links take it. */
  async sendTracked(id: string, frame: Frame, target: SendTarget, links: readonly string[]): Promise<SendOutcome> {
    const { hub, tracker, emit } = this.context;
    const { first, settled } = await sendUntilTaken(hub, frame, target, links);
    if (first.accepted.length > 0) tracker.markTransmitted(id, viaOf(hub, first.accepted));
    void settled.then((outcome) => {
      if (outcome.accepted.length > 0) tracker.addTransmittedVia(id, viaOf(hub, outcome.accepted));
      emit({ type: 'tried', messageId: id, outcome });
    });
    return first;
  }

  private async transmitCopy(message: TrackedMessage): Promise<boolean> {
    const { hub } = this.context;
    const { id, to, from } = message;
    const config = this.context.config();
    const payload = encodeMessage({
      addressee: formatCallsign(to),
      text: message.text,
      maxText: MAX_LONG_MESSAGE_TEXT,
      ...(!message.unnumbered && { messageId: message.messageId, replyAckCapable: replyAckFor(config, to) }),
    });
    const frame = buildFrame(config, from, payload);
    const target = policyFor(config, message);
    const links = linksFor(config, to);
    const refusal = sendRefusal(hub, frame, target, links);
    if (refusal !== null) {
      reportError(this.context, `sending ${id}`, refusal, { messageId: id, blocked: true });
      return false;
    }
    const outcome = await this.sendTracked(id, frame, target, links);
    if (outcome.accepted.length > 0) {
      // The station has what it says to itself, and nobody else acknowledges it.
      const arrived = { state: 'acked', at: this.context.now(), via: null } as const;
      if (callsignEquals(to, config.identity)) this.context.tracker.applyEvidence(id, { resolved: arrived });
      return true;
    }
    const problem = failureText(hub, outcome) || 'No transport accepted the message.';
    reportError(this.context, `sending ${id}`, problem, { messageId: id });
    return false;
  }
}

export interface AnswerOutcome extends SendOutcome {
  /** A radio has sent enough answers for now. */
  readonly heldBack: boolean;
}

/** Sends what the station answers by itself, and does not repeat: an acknowledgement, or the answer to a query. */
export async function sendOnce(
  { hub, config, timing, answers }: MessagingContext,
  source: Callsign,
  payload: string,
  askedBy: AskedBy,
): Promise<AnswerOutcome> {
  const current = config();
  const frame = buildFrame(current, source, payload);
  let heldBack = false;
  const mayUse = ({ id, capabilities }: Transport) => {
    const isAllowed = !capabilities.isLocalRF || answers.take(id, askedBy, timing.uptime());
    heldBack ||= !isAllowed;
    return isAllowed;
  };
  const outcome = await hub.send(frame, singleTarget(current), linksFor(current), { until: 'first', mayUse });
  return { ...outcome, heldBack };
}

/** What each link said that didn't take a frame; empty when none was asked. */
export function failureText(hub: TransportHub, { failed }: SendOutcome): string {
  return failed.map(({ transportId, error }) => `${hub.nameOf(transportId)}: ${error.message}`).join('; ');
}

/** A link that is gone by now counts as the internet. */
function viaOf(hub: TransportHub, transportIds: readonly string[]): DeliveryVia {
  const isRadio = transportIds.map((id) => hub.get(id)?.capabilities.isLocalRF === true);
  if (!isRadio.includes(true)) return 'is';
  return isRadio.includes(false) ? 'both' : 'rf';
}
