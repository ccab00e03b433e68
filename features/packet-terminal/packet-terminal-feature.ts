import type { PacketTerminalFeature } from '../../engine/features/packet-terminal';
import { PacketTerminalRuntime } from './packet-terminal-runtime';
import { loadPacketTranscripts, savePacketTranscripts } from './transcripts';

/** Connected mode, as the station runs it. */
export const PACKET_TERMINAL: PacketTerminalFeature = {
  create: (deps) => new PacketTerminalRuntime(deps),
  loadTranscripts: loadPacketTranscripts,
  saveTranscripts: savePacketTranscripts,
};
