/*
 * Runs InstallIdentity against a fake back-end that is started anew for each test. A Device holds
 * the secrets and settings in maps that outlast the identities made from it, so a further
 * install() plays a second engine or a later start of the same phone. What is checked is which
 * requests went out, what stayed in the maps and what was noted.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { SecureStore } from '../../native/secure-store/api';
import { FakeCloud } from '../../test/fake-cloud';
import { InstallIdentity } from './install-identity';

let cloud: FakeCloud;
let notes: string[];
beforeEach(async () => {
  cloud = new FakeCloud();
  await cloud.start();
  notes = [];
});
afterEach(() => cloud.stop());

const REGISTER = '/api/installs/register';

class Device {
  readonly secrets = new Map<string, string>();
  readonly settings = new Map<string, unknown>();
  /**
   * Only writing fails while this is set; reading and deleting go on.
   */
  isLocked = false;
  private readonly store: SecureStore = {
    read: async (name) => this.secrets.get(name) ?? null,
    write: async (name, secret) => {
      if (this.isLocked) throw new Error('the keyring is locked');
      this.secrets.set(name, secret);
    },
    delete: async (name) => void this.secrets.delete(name),
  };

  /** An engine of this device. */
  install(): InstallIdentity {
    const settings = {
      getJson: async <T>(key: string, fallback: T) => (this.settings.get(key) ?? fallback) as T,
      remove: async (key: string) => void this.settings.delete(key),
    };
    // The constructor cuts the trailing slashes, so the paths still join up.
    return new InstallIdentity(this.store, settings, `${cloud.url}//`, (text) => notes.push(text));
  }
}

test('two engines of one device register once, and the next start remembers who the install is', async () => {
  const device = new Device();
  const [one, other] = [device.install(), device.install()];
  expect(one.authHeaders()).toEqual({});
  const facts = { platform: 'android', testEnvironment: 'test-lab' };
  // Two calls on one engine share its running promise; the other engine finds the registration
  // that is kept per back-end address. Three answers thus come from one request.
  const registered = await Promise.all([one.ensure(facts), one.ensure(facts), other.ensure(facts)]);
  expect(registered.map((credentials) => credentials?.installId)).toEqual(Array(3).fill('install-1'));
  expect(cloud.installs.map((install) => install.facts)).toEqual([facts]);
  expect(notes).toEqual([
    "install: registered with the server as install-1, as a store's test device (test-lab)",
    'install: another engine in this runtime had registered as install-1, so this one uses that instead of registering again',
  ]);

  // This one has only the secure store to go by: load() sends no request.
  const later = device.install();
  await later.load();
  expect(later.authHeaders()).toEqual({ authorization: `Bearer ${cloud.installs[0]!.token}` });
});

test('credentials that lie among the settings move to the secure store', async () => {
  const device = new Device();
  device.settings.set('api.install', { installId: 'old', token: 'secret', since: 2024 });
  device.isLocked = true;
  // The write comes before the removal from the settings, so a locked keyring costs nothing: the
  // old entry is still there to be moved next time.
  await expect(device.install().load()).rejects.toThrow('locked');
  expect(device.settings.size).toBe(1);

  device.isLocked = false;
  const install = device.install();
  await install.load();
  expect(install.installId).toBe('old');
  // The extra field is gone, as only the id and the token are taken over.
  expect([device.settings.size, device.secrets.get('api.install')]).toEqual([
    0,
    '{"installId":"old","token":"secret"}',
  ]);
});

test('each new reason why an install has no credentials is logged once', async () => {
  const device = new Device();
  const install = device.install();
  // Four failures give three notes: the empty id and the array both count as an answer without
  // credentials, and a reason equal to the last one isn't repeated.
  for (const reply of [{ status: 503 }, { body: { installId: '', token: 'x' } }, { body: ['x'] }, 'break'] as const) {
    cloud.reply(REGISTER, reply);
    expect(await install.ensure({})).toBeNull();
  }
  cloud.reply(REGISTER, { body: { installId: 'late', token: 'secret' } });
  device.isLocked = true;
  // The back-end has issued credentials, but they can't be written, so the engine goes without.
  // The second call tries only the write again and adds no note.
  expect([await install.ensure({}), await install.ensure({}), install.registered]).toEqual([null, null, false]);
  device.isLocked = false;
  expect(await install.ensure({})).toEqual({ installId: 'late', token: 'secret' });
  // Four failures and one success: the calls after that reuse what was issued.
  expect(cloud.to(REGISTER)).toHaveLength(5);

  const failed = (reason: string) =>
    `install: could not register (${reason}); carrying on without, and asking again later`;
  expect(notes).toEqual([
    failed('the server answered 503'),
    failed('the answer was not credentials'),
    failed('no answer'),
    'install: registered with the server as late',
    'install: late could not be written down by this engine (the keyring is locked), so this engine goes without it; its next call tries again',
  ]);
});

test('an install that the back-end has forgotten registers anew, and only then', async () => {
  const device = new Device();
  const install = device.install();
  await install.ensure({});
  // Any answer makes verify() true, even a 500; only a 401 makes it forget the install.
  for (const [reply, answered] of [
    [{ status: 500 }, true],
    ['break', false],
  ] as const) {
    cloud.reply('/api/account', reply);
    expect([await install.verify(), install.installId]).toEqual([answered, 'install-1']);
  }

  cloud.reply('/api/account', { status: 401 });
  // Forgetting also clears the issued credentials that engines share; otherwise the next ensure()
  // would bring install-1 back.
  expect([await install.verify(), install.registered, device.secrets.size]).toEqual([true, false, 0]);
  expect(await install.ensure({})).toMatchObject({ installId: 'install-2' });
  expect(notes.join()).not.toContain('secret');
});
