import { useEffect, useState } from 'react';
import type { ServiceCommand } from '../../engine/features/services';
import { useEngineValue, useThreadsValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { findCommand } from '../services/command-text';
import { deriveSmsAliases, numberForAlias, type SmsAlias } from '../services/sms-aliases';

/** The service that carries text messages, as far as it keeps names for phone numbers. */
export interface SmsGateway {
  readonly callsign: string;
  readonly addAlias: ServiceCommand;
  readonly removeAlias: ServiceCommand | null;
}

/** Null where the service directory has none, or one that keeps no names. */
export function useSmsGateway(): SmsGateway | null {
  return useEngineValue(({ registry }) => {
    const service = registry.get('sms');
    const addAlias = service && findCommand(service, 'alias-add');
    return addAlias && { callsign: service.callsign, addAlias, removeAlias: findCommand(service, 'alias-remove') };
  });
}

/** The names that the operator has saved with the gateway, oldest first. */
export function useSmsAliases(gateway: SmsGateway | null): readonly SmsAlias[] {
  const messagesFor = useEngineValue((engine) => engine.messagesFor);
  const threads = useThreadsValue((view) => view.threads);
  const [aliases, setAliases] = useState<readonly SmsAlias[]>([]);
  const callsign = gateway?.callsign;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new command changes the list of conversations
  useEffect(() => {
    if (callsign === undefined) return;
    let wanted = true;
    const asked = messagesFor(`service:${callsign}`).then((messages) => {
      if (wanted) setAliases(deriveSmsAliases(messages));
    });
    detached('saveAlias.messagesFor', asked);
    return () => {
      wanted = false;
    };
  }, [callsign, threads, messagesFor]);
  return aliases;
}

/** The phone number that a conversation is with, which may be named by an alias; null for an unknown name. */
export function phoneNumberOf(recipient: string, aliases: readonly SmsAlias[]): string | null {
  return /^\d{7,}$/.test(recipient) ? recipient : numberForAlias(aliases, recipient);
}
