import type { PacketTranscript } from '../../features/packet-sessions/packet-session';
import type { PacketTerminal } from '../../features/packet-sessions/packet-terminal-runtime';
import { loadPacketTranscripts, MAX_KEPT, savePacketTranscripts } from '../../features/packet-sessions/transcripts';
import { noteApp } from '../../foundation/logs/app-log';
import { packetThreadId } from '../../storage';
import type { PacketTerminalOperations } from '../app-engine';
import type { Holdings } from '../holdings';
import type { PacketSessionsModule } from '../modules';

/**
 * What screens do with packet sessions, and the transcripts that are kept of them. Where no packet terminal runs, its
 * operations answer as if it had no radio.
 */
export class PacketSessions implements PacketSessionsModule {
  private readonly engine: Holdings;
  /** The newest first. Sessions that end with the engine still join them, though nobody is shown that any more. */
  private transcripts: readonly PacketTranscript[] = [];

  constructor(engine: Holdings) {
    this.engine = engine;
  }

  start(): void {
    this.engine.detach('packet.transcripts', () => this.loadTranscripts());
  }

  async connect(options: Parameters<PacketTerminalOperations['connect']>[0]) {
    const local = this.engine.config.callsign;
    return this.terminal?.connect({ ...options, local }) ?? { problem: 'channel' as const };
  }

  async send(sessionId: number, text: string): Promise<boolean> {
    return this.terminal?.send(sessionId, text) ?? false;
  }

  async disconnect(sessionId: number): Promise<void> {
    this.terminal?.disconnect(sessionId);
  }

  async close(sessionId: number): Promise<void> {
    this.terminal?.close(sessionId);
  }

  async answer(callId: number): Promise<{ readonly threadId: string } | null> {
    const session = this.terminal?.answer(callId);
    const remote = this.terminal?.state.find(({ id }) => id === session?.id)?.remote;
    return remote === undefined ? null : { threadId: packetThreadId(remote) };
  }

  async decline(callId: number): Promise<void> {
    this.terminal?.decline(callId);
  }

  keepTranscript(transcript: PacketTranscript): void {
    const { id, remote, lines } = transcript;
    const others = this.transcripts.filter((kept) => kept.id !== id);
    this.takeTranscripts([transcript, ...others]);
    this.engine.detach('packet.keepTranscript', async () => {
      const isKept = await this.saveTranscripts();
      noteApp(
        'packet',
        isKept
          ? `kept the session with ${remote} (${lines.length} lines) on this device`
          : `the session with ${remote} could not be kept: the file would not write`,
      );
    });
  }

  async deleteTranscript(id: string): Promise<void> {
    const transcript = this.transcripts.find((kept) => kept.id === id);
    if (!transcript) return;
    this.takeTranscripts(this.transcripts.filter((kept) => kept !== transcript));
    await this.saveTranscripts();
    noteApp('packet', `deleted the kept session with ${transcript.remote}`);
  }

  private get terminal(): PacketTerminal | null {
    return this.engine.modules.runtimes.terminal;
  }

  private async loadTranscripts(): Promise<void> {
    const { kept, dropped } = await loadPacketTranscripts(this.engine.timing.steadyNow());
    if (this.engine.stopped.aborted) return;
    const known = new Set(this.transcripts.map(({ id }) => id));
    this.takeTranscripts([...this.transcripts, ...kept.filter(({ id }) => !known.has(id))]);
    if (dropped > 0) noteApp('packet', `${dropped} session transcript(s) past 30 days were deleted`);
  }

  private takeTranscripts(transcripts: readonly PacketTranscript[]): void {
    this.transcripts = transcripts.slice(0, MAX_KEPT);
    const { packetTerminal } = this.engine.state.get();
    this.engine.publish({ packetTerminal: { ...packetTerminal, transcripts: this.transcripts } });
  }

  private saveTranscripts(): Promise<boolean> {
    return savePacketTranscripts(this.transcripts);
  }
}
