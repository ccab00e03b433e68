import { type Callsign, type Frame, formatCallsign } from '../../core';
import { pathCameFromInternet, thirdPartyHeaderPath } from './third-party';

/** A station that the radios heard without a digipeater. */
export interface HeardEntry {
  readonly callsign: Callsign;
  readonly at: number;
  /** When each link heard it last, in the order in which they first did. */
  readonly on: ReadonlyMap<string, number>;
}

interface HeardListOptions {
  readonly windowMs?: number;
  readonly maxStations?: number;
}

const DEFAULT_HEARD_WINDOW_MS = 1_800_000;
const DEFAULT_MAX_STATIONS = 500;

/** The last time that each callsign was met; the longest unmet go first when there are too many. */
export class LastSeen {
  private readonly seen = new Map<string, number>();
  private readonly windowMs: number;
  private readonly maxStations: number;

  constructor(windowMs: number, maxStations: number) {
    this.windowMs = windowMs;
    this.maxStations = maxStations;
  }

  record(callsign: Callsign, at: number): void {
    const key = formatCallsign(callsign);
    this.seen.delete(key);
    this.seen.set(key, at);
    // A map keeps the order of setting, so its first keys are the longest unmet.
    for (const [station, time] of this.seen) {
      if (at - time > this.windowMs || this.seen.size > this.maxStations) this.seen.delete(station);
      else break;
    }
  }

  has(callsign: Callsign, now: number): boolean {
    const at = this.seen.get(formatCallsign(callsign));
    return at !== undefined && now - at <= this.windowMs;
  }

  clear(): void {
    this.seen.clear();
  }
}

/** Who is where: heard directly, heard by radio at all, or connected to the internet. */
export class HeardList {
  private readonly windowMs: number;
  private readonly maxStations: number;
  private readonly heard = new Map<string, HeardEntry>();
  private readonly onRf: LastSeen;
  private readonly onInternet: LastSeen;

  constructor({ windowMs = DEFAULT_HEARD_WINDOW_MS, maxStations = DEFAULT_MAX_STATIONS }: HeardListOptions = {}) {
    this.windowMs = windowMs;
    this.maxStations = maxStations;
    this.onRf = new LastSeen(windowMs, maxStations);
    this.onInternet = new LastSeen(windowMs, maxStations);
  }

  /** A copy that a radio of this station heard. */
  hear(frame: Frame, at: number, transportId: string): void {
    this.onRf.record(frame.source, at);
    this.hearDirect(frame, at, transportId);
    // Whoever puts internet traffic on the air is connected to the internet himself.
    if (pathCameFromInternet(thirdPartyHeaderPath(frame))) this.onInternet.record(frame.source, at);
  }

  /** A copy from a link that is no radio. What a gate passed on says nothing of where its sender is. */
  hearInternet(frame: Frame, at: number): void {
    if (pathCameFromInternet(frame.path.map((hop) => hop.call))) this.onInternet.record(frame.source, at);
  }

  hearDirect(frame: Frame, at: number, transportId: string): void {
    if (!frame.path.some((hop) => hop.used)) this.record(frame.source, at, transportId);
  }

  record(callsign: Callsign, at: number, transportId: string): void {
    const key = formatCallsign(callsign);
    const on = new Map(this.heard.get(key)?.on).set(transportId, at);
    this.heard.set(key, { callsign, at, on });
    this.prune(at);
  }

  heardDirectly(callsign: Callsign, now: number): boolean {
    const entry = this.heard.get(formatCallsign(callsign));
    return entry !== undefined && this.counts(entry.at, now);
  }

  heardOnRf(callsign: Callsign, now: number): boolean {
    return this.onRf.has(callsign, now) || this.heardDirectly(callsign, now);
  }

  heardOnInternet(callsign: Callsign, now: number): boolean {
    return this.onInternet.has(callsign, now);
  }

  transportsThatHeard(callsign: Callsign, now: number): readonly string[] {
    const on = this.heard.get(formatCallsign(callsign))?.on ?? new Map<string, number>();
    return [...on].filter(([, at]) => this.counts(at, now)).map(([transportId]) => transportId);
  }

  heardAddressee(addressee: string, now: number, read: (text: string) => Callsign | null): boolean {
    const callsign = read(addressee.trim());
    return callsign !== null && this.heardDirectly(callsign, now);
  }

  /** Newest first. */
  current(now: number): readonly HeardEntry[] {
    return [...this.heard.values()].filter((entry) => this.counts(entry.at, now)).sort((a, b) => b.at - a.at);
  }

  size(now: number): number {
    return this.current(now).length;
  }

  clear(): void {
    this.heard.clear();
    this.onRf.clear();
    this.onInternet.clear();
  }

  prune(at: number): void {
    for (const [key, entry] of this.heard) if (!this.counts(entry.at, at)) this.heard.delete(key);
    const excess = this.heard.size - this.maxStations;
    if (excess <= 0) return;
    const oldest = [...this.heard].sort(([, a], [, b]) => a.at - b.at).slice(0, excess);
    for (const [key] of oldest) this.heard.delete(key);
  }

  private counts(at: number, now: number): boolean {
    return now - at <= this.windowMs;
  }
}
