/*
 * Bundles creating the runtime with loading and saving transcripts, so that a caller can take all
 * three from one object.
 */
import { type PacketTerminal, type PacketTerminalDeps, PacketTerminalRuntime } from './packet-terminal-runtime';
import { loadPacketTranscripts, savePacketTranscripts } from './transcripts';

/** Connected mode, as the station runs it. */
export const PACKET_TERMINAL = {
  create: (deps: PacketTerminalDeps): PacketTerminal => new PacketTerminalRuntime(deps),
  loadTranscripts: loadPacketTranscripts,
  saveTranscripts: savePacketTranscripts,
};
