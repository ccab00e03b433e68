import { smallFiles } from '../files/index.node';
import type { SecureStore } from './api';

/** Small files are for the station's owner alone, on every system and whether or not it has a keyring. */
export const secureStore: SecureStore = {
  read: async (name) => smallFiles.read('documents', locate(name)),
  write: async (name, secret) => smallFiles.write('documents', locate(name), secret),
  delete: async (name) => smallFiles.delete('documents', locate(name)),
};

function locate(name: string): string {
  return `secrets/${name}`;
}
