import { type Frame, formatCallsign, parseTnc2, toTnc2Line } from '../../core';
import { asError } from '../../foundation/as-error';
import type { TimerHandle } from '../../foundation/time/timing';
import type { Unsubscribe } from '../listener-set';
import { ReconnectingTransport, type ReconnectOptions } from '../reconnect';
import { asksForMore, type FilterRange, filterForLogin, namesTerm, rangeTerm } from './aprs-is-filter';
import { APRS_IS_SOFTWARE_NAME, aprsPasscode } from './aprs-is-login';

/** What an APRS-IS link runs over. Lines hold one character per byte. Made for one dial. */
export interface LineStream {
  /** Completes when the server has answered the call; closing the stream ends it. */
  open(): Promise<void>;
  close(): Promise<void>;
  /** Ends the line with CR LF. */
  writeLine(line: string): Promise<void>;
  /** Lines come without their ends, and no empty ones. */
  onLine(listener: (line: string) => void): Unsubscribe;
  /** The connection ended by itself, with an error or without one. */
  onClose(listener: (error?: Error) => void): Unsubscribe;
  /** As that of a stream of bytes. */
  pause?(isPaused: boolean): void;
}

export interface AprsIsConfig extends ReconnectOptions {
  readonly callsign: string;
  /** The callsign, unless another name is given. */
  readonly login?: string;
  /** The one of the callsign, unless another is given; -1 only listens. */
  readonly passcode?: number;
  readonly filter?: string;
  readonly appName?: string;
  readonly appVersion?: string;
  readonly keepaliveMs?: number;
}

/** "none" while dialling, "sent" until the server has answered. */
export type AprsIsLoginState = 'none' | 'sent' | 'verified' | 'unverified' | 'refused';

/** So many verified logins in a row that soon ended mean that somebody else uses the same name. */
const DUPLICATE_LOGIN_DROPS = 3;

/** Nearly every program that is logged in sends its position at least every half hour. */
const CALLSIGN_TAKEN_MS = 2_400_000;

const KEEPALIVE_MS = 600_000;
/** A server that has stopped reading would pass on everything at once when it goes on, long after. */
const LONGEST_WRITE_MS = 30_000;
/** Servers drop a longer line without a word, unless it is the login. */
const LONGEST_LINE = 510;
/** Whoever asks for a station has often just written to it: by then its acknowledgement is here. */
const LOGIN_ANEW_MS = 3000;
/** What comes during a login is lost, and with it the server forgets which stations an IGate hears. */
const LOGINS_APART_MS = 120_000;
const TCPIP = { call: 'TCPIP', ssid: 0, used: true } as const;

/** A client of an APRS-IS server. */
export class AprsIsTransport extends ReconnectingTransport<LineStream> {
  // For others to read.
  loginState: AprsIsLoginState = 'none';
  serverName: string | null = null;
  framesReceived = 0;
  framesSent = 0;

  private readonly config: AprsIsConfig;
  private readonly passcode: number;
  private readonly keepaliveMs: number;

  private keepalive: TimerHandle | null = null;
  private loginAnew: TimerHandle | null = null;
  private loggedInAnewAt = Number.NEGATIVE_INFINITY;
  /** The filter that the server has. */
  private asked = '';
  private lastSentAt = 0;
  private lastFrameAt: number | null = null;
  private lastLineAt: number | null = null;
  private lastComment = '';
  private isGreeted = false;

  /** What the station adds to the channel's filter, in this order. */
  private readonly added = { buddies: '', groups: '', own: '', nearby: '' };

  /** How many welcomes in a row soon ended. */
  private shortDrops = 0;
  private suspectedDuplicate = false;
  /** When the server last passed on what somebody else sent who is logged in under the station's own callsign. */
  private namesakeHeardAt: number | null = null;

  constructor(id: string, createStream: () => LineStream, config: AprsIsConfig) {
    const passcode = config.passcode ?? aprsPasscode(config.callsign);
    super(id, 'aprs-is', { canTransmit: passcode >= 0, isLocalRF: false, supportsPath: true }, createStream, config);
    this.config = config;
    this.passcode = passcode;
    this.keepaliveMs = config.keepaliveMs ?? KEEPALIVE_MS;
  }

  /** Completes when the dial has ended, also when the server can't be reached: that shows in the link's state. */
  async connect(): Promise<void> {
    this.closing = false;
    await this.dial();
  }

  override async close(): Promise<void> {
    this.forgetDrops();
    await super.close();
  }

  override pauseReceiving(isPaused: boolean): void {
    super.pauseReceiving(isPaused);
    if (this.lastLineAt !== null) this.lastLineAt = this.timing.uptime();
  }

  async send(frame: Frame): Promise<void> {
    this.requireWelcome();
    // TNC2 text has no place for a protocol id: on the internet the frame would pass for a broken APRS packet.
    if (frame.pid !== undefined) throw new Error(`"${this.id}" carries APRS text only.`);
    await this.writeLine(this.lineOf(frame));
    this.framesSent++;
  }

  /** What another callsign sends than the one signed in with says that it began on the internet. */
  lineOf(frame: Frame): string {
    const isFromLogin = formatCallsign(frame.source).toUpperCase() === this.loginName().toUpperCase();
    return toTnc2Line(isFromLogin ? frame : { ...frame, path: [TCPIP] });
  }

  /** Writes a whole TNC2 line as it stands. */
  async sendRaw(line: string): Promise<void> {
    this.requireWelcome();
    await this.writeLine(line);
    this.framesSent++;
  }

  loginName(): string {
    return this.config.login?.trim() || this.config.callsign.trim();
  }

  loginLine(): string {
    const { appName = APRS_IS_SOFTWARE_NAME, appVersion = 'unknown' } = this.config;
    const login = `user ${this.loginName()} pass ${this.passcode} vers ${appName} ${appVersion}`;
    const filter = this.effectiveFilter();
    return filter === '' ? login : `${login} filter ${filter}`;
  }

  /** The channel's filter and what the station adds to it. */
  effectiveFilter(): string {
    const { callsign, filter = '' } = this.config;
    return filterForLogin(filter, Object.values(this.added), { callsign, login: this.loginName() });
  }

  setOwnRange(range: FilterRange | null): void {
    this.add('own', rangeTerm(range));
  }

  setNearbyRange(range: FilterRange | null): void {
    this.add('nearby', rangeTerm(range));
  }

  setBuddies(callsigns: readonly string[]): void {
    this.add('buddies', namesTerm('b', callsigns));
  }

  setGroups(names: readonly string[]): void {
    const possible = names.filter((name) => /^[A-Z0-9]{1,9}$/i.test(name.trim()));
    this.add('groups', namesTerm('g', possible));
  }

  silenceMs(): number | null {
    return this.lastFrameAt === null ? null : this.timing.uptime() - this.lastFrameAt;
  }

  /** Servers send a comment now and then even when there is no packet: a silent line is a dead one, or has to wait. */
  linkSilenceMs(): number | null {
    return this.lastLineAt === null || this.isPaused ? null : this.timing.uptime() - this.lastLineAt;
  }

  /**
   * Servers greet whoever connects. The network of a hotel, or a VPN, may take the connection in a server's place, and with
   * it whatever is sent.
   */
  get isUnanswered(): boolean {
    return this.state === 'connected' && !this.isGreeted && !this.isPaused;
  }

  get duplicateLoginSuspected(): boolean {
    return this.suspectedDuplicate && !this.isProven;
  }

  /** While another client is logged in under the station's callsign, its server drops what anybody else sends in that name. */
  get isCallsignTaken(): boolean {
    return this.namesakeHeardAt !== null && this.timing.uptime() - this.namesakeHeardAt < CALLSIGN_TAKEN_MS;
  }

  /** Writes something when the station has been silent for long, so that no router on the way forgets the link. */
  pumpKeepalive(): void {
    if (this.stream === null || this.timing.uptime() - this.lastSentAt < this.keepaliveMs) return;
    // A server that holds the line after it has refused the login would never be asked again.
    if (this.isRefused) this.linkLost(this.lastError ?? undefined);
    if (this.state === 'connected') this.writeUnasked(`# ${this.config.appName ?? APRS_IS_SOFTWARE_NAME} keepalive`);
  }

  /** A dial takes over from one that is still under way. */
  protected async dial(): Promise<void> {
    this.endLink();
    this.loginState = 'none';
    this.serverName = null;
    this.lastComment = '';
    this.isGreeted = false;
    const stream = await this.openStream();
    if (stream === null) return;
    // Not after the write, since the server may answer before the write is reported done.
    this.loginState = 'sent';
    const login = this.loginLine();
    this.asked = this.effectiveFilter();
    try {
      await this.writeLine(login);
    } catch (error) {
      if (this.stream === stream) this.linkLost(asError(error));
    }
    if (this.stream !== stream) return;
    this.connectedAt = this.timing.uptime();
    this.lastLineAt = this.connectedAt;
    if (!this.isRefused) this.setState('connected');
    // Somebody may have asked for more while the login was on its way.
    if (this.loginLine() !== login) this.sendFilter();
    this.keepAlive();
  }

  protected listenTo(stream: LineStream): Unsubscribe {
    return stream.onLine((line) => {
      if (this.stream === stream) this.receiveLine(line);
    });
  }

  private receiveLine(line: string): void {
    const at = this.timing.uptime();
    this.lastLineAt = at;
    this.isGreeted = true;
    if (line.startsWith('#')) {
      this.receiveComment(line);
      return;
    }
    const parsed = parseTnc2(line);
    if (!parsed.ok) return;
    this.framesReceived++;
    this.lastFrameAt = at;
    const { frame, routing } = parsed.value;
    if (formatCallsign(frame.source) === this.config.callsign.trim().toUpperCase()) {
      // Whatever comes another way got past the server, so nobody else has the name any more.
      const isNamesake = routing.qConstruct === 'qAC' && routing.igate === this.serverName;
      this.namesakeHeardAt = isNamesake ? at : null;
    }
    this.emitFrame(frame, this.meta(this.timing.now(), routing));
  }

  private receiveComment(line: string): void {
    this.lastComment = line.replace(/^#\s*/, '');
    if (isLoginRefusal(line)) {
      this.loginState = 'refused';
      const { callsign } = this.config;
      this.setState('error', new Error(`APRS-IS refused the login for ${callsign}: ${this.lastComment}`));
      return;
    }
    const answer = /^#\s*logresp\s+\S+\s+(verified|unverified)\b(?:,\s*server\s+(\S+))?/i.exec(line);
    if (answer === null) return;
    this.loginState = answer[1]?.toLowerCase() === 'verified' ? 'verified' : 'unverified';
    this.serverName = answer[2] ?? null;
    this.attempt = 0;
    this.setState('connected');
  }

  private requireWelcome(): void {
    this.requireTransmitAllowed();
    if (this.state !== 'connected') throw new Error(`APRS-IS transport "${this.id}" is ${this.state}`);
    if (!this.capabilities.canTransmit) {
      throw new Error(`APRS-IS transport "${this.id}" is receive-only; nothing is sent to the internet`);
    }
    if (this.loginState === 'unverified') {
      const { callsign } = this.config;
      throw new Error(`APRS-IS login for ${callsign} is unverified; the server will discard transmissions`);
    }
  }

  private async writeLine(line: string): Promise<void> {
    const { stream, timing } = this;
    if (stream === null) throw new Error('APRS-IS stream is not open');
    if (/[\r\n]/.test(line)) throw new Error('APRS-IS line contains a line break');
    this.lastSentAt = timing.uptime();
    const timer = timing.setTimeout(() => {
      if (this.stream === stream) this.linkLost(new Error('The server has stopped reading.'));
    }, LONGEST_WRITE_MS);
    await stream.writeLine(line).finally(() => timing.clearTimeout(timer));
  }

  /** For lines nobody waits for: when one can't be written, the connection is lost. */
  private writeUnasked(line: string): void {
    const { stream } = this;
    this.writeLine(line).catch((error: unknown) => {
      if (stream !== null && this.stream === stream) this.linkLost(asError(error));
    });
  }

  private add(name: keyof typeof this.added, term: string): void {
    if (term === this.added[name]) return;
    this.added[name] = term;
    this.sendFilter();
  }

  private sendFilter(): void {
    const filter = this.effectiveFilter();
    if (this.state !== 'connected' || filter === '') return;
    const line = `#filter ${filter}`;
    if (line.length <= LONGEST_LINE) {
      this.asked = filter;
      this.writeUnasked(line);
    } else if (this.loginAnew === null && asksForMore(filter, this.asked)) {
      const isDueIn = this.loggedInAnewAt + LOGINS_APART_MS - this.timing.uptime();
      this.loginAnew = this.timing.setTimeout(() => this.logInAnew(), Math.max(LOGIN_ANEW_MS, isDueIn));
    }
  }

  private logInAnew(): void {
    this.loginAnew = null;
    // What was asked for may have been taken back meanwhile.
    if (!asksForMore(this.effectiveFilter(), this.asked)) return;
    this.loggedInAnewAt = this.timing.uptime();
    this.redial();
  }

  private keepAlive(): void {
    this.keepalive = this.timing.setTimeout(() => {
      this.keepalive = null;
      this.pumpKeepalive();
      if (this.state === 'connected') this.keepAlive();
    }, this.keepaliveMs);
  }

  protected override linkLost(error?: Error): void {
    const isVerified = loginVerified(this.loginState);
    if (isVerified !== null && this.isProven === false) {
      this.shortDrops++;
      // The server's welcome began the count anew; one that keeps throwing us out must not be dialled every second.
      this.attempt = Math.max(this.attempt, this.shortDrops - 1);
      if (isVerified && this.shortDrops >= DUPLICATE_LOGIN_DROPS) this.suspectedDuplicate = true;
    }
    super.linkLost(error ?? this.unanswered());
  }

  /** A server that is full says so and hangs up, and one that bars an address only hangs up. */
  private unanswered(): Error | undefined {
    // One that never answers a login, and has long served it, hangs up for another reason.
    if (this.loginState !== 'sent' || this.isProven) return undefined;
    const lastWords = this.lastComment && `: ${this.lastComment}`;
    return new Error(`The server ended the connection without answering the login${lastWords}`);
  }

  protected override endLink(): void {
    if (this.keepalive !== null) this.timing.clearTimeout(this.keepalive);
    this.keepalive = null;
    if (this.loginAnew !== null) this.timing.clearTimeout(this.loginAnew);
    this.loginAnew = null;
    this.namesakeHeardAt = null;
    // A login that was refused proves nothing, however long the server holds the line.
    if (this.isRefused) this.connectedAt = null;
    if (this.isProven) this.forgetDrops();
    super.endLink();
  }

  private forgetDrops(): void {
    this.shortDrops = 0;
    this.suspectedDuplicate = false;
  }

  private get isRefused(): boolean {
    return this.loginState === 'refused';
  }
}

/** Whether the server trusts the login enough to pass packets on; null while it hasn't said. */
export function loginVerified(state: AprsIsLoginState): boolean | null {
  return state === 'verified' || state === 'unverified' ? state === 'verified' : null;
}

export function isLoginRefusal(line: string): boolean {
  return /^#.*\blogin\b.*\bnot allowed\b/i.test(line) || /^#\s*login\s+failed\b/i.test(line);
}
