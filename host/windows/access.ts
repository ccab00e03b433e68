import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import { uptime } from '../../foundation/time/uptime';
import { smallFiles } from '../../native/files';
import { accountOf, tellsAccounts } from './account-of';

const COOKIE_RULES = `; Path=/; Max-Age=${365 * 24 * 60 * 60}; HttpOnly; SameSite=Strict`;
/** A browser that has to start first takes its time on a small computer. */
const INVITATION_MS = 120_000;

/**
 * Who may talk to the host. It lends out a station that can transmit, so being on the same machine is not enough: any
 * page in the browser and any account of the machine can reach a loopback port.
 *
 * The address that the host prints holds a token of this start. Opening it gives the browser a cookie with the key of
 * this data directory, which stays the same, so that windows come back by themselves after the host was started again.
 *
 * But browsers send a cookie to every port of a machine, and who serves a page on another one would be given the key. So
 * the first page puts it into its own storage, which is kept by port, and has the cookie replaced by a pass: that opens
 * the page, not the station.
 */
export class Access {
  private readonly startToken = newSecret();
  private readonly tokensForOnce = new Set<string>();
  private invitedUntil = 0;
  readonly windowKey = keptSecret('window-key');
  private readonly port: number;

  constructor(port: number) {
    this.port = port;
  }

  /** The address that lets a browser in. */
  get startAddress(): string {
    return this.addressWith(this.startToken);
  }

  /**
   * One that does so once. A browser is started with it, and everybody on a machine can read what programs are started
   * with: where the system tells whose a connection is, the address holds no token, and the next page that the station's
   * own account asks for is let in.
   */
  addressForOnce(): string {
    if (tellsAccounts()) {
      this.invitedUntil = uptime() + INVITATION_MS;
      return `http://127.0.0.1:${this.port}/`;
    }
    const token = newSecret();
    this.tokensForOnce.add(token);
    return this.addressWith(token);
  }

  private addressWith(token: string): string {
    return `http://127.0.0.1:${this.port}/?start=${token}`;
  }

  /** Why a request comes from elsewhere than the host's own page, or null. */
  strangerReason({ headers }: IncomingMessage): string | null {
    // A foreign name that was pointed at 127.0.0.1 makes a foreign page look like ours to the browser, but not here. A
    // tunnel from another computer may begin at another port than ours.
    if (!/^(127\.0\.0\.1|localhost)(:\d+)?$/.test(headers.host ?? ''))
      return `This station does not answer to the name "${headers.host ?? ''}".`;
    if (headers.origin !== undefined && headers.origin !== `http://${headers.host}`)
      return `This station does not answer pages of ${headers.origin}.`;
    return null;
  }

  /** Whether a request may have the page. */
  opensPage(request: IncomingMessage): boolean {
    return hasCookie(request, cookieFor(request, this.pass)) || this.hasKeyAsCookie(request);
  }

  /** Whether a socket may be one of the station's windows. A page names the key in the address. */
  opensStation(request: IncomingMessage): boolean {
    const [, key = ''] = /\?key=([\w-]+)$/.exec(request.url ?? '') ?? [];
    return isSame(key, this.windowKey) || this.hasKeyAsCookie(request);
  }

  /** Whether a browser, which can store it elsewhere, still has the key as a cookie. */
  isToMoveKey(request: IncomingMessage): boolean {
    return request.headers['sec-fetch-mode'] === 'navigate' && this.hasKeyAsCookie(request);
  }

  private hasKeyAsCookie(request: IncomingMessage): boolean {
    return hasCookie(request, cookieFor(request, this.windowKey));
  }

  bringsToken({ url }: IncomingMessage): boolean {
    const [, token = ''] = /^\/\?start=([\w-]+)$/.exec(url ?? '') ?? [];
    return isSame(token, this.startToken) || this.tokensForOnce.delete(token);
  }

  /** Takes up the invitation. Only a page that no other page has led to may do so. */
  isInvited({ method, url, headers, socket }: IncomingMessage): boolean {
    const isOpened = method === 'GET' && url === '/' && (headers['sec-fetch-site'] ?? 'none') === 'none';
    if (!isOpened || uptime() > this.invitedUntil || accountOf(socket) !== process.getuid?.()) return false;
    this.invitedUntil = 0;
    return true;
  }

  /** The cookie in return for the token. */
  keyCookie(request: IncomingMessage): string {
    return cookieFor(request, this.windowKey) + COOKIE_RULES;
  }

  /** The one that replaces it. */
  passCookie(request: IncomingMessage): string {
    return cookieFor(request, this.pass) + COOKIE_RULES;
  }

  /** Nobody can work out the key from it. */
  private get pass(): string {
    return sha256(this.windowKey).toString('base64url');
  }
}

/** Browsers keep one set of cookies for all ports of a machine: two stations need two names. */
function cookieFor({ headers }: IncomingMessage, secret: string): string {
  const [, port = '80'] = (headers.host ?? '').split(':');
  return `quilvane-${port}=${secret}`;
}

function hasCookie({ headers }: IncomingMessage, wanted: string): boolean {
  return (headers.cookie ?? '').split(';').some((cookie) => isSame(cookie.trim(), wanted));
}

function newSecret(): string {
  return randomBytes(24).toString('base64url');
}

function keptSecret(file: string): string {
  const kept = smallFiles.read('documents', file) ?? '';
  // Of a damaged file no cookie can be made, or one that is easily guessed.
  if (/^[\w-]{32}$/.test(kept)) return kept;
  const secret = newSecret();
  try {
    smallFiles.write('documents', file, secret);
  } catch (error) {
    console.error(`After the next start, open pages will need the new address: ${(error as Error).message}.`);
  }
  return secret;
}

function isSame(given: string, secret: string): boolean {
  return timingSafeEqual(sha256(given), sha256(secret));
}

function sha256(text: string): Buffer {
  return createHash('sha256').update(text).digest();
}
