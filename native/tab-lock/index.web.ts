import type { TabLock } from './api';
import { PageTabLock } from './page-tab-lock';
import { endWhenPutAside } from './put-aside';

const lock = new PageTabLock({
  locks: navigator.locks,
  openChannel: () => new BroadcastChannel('quilvane.tabs'),
  reload: () => location.reload(),
});

const page: TabLock = {
  holdTabLock(onLost) {
    endWhenPutAside();
    return lock.hold(onLost);
  },
  whenTabLockHeld: (run) => lock.whenHeld(run),
  takeOver: () => lock.takeOver(),
  tabLockState: () => lock.state,
  onTabLockChange: (listener) => lock.onChange(listener),
  storageLost(error) {
    const text = error instanceof Error ? `${error.name} ${error.message}` : '';
    // Safari closes the files of a page that it has put aside for long, and Chromium empties them when the user clears the
    // site's data. On a full disk they stay as they are, and no reload helps.
    const lost =
      /InvalidState|SyncAccessHandle|no such table/i.test(text) && !/QuotaExceeded|Failed to write to file/.test(text);
    if (lost) lock.lose();
    return lost;
  },
  reloadPage: () => location.reload(),
  async askToKeepStorage() {
    // Some browsers decide by themselves, others ask the user.
    const name = 'persistent-storage' as PermissionName;
    const permission = await navigator.permissions.query({ name }).catch(() => null);
    if (permission?.state !== 'prompt') await keepStorage();
  },
  askToKeepStorageForRegions: () => void keepStorage(),
};

async function keepStorage(): Promise<void> {
  // A browser that refuses keeps the data all the same, until space runs short.
  await navigator.storage?.persist?.().catch(() => false);
}

export const {
  holdTabLock,
  whenTabLockHeld,
  takeOver,
  tabLockState,
  onTabLockChange,
  storageLost,
  reloadPage,
  askToKeepStorage,
  askToKeepStorageForRegions,
} = page;
