import type { AuthHeaders, InstallFacts } from '../../engine/features/cloud';
import { asError } from '../../foundation/as-error';
import { isRecord, parseJson } from '../../foundation/json';
import type { BackEndAnswer } from '../../foundation/remote/back-end';
import { filledText } from '../../foundation/state/stored-values';
import type { SecureStore } from '../../native/secure-store/api';
import type { SettingsStore } from '../../storage';
import { askAsInstall, type InstallCalls } from './install-request';

/** What the back-end knows this install by. The id may be told; whoever has the token can act as the install. */
export interface InstallCredentials {
  readonly installId: string;
  readonly token: string;
}

/** In the secure store. Earlier versions had them among the settings, for everybody to read who had the database. */
const INSTALL_KEY = 'api.install';
const UNKNOWN_INSTALL = 401;

/** Of one back-end. A phone can run a second engine without a window, and both are the same install. */
interface Registration {
  pending: Promise<InstallCredentials | null> | null;
  issued: InstallCredentials | null;
  /** The last one that was logged: one that goes on is worth no further line. */
  failure: string | null;
}

const registrations = new Map<string, Registration>();

export class InstallIdentity {
  private readonly secrets: SecureStore;
  private readonly settings: Pick<SettingsStore, 'getJson' | 'remove'>;
  private readonly calls: InstallCalls;
  private readonly note: (text: string) => void;
  private credentials: InstallCredentials | null = null;
  private loading: Promise<void> | null = null;
  private registering: Promise<InstallCredentials | null> | null = null;
  private unwritten = false;

  constructor(
    secrets: SecureStore,
    settings: Pick<SettingsStore, 'getJson' | 'remove'>,
    base: string,
    note: (text: string) => void = () => {},
  ) {
    this.secrets = secrets;
    this.settings = settings;
    this.calls = { baseUrl: base.replace(/\/+$/, ''), auth: async () => this.authHeaders() };
    this.note = note;
  }

  get installId(): string | null {
    return this.credentials?.installId ?? null;
  }

  get registered(): boolean {
    return this.credentials !== null;
  }

  authHeaders(): AuthHeaders {
    return this.credentials ? { authorization: `Bearer ${this.credentials.token}` } : {};
  }

  /** Fails when the store can't be read; the next call then tries again. */
  load(): Promise<void> {
    this.loading ??= this.read().catch((error: unknown) => {
      this.loading = null;
      throw error;
    });
    return this.loading;
  }

  /** The credentials, which it asks the back-end for when there are none; null when that failed. */
  async ensure(facts: InstallFacts): Promise<InstallCredentials | null> {
    if (this.credentials) return this.credentials;
    this.registering ??= this.register(facts).finally(() => {
      this.registering = null;
    });
    return this.registering;
  }

  /** Asks whether the back-end still knows this install, and forgets the credentials if not. False without an answer. */
  async verify(): Promise<boolean> {
    const checked = this.credentials;
    if (!checked) return true;
    const answer = await askAsInstall(this.calls, '/api/account');
    if (answer?.status === UNKNOWN_INSTALL && this.credentials === checked) {
      this.note(
        `install: the server no longer knows ${checked.installId}, so it is forgotten and the next call registers again`,
      );
      // What can't be deleted is refused again at the next start.
      await this.forget().catch(() => undefined);
    }
    return answer !== null;
  }

  async forget(): Promise<void> {
    const { credentials } = this;
    this.credentials = null;
    const registration = registrationFor(this.calls.baseUrl);
    if (credentials && registration.issued?.token === credentials.token) registration.issued = null;
    await this.secrets.delete(INSTALL_KEY);
  }

  private async read(): Promise<void> {
    this.credentials = asCredentials(parseJson((await this.secrets.read(INSTALL_KEY)) ?? ''));
    if (!this.credentials) {
      const moved = asCredentials(await this.settings.getJson<unknown>(INSTALL_KEY, null));
      if (moved) await this.secrets.write(INSTALL_KEY, JSON.stringify(moved));
      this.credentials = moved;
    }
    await this.settings.remove(INSTALL_KEY);
  }

  private async register(facts: InstallFacts): Promise<InstallCredentials | null> {
    try {
      await this.load();
    } catch {
      return null;
    }
    if (this.credentials) return this.credentials;

    const registration = registrationFor(this.calls.baseUrl);
    const isFirst = !registration.issued && !registration.pending;
    if (isFirst) {
      registration.pending = this.request(registration, facts).finally(() => {
        registration.pending = null;
      });
    }
    const issued = registration.issued ?? (await registration.pending);
    if (!issued || !(await this.write(issued))) return null;
    this.credentials = issued;
    if (!isFirst && !this.unwritten) {
      this.note(
        `install: another engine in this runtime had registered as ${issued.installId}, so this one uses that instead of registering again`,
      );
    }
    return issued;
  }

  private async request(registration: Registration, facts: InstallFacts): Promise<InstallCredentials | null> {
    const answer = await askAsInstall(this.calls, '/api/installs/register', { json: facts });
    const issued = answer?.ok ? asCredentials(answer.body) : null;
    if (!issued) {
      const failure = failureOf(answer);
      if (failure !== registration.failure) {
        this.note(`install: could not register (${failure}); carrying on without, and asking again later`);
      }
      registration.failure = failure;
      return null;
    }
    registration.issued = issued;
    registration.failure = null;
    const { testEnvironment } = facts;
    const asTest = testEnvironment === undefined ? '' : `, as a store's test device (${testEnvironment})`;
    this.note(`install: registered with the server as ${issued.installId}${asTest}`);
    return issued;
  }

  /** An install that couldn't remember who it is would be a new one at every start. */
  private async write(issued: InstallCredentials): Promise<boolean> {
    try {
      await this.secrets.write(INSTALL_KEY, JSON.stringify(issued));
      return true;
    } catch (error) {
      if (!this.unwritten) {
        this.note(
          `install: ${issued.installId} could not be written down by this engine (${asError(error).message}), so this engine goes without it; its next call tries again`,
        );
      }
      this.unwritten = true;
      return false;
    }
  }
}

function registrationFor(base: string): Registration {
  const known = registrations.get(base);
  if (known) return known;
  const registration: Registration = { pending: null, issued: null, failure: null };
  registrations.set(base, registration);
  return registration;
}

function failureOf(answer: BackEndAnswer | null): string {
  if (!answer) return 'no answer';
  return answer.ok ? 'the answer was not credentials' : `the server answered ${answer.status}`;
}

function asCredentials(value: unknown): InstallCredentials | null {
  if (!isRecord(value)) return null;
  const installId = filledText(value.installId);
  const token = filledText(value.token);
  return installId && token ? { installId, token } : null;
}
