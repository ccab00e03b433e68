import type {
  PacketCallEvent,
  PacketChatLine,
  PacketTerminal,
  PacketTerminalDeps,
} from '../../features/packet-sessions/packet-terminal-runtime';
import { asError } from '../../foundation/as-error';
import { noteApp } from '../../foundation/logs/app-log';
import { LastingWrites } from '../../foundation/state/lasting-writes';
import { TaskQueue } from '../../foundation/task-queue';
import type { PacketLine } from '../../storage';
import type { Holdings } from '../holdings';

const SAVE_AGAIN_MS = 60_000;

/** Runs the connected-mode sessions, files what is said in them and tells of calls. Answers how to end that. */
export function runPacketTerminal(engine: Holdings, hold: (runtime: PacketTerminal | null) => void): () => void {
  const { hub, modules } = engine;
  let runtime: PacketTerminal | null = null;
  let ids = 0;

  const show = () => {
    const radios = runtime?.radios().map(({ id, state }) => ({ id, connected: state === 'connected' })) ?? [];
    const { packetTerminal } = engine.state.get();
    const sessions = runtime?.state ?? [];
    engine.publish({ packetTerminal: { ...packetTerminal, sessions, calls: runtime?.calls ?? [], radios } });
  };
  runtime = engine.features.packetTerminal({
    timing: engine.timing,
    hub,
    onChange: show,
    note: (text) => noteApp('packet', text),
    channelName: (id) => channelName(engine, id),
    newId: () => `pk:${engine.store.installId}:${engine.now().toString(36)}:${++ids}`,
    keep: (transcript) => modules.packetSessions.keepTranscript(transcript),
    heldByProgram: (callsign) => modules.runtimes.kissServer?.speaksFor(callsign) ?? false,
    onCall: (event) => tellOfCall(engine, event),
    chat: chatFiling(engine),
  });
  hold(runtime);
  show();
  const endFollowingLinks = engine.linkStatus.subscribe(show);

  return () => {
    endFollowingLinks();
    hold(null);
    runtime?.stop();
    runtime = null;
    show();
  };
}

function channelName({ config }: Holdings, id: string): string {
  return config.channels.find((channel) => channel.id === id)?.name || id;
}

/** Whoever works with the app sees that it rings. */
function tellOfCall(engine: Holdings, { kind, call }: PacketCallEvent): void {
  const { notifications, front } = engine;
  if (kind === 'ended') {
    engine.detach('packet.callEnded', () => notifications.dismissPacketCall(call.id));
  } else if (!front.hasFocus()) {
    noteApp('packet', `the app is not in front: a notification says ${call.remote} is calling`);
    const radio = channelName(engine, call.channelId);
    engine.detach('packet.call', () => notifications.notifyPacketCall(call.id, call.remote, radio));
  }
}

/** Files the lines of sessions that are conversations, one after the other: a line is there before its answer. */
function chatFiling(engine: Holdings): PacketTerminalDeps['chat'] {
  const { store, modules } = engine;
  const { packetSessions, threads } = store;
  const writes = new TaskQueue();
  // The other station knows that its line has arrived, and won't send it again.
  const lines = new LastingWrites((_, error) =>
    noteApp('packet', `a chat line could not be stored, next try in a minute: ${asError(error).message}`),
  );
  let endWaiting = () => {};
  const fileLines = async () => {
    await lines.run();
    endWaiting();
    if (lines.areWaiting) endWaiting = engine.after(SAVE_AGAIN_MS, () => run('again', fileLines));
  };
  const run = (step: string, task: () => Promise<void>) => engine.detach(`packet.${step}`, () => writes.run(task));
  const file = (step: string, id: string, write: () => Promise<void>) => {
    lines.add(id, write);
    run(step, fileLines);
  };

  run('unfinished', async () => {
    const unfinished = await packetSessions.failUnfinishedPacket(engine.now());
    if (unfinished === 0) return;
    noteApp(
      'packet',
      `${unfinished} chat line(s) were still being sent when the app last closed: marked not delivered`,
    );
    modules.views.refresh();
  });
  return {
    received: (line) =>
      file('received', line.id, async () => {
        const { message, isNew } = await packetSessions.recordPacketInbound(storedLine(line));
        if (!isNew) return;
        modules.views.refresh();
        const { threadId } = message;
        if (modules.threads.isWatched(threadId)) {
          await modules.threads.markRead(threadId);
          return;
        }
        const muted = (await threads.getThread(threadId))?.muted ?? false;
        await engine.notifications.notifyInboundMessage(message, { muted });
      }),
    sent: (line) =>
      file('sent', line.id, async () => {
        await packetSessions.recordPacketOutbound(storedLine(line));
        modules.views.refresh();
      }),
    resolved: (id, state, at) =>
      file('resolved', id, async () => {
        await packetSessions.setPacketOutboundState(id, state, at);
        modules.views.refresh();
      }),
  };
}

function storedLine({ id, remote, local, text, at }: PacketChatLine): PacketLine {
  return { id, station: remote, own: local, text, at };
}
