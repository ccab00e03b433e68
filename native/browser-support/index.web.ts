import { isDesktop } from '../../foundation/desktop';
import type { BrowserCheck, BrowserSupport } from './api';

const page: BrowserCheck = {
  async checkBrowser() {
    // The desktop host keeps the data itself.
    if (isDesktop()) return { state: 'fine' };
    if (!isSecureContext) return { state: 'insecure' };
    const storage = navigator.storage as Partial<StorageManager> | undefined;
    if (!storage?.getDirectory) return { state: 'too-old', missing: 'private-files' };
    try {
      await storage.getDirectory();
    } catch {
      return { state: 'refused' };
    }
    return (await workersOpenFiles()) ? { state: 'fine' } : { state: 'too-old', missing: 'file-access' };
  },
  onAppleMobile() {
    const { userAgent, maxTouchPoints } = navigator;
    // An iPad says that it is a Mac, but no Mac has a touch screen.
    return /iPhone|iPad|iPod/.test(userAgent) || (userAgent.includes('Macintosh') && maxTouchPoints > 1);
  },
};

export const { checkBrowser, onAppleMobile } = page;

/** Only workers may open files for reading and writing at once, so only a worker can tell whether this browser has it. */
function workersOpenFiles(): Promise<boolean> {
  const question = 'postMessage("createSyncAccessHandle" in (self.FileSystemFileHandle?.prototype ?? {}))';
  const script = URL.createObjectURL(new Blob([question], { type: 'text/javascript' }));
  return new Promise<BrowserSupport['state'] | boolean>((answer) => {
    const worker = new Worker(script);
    worker.onmessage = ({ data }) => {
      worker.terminate();
      answer(data);
    };
    // A page that may not start this worker still has its database's own one.
    worker.onerror = () => answer(true);
  })
    .then(Boolean)
    .finally(() => URL.revokeObjectURL(script));
}
