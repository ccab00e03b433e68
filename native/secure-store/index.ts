/*
 * Hands each call to expo-secure-store under the same name, without options of its own.
 */
import { deleteItemAsync, getItemAsync, setItemAsync } from 'expo-secure-store';
import type { SecureStore } from './api';

export const secureStore: SecureStore = {
  read: getItemAsync,
  write: (name, secret) => setItemAsync(name, secret),
  delete: (name) => deleteItemAsync(name),
};
