import { type Callsign, formatCallsign, sameBaseCallsign } from '../../../core';
import type { OutgoingRadioTransfer, RadioTransfer } from '../pacsat/radio-transfer';
import type { ChannelTransfer, SendOutcome, StationOnChannel } from './channel-transfer';
import { isReady } from './file-channels';
import type { RadioFilesDeps } from './radio-files-deps';

/** So many packets of other stations within the window pause a file that is being sent. */
const TRAFFIC_PACKETS = 2;
const TRAFFIC_WINDOW_MS = 120_000;
/** A radio that is back within this time goes on with its files by itself. */
const RADIO_RESUME_MS = 120_000;

interface HeardPacket {
  readonly call: string;
  readonly at: number;
}

interface RadioStop extends Pick<StationOnChannel, 'channelId'> {
  readonly reason: 'radio' | 'held';
  readonly at: number;
}

type PausesDeps = Pick<RadioFilesDeps, 'hub' | 'note' | 'onSendOutcome'>;

/** Pauses what is being sent where it has to give way, and remembers why. Everything here goes by the transfer's id. */
export class TransferPauses {
  private readonly deps: PausesDeps;
  private readonly traffic = new Map<string, readonly HeardPacket[]>();
  /** The stations that it was paused for. */
  private readonly busyWith = new Map<string, readonly string[]>();
  private readonly stops = new Map<string, RadioStop>();
  private readonly undisturbed = new Set<string>();

  constructor(deps: PausesDeps) {
    this.deps = deps;
  }

  /** The transfer as screens see it, with the reason of its pause. */
  rowOf(transfer: RadioTransfer, channelId: string): ChannelTransfer {
    const { id, state } = transfer;
    const busyWith = this.busyWith.get(id);
    const stop = this.stops.get(id);
    if (state !== 'paused') return { transfer, channelId };
    if (busyWith) return { transfer, channelId, busyWith, pausedFor: 'traffic' };
    return stop ? { transfer, channelId, pausedFor: stop.reason } : { transfer, channelId };
  }

  /** From now on the traffic of others doesn't pause it. */
  keepSending(id: string): void {
    this.undisturbed.add(id);
  }

  /** The operator wants it to go on. */
  clear(id: string): void {
    this.traffic.delete(id);
    this.busyWith.delete(id);
    this.stops.delete(id);
  }

  forget(id: string): void {
    this.clear(id);
    this.undisturbed.delete(id);
  }

  /** Somebody else uses the frequency, which a file takes for minutes. Answers whether one gives way. */
  heardOther({ station, channelId }: StationOnChannel, source: Callsign, now: number): boolean {
    const call = formatCallsign(source).toUpperCase();
    let hasPaused = false;
    for (const transfer of station.transfers()) {
      if (transfer.direction === 'in' || transfer.state !== 'sending' || takesPart(source, transfer)) continue;
      const { id, name } = transfer;
      if (this.undisturbed.has(id)) continue;
      const lately = (this.traffic.get(id) ?? []).filter(({ at }) => now - at < TRAFFIC_WINDOW_MS);
      const traffic = [...lately, { call, at: now }];
      this.traffic.set(id, traffic);
      if (traffic.length < TRAFFIC_PACKETS) continue;

      const busyWith = [...new Set(traffic.map((heard) => heard.call))];
      this.busyWith.set(id, busyWith);
      const others = `other stations on ${this.deps.hub.nameOf(channelId)} (${busyWith.join(', ')})`;
      this.deps.note(`paused ${name}: ${others}, so the frequency is in use (${traffic.length} packets in 2 min)`);
      station.pause(id);
      this.tellOutcome({ station, channelId }, id, 'paused-traffic');
      hasPaused = true;
    }
    return hasPaused;
  }

  /** Pauses what is being sent while the channel can't transmit, and goes on with it when the radio is soon back. */
  checkRadio(on: StationOnChannel, now: number): void {
    const { hub } = this.deps;
    if (hub.transmitHeld !== null) this.stopSending(on, 'held', now);
    else if (isReady(hub.get(on.channelId))) this.goOn(on, now);
    else this.stopSending(on, 'radio', now);
  }

  /** Whether a file would go on if its radio came back now. */
  waitsForRadio(now: number): boolean {
    return [...this.stops.values()].some(({ reason, at }) => reason === 'radio' && now - at <= RADIO_RESUME_MS);
  }

  private stopSending(on: StationOnChannel, reason: RadioStop['reason'], now: number): void {
    const { station, channelId } = on;
    for (const { id, name, direction, state } of station.transfers()) {
      if (direction === 'in' || (state !== 'sending' && state !== 'offering')) continue;
      this.stops.set(id, { reason, at: now, channelId });
      station.pause(id);
      const why =
        reason === 'radio'
          ? `${this.deps.hub.nameOf(channelId)} is not connected`
          : 'another device is running this station';
      this.deps.note(`paused ${name}: ${why}`);
      if (reason === 'radio') this.tellOutcome(on, id, 'paused-radio');
    }
  }

  private goOn({ station, channelId }: StationOnChannel, now: number): void {
    for (const [id, stop] of this.stops) {
      if (stop.reason !== 'radio' || stop.channelId !== channelId) continue;
      const transfer = station.transfer(id);
      const isPaused = transfer?.state === 'paused';
      const away = now - stop.at;
      if (isPaused && away > RADIO_RESUME_MS) continue;
      this.stops.delete(id);
      if (!isPaused) continue;
      const seconds = Math.round(away / 1000);
      this.deps.note(
        `${this.deps.hub.nameOf(channelId)} is connected again after ${seconds} s: carrying on with ${transfer.name}`,
      );
      station.resume(id, now);
    }
  }

  private tellOutcome({ station, channelId }: StationOnChannel, id: string, outcome: SendOutcome): void {
    const transfer = station.transfer(id);
    if (transfer) this.deps.onSendOutcome?.(this.rowOf(transfer, channelId), outcome);
  }
}

/** Whether a station is among those that the file goes to. */
function takesPart(source: Callsign, { target, accepted }: OutgoingRadioTransfer): boolean {
  if (target.kind === 'one' && sameBaseCallsign(source, target.to)) return true;
  return accepted.includes(formatCallsign(source).toUpperCase());
}
