/*
 * Answers the account calls of the fake cloud from memory. The constructor registers the handlers
 * by path, and a sign-in adds two more for the device concerned. An install belongs to a person
 * when its `account` is that person's record server, so signing in and out means setting and
 * clearing that one field. A mail or a password leads through `firstStep`, with a challenge in
 * between if two-step is on, to `enter`; `confirmed` then tells `guarded` whether a change to the
 * account may go ahead.
 */
import { isRecord } from '../foundation/json';
import type { CloudInstall, FakeCloud } from './fake-cloud';
import { RecordServer } from './record-server';

/** What every authenticator app of these accounts shows. */
export const TOTP_CODE = '123456';

export interface AccountMail {
  readonly to: string;
  readonly code: string;
  readonly token: string;
  /** What its link should open. */
  readonly link: unknown;
}

interface Person {
  readonly email: string;
  password: string | null;
  isConfirmed: boolean;
  twoFactor: boolean;
  recoveryCodes: readonly string[];
  readonly records: RecordServer;
  readonly createdAt: string;
}

type Answer = Readonly<Record<string, unknown>>;
type Call = (install: CloudInstall, body: Answer) => Answer;

const NO_SECRET = 'JBSWY3DPEHPK3PXP';

/** The accounts of a back-end: who has one, who is signed in, and the e-mails that went out. */
export class FakeAccounts {
  readonly mails: AccountMail[] = [];
  /** The picture of the two-step set-up. */
  qrSvg = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 3 3"><path d="M0 0h1v1H0zM2 1h1v2H2z"/></svg>';
  private readonly people: Person[] = [];
  private readonly names = new Map<string, string>();
  /** Installs that confirmed lately who uses them. */
  private readonly confirmed = new Set<string>();
  private readonly challenges = new Map<string, Person>();
  private readonly cloud: FakeCloud;

  constructor(cloud: FakeCloud) {
    this.cloud = cloud;
    cloud.forInstalls('/api/account/', (install) => this.stateOf(install));
    const calls: Readonly<Record<string, Call>> = {
      signup: (_, { email, password, link }) => this.signUp(String(email), String(password), link),
      link: (_, { email, link }) => this.send(this.personAt(String(email)), link),
      'link/verify': (install, body) => this.verify(install, body),
      signin: (install, body) => this.signIn(install, body),
      'signin/totp': (install, { challenge, code }) => this.secondStep(install, String(challenge), code),
      signout: (install, { everywhere }) => this.signOut(install, everywhere === true),
      reauth: (install, body) => this.confirm(install, body),
      password: (install, body) => this.setPassword(install, body),
      '2fa/setup': (install) =>
        this.guarded(install, () => ({
          secret: NO_SECRET,
          otpauthUri: `otpauth://totp/Station?secret=${NO_SECRET}`,
          qrSvg: this.qrSvg,
        })),
      '2fa/enable': (install, { code }) => this.coded(install, code, (person) => newCodes(person)),
      '2fa/disable': (install, { code }) =>
        this.coded(install, code, (person) => {
          person.twoFactor = false;
          return {};
        }),
      '2fa/recovery-codes': (install, { code }) => this.coded(install, code, (person) => newCodes(person)),
      delete: (install, { code }) => this.delete(install, code),
    };
    // Turns a key into its path, `link/verify` into `/api/account/link/verify`, and a body that
    // isn't a record into an empty one, so the handlers can take fields from it without a check.
    for (const [path, call] of Object.entries(calls)) {
      cloud.forInstalls(`/api/account/${path}`, (install, { body }) => call(install, asRecord(body)));
    }
  }

  /** Ages every sign-in: the next change to what protects an account asks who is there. */
  forgetWhoIsThere(): void {
    // The installs stay signed in, as their `account` isn't touched; `guarded` answers
    // `reauth-required` until they confirm again.
    this.confirmed.clear();
  }

  private stateOf(install: CloudInstall): Answer {
    const person = this.personOf(install);
    if (!person) return { signedIn: false };
    const devices = this.cloud.installs.filter(({ account }) => account === person.records);
    return {
      signedIn: true,
      account: shown(person),
      recentAuth: this.confirmed.has(install.id),
      devices: devices.map((device) => this.deviceOf(device, install)),
    };
  }

  private deviceOf({ id, facts }: CloudInstall, asking: CloudInstall): Answer {
    const { platform, appVersion } = asRecord(facts);
    return { id, name: this.names.get(id) ?? null, platform, appVersion, current: id === asking.id };
  }

  private signUp(email: string, password: string, link: unknown): Answer {
    const person = this.personAt(email);
    // An earlier password stays: signing up again for a known address sends another mail but can't
    // replace it.
    person.password ??= password;
    return this.send(person, link);
  }

  private send({ email }: Person, link: unknown): Answer {
    // With no mail waiting the number is 1, which gives the code 000001 and the token token-1.
    const number = this.mails.length + 1;
    this.mails.push({ to: email, code: String(number).padStart(6, '0'), token: `token-${number}`, link });
    return { status: 'sent' };
  }

  private verify(install: CloudInstall, { token, email, code }: Answer): Answer {
    // A token is enough by itself; a typed code counts only together with its address.
    const mail = this.mails.find((sent) => (token ? sent.token === token : sent.to === email && sent.code === code));
    if (!mail) return { status: 'invalid' };
    // Used up: the same token or code sent again no longer finds this mail.
    this.mails.splice(this.mails.indexOf(mail), 1);
    const person = this.personAt(mail.to);
    person.isConfirmed = true;
    return this.firstStep(install, person);
  }

  private signIn(install: CloudInstall, { email, password }: Answer): Answer {
    const person = this.people.find((known) => known.email === email);
    if (!person || person.password !== password) return { status: 'invalid' };
    if (person.isConfirmed) return this.firstStep(install, person);
    // The right password for an unconfirmed address doesn't sign in yet; it sends a fresh mail,
    // and `verify` completes the sign-in.
    this.send(person, 'code');
    return { status: 'unverified' };
  }

  private firstStep(install: CloudInstall, person: Person): Answer {
    if (!person.twoFactor) return this.enter(install, person);
    // Challenges are kept, so the size grows with each one and the names don't repeat. A wrong
    // code in `secondStep` can be followed by another try with the same challenge.
    const challenge = `challenge-${this.challenges.size + 1}`;
    this.challenges.set(challenge, person);
    return { status: 'totp-required', challenge };
  }

  private secondStep(install: CloudInstall, challenge: string, code: unknown): Answer {
    const person = this.challenges.get(challenge);
    if (!person) return { status: 'expired' };
    return isRight(person, code) ? this.enter(install, person) : { status: 'invalid' };
  }

  private enter(install: CloudInstall, person: Person): Answer {
    install.account = person.records;
    this.confirmed.add(install.id);
    const device = `/api/account/devices/${install.id}`;
    // The path names the device to change, while `asking` is the install that calls. One device
    // can thus rename another, and `current` in the answer is judged from the caller's side.
    this.cloud.forInstalls(`${device}/name`, (asking, { body }) => {
      this.names.set(install.id, String(asRecord(body).name ?? ''));
      return { status: 'ok', device: this.deviceOf(install, asking) };
    });
    this.cloud.forInstalls(`${device}/remove`, (asking) => {
      if (asking.id === install.id) return { status: 'this-device' };
      install.account = null;
      return { status: 'ok' };
    });
    return { status: 'signed-in', account: shown(person) };
  }

  private signOut(install: CloudInstall, everywhere: boolean): Answer {
    // Read before the loop, which clears `install.account` on the way; compared with the cleared
    // field, the person's devices that come later would stay signed in.
    const { account } = install;
    for (const device of this.cloud.installs) {
      if (device === install || (everywhere && device.account === account)) device.account = null;
    }
    return { status: 'signed-out' };
  }

  private confirm(install: CloudInstall, { password, code }: Answer): Answer {
    const person = this.personOf(install);
    if (person?.password !== password) return { status: 'invalid' };
    // The password is checked first. With two-step on, a missing code is answered by
    // `totp-required`, so that the client can ask for it, and a wrong one by `invalid`.
    if (person?.twoFactor && code === undefined) return { status: 'totp-required' };
    if (person?.twoFactor && !isRight(person, code)) return { status: 'invalid' };
    this.confirmed.add(install.id);
    return { status: 'ok' };
  }

  private setPassword(install: CloudInstall, { password, current }: Answer): Answer {
    const person = this.personOf(install);
    if (current !== undefined && person?.password !== current) return { status: 'invalid' };
    // The right current password counts as a fresh confirmation and lets `guarded` pass. Without
    // `current`, the install must have confirmed before, as it has just after signing in by link,
    // which is how an account without a password gets one.
    if (current !== undefined) this.confirmed.add(install.id);
    return this.guarded(install, (changed) => {
      changed.password = String(password);
      return {};
    });
  }

  private delete(install: CloudInstall, code: unknown): Answer {
    const person = this.personOf(install);
    if (person?.twoFactor && !isRight(person, code)) return { status: 'invalid' };
    // `guarded` has looked up the person before this runs, so signing out the install doesn't hide
    // who is to be deleted.
    const answer = this.guarded(install, (deleted) => {
      this.signOut(install, true);
      this.people.splice(this.people.indexOf(deleted), 1);
      return {};
    });
    return answer.status === 'ok' ? { status: 'deleted' } : answer;
  }

  private coded(install: CloudInstall, code: unknown, change: (person: Person) => Answer): Answer {
    return this.guarded(install, (person) => (isRight(person, code) ? change(person) : { status: 'invalid' }));
  }

  private guarded(install: CloudInstall, change: (person: Person) => Answer): Answer {
    const person = this.personOf(install);
    if (!person || !this.confirmed.has(install.id)) return { status: 'reauth-required' };
    // The status from `change` comes last and wins: an empty answer leaves `ok`, while the
    // `invalid` from `coded` replaces it.
    return { status: 'ok', ...change(person) };
  }

  private personOf({ account }: CloudInstall): Person | undefined {
    // Compared by identity, not by id. A signed-out install has null here, which matches nobody.
    return this.people.find(({ records }) => records === account);
  }

  /** Makes the account with its first e-mail. */
  private personAt(email: string): Person {
    const known = this.people.find((person) => person.email === email);
    if (known) return known;
    const records = new RecordServer();
    records.account = `account-${email}`;
    const createdAt = new Date(this.cloud.now()).toISOString();
    const person = {
      email,
      password: null,
      isConfirmed: false,
      twoFactor: false,
      recoveryCodes: [],
      records,
      createdAt,
    };
    this.people.push(person);
    return person;
  }
}

function shown({ email, password, twoFactor, createdAt, records }: Person): Answer {
  return { id: records.account, email, hasPassword: password !== null, twoFactor, createdAt };
}

function isRight({ recoveryCodes }: Person, code: unknown): boolean {
  // The comparison is strict, so a code sent as a number doesn't match. A recovery code isn't
  // struck off when it is used.
  return code === TOTP_CODE || recoveryCodes.some((known) => known === code);
}

function newCodes(person: Person): Answer {
  // Runs for enabling and for renewing codes alike. The eight codes go from 0abcd-efgh0 to
  // 7abcd-efgh7 and are the same for every person and each time.
  person.twoFactor = true;
  person.recoveryCodes = Array.from({ length: 8 }, (_, n) => `${n}abcd-efgh${n}`);
  return { recoveryCodes: person.recoveryCodes };
}

function asRecord(value: unknown): Answer {
  return isRecord(value) ? value : {};
}
