/*
 * Lists the stations and sessions one can go back to, in three sections that read live values from
 * the engine and render nothing when they have no entries. A press goes to the packet chat where
 * the entry is a chat, and otherwise to the callback of the parent, which opens or dials. The
 * sections share one row, which joins the facts that apply.
 */
import { useMemo } from 'react';
import { Text } from 'react-native';
import { useEngineValue, useThreadsValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { makeStyles, NavRow, SectionHeading, SettingsGroup, useClock } from '../../ui';
import { packetStatus } from '../packet-sessions/session-status';
import { type RecentStation, recentStations } from './recent-stations';
import { openPacketChat, useChannelName } from './use-packet-terminal';

/** The sessions of this run, also those that have ended. */
export function SessionsSection({ onOpenSession }: { readonly onOpenSession: (id: number) => void }) {
  const t = useT();
  const { clock } = useClock();
  const nameOf = useChannelName();
  const sessions = useEngineValue(({ packet }) => packet.sessions);
  if (sessions.length === 0) return null;
  // A session still being set up counts as on, since only 'disconnected' is excluded. One such
  // session is enough for the heading of running sessions.
  const isOn = sessions.some(({ status }) => status.state !== 'disconnected');
  return (
    <>
      <SectionHeading label={t(isOn ? 'packetTerminal.sessions' : 'packetTerminal.sessions.ended')} />
      <SettingsGroup>
        {sessions.toReversed().map((session) => {
          const { id, remote, chat, since, channelId } = session;
          const { key, values } = packetStatus(session);
          // For a session that is no chat the first entry is false, and the row drops it.
          const facts = [chat && t('packetTerminal.session.chat'), t(key, values), clock(since), nameOf(channelId)];
          return (
            <StationRow
              key={id}
              remote={remote}
              facts={facts}
              onPress={() => (chat ? openPacketChat(remote) : onOpenSession(id))}
            />
          );
        })}
      </SettingsGroup>
    </>
  );
}

/** The stations spoken to last: one press calls them again. */
export function RecentSection({ onConnect }: { readonly onConnect: (station: RecentStation) => void }) {
  const t = useT();
  const { dateTime } = useClock();
  const nameOf = useChannelName();
  const sessions = useEngineValue(({ packet }) => packet.sessions);
  const transcripts = useEngineValue(({ packet }) => packet.transcripts);
  const threads = useThreadsValue((view) => view.threads);
  // Recomputed only when one of the three sources changes. The filter for packet threads runs
  // inside, because it makes a new array each time and would defeat the memo as a dependency.
  const recent = useMemo(
    () => recentStations({ sessions, transcripts, chats: threads.filter(({ kind }) => kind === 'packet') }),
    [sessions, transcripts, threads],
  );
  if (recent.length === 0) return null;
  return (
    <>
      <SectionHeading label={t('packetTerminal.recent')} />
      <SettingsGroup>
        {recent.map((station) => {
          const { remote, at, path, channelId, radio, chat } = station;
          // Without a channel id there is nothing to look up, so the stored radio name is used.
          // That may be null as well, as for a station known only from a chat, and then the row
          // leaves it out.
          const facts = [
            chat && t('packetTerminal.session.chat'),
            dateTime(at),
            channelId === null ? radio : nameOf(channelId, radio),
            path.length > 0 && t('packetTerminal.route.via', { path: path.join(', ') }),
          ];
          return (
            <StationRow
              key={remote}
              remote={remote}
              facts={facts}
              onPress={() => (chat ? openPacketChat(remote) : onConnect(station))}
            />
          );
        })}
      </SettingsGroup>
    </>
  );
}

/**
 * The transcripts that can be read again, in the order the engine holds them. The radio's name
 * comes from the transcript itself, so a row doesn't depend on that channel still being there.
 */
export function KeptSection({ onOpenKept }: { readonly onOpenKept: (id: string) => void }) {
  const styles = useStyles();
  const t = useT();
  const { dateTime } = useClock();
  const transcripts = useEngineValue(({ packet }) => packet.transcripts);
  if (transcripts.length === 0) return null;
  return (
    <>
      <SectionHeading label={t('packetTerminal.kept')} />
      <Text style={styles.detail}>{t('packetTerminal.kept.detail')}</Text>
      <SettingsGroup>
        {transcripts.map(({ id, remote, startedAt, radio }) => (
          <StationRow key={id} remote={remote} facts={[dateTime(startedAt), radio]} onPress={() => onOpenKept(id)} />
        ))}
      </SettingsGroup>
    </>
  );
}

interface StationRowProps {
  readonly remote: string;
  /** Those that there are stand below it. */
  readonly facts: readonly (string | false | null)[];
  readonly onPress: () => void;
}

/**
 * False, null and empty facts vanish before joining, so no separator is left dangling: [false,
 * 'Connected', '10:05'] becomes 'Connected · 10:05'.
 */
function StationRow({ remote, facts, onPress }: StationRowProps) {
  return <NavRow title={remote} status={facts.filter(Boolean).join(' · ')} statusLines={2} onPress={onPress} />;
}

const useStyles = makeStyles(({ type }) => ({
  detail: { ...type.caption, marginHorizontal: 20, marginBottom: 8 },
}));
