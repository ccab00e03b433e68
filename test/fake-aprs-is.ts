import type { Socket } from 'node:net';
import { FakeTcpServer } from './fake-tcp-server';

export interface AprsIsLogin {
  readonly name: string;
  readonly passcode: number;
  readonly software: string;
  readonly filter: string;
  readonly verified: boolean;
}

/**
 * An APRS-IS server. It checks passcodes, answers logins, drops a client when another one logs in under the same name,
 * and passes the packets of verified clients on to the others as the real ones do. It knows no filters: every client
 * hears everything, and the filters stand in `logins` and `comments`.
 */
export class FakeAprsIs extends FakeTcpServer {
  readonly name = 'T2FAKE';
  /** Every login so far, the latest one last. */
  readonly logins: AprsIsLogin[] = [];
  /** The packets that verified clients sent, as they wrote them. */
  readonly packets: string[] = [];
  /** The packets of clients that may only listen. */
  readonly discarded: string[] = [];
  /** Lines that begin with "#": filters and keepalives. */
  readonly comments: string[] = [];
  /** Takes connections and says nothing at all. */
  silent = false;
  /** Refuses every login with this line, like "# Login by user not allowed". */
  refusal: string | null = null;

  private readonly loggedIn = new Map<Socket, AprsIsLogin>();

  /** Sends a packet, or any other line, to every client that has logged in. One character per byte. */
  say(line: string): void {
    for (const socket of this.loggedIn.keys()) this.write(socket, line);
  }

  protected welcome(socket: Socket): void {
    if (this.silent) return;
    this.write(socket, '# quiet-is 1.0');
    let pending = '';
    socket.on('data', (data) => {
      const lines = (pending + data.toString('latin1')).split('\r\n');
      pending = lines.pop() ?? '';
      for (const line of lines) this.take(socket, line);
    });
    socket.on('close', () => this.loggedIn.delete(socket));
  }

  private take(socket: Socket, line: string): void {
    const login = this.loggedIn.get(socket);
    if (line.startsWith('#')) this.comments.push(line);
    else if (login === undefined) this.logIn(socket, line);
    else if (login.verified) this.passOn(socket, line);
    else this.discarded.push(line);
  }

  private logIn(socket: Socket, line: string): void {
    const words = /^user (\S+) pass (-?[0-9]+) vers (\S+ \S+)(?: filter (.*))?$/.exec(line);
    if (words === null) {
      this.write(socket, '# Invalid login');
      return;
    }
    const [, name = '', passcode = '', software = '', filter = ''] = words;
    if (this.refusal !== null) {
      this.write(socket, this.refusal);
      return;
    }
    const login = {
      name,
      passcode: Number(passcode),
      software,
      filter,
      verified: Number(passcode) === passcodeOf(name),
    };
    this.logins.push(login);
    for (const [other, { name: taken }] of this.loggedIn) if (login.verified && taken === name) other.destroy();
    this.loggedIn.set(socket, login);
    this.write(socket, `# logresp ${name} ${login.verified ? 'verified' : 'unverified'}, server ${this.name}`);
  }

  private passOn(from: Socket, line: string): void {
    this.packets.push(line);
    // A packet that came off the air names its gate already; one of the client's own gets the server's mark.
    const marked = /,qA[A-Z],/.test(line) ? line : line.replace(':', `,qAC,${this.name}:`);
    for (const socket of this.loggedIn.keys()) if (socket !== from) this.write(socket, marked);
  }

  private write(socket: Socket, line: string): void {
    socket.write(`${line}\r\n`, 'latin1');
  }
}

/** The published hash, by pairs of letters. */
function passcodeOf(name: string): number {
  const call = Buffer.from((name.split('-')[0] ?? '').toUpperCase());
  let code = 0x73e2;
  for (let i = 0; i < call.length; i += 2) code ^= ((call[i] ?? 0) << 8) | (call[i + 1] ?? 0);
  return code & 0x7fff;
}
