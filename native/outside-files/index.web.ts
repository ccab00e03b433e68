import type { OutsideFiles, PickedFolder } from './api';
import { pickBrowserFile } from './pick-browser-file';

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
        try {
          await navigator.share({ files: [file], title: dialogTitle });
          return 'shared';
        } catch (error) {
          const reason = error instanceof DOMException && error.name;
          if (reason === 'AbortError') return 'dismissed';
          // Browsers refuse some kinds of files only now, and whatever took long to make after the press.
          if (reason !== 'NotAllowedError') throw error;
          download(file);
          return 'downloaded';
        }
      },
      // A page that opened it itself would run whatever a stranger has put into it.
      async open({ mimeType }) {
        download(new File([content], fileName, { type: mimeType }));
        return true;
      },
      discard() {},
    };
  },

  savesToDownloads: () => true,

  // A page that asks for a folder itself is refused the usual ones, such as Documents.
  pickFolder: async () => DOWNLOADS,

  async pickFile(mimeTypes) {
    const file = await pickBrowserFile(mimeTypes.includes('*/*') ? '' : mimeTypes.join(','));
    return (
      file && {
        name: file.name,
        mimeType: file.type || null,
        size: file.size,
        uri: null,
        text: (mostBytes) => file.slice(0, mostBytes).text(),
        bytes: async () => new Uint8Array(await file.arrayBuffer()),
      }
    );
  },
};

function shareable(file: File): boolean {
  return navigator.canShare?.({ files: [file] }) ?? false;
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
