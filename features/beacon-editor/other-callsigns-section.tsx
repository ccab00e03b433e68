/*
 * Lists the extra identities from the engine's config, each as a row that opens its own screen.
 * The row for adding one is there only while the list is below the limit.
 */
import { router } from 'expo-router';
import { MAX_EXTRA_IDENTITIES } from '../../config/identities';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { NavRow, SettingsGroup } from '../../ui';

/** The operator's other stations that this one listens for too. */
export function OtherCallsignsSection() {
  const t = useT();
  // The callsign serves as React key and as route id, so it has to be unique in this list.
  const identities = useEngineValue(({ config }) => config.extraIdentities);
  return (
    <SettingsGroup
      title={t('identities.section')}
      info={{ placement: 'identities.section', docs: 'other-callsigns', text: t('identities.section.info') }}
    >
      {identities.map(({ callsign, ack }) => (
        <NavRow
          key={callsign}
          title={callsign}
          status={t(ack ? 'identities.status.ack' : 'identities.status.readOnly')}
          onPress={() => openIdentity(callsign)}
        />
      ))}
      {identities.length < MAX_EXTRA_IDENTITIES && (
        <NavRow title={t('identities.add')} onPress={() => openIdentity('new')} />
      )}
    </SettingsGroup>
  );
}

/**
 * 'new' travels in the same parameter as a callsign, so the id alone tells adding from editing.
 */
function openIdentity(id: string): void {
  router.push({ pathname: '/radio/identity/[id]', params: { id } });
}
