/*
 * Keeps one APK in the cache folder and hands its address to the native module for hashing and
 * installing. The module is looked up once, on loading.
 */
import { requireOptionalNativeModule } from 'expo';
import { File, Paths } from 'expo-file-system';
import type { SideloadApk } from './api';

interface SideloadApkModule {
  hash(uri: string): Promise<string>;
  install(uri: string): Promise<void>;
}

const module = requireOptionalNativeModule<SideloadApkModule>('AprsSideloadApk');

/** Null where a store or somebody else keeps the app current. */
export const sideloadApk: SideloadApk | null = module && packageFor(module);

function packageFor(system: SideloadApkModule): SideloadApk {
  // The fixed name makes it one package: each method finds the same file, also after a restart.
  const kept = () => new File(Paths.cache, 'quilvane-update.apk');
  return {
    existingBytes() {
      const { exists, size } = kept();
      return exists ? size : null;
    },
    async download(url, onProgress) {
      // Being idempotent, the download overwrites an older package instead of failing on it.
      await File.downloadFileAsync(url, kept(), {
        idempotent: true,
        onProgress: ({ bytesWritten, totalBytes }) => onProgress(bytesWritten, totalBytes),
      });
    },
    hash: () => system.hash(kept().uri),
    discard() {
      // Deleting a missing file would throw.
      if (kept().exists) kept().delete();
    },
    install: () => system.install(kept().uri),
  };
}
