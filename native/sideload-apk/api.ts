/**
 * What an Android build that was installed without a store needs to replace itself: one package, kept among the files that the
 * system may clear.
 */
export interface SideloadApk {
  /** The size of the package that is kept; null where there is none. */
  existingBytes(): number | null;
  /** Replaces the package that is kept. A total of 0 is one that nobody knows. */
  download(url: string, onProgress: (received: number, total: number) => void): Promise<void>;
  /** Its SHA-256 digest in hexadecimal digits. */
  hash(): Promise<string>;
  discard(): void;
  /** Opens Android's installer. Resolves when that closes without replacing the app, and never when it does. */
  install(): Promise<void>;
}
