import { useMemo } from 'react';
import { findCommand } from '../../services/command-text';
import type { ServiceCommand } from '../../services/manifest';
import { deriveSmsAliases, numberForAlias, type SmsAlias } from '../../services/sms-aliases';
import { useService } from '../../services/use-services';
import { useThreadMessages } from '../../threads/thread-messages';

/** The service that carries text messages, as far as it keeps names for phone numbers. */
export interface SmsGateway {
  readonly callsign: string;
  readonly addAlias: ServiceCommand;
  readonly removeAlias: ServiceCommand | null;
}

/** Null where the service directory has none, or one that keeps no names. */
export function useSmsGateway(): SmsGateway | null {
  const service = useService('sms');
  return useMemo(() => {
    const addAlias = service && findCommand(service, 'alias-add');
    return addAlias && { callsign: service.callsign, addAlias, removeAlias: findCommand(service, 'alias-remove') };
  }, [service]);
}

/** The names that the operator has saved with the gateway, oldest first. */
export function useSmsAliases(gateway: SmsGateway | null): readonly SmsAlias[] {
  const messages = useThreadMessages(gateway && `service:${gateway.callsign}`);
  return useMemo(() => deriveSmsAliases(messages), [messages]);
}

/** The phone number that a conversation is with, which may be named by an alias; null for an unknown name. */
export function phoneNumberOf(recipient: string, aliases: readonly SmsAlias[]): string | null {
  return /^\d{7,}$/.test(recipient) ? recipient : numberForAlias(aliases, recipient);
}
