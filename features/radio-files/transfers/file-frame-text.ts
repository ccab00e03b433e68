/*
 * Renders a file transfer frame as source, destination and a summary of its content. The PID is
 * looked at first, then the destination, and whatever is left is read as a request. Content that a
 * decoder returns nothing for is described as damaged, so the journal still gets a line.
 */
import { callsignEquals, type Frame, formatCallsign, latin1ToBytes } from '../../../core';
import {
  decodeBroadcastFrame,
  decodeDirectoryFrame,
  decodeRequestFrame,
  PACSAT_BROADCAST,
  PID_PACSAT_DIRECTORY,
  type RequestFrame,
} from '../pacsat/pacsat-frames';

/** A frame that carries files, in one line for the journal of its link. */
export function describeFileFrame(frame: Frame): string {
  return `${formatCallsign(frame.source)}>${formatCallsign(frame.destination)} ${describeContent(frame)}`;
}

function describeContent({ destination, payload, pid }: Frame): string {
  // The payload is a string with one character per byte, as `FrameSender` builds it with
  // `bytesToLatin1`.
  const info = latin1ToBytes(payload);
  if (pid === PID_PACSAT_DIRECTORY) {
    const header = decodeDirectoryFrame(info);
    return header ? `file header #${header.fileId} (${info.length} bytes)` : 'file header, damaged';
  }
  if (callsignEquals(destination, PACSAT_BROADCAST)) {
    const piece = decodeBroadcastFrame(info);
    if (!piece) return 'file piece, damaged';
    return `file piece #${piece.fileId} at ${piece.offset}, ${piece.data.length} bytes${piece.last ? ', last' : ''}`;
  }
  const request = decodeRequestFrame(info);
  return request ? `file request #${request.fileId}: ${describeRequest(request)}` : 'file request, damaged';
}

function describeRequest({ command, holes }: RequestFrame): string {
  switch (command) {
    case 'start':
      return 'start sending';
    case 'stop':
      return 'stop';
    case 'holes':
      // An empty list of holes means that the file is complete, not that nothing was said.
      return holes.length === 0 ? 'has every byte' : `missing ${holes.length} range(s)`;
  }
}
