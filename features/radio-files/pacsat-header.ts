/** What a file's header says. */
export interface PacsatFileInfo {
  readonly fileNumber: number;
  /** Of the whole file, header included. */
  readonly fileSize: number;
  /** Where the body begins. */
  readonly bodyOffset: number;
  /** Seconds since 1970, as all times here. */
  readonly createTime: number;
  readonly fileType: number;
  readonly bodyChecksum: number;
  readonly headerChecksum: number;
  readonly compressionType: number;
  /** The body is gzip data. */
  readonly gzip: boolean;
  /** Of the content, unpacked. */
  readonly originalSize: number;
  readonly source: string | null;
  readonly destination: string | null;
  readonly expireTime: number | null;
  /** Never empty. It comes from the air: not a name to write a file under as it stands. */
  readonly name: string;
  readonly description: string | null;
  readonly bodySha256: Uint8Array | null;
}
