import { noteApp } from '../../foundation/logs/app-log';
import { spanText } from '../../foundation/time/span-text';
import { bridgeRefusedLoginName } from '../../links/aprs-is/aprs-is-login';
import type { AprsIsTransport } from '../../links/aprs-is/aprs-is-transport';
import { channelNameFor } from '../../links/channels/channel-path';
import type { TransportState } from '../../links/transport';
import type { Holdings } from '../holdings';

/** By then a server has usually answered the login. */
const LOGIN_REPORT_MS = 3000;
const LOGIN_ANSWER_MS = 30_000;

interface AwaitedLogin {
  readonly link: AprsIsTransport;
  readonly since: number;
}

interface Drops {
  readonly reason: string | null;
  /** How many more there were for the same reason. */
  readonly repeats: number;
  /** The log says already that somebody else uses the login name. */
  readonly duplicate: boolean;
}

const NO_DROPS: Drops = { reason: null, repeats: 0, duplicate: false };

/**
 * Tells in the log how the sessions with APRS-IS servers begin and end, each kind of trouble once, and asks for another
 * login name where that helps.
 */
export class AprsIsSessions {
  private readonly engine: Holdings;
  private readonly logins = new Map<string, AwaitedLogin>();
  private readonly drops = new Map<string, Drops>();

  constructor(engine: Holdings) {
    this.engine = engine;
  }

  follow(id: string, link: AprsIsTransport, state: TransportState, error: Error | null): void {
    if (state === 'connected') {
      this.logins.set(id, { link, since: this.engine.uptime() });
      this.engine.after(LOGIN_REPORT_MS, () => this.reportLogins());
    } else if (state === 'closed') {
      this.logins.delete(id);
      this.drops.delete(id);
      this.note(id, 'closed');
    } else if (state === 'error' || error) {
      this.logins.delete(id);
      this.dropped(id, link, error?.message ?? 'no reason given');
    }
  }

  reportLogins(): void {
    const now = this.engine.uptime();
    for (const [id, { link, since }] of this.logins) {
      const isLoggedIn = link.loginState === 'verified' || link.loginState === 'unverified' || link.serverName !== null;
      const isAnswerDue = isLoggedIn || now - since >= LOGIN_ANSWER_MS;
      if (link.state === 'connected' && !isAnswerDue) continue;
      this.logins.delete(id);
      if (link.state !== 'connected') continue;
      const after = this.forgetReason(id);
      const name = link.loginName();
      if (isLoggedIn) {
        const server = link.serverName ?? 'a server that gave no name';
        this.note(id, `logged in as ${name} on ${server}, ${link.loginState}${after}`);
      } else {
        this.note(id, `connected as ${name}, no login answer in ${spanText(now - since)}${after}`);
      }
    }
  }

  private dropped(id: string, link: AprsIsTransport, reason: string): void {
    const { modules } = this.engine;
    const known = this.drops.get(id) ?? NO_DROPS;
    const duplicate = link.duplicateLoginSuspected;
    if (duplicate && !known.duplicate) {
      const name = link.loginName();
      this.note(
        id,
        `the server keeps ending this login within seconds; another client is probably logged in as ${name}`,
      );
      this.engine.detach('aprsIs.repickLogin', () => modules.serverFilter.repickLoginName(name));
    }
    if (bridgeRefusedLoginName(reason) && modules.serverFilter.numberLogins()) {
      this.note(
        id,
        `the site's bridge does not take ${link.loginName()} as a login name yet; using a numbered name until this page is loaded again`,
      );
      this.engine.detach('aprsIs.numberLogins', () => modules.configuration.rebuildLinks());
    }

    if (reason === known.reason) {
      this.drops.set(id, { reason, repeats: known.repeats + 1, duplicate });
      return;
    }
    if (known.repeats > 0) this.note(id, `${known.repeats} more drops like the last one`);
    this.drops.set(id, { reason, repeats: 0, duplicate });
    this.note(id, `dropped: ${reason}`);
  }

  /** After a login that worked, the same reason is news again. Answers how often it came before, for the log. */
  private forgetReason(id: string): string {
    const known = this.drops.get(id);
    if (!known) return '';
    this.drops.set(id, { ...known, reason: null, repeats: 0 });
    return known.repeats > 0 ? `, after ${known.repeats} more drops like the last one` : '';
  }

  private note(id: string, text: string): void {
    noteApp('aprs-is', `${channelNameFor(this.engine.config.channels, id)}: ${text}`);
  }
}
