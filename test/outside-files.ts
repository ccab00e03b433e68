import type { OutsideFiles } from '../native/outside-files/api';

/** Files outside the app, for tests of screens that write and read them: one folder, and one file that the operator picks. */
export const outside = {
  /** By name, as far as they were written. */
  files: new Map<string, string>(),
  /** Null when the operator backs out, as with the folder. */
  picked: null as string | null,
  hasFolder: true,
  /** The folder is that of a browser's downloads. */
  downloads: false,
};

export const outsideFiles: OutsideFiles = {
  canShare: () => false,
  writeForSharing: async () => {
    throw new Error('nothing is shared here');
  },
  savesToDownloads: () => false,
  pickFolder: async () => (outside.hasFolder ? { ...FOLDER, downloads: outside.downloads } : null),
  pickFile: async () => {
    const name = outside.picked;
    if (name === null) return null;
    const text = outside.files.get(name) ?? '';
    const bytes = new TextEncoder().encode(text);
    return { name, mimeType: null, size: bytes.length, uri: null, text: async () => text, bytes: async () => bytes };
  },
};

const FOLDER = {
  name: 'Radio',
  create: async (name: string) => ({
    name,
    async open() {
      outside.files.set(name, '');
      return {
        write: async (piece: string | Uint8Array) => {
          const text = typeof piece === 'string' ? piece : new TextDecoder().decode(piece);
          outside.files.set(name, outside.files.get(name) + text);
        },
        close: async () => {},
      };
    },
  }),
};
