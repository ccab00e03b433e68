/*
 * Turns the engine's packet sessions into what a conversation screen needs: a status line,
 * problems to show, and ways to connect, disconnect, send and share. The session isn't kept here:
 * each render picks it anew from the engine's list by the remote callsign, so the screen follows
 * what the engine holds. Local state covers only the copied mark and the latest problems of
 * connecting and sharing. Connecting takes the picked session as a pattern for its radio and path,
 * and sending needs that session to exist.
 */
import { useState } from 'react';
import type { AppEngine } from '../../../engine/app-engine';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { TEXT_KIND } from '../../../foundation/file-kinds';
import { useT } from '../../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../../foundation/time/timing';
import type { MessageKey } from '../../../i18n/catalog';
import type { Message } from '../../../storage';
import { clipboardAvailable, type SheetAction, shareTextFile, useCopied } from '../../../ui';
import type { PacketConnectResult, PacketSession } from '../../packet-sessions/packet-session';
import { packetSessionLive, packetStatus } from '../../packet-sessions/session-status';
import { chatText, transcriptFileName } from '../../packet-sessions/transcript-text';

const COPIED_MS = 1500;

/** A conversation in connected mode: its lines go over a session, which has to be there first. */
export interface PacketChat {
  readonly live: boolean;
  /** How the session stands. */
  readonly status: string;
  readonly copied: boolean;
  readonly problems: readonly string[];
  connect(): void;
  disconnect(): void;
  /** False when the line has to stay in the box. */
  send(line: string): Promise<boolean>;
  /** For the menu of the conversation. */
  readonly actions: readonly SheetAction[];
}

/** Null without a station to talk to, for conversations that are held in another way. */
export function usePacketChat(remote: string | null, messages: readonly Message[]): PacketChat | null {
  const t = useT();
  const packet = useEngineValue((engine) => (remote === null ? null : engine.packet));
  const callsign = useEngineValue(({ config }) => config.callsign);
  const [copied, copy] = useCopied(COPIED_MS);
  const [connectProblem, setConnectProblem] = useState<MessageKey | null>(null);
  const [shareProblem, setShareProblem] = useState<string | null>(null);
  // Stands below the last hook, since React needs the same hooks in the same order on every
  // render, with or without a remote.
  if (remote === null || !packet) return null;

  const session = chatSession(packet.sessions, remote);
  const live = session !== null && packetSessionLive(session);
  const status = session && packetStatus(session);
  // Put together only when shared or copied. The first message with a non-empty `own` names the
  // local side, so a transcript keeps that name after the configured callsign has changed.
  const text = () => chatText({ local: messages.find(({ own }) => own !== '')?.own ?? callsign, remote, messages });

  async function share(station: string) {
    const { error } = await shareTextFile(text(), transcriptFileName(station, messages[0]?.createdAt ?? timeOfDay()), {
      kind: TEXT_KIND,
      dialogTitle: t('packetTerminal.shareTitle', { remote: station }),
    });
    // A null error also goes in here, so a share that works clears the problem of an earlier one.
    setShareProblem(error);
  }

  return {
    live,
    status: status ? t(status.key, status.values) : t('thread.packet.idle', { peer: remote }),
    copied: copied !== null,
    problems: [shareProblem, connectProblem && t(connectProblem)].filter((problem) => problem !== null),
    connect: () =>
      detached(
        'packet.connect',
        connectTo(packet, remote, session).then((result) => setConnectProblem(problemKey(result))),
      ),
    disconnect: () => detached('packet.disconnect', session && packet.disconnect(session.id)),
    // Without a session this resolves to false, which leaves the line in the box.
    send: async (line) => session !== null && packet.send(session.id, line),
    actions: [
      { label: t('thread.action.packetShare'), onPress: () => detached('packet.share', share(remote)) },
      ...(clipboardAvailable() ? [{ label: t('thread.action.packetCopy'), onPress: () => copy(text()) }] : []),
    ],
  };
}

/** The one that lives, or the last one that did. */
function chatSession(sessions: readonly PacketSession[], remote: string): PacketSession | null {
  const chats = sessions.filter((session) => session.chat && session.remote.toUpperCase() === remote.toUpperCase());
  // Ended A, live B, ended C gives B; without B it gives C, the last in the engine's order.
  return chats.find(packetSessionLive) ?? chats.at(-1) ?? null;
}

/** Over the same radio and repeaters as last time, if that radio is there. */
async function connectTo(
  { connect, radios }: AppEngine['packet'],
  remote: string,
  last: PacketSession | null,
): Promise<PacketConnectResult> {
  const connected = radios.filter((radio) => radio.connected);
  // With no earlier session, or with its radio gone, the first connected radio is taken.
  const radio = connected.find(({ id }) => id === last?.channelId) ?? connected[0];
  if (!radio) return { problem: 'channel' };
  return connect({ remote, path: last?.path.join(',') ?? '', channelId: radio.id, chat: true });
}

function problemKey(result: PacketConnectResult): MessageKey | null {
  if ('id' in result) return null;
  // The other problems become part of the key, so a new kind of problem needs a text of that name
  // in the catalog.
  return result.problem === 'channel' ? 'packetTerminal.needsRadio' : `packetTerminal.problem.${result.problem}`;
}
