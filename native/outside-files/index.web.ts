import { isDesktop } from '../../foundation/desktop';
import type { OutsideFile, OutsideFiles, PickedFolder } from './api';
import { pickBrowserFile } from './pick-browser-file';

declare global {
  interface Window {
    /** Only some browsers let a page write into a folder. */
    showDirectoryPicker?(options: { mode: 'readwrite' }): Promise<FileSystemDirectoryHandle>;
  }
}

export const outsideFiles: OutsideFiles = {
  canShare: (fileName, { mimeType }) => shareable(new File([], fileName, { type: mimeType })),

  async writeForSharing(fileName, content) {
    return {
      uri: '',
      async share({ mimeType }, dialogTitle) {
        const file = new File([content], fileName, { type: mimeType });
        if (!shareable(file)) {
          download(file);
          return 'downloaded';
        }
        const shared = await unlessDismissed(navigator.share({ files: [file], title: dialogTitle }).then(() => true));
        return shared ? 'shared' : 'dismissed';
      },
      // A page that opened it itself would run whatever a stranger has put into it.
      async open({ mimeType }) {
        download(new File([content], fileName, { type: mimeType }));
        return true;
      },
      discard() {},
    };
  },

  savesToDownloads: () => folderPicker() === null,

  async pickFolder() {
    const pick = folderPicker();
    if (!pick) return DOWNLOADS;
    const folder = await unlessDismissed(pick());
    return (
      folder && {
        name: folder.name,
        downloads: false,
        create: async (fileName) => fileInFolder(await newFile(folder, fileName)),
      }
    );
  },

  async pickFile(mimeTypes) {
    const file = await pickBrowserFile(mimeTypes.includes('*/*') ? '' : mimeTypes.join(','));
    return (
      file && {
        name: file.name,
        mimeType: file.type || null,
        size: file.size,
        uri: null,
        text: () => file.text(),
        bytes: async () => new Uint8Array(await file.arrayBuffer()),
      }
    );
  },
};

/** Null where files go to the downloads. */
function folderPicker(): (() => Promise<FileSystemDirectoryHandle>) | null {
  if (!isDesktop() || !window.showDirectoryPicker) return null;
  return () => window.showDirectoryPicker!({ mode: 'readwrite' });
}

function shareable(file: File): boolean {
  return navigator.canShare?.({ files: [file] }) ?? false;
}

async function unlessDismissed<Value>(choice: Promise<Value>): Promise<Value | null> {
  try {
    return await choice;
  } catch (error) {
    if (error instanceof DOMException && error.name === 'AbortError') return null;
    throw error;
  }
}

/** Another file of that name stays as it is: the new one gets a number, as in a browser's downloads. */
async function newFile(folder: FileSystemDirectoryHandle, fileName: string): Promise<FileSystemFileHandle> {
  const [, stem = fileName, ending = ''] = /^(.+?)(\.[^.]*)?$/.exec(fileName) ?? [];
  let name = fileName;
  for (let number = 1; await isTaken(folder, name); number++) name = `${stem} (${number})${ending}`;
  return folder.getFileHandle(name, { create: true });
}

async function isTaken(folder: FileSystemDirectoryHandle, name: string): Promise<boolean> {
  try {
    await folder.getFileHandle(name);
    return true;
  } catch (error) {
    const kind = error instanceof DOMException ? error.name : '';
    if (kind === 'NotFoundError') return false;
    // A folder of that name takes it as well; anything else would be the same for every other name.
    if (kind === 'TypeMismatchError') return true;
    throw error;
  }
}

function fileInFolder(handle: FileSystemFileHandle): OutsideFile {
  return {
    name: handle.name,
    async open() {
      const stream = await handle.createWritable();
      return { write: (piece) => stream.write(piece), close: () => stream.close() };
    },
  };
}

/**
 * The browser decides where downloads go, and gets the file once it is complete. Until then its pieces are blobs: the
 * browser may move these to the disk, and a packet log of years would not fit into the page's memory.
 */
const DOWNLOADS: PickedFolder = {
  name: null,
  downloads: true,
  create: async (name, type) => ({
    name,
    async open() {
      const parts: Blob[] = [];
      return {
        write: async (piece) => {
          parts.push(new Blob([piece]));
        },
        close: async () => download(new File(parts, name, { type })),
      };
    },
  }),
};

function download(file: File): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = file.name;
  link.click();
  // The browser has begun to read it by then.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}
