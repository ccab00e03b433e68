/*
 * Puts together the page from which a station is called, and owns what its sections share: the
 * picked radio and the problem of the last dial. Dials from the connect form and from the recent
 * stations both run through one function, which stores the resulting problem for the form to show.
 * Opening a session or a kept transcript is left to the parent.
 */
import { useState } from 'react';
import { ScrollView } from 'react-native';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { SettingsPage, useShared } from '../../ui';
import type { PacketConnectOptions } from '../packet-sessions/packet-session';
import { ConnectSection } from './connect-section';
import { KeptSection, RecentSection, SessionsSection } from './earlier-sections';
import { CallingStations } from './ringing-call';
import { TerminalSettings } from './terminal-settings';
import { type DialProblem, useConnectedRadios, useDial } from './use-packet-terminal';

interface CallFormProps {
  readonly onOpenSession: (id: number) => void;
  readonly onOpenKept: (id: string) => void;
}

/** Where sessions begin, and where those that there were are found again. */
export function CallForm({ onOpenSession, onOpenKept }: CallFormProps) {
  const shared = useShared();
  const t = useT();
  const radios = useConnectedRadios();
  const dial = useDial(onOpenSession);
  const [picked, setPicked] = useState<string | null>(null);
  const [problem, setProblem] = useState<DialProblem | null>(null);
  const connected = (id: string | null) => radios.find((radio) => radio === id);
  // Derived on each render, so a radio that goes away is never dialled from a stale pick. With uhf
  // picked and only vhf connected this is vhf; the pick is remembered and counts again once uhf is
  // back. Null means no radio is connected.
  const radio = connected(picked) ?? radios[0] ?? null;

  // The connect form passes no channel and gets the current radio. Without one, nothing is dialled
  // and the problem is 'channel'.
  function call(to: Pick<PacketConnectOptions, 'remote' | 'path'>, channelId = radio) {
    const dialled = async () => setProblem(channelId === null ? 'channel' : await dial({ ...to, channelId }));
    detached('packet.connect', dialled());
  }

  return (
    <SettingsPage title={t('packetTerminal.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        <CallingStations />
        <SessionsSection onOpenSession={onOpenSession} />
        <ConnectSection
          radios={radios}
          radio={radio}
          problem={problem}
          onPickRadio={setPicked}
          onEdit={() => setProblem(null)}
          onConnect={call}
        />
        <RecentSection
          onConnect={({ remote, path, channelId }) =>
            call({ remote, path: path.join(',') }, connected(channelId) ?? radio)
          }
        />
        <KeptSection onOpenKept={onOpenKept} />
        <TerminalSettings />
      </ScrollView>
    </SettingsPage>
  );
}
