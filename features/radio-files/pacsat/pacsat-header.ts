/*
 * Builds and reads the header that precedes a file's body: two magic bytes, then items of id,
 * length and data, closed by an empty item with id 0. `buildPacsatFile` lays out the items, then
 * fills in the sizes and the checksum that depend on the finished list. `parsePacsatHeader` turns
 * the bytes back into a `PacsatFileInfo`, with defaults for most of what is missing, and tells a
 * header that is still incomplete from one that is unusable. `verifyPacsatFile` needs that info
 * and the whole file, since parsing checks neither sums nor digest.
 */
import { latin1ToBytes, utf8Encode } from '../../../core';
import { TURNS_TEXT } from '../../../foundation/plain-file-name';
import { asciiBytes, asciiText, concatBytes, readU16, readU32, writeU16, writeU32 } from './byte-fields';
import { sha256 } from './sha256';

/** What a file's header says. */
export interface PacsatFileInfo {
  /**
   * 0 when the header has none.
   */
  readonly fileNumber: number;
  /** Of the whole file, header included. */
  readonly fileSize: number;
  /** Where the body begins. */
  readonly bodyOffset: number;
  /** Seconds since 1970, as all times here. */
  readonly createTime: number;
  /**
   * A header without one counts as `FILE_TYPE_ESCAPE`, so its description is asked.
   */
  readonly fileType: number;
  /**
   * The sum of the body's bytes modulo 65,536, taken of the body as carried, thus still packed if
   * it is gzip.
   */
  readonly bodyChecksum: number;
  /**
   * The same kind of sum over the header, with its own two bytes counted as 0.
   */
  readonly headerChecksum: number;
  readonly compressionType: number;
  /** The body is gzip data. */
  readonly gzip: boolean;
  /** Of the content, unpacked. */
  readonly originalSize: number;
  /**
   * Null when the item is missing; white space at the end is taken off, as for the other texts.
   */
  readonly source: string | null;
  readonly destination: string | null;
  readonly expireTime: number | null;
  /** Never empty. It comes from the air: not a name to write a file under as it stands. */
  readonly name: string;
  /**
   * In files built here it holds the MIME type, and is left out for plain text.
   */
  readonly description: string | null;
  /**
   * Null when the item is missing or isn't 32 bytes long; then only the two sums vouch for the
   * file.
   */
  readonly bodySha256: Uint8Array | null;
}

export interface PacsatFileSpec {
  /** The content as it goes on the air. */
  readonly body: Uint8Array;
  /**
   * Any text will do: `buildPacsatFile` derives the short and the ASCII forms from it.
   */
  readonly name: string;
  readonly mimeType: string;
  readonly source: string;
  /** `DESTINATION_ALL` or a callsign. */
  readonly destination: string;
  readonly fileNumber: number;
  /** Seconds since 1970. */
  readonly now: number;
  /** For a body that is gzip data: the size of the content before compression. */
  readonly gzipOf?: number;
}

/**
 * A receiver goes on collecting after an `incomplete` error and can drop the header after any
 * other.
 */
type ParsedPacsatHeader =
  | { readonly ok: true; readonly info: PacsatFileInfo }
  /** `incomplete`: more bytes could still make it whole. */
  | { readonly ok: false; readonly incomplete: boolean; readonly error: string };

const PFH_MAGIC_0 = 0xaa;
const PFH_MAGIC_1 = 0x55;

/** The ids of a header's items. Those from 0x8000 on are this station's own. */
export const PfhItem = {
  End: 0x0000,
  FileNumber: 0x0001,
  FileName: 0x0002,
  FileExt: 0x0003,
  FileSize: 0x0004,
  CreateTime: 0x0005,
  LastModifiedTime: 0x0006,
  SeuFlag: 0x0007,
  FileType: 0x0008,
  BodyChecksum: 0x0009,
  HeaderChecksum: 0x000a,
  BodyOffset: 0x000b,
  Source: 0x0010,
  Ax25Uploader: 0x0011,
  UploadTime: 0x0012,
  DownloadCount: 0x0013,
  Destination: 0x0014,
  Ax25Downloader: 0x0015,
  DownloadTime: 0x0016,
  ExpireTime: 0x0017,
  Priority: 0x0018,
  CompressionType: 0x0019,
  BbsMessageType: 0x0020,
  BulletinId: 0x0021,
  Title: 0x0022,
  Keywords: 0x0023,
  FileDescription: 0x0024,
  CompressionDescription: 0x0025,
  UserFileName: 0x0026,
  BodySha256: 0x8001,
  Utf8FileName: 0x8002,
  OriginalSize: 0x8003,
} as const;

const FILE_TYPE_ASCII = 0;
/** The description tells the type. */
const FILE_TYPE_ESCAPE = 255;
/** The compression's description tells which one it is. */
const COMPRESSION_ESCAPE = 255;
const GZIP_DESCRIPTION = 'gzip (RFC 1952)';
export const DESTINATION_ALL = 'ALL';

const PLAIN_TEXT = 'text/plain';
/**
 * Both ends are anchored, so a type with parameters such as "text/html; charset=utf-8" doesn't
 * match.
 */
const MIME_TYPE = /^[a-z]+\/[A-Za-z0-9.+-]+$/;
const ITEMS_START = 2;
/**
 * Two bytes of id and one of length.
 */
const ITEM_HEAD = 3;
/**
 * An item's length is a single byte.
 */
const LONGEST_ITEM = 255;
const DIGEST_SIZE = 32;
const CALL_WIDTH = 6;
/**
 * In seconds, as the header's times are: 604,800.
 */
const LIFETIME_S = 7 * 24 * 60 * 60;

interface Item {
  readonly id: number;
  readonly data: Uint8Array;
}

/** The header with the body behind it. */
export function buildPacsatFile(spec: PacsatFileSpec): Uint8Array {
  const { body, name, mimeType, source, destination, now, gzipOf } = spec;
  const { base, extension } = shortName(name);
  const plainName = isPlainAscii(name);
  // A name with other characters falls back to its short form here: "é-b.jpeg" becomes "-B.JPE".
  const asciiName = plainName ? name : extension ? `${base}.${extension}` : base;
  const isText = mimeType === PLAIN_TEXT;

  // These three stand in the list as blanks and are written in place further down. Their widths
  // are fixed, so filling them in doesn't change the length they help to describe.
  const fileSize = new Uint8Array(4);
  const headerChecksum = new Uint8Array(2);
  const bodyOffset = new Uint8Array(2);
  const items: Item[] = [
    { id: PfhItem.FileNumber, data: u32(spec.fileNumber) },
    { id: PfhItem.FileName, data: asciiBytes(base.padEnd(8)) },
    { id: PfhItem.FileExt, data: asciiBytes(extension.padEnd(3)) },
    { id: PfhItem.FileSize, data: fileSize },
    { id: PfhItem.CreateTime, data: u32(now) },
    { id: PfhItem.LastModifiedTime, data: u32(now) },
    { id: PfhItem.SeuFlag, data: u8(0) },
    { id: PfhItem.FileType, data: u8(isText ? FILE_TYPE_ASCII : FILE_TYPE_ESCAPE) },
    { id: PfhItem.BodyChecksum, data: u16(sum16(body)) },
    { id: PfhItem.HeaderChecksum, data: headerChecksum },
    { id: PfhItem.BodyOffset, data: bodyOffset },
    { id: PfhItem.Source, data: asciiBytes(source) },
    { id: PfhItem.Ax25Uploader, data: asciiBytes(source.split('-')[0]!.slice(0, CALL_WIDTH).padEnd(CALL_WIDTH)) },
    { id: PfhItem.UploadTime, data: u32(now) },
    { id: PfhItem.DownloadCount, data: u8(0) },
    { id: PfhItem.Destination, data: asciiBytes(destination) },
    { id: PfhItem.Ax25Downloader, data: asciiBytes(' '.repeat(CALL_WIDTH)) },
    { id: PfhItem.DownloadTime, data: u32(0) },
    { id: PfhItem.ExpireTime, data: u32(now + LIFETIME_S) },
    { id: PfhItem.Priority, data: u8(0) },
    { id: PfhItem.CompressionType, data: u8(gzipOf === undefined ? 0 : COMPRESSION_ESCAPE) },
    { id: PfhItem.UserFileName, data: asciiBytes(asciiName.slice(0, LONGEST_ITEM)) },
    { id: PfhItem.BodySha256, data: sha256(body) },
  ];
  // For plain text the file type says it all, so there is no description.
  if (!isText) items.push({ id: PfhItem.FileDescription, data: asciiBytes(mimeType.slice(0, LONGEST_ITEM)) });
  if (gzipOf !== undefined) {
    items.push({ id: PfhItem.CompressionDescription, data: asciiBytes(GZIP_DESCRIPTION) });
    items.push({ id: PfhItem.OriginalSize, data: u32(gzipOf) });
  }
  const utf8Name = latin1ToBytes(utf8Encode(name));
  // The limit counts UTF-8 bytes: 200 times "é" makes 400 and doesn't fit. The reader then has to
  // take `UserFileName`.
  if (!plainName && utf8Name.length <= LONGEST_ITEM) items.push({ id: PfhItem.Utf8FileName, data: utf8Name });

  // The sum starts at 5, for the magic bytes and the end item, which aren't in the list.
  const length = items.reduce((sum, { data }) => sum + ITEM_HEAD + data.length, ITEMS_START + ITEM_HEAD);
  writeU32(fileSize, 0, length + body.length);
  writeU16(bodyOffset, 0, length);
  // Order matters: size and offset have to be in place already, while the checksum's own bytes are
  // still 0. Only then is the header written a second time, with the sum in it.
  writeU16(headerChecksum, 0, sum16(writeHeader(items)));
  return concatBytes([writeHeader(items), body]);
}

/** Reads the header at the beginning of the bytes; a body behind it does no harm. */
export function parsePacsatHeader(bytes: Uint8Array): ParsedPacsatHeader {
  if (bytes.length < ITEMS_START) return { ok: false, incomplete: true, error: 'too short' };
  if (bytes[0] !== PFH_MAGIC_0 || bytes[1] !== PFH_MAGIC_1) return unusable('not a PACSAT file header');
  const { items, end } = readItems(bytes);
  if (end === null) return { ok: false, incomplete: true, error: 'header cut short' };

  const found = new Map<number, Uint8Array>();
  // When an id occurs twice, the first item counts.
  for (const { id, data } of items) if (!found.has(id)) found.set(id, data);
  // Data shorter than the width counts as missing; of longer data only the first bytes are read.
  const number = (id: number, width: 1 | 2 | 4) => {
    const data = found.get(id);
    if (!data || data.length < width) return null;
    return width === 1 ? data[0]! : width === 2 ? readU16(data, 0) : readU32(data, 0);
  };
  // Short names are padded with spaces when written, so "TXT" and "C  " both come back without
  // their padding.
  const text = (id: number) => {
    const data = found.get(id);
    return data ? asciiText(data).replace(/[\t-\r \xa0]+$/, '') : null;
  };

  const fileSize = number(PfhItem.FileSize, 4);
  const bodyOffset = number(PfhItem.BodyOffset, 2);
  if (fileSize === null || bodyOffset === null) return unusable('header lacks file size or body offset');
  // The header has to end exactly where it says the body begins. `fileSize` may equal
  // `bodyOffset`: that is an empty body.
  if (bodyOffset !== end || fileSize < bodyOffset) return unusable('header lengths do not agree');

  const compressionType = number(PfhItem.CompressionType, 1) ?? 0;
  const compression = text(PfhItem.CompressionDescription)?.toLowerCase() ?? '';
  // Both are needed: the escape value only says that the description names the method.
  const gzip = compressionType === COMPRESSION_ESCAPE && compression.startsWith('gzip');
  // For a body that isn't gzip, or one whose original size is missing, this stands in as the
  // content's size.
  const carriedSize = fileSize - bodyOffset;
  const digest = found.get(PfhItem.BodySha256);
  const utf8Name = found.get(PfhItem.Utf8FileName);
  // The UTF-8 name goes first, as `UserFileName` may be just a short form. `TextDecoder` puts
  // replacement characters for malformed bytes and doesn't throw.
  const name = utf8Name ? new TextDecoder().decode(utf8Name) : (text(PfhItem.UserFileName) ?? nameOfLastResort());
  const info: PacsatFileInfo = {
    fileNumber: number(PfhItem.FileNumber, 4) ?? 0,
    fileSize,
    bodyOffset,
    createTime: number(PfhItem.CreateTime, 4) ?? 0,
    fileType: number(PfhItem.FileType, 1) ?? FILE_TYPE_ESCAPE,
    bodyChecksum: number(PfhItem.BodyChecksum, 2) ?? 0,
    headerChecksum: number(PfhItem.HeaderChecksum, 2) ?? 0,
    compressionType,
    gzip,
    originalSize: gzip ? (number(PfhItem.OriginalSize, 4) ?? carriedSize) : carriedSize,
    source: text(PfhItem.Source),
    destination: text(PfhItem.Destination),
    expireTime: number(PfhItem.ExpireTime, 4),
    name: name.replace(TURNS_TEXT, '') || 'file',
    description: text(PfhItem.FileDescription),
    bodySha256: digest?.length === DIGEST_SIZE ? digest.slice() : null,
  };
  return { ok: true, info };

  // Joins the padded parts, so "NETFINAL" and "TXT" give "NETFINAL.TXT". With neither part it
  // answers an empty text, which the caller turns into "file".
  function nameOfLastResort(): string {
    const extension = text(PfhItem.FileExt);
    return (text(PfhItem.FileName) ?? '') + (extension ? `.${extension}` : '');
  }
}

/** What is wrong with a whole file, or null when it is as it was sent. */
export function verifyPacsatFile(file: Uint8Array, info: PacsatFileInfo): string | null {
  // The length comes first, because the offsets used below only make sense in a file of the
  // announced size.
  if (file.length !== info.fileSize) return 'wrong length';
  // A copy, since the checksum's bytes are about to be zeroed and the caller's file must stay as
  // it is.
  const header = file.slice(0, info.bodyOffset);
  // The checksum was taken while its own bytes were still 0.
  for (const { id, data } of readItems(header).items) {
    // `data` is a view of the copy, so filling it changes `header` itself.
    if (id === PfhItem.HeaderChecksum && data.length === 2) data.fill(0);
  }
  if (sum16(header) !== info.headerChecksum) return 'header checksum does not match';
  const body = file.subarray(info.bodyOffset);
  if (sum16(body) !== info.bodyChecksum) return 'body checksum does not match';
  // The digest also catches what a sum can't, such as bytes that changed places.
  if (info.bodySha256 && !sameBytes(sha256(body), info.bodySha256)) return 'SHA-256 does not match';
  return null;
}

export function mimeTypeOf(info: PacsatFileInfo): string {
  if (info.fileType === FILE_TYPE_ASCII) return PLAIN_TEXT;
  // A description from another station may be free text, so only what looks like a MIME type is
  // passed on.
  return info.description && MIME_TYPE.test(info.description) ? info.description : 'application/octet-stream';
}

export function sameBytes(a: Uint8Array, b: Uint8Array): boolean {
  return a.length === b.length && a.every((byte, index) => byte === b[index]);
}

/** The items as views of the bytes, and where they end: null when the bytes end before them. */
function readItems(bytes: Uint8Array): { items: Item[]; end: number | null } {
  const items: Item[] = [];
  let at = ITEMS_START;
  while (at + ITEM_HEAD <= bytes.length) {
    const id = readU16(bytes, at);
    const length = bytes[at + 2]!;
    at += ITEM_HEAD;
    // Only an empty item with id 0 ends the header; one with data is kept like any other.
    if (id === PfhItem.End && length === 0) return { items, end: at };
    // The item's data isn't all there, so the items so far are answered with no end.
    if (at + length > bytes.length) break;
    items.push({ id, data: bytes.subarray(at, at + length) });
    at += length;
  }
  return { items, end: null };
}

/**
 * The list's order is kept, and the zeros at the end are the closing item, id 0 with length 0.
 * Data must not exceed 255 bytes, because its length has to fit in one byte.
 */
function writeHeader(items: readonly Item[]): Uint8Array {
  const parts = items.flatMap(({ id, data }) => [u16(id), u8(data.length), data]);
  return concatBytes([Uint8Array.of(PFH_MAGIC_0, PFH_MAGIC_1), ...parts, new Uint8Array(ITEM_HEAD)]);
}

/** A name as the file systems of the first PACSAT ground stations took it: eight characters and three. */
function shortName(name: string): { base: string; extension: string } {
  const dot = name.lastIndexOf('.');
  // A dot in first place doesn't start an extension: ".profile" is all base. Otherwise the last
  // dot counts, so "net.final.txt" gives "NETFINAL" and "TXT".
  const [base, extension] = dot > 0 ? [name.slice(0, dot), name.slice(dot + 1)] : [name, ''];
  // Unsuitable characters go before the cut, so they don't use up any of the width.
  const short = (text: string, width: number) =>
    text
      .replace(/[^A-Za-z0-9_-]/g, '')
      .toUpperCase()
      .slice(0, width);
  return { base: short(base, 8), extension: short(extension, 3) };
}

function isPlainAscii(text: string): boolean {
  // From space to tilde; an empty text passes, control characters don't.
  return /^[ -~]*$/.test(text);
}

function sum16(bytes: Uint8Array): number {
  let sum = 0;
  // Masking at each step keeps the sum within 16 bits: 0xffff + 2 becomes 1.
  for (const byte of bytes) sum = (sum + byte) & 0xffff;
  return sum;
}

function u8(value: number): Uint8Array {
  return Uint8Array.of(value);
}

function u16(value: number): Uint8Array {
  const bytes = new Uint8Array(2);
  writeU16(bytes, 0, value);
  return bytes;
}

function u32(value: number): Uint8Array {
  const bytes = new Uint8Array(4);
  writeU32(bytes, 0, value);
  return bytes;
}

/**
 * For headers that no further bytes could mend.
 */
function unusable(error: string): ParsedPacsatHeader {
  return { ok: false, incomplete: false, error };
}
