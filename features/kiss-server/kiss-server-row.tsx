/*
 * Sums up the server in one row that leads to its screen. The row takes its text from the running
 * state and the settings together, and programs that are connected go before the status.
 */
import type { Href } from 'expo-router';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { isTcpServerAvailable } from '../../links/streams/tcp-server';
import { NavRow } from '../../ui';
import { kissServerStatusMessage } from './kiss-server-state';

interface KissServerRowProps {
  readonly selected: boolean;
  readonly openRow: (href: Href) => void;
}

/** Whether other programs use the station; nothing where none can. */
export function KissServerRow({ selected, openRow }: KissServerRowProps) {
  const t = useT();
  const state = useEngineValue(({ kissServer }) => kissServer);
  const settings = useEngineValue(({ config }) => config.kissServer);
  // Stands after the hooks, because React needs them called in the same order on every render.
  if (!isTcpServerAvailable()) return null;
  const { key, params } = kissServerStatusMessage(state, settings);
  // From one program on, the count replaces the status text; `attention` goes by the status alone.
  const programs = state.clients.length;
  return (
    <NavRow
      title={t('kissServer.title')}
      status={programs > 0 ? t('kissServer.row.programs', { count: programs }) : t(key, params)}
      statusLines={3}
      attention={state.status === 'port-in-use' || state.status === 'failed'}
      selected={selected}
      onPress={() => openRow('/radio/kiss-server')}
    />
  );
}
