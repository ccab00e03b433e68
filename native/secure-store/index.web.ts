/*
 * Keeps secrets in IndexedDB, encrypted with AES-GCM. One store holds a single key, the other each
 * secret's ciphertext with its nonce. write() makes the key when there is none yet, read() needs
 * both records, and delete() leaves the key for the other secrets. Each call opens the database
 * and closes it afterwards.
 */
import { answerOf } from '../database-answer';
import type { SecureStore } from './api';

const KEYS = 'keys';
const SECRETS = 'secrets';

interface Locked {
  readonly nonce: Uint8Array<ArrayBuffer>;
  readonly bytes: ArrayBuffer;
}

/**
 * Browsers have no store for secrets. They do keep keys that can be used and never read, so what lies in the page's
 * database is locked with one: a copy of the browser's files alone doesn't give it away.
 */
export const secureStore: SecureStore = {
  async read(name) {
    const { key, locked } = await inDatabase(async (database) => ({
      key: await answerOf<CryptoKey | undefined>(storeOf(database, KEYS, 'readonly').get(SECRETS)),
      locked: await answerOf<Locked | undefined>(storeOf(database, SECRETS, 'readonly').get(name)),
    }));
    // Either gap counts as nothing kept. A record that doesn't fit the key makes decrypt() reject
    // instead.
    if (!key || !locked) return null;
    const bytes = await crypto.subtle.decrypt({ name: 'AES-GCM', iv: locked.nonce }, key, locked.bytes);
    return new TextDecoder().decode(bytes);
  },

  async write(name, secret) {
    // Made before the transaction, even if it goes unused: an IndexedDB transaction ends once it
    // has no requests left, so waiting for a key between get() and put() would lose it.
    const fresh = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt']);
    await inDatabase(async (database) => {
      const keys = storeOf(database, KEYS, 'readwrite');
      const kept = await answerOf<CryptoKey | undefined>(keys.get(SECRETS));
      if (!kept) await answerOf(keys.put(fresh, SECRETS));
      // AES-GCM must not use a nonce twice under one key, so each write draws its own.
      const nonce = crypto.getRandomValues(new Uint8Array(12));
      const text = new TextEncoder().encode(secret);
      const bytes = await crypto.subtle.encrypt({ name: 'AES-GCM', iv: nonce }, kept ?? fresh, text);
      await answerOf(storeOf(database, SECRETS, 'readwrite').put({ nonce, bytes } satisfies Locked, name));
    });
  },

  async delete(name) {
    await inDatabase((database) => answerOf(storeOf(database, SECRETS, 'readwrite').delete(name)));
  },
};

async function inDatabase<T>(work: (database: IDBDatabase) => Promise<T>): Promise<T> {
  const opening = indexedDB.open('quilvane-secrets', 1);
  // Runs only where the browser has no such database yet; another store would need a higher
  // version.
  opening.onupgradeneeded = () => {
    for (const name of [KEYS, SECRETS]) opening.result.createObjectStore(name);
  };
  const database = await answerOf(opening);
  try {
    return await work(database);
  } finally {
    database.close();
  }
}

function storeOf(database: IDBDatabase, name: string, mode: IDBTransactionMode): IDBObjectStore {
  return database.transaction(name, mode).objectStore(name);
}
