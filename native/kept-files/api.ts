/**
 * Files of bytes that the station keeps for good, such as pictures. Screens show one by its address. A path is relative,
 * with "/" between names; one that would lead out of the app's own folder is refused by an exception.
 */
export interface KeptFiles {
  /** What a screen takes as the source of a picture. Null where there is no such file, and before `open` on a page. */
  address(path: string): string | null;
  /** The same, also for what an earlier page kept. */
  open(path: string): Promise<string | null>;
  /** Null where there is no such file. */
  read(path: string): Promise<Uint8Array | null>;
  /** What lies at an address, also in a window whose station keeps the file; null when it has gone. */
  fetch(address: string): Promise<Uint8Array<ArrayBuffer> | null>;
  /** Replaces the file whole: a crash in the middle leaves the old bytes or the new ones. One write at a time for each file. */
  write(path: string, bytes: Uint8Array): Promise<void>;
  /**
   * Fetches a file and answers its address. Until it is whole, its bytes lie beside it with ".part" after its name. A
   * refusal's text holds the status of the answer.
   */
  download(url: string, headers: Readonly<Record<string, string>>, path: string): Promise<string>;
  delete(path: string): Promise<void>;
  /** The names directly inside a folder, those of unfinished files among them; none where it doesn't exist. */
  list(folder: string): Promise<readonly string[]>;
}
