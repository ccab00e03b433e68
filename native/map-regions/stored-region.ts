import type { RangeResponse, Source } from 'pmtiles';
import { usableName } from './region-file';

/** In the storage that a browser gives each site, and no other site can read. */
const REGIONS_DIRECTORY = 'basemaps';

/**
 * Nothing answers to the addresses of files in there: the page's map reads them by way of this key. The time stands for
 * the file's content, since maps remember what they have read under an address.
 */
const STORED_KEY = /^stored-region\/\d+\/([^/]+)$/;

export function storedRegionUrl(fileName: string, modifiedAt: number): string {
  return `pmtiles://stored-region/${Math.trunc(modifiedAt)}/${fileName}`;
}

/** Null where the browser has no such storage, or nothing in it. */
export async function regionsDirectory(
  options?: FileSystemGetDirectoryOptions,
): Promise<FileSystemDirectoryHandle | null> {
  const root = await navigator.storage?.getDirectory?.();
  if (!root) return null;
  try {
    return await root.getDirectoryHandle(REGIONS_DIRECTORY, options);
  } catch (error) {
    if (isNamed(error, 'NotFoundError')) return null;
    throw error;
  }
}

export function isNamed(error: unknown, name: string): boolean {
  return error instanceof Error && error.name === name;
}

/** Null for an address that leads elsewhere. */
export function storedRegionSource(key: string): StoredRegionSource | null {
  const [, fileName = ''] = STORED_KEY.exec(key) ?? [];
  return usableName(fileName) ? new StoredRegionSource(key, fileName) : null;
}

/** Reads a stored map file piece by piece. */
export class StoredRegionSource implements Source {
  private readonly key: string;
  private readonly fileName: string;
  private file: File | null = null;

  constructor(key: string, fileName: string) {
    this.key = key;
    this.fileName = fileName;
  }

  getKey(): string {
    return this.key;
  }

  async getBytes(offset: number, length: number): Promise<RangeResponse> {
    try {
      return await this.read(offset, length);
    } catch {
      // Browsers let go of files that a page has held for long.
      this.file = null;
      return this.read(offset, length);
    }
  }

  private async read(offset: number, length: number): Promise<RangeResponse> {
    this.file ??= await this.open();
    return { data: await this.file.slice(offset, offset + length).arrayBuffer() };
  }

  private async open(): Promise<File> {
    const directory = await regionsDirectory();
    if (!directory) throw new Error(`no stored region ${this.fileName}`);
    return (await directory.getFileHandle(this.fileName)).getFile();
  }
}
