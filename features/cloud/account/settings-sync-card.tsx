/*
 * Shows how the settings sync stands, starts a sync when the card appears or its button is
 * pressed, and tells which device holds the station. The card keeps no state of its own: what it
 * shows and what it calls are read from the engine with `useEngineValue`. The calls run detached,
 * so their outcome is seen here through the engine's values, not through a returned answer.
 */
import { type Href, router } from 'expo-router';
import { useEffect } from 'react';
import { Text } from 'react-native';
import type { SyncStatus } from '../../../engine/features/cloud';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { type Translate, useT } from '../../../foundation/locale/i18n-provider';
import { type ClockFormatters, GroupBody, NavRow, SettingsGroup, useClock, useTheme } from '../../../ui';
import { AccountButton } from './account-pieces';

/** How the settings travel between the devices of the account, and which of these is on the air as the station. */
export function SettingsSyncCard() {
  const { type } = useTheme();
  const t = useT();
  const clock = useClock();
  const status = useEngineValue((engine) => engine.syncStatus);
  const syncSettingsNow = useEngineValue((engine) => engine.syncSettingsNow);
  const isSyncing = status.kind === 'syncing';
  // Runs on mount, and again if the engine hands out another `syncSettingsNow`.
  useEffect(() => detached('settings.sync', syncSettingsNow()), [syncSettingsNow]);
  return (
    <SettingsGroup title={t('sync.title')} detail={t('sync.detail')}>
      <GroupBody>
        <Text style={type.body}>{statusLine(status, clock, t)}</Text>
        <AccountButton
          label={t('sync.now')}
          busy={isSyncing}
          disabled={isSyncing}
          onPress={() => detached('settings.sync', syncSettingsNow())}
        />
        <Holder />
      </GroupBody>
      <NavRow title={t('sync.choose.title')} onPress={() => router.push('/settings/sync' as Href)} />
    </SettingsGroup>
  );
}

function Holder() {
  const { type } = useTheme();
  const t = useT();
  const kind = useEngineValue((engine) => engine.lease.kind);
  // The general phrase stands in when the engine has no name for the holder.
  const holder = useEngineValue((engine) => engine.leaseHolder) ?? t('lease.anotherDevice');
  const takeOverStation = useEngineValue((engine) => engine.takeOverStation);
  // A free station has no holder to name and nobody to take over from. Past this check and the
  // next, whatever kind is left counts as held elsewhere and offers the take-over.
  if (kind === 'free') return null;
  if (kind === 'here') return <Text style={type.caption}>{t('lease.here')}</Text>;
  return (
    <>
      <Text style={type.caption}>{t('lease.elsewhere', { holder })}</Text>
      <AccountButton label={t('lease.takeOver')} onPress={() => detached('lease.takeOver', takeOverStation())} />
    </>
  );
}

function statusLine(status: SyncStatus, { clock }: ClockFormatters, t: Translate): string {
  switch (status.kind) {
    case 'ok':
      return t('sync.status.ok', { time: clock(status.at) });
    case 'syncing':
      return t('sync.status.syncing');
    case 'error':
      return t('sync.status.error');
    // Takes in the kinds not named above, so one added to SyncStatus later would read as waiting,
    // without a type error here.
    default:
      return t('sync.status.waiting');
  }
}
