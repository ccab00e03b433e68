import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import { smallFiles } from '../native/files';
import { accountOf, tellsAccounts } from './account-of';

const YEAR_S = 365 * 24 * 60 * 60;
/** A browser that has to start first takes its time on a small computer. */
const INVITATION_MS = 120_000;

/**
 * Who may talk to the host. It lends out a station that can transmit, so being on the same machine is not enough: any
 * page in the browser and any account of the machine can reach a loopback port.
 *
 * The address that the host prints holds a token of this start. Opening it gives the browser a cookie with the key of
 * this data directory, which stays the same, so that windows come back by themselves after the host was started again.
 */
export class Access {
  private readonly startToken = newSecret();
  private readonly tokensForOnce = new Set<string>();
  private invitedUntil = 0;
  private readonly windowKey = keptSecret('window-key');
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
      this.invitedUntil = Date.now() + INVITATION_MS;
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
    // A foreign name that was pointed at 127.0.0.1 makes a foreign page look like ours to the browser, but not here.
    if (headers.host !== `127.0.0.1:${this.port}` && headers.host !== `localhost:${this.port}`)
      return `This station does not answer to the name "${headers.host ?? ''}".`;
    if (headers.origin !== undefined && headers.origin !== `http://${headers.host}`)
      return `This station does not answer pages of ${headers.origin}.`;
    return null;
  }

  hasKey({ headers }: IncomingMessage): boolean {
    const cookies = (headers.cookie ?? '').split(';').map((cookie) => cookie.trim());
    return cookies.some((cookie) => isSame(cookie, `${this.cookieName}=${this.windowKey}`));
  }

  bringsToken({ url }: IncomingMessage): boolean {
    const [, token = ''] = /^\/\?start=([\w-]+)$/.exec(url ?? '') ?? [];
    return isSame(token, this.startToken) || this.tokensForOnce.delete(token);
  }

  /** Takes up the invitation. Only a page that no other page has led to may do so. */
  isInvited({ method, url, headers, socket }: IncomingMessage): boolean {
    const isOpened = method === 'GET' && url === '/' && (headers['sec-fetch-site'] ?? 'none') === 'none';
    if (!isOpened || Date.now() > this.invitedUntil || accountOf(socket) !== process.getuid?.()) return false;
    this.invitedUntil = 0;
    return true;
  }

  /** The cookie in return for the token. */
  get cookie(): string {
    return `${this.cookieName}=${this.windowKey}; Path=/; Max-Age=${YEAR_S}; HttpOnly; SameSite=Strict`;
  }

  // Browsers keep one set of cookies for all ports of a machine: two stations need two names.
  private get cookieName(): string {
    return `quilvane-${this.port}`;
  }
}

function newSecret(): string {
  return randomBytes(24).toString('base64url');
}

function keptSecret(file: string): string {
  const kept = smallFiles.read('documents', file) ?? '';
  // Of a damaged file no cookie can be made, or one that is easily guessed.
  if (/^[\w-]{32}$/.test(kept)) return kept;
  const secret = newSecret();
  smallFiles.write('documents', file, secret);
  return secret;
}

function isSame(given: string, secret: string): boolean {
  return timingSafeEqual(sha256(given), sha256(secret));
}

function sha256(text: string): Buffer {
  return createHash('sha256').update(text).digest();
}
