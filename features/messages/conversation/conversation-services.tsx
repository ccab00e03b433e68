/*
 * Links a conversation to the services that carry it, in two ways: as alerts shown for those
 * services, and as menu actions that open their pages. Both go by the kind and the peer of the
 * conversation and look services up in the engine's registry. Other kinds of conversation get
 * neither.
 */
import { type Href, useRouter } from 'expo-router';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { Thread } from '../../../storage';
import type { SheetAction } from '../../../ui';
import { ServiceAlerts } from '../../services/service-alerts';
import type { ServiceRegistry } from '../../services/service-directory';
import { useService } from '../../services/use-services';
import type { Conversation } from './conversation';

/**
 * Only these two fields are read, so neither part depends on the rest of a conversation or on its
 * thread record.
 */
type Kept = Pick<Conversation, 'kind' | 'peer'>;

/** What the makers have to say about the services that carry a conversation. */
export function ConversationAlerts({ conversation }: { readonly conversation: Kept }) {
  const registry = useEngineValue((engine) => engine.registry);
  return servicesOf(conversation, registry).map((id) => (
    <ServiceAlerts key={id} service={id} style={{ marginHorizontal: 14, marginBottom: 8 }} />
  ));
}

function servicesOf({ kind, peer }: Kept, registry: ServiceRegistry): readonly string[] {
  switch (kind) {
    case 'sms':
      return ['sms'];
    case 'email':
      return ['wlnk'];
    case 'service':
      // One callsign may stand for several services, and each of them then shows its own alerts.
      // An unlisted callsign gives an empty list and so no alerts.
      return registry.byCallsign(peer).map(({ id }) => id);
    default:
      return [];
  }
}

/** From a conversation to the page of the service that carries it. */
export function useServiceActions({ kind, peer }: Pick<Thread, 'kind' | 'peer'>): readonly SheetAction[] {
  const t = useT();
  const router = useRouter();
  const registry = useEngineValue((engine) => engine.registry);
  // Looked up for every kind, since a hook can't be called conditionally; the next line drops the
  // result unless this is an SMS conversation.
  const smsService = useService('sms');
  const sms = kind === 'sms' ? smsService : null;
  // The peer must equal the registered callsign exactly. An id missing from the registry gives
  // undefined, which matches no peer.
  const isWith = (id: string) => kind === 'service' && registry.get(id)?.callsign === peer;
  // Returns a list of one, so that it can be spread below in the same way as the empty list.
  const screen = (route: Href, label: string, detail: string) => [{ label, detail, onPress: () => router.push(route) }];
  return [
    ...(sms
      ? [
          {
            label: t('thread.action.gatewayOptions', { name: sms.name }),
            detail: t('thread.action.gatewayOptionsDetail'),
            onPress: () => router.push({ pathname: '/service/[id]', params: { id: sms.id } }),
          },
        ]
      : []),
    ...(kind === 'email' || isWith('wlnk')
      ? screen('/winlink', t('thread.action.winlink'), t('thread.action.winlinkDetail'))
      : []),
    ...(isWith('qrx') ? screen('/qrx', t('thread.action.qrx'), t('thread.action.qrxDetail')) : []),
  ];
}
