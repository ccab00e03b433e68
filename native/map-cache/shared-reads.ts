import { type Entry, type Header, ResolvedValueCache, type Source } from 'pmtiles';

/** Tiles that lie together are found in the same directory: it is read once for them, and again where that failed. */
export class SharedReads extends ResolvedValueCache {
  private readonly underWay = new Map<number, Promise<Entry[]>>();
  private headerUnderWay: Promise<Header> | null = null;

  override getHeader(source: Source): Promise<Header> {
    this.headerUnderWay ??= super.getHeader(source).finally(() => {
      this.headerUnderWay = null;
    });
    return this.headerUnderWay;
  }

  override getDirectory(...wanted: Parameters<ResolvedValueCache['getDirectory']>): Promise<Entry[]> {
    const [source, offset, length, header] = wanted;
    const known = this.underWay.get(offset);
    if (known) return known;
    const directory = super.getDirectory(source, offset, length, header).finally(() => this.underWay.delete(offset));
    this.underWay.set(offset, directory);
    return directory;
  }
}
