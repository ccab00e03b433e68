import { type BulletinAddressee, type Callsign, formatCallsign, type PacketMessage } from '../../core';
import type { SqlDatabase } from '../sql';
import {
  directThreadId,
  groupThreadId,
  isServiceCallsign,
  netThreadId,
  serviceThreadName,
  smsThreadId,
} from './thread-ids';
import { ensureThread, type Thread } from './thread-rows';

/** How an extra identity holds its direct conversations; null for the station's own callsign. */
type IdentityThreading = (own: Callsign) => 'separate' | 'merged' | null;

/** What the filing of messages goes by. */
interface FilingRules {
  readonly installId: string | null;
  /** The names of the configured message groups, in capitals. */
  readonly groups: ReadonlySet<string>;
  /** All SSIDs of a call share one direct thread. */
  readonly groupPeerSsids: boolean;
  readonly threading: IdentityThreading;
}

const RULES_AT_START: FilingRules = {
  installId: null,
  groups: new Set(),
  groupPeerSsids: false,
  threading: () => null,
};

/** Finds the conversation that a message goes into, and opens it when there is none yet. */
export class ThreadFiling {
  readonly database: SqlDatabase;
  private rules: FilingRules;

  constructor(database: SqlDatabase, rules: FilingRules = RULES_AT_START) {
    this.database = database;
    this.rules = rules;
  }

  /** The same inside a transaction, with the rules of this moment. */
  bound(transaction: SqlDatabase): ThreadFiling {
    return new ThreadFiling(transaction, this.rules);
  }

  setInstallId(installId: string): void {
    this.rules = { ...this.rules, installId };
  }

  setMessageGroups(names: readonly string[]): void {
    this.rules = { ...this.rules, groups: new Set(names.map((name) => name.toUpperCase())) };
  }

  setGroupPeerSsids(groupPeerSsids: boolean): void {
    this.rules = { ...this.rules, groupPeerSsids };
  }

  setIdentityThreading(threading: IdentityThreading): void {
    this.rules = { ...this.rules, threading };
  }

  /** Stands in the ids of messages, so that those of the user's devices never meet. */
  get installId(): string {
    if (this.rules.installId === null) {
      throw new Error('MessageStore used before AprsStore.open() — no install id to mint message ids with');
    }
    return this.rules.installId;
  }

  openNetThread(name: string, at: number): Promise<Thread> {
    return this.ensureNetThread(name.toUpperCase(), at);
  }

  async openGroupRooms(names: readonly string[], at: number): Promise<void> {
    for (const name of names) await this.ensureGroupThread(name, at);
  }

  /** The thread of a message that names no other: by bulletin group, by service, or by its sender. */
  ensureThreadFor(
    message: Pick<PacketMessage, 'kind' | 'bulletinGroup'>,
    source: Callsign,
    at: number,
    own: Callsign | null,
  ): Promise<Thread> {
    if (message.kind === 'bulletin' || message.kind === 'announcement') {
      return this.ensureBulletinThread(message.bulletinGroup, at);
    }
    if (isServiceCallsign(source)) return this.ensureServiceThread(formatCallsign(source), at);
    return this.ensureDirectThread(source, at, own);
  }

  /** The same for a message that goes out: by bulletin group, message group or service, or by its addressee. */
  ensureAddresseeThread(
    to: Callsign,
    at: number,
    own: Callsign | null,
    bulletin: BulletinAddressee | null,
  ): Promise<Thread> {
    if (bulletin) return this.ensureBulletinThread(bulletin.group, at);
    if (to.ssid === 0 && this.rules.groups.has(to.call)) return this.ensureGroupThread(to.call, at);
    if (isServiceCallsign(to)) return this.ensureServiceThread(formatCallsign(to), at);
    return this.ensureDirectThread(to, at, own);
  }

  ensureDirectThread(peer: Callsign, at: number, own: Callsign | null): Promise<Thread> {
    const station = this.threadPeer(peer);
    const apart = own && this.rules.threading(own) !== 'merged' ? own : null;
    const name = formatCallsign(station);
    return ensureThread(this.database, {
      id: directThreadId(station, apart),
      kind: 'direct',
      peer: name,
      displayName: name,
      at,
    });
  }

  ensureServiceThread(name: string, at: number): Promise<Thread> {
    const service = serviceThreadName(name);
    return ensureThread(this.database, {
      id: `service:${service}`,
      kind: 'service',
      peer: service,
      displayName: service,
      at,
    });
  }

  ensureBulletinThread(group: string | undefined, at: number): Promise<Thread> {
    const peer = group || 'general';
    const displayName = group ? `Bulletins: ${group}` : 'Bulletins';
    return ensureThread(this.database, { id: `bulletin:${peer}`, kind: 'bulletin', peer, displayName, at });
  }

  ensureGroupThread(name: string, at: number): Promise<Thread> {
    const group = name.toUpperCase();
    return ensureThread(this.database, {
      id: groupThreadId(group),
      kind: 'group',
      peer: group,
      displayName: group,
      at,
    });
  }

  ensureNetThread(name: string, at: number): Promise<Thread> {
    const id = netThreadId(name);
    return ensureThread(this.database, { id, kind: 'net', peer: name, displayName: null, at }, `net thread ${id}`);
  }

  ensureSmsThread(who: string, at: number): Promise<Thread> {
    return ensureThread(this.database, { id: smsThreadId(who), kind: 'sms', peer: who, displayName: who, at });
  }

  threading(own: Callsign): 'separate' | 'merged' | null {
    return this.rules.threading(own);
  }

  /** The station that a direct thread is named after. */
  threadPeer(peer: Callsign): Callsign {
    return this.rules.groupPeerSsids ? { call: peer.call, ssid: 0 } : { call: peer.call, ssid: peer.ssid };
  }
}
