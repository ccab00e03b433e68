import type { Callsign } from '../../../core';
import { readU16, readU24, readU32, writeU16, writeU24, writeU32 } from './byte-fields';
import { crcIsGood, withCrc } from './xmodem-crc';

/** A stretch of a file, in bytes. */
export interface ByteSpan {
  readonly offset: number;
  readonly length: number;
}

/** One piece of a file. */
export interface BroadcastFrame {
  readonly fileId: number;
  readonly fileType: number;
  /** Within the whole file, header included. */
  readonly offset: number;
  readonly data: Uint8Array;
  /** The file ends with this piece. */
  readonly last: boolean;
}

/** One piece of a file's header. */
export interface DirectoryFrame {
  readonly fileId: number;
  readonly offset: number;
  /** Seconds since 1970, as `tNew`: a PACSAT satellite tells here which span of its directory the frame covers. */
  readonly tOld: number;
  readonly tNew: number;
  readonly data: Uint8Array;
  /** The header ends with this piece. */
  readonly last: boolean;
}

export type RequestCommand = 'start' | 'stop' | 'holes';

/** What a receiver asks of the sender. */
export interface RequestFrame {
  readonly command: RequestCommand;
  readonly fileId: number;
  readonly blockSize: number;
  /** What the receiver lacks; a "holes" request without any says that it has the whole file. */
  readonly holes: readonly ByteSpan[];
}

/** Carries file pieces, and the requests of their receivers. */
export const PID_PACSAT_BROADCAST = 0xbb;
export const PID_PACSAT_DIRECTORY = 0xbd;
const PACSAT_BROADCAST_CALL = 'QST';
const PACSAT_BROADCAST_SSID = 1;
/** Everyone who listens for files. */
export const PACSAT_BROADCAST: Callsign = { call: PACSAT_BROADCAST_CALL, ssid: PACSAT_BROADCAST_SSID };

/** The largest information field of an AX.25 frame. */
export const MAX_UI_INFO = 256;

const CRC_SIZE = 2;
const BROADCAST_HEADER = 9;
const DIRECTORY_HEADER = 17;
const REQUEST_HEADER = 7;
const HOLE_SIZE = 5;

/** The most file bytes in one broadcast frame. */
export const MAX_BLOCK = MAX_UI_INFO - BROADCAST_HEADER - CRC_SIZE;
/** The most header bytes in one directory frame. */
export const MAX_DIRECTORY_BLOCK = MAX_UI_INFO - DIRECTORY_HEADER - CRC_SIZE;
export const MAX_HOLES_PER_REQUEST = Math.floor((MAX_UI_INFO - REQUEST_HEADER) / HOLE_SIZE);
/** The longest hole that a request can name. */
export const MAX_HOLE = 0xffff;

const BROADCAST_MARK = 0x02;
const DIRECTORY_MARK = 0x40;
const REQUEST_MARK = 0x10;
const LAST = 0x20;

const COMMANDS: readonly RequestCommand[] = ['start', 'stop', 'holes'];

export function isPacsatPid(pid: number): boolean {
  return pid === PID_PACSAT_BROADCAST || pid === PID_PACSAT_DIRECTORY;
}

export function encodeBroadcastFrame(frame: BroadcastFrame): Uint8Array {
  const bytes = new Uint8Array(BROADCAST_HEADER + frame.data.length);
  bytes[0] = BROADCAST_MARK | (frame.last ? LAST : 0);
  writeU32(bytes, 1, frame.fileId);
  bytes[5] = frame.fileType;
  writeU24(bytes, 6, frame.offset);
  bytes.set(frame.data, BROADCAST_HEADER);
  return withCrc(bytes);
}

export function decodeBroadcastFrame(bytes: Uint8Array): BroadcastFrame | null {
  if (bytes.length < BROADCAST_HEADER + CRC_SIZE || !crcIsGood(bytes)) return null;
  const flags = bytes[0]!;
  if ((flags & 0x1f) !== BROADCAST_MARK) return null;
  return {
    fileId: readU32(bytes, 1),
    fileType: bytes[5]!,
    offset: readU24(bytes, 6),
    data: bytes.slice(BROADCAST_HEADER, -CRC_SIZE),
    last: (flags & LAST) !== 0,
  };
}

export function encodeDirectoryFrame(frame: DirectoryFrame): Uint8Array {
  const bytes = new Uint8Array(DIRECTORY_HEADER + frame.data.length);
  bytes[0] = DIRECTORY_MARK | (frame.last ? LAST : 0);
  writeU32(bytes, 1, frame.fileId);
  writeU32(bytes, 5, frame.offset);
  writeU32(bytes, 9, frame.tOld);
  writeU32(bytes, 13, frame.tNew);
  bytes.set(frame.data, DIRECTORY_HEADER);
  return withCrc(bytes);
}

export function decodeDirectoryFrame(bytes: Uint8Array): DirectoryFrame | null {
  if (bytes.length < DIRECTORY_HEADER + CRC_SIZE || !crcIsGood(bytes)) return null;
  const flags = bytes[0]!;
  if ((flags & 0x1f) !== 0) return null;
  return {
    fileId: readU32(bytes, 1),
    offset: readU32(bytes, 5),
    tOld: readU32(bytes, 9),
    tNew: readU32(bytes, 13),
    data: bytes.slice(DIRECTORY_HEADER, -CRC_SIZE),
    last: (flags & LAST) !== 0,
  };
}

/** Holes beyond the first `MAX_HOLES_PER_REQUEST` find no room. */
export function encodeRequestFrame(request: RequestFrame): Uint8Array {
  const holes = request.command === 'holes' ? request.holes.slice(0, MAX_HOLES_PER_REQUEST) : [];
  const bytes = new Uint8Array(REQUEST_HEADER + HOLE_SIZE * holes.length);
  bytes[0] = REQUEST_MARK | COMMANDS.indexOf(request.command);
  writeU32(bytes, 1, request.fileId);
  writeU16(bytes, 5, request.blockSize);
  holes.forEach(({ offset, length }, index) => {
    const at = REQUEST_HEADER + HOLE_SIZE * index;
    writeU24(bytes, at, offset);
    writeU16(bytes, at + 3, Math.min(length, MAX_HOLE));
  });
  return bytes;
}

export function decodeRequestFrame(bytes: Uint8Array): RequestFrame | null {
  if (bytes.length < REQUEST_HEADER) return null;
  const flags = bytes[0]!;
  const command = COMMANDS[flags & 0x03];
  if ((flags & 0xfc) !== REQUEST_MARK || !command) return null;
  const holes: ByteSpan[] = [];
  if (command === 'holes') {
    for (let at = REQUEST_HEADER; at + HOLE_SIZE <= bytes.length; at += HOLE_SIZE) {
      const length = readU16(bytes, at + 3);
      if (length > 0) holes.push({ offset: readU24(bytes, at), length });
    }
  }
  return { command, fileId: readU32(bytes, 1), blockSize: readU16(bytes, 5), holes };
}
