import { findGroup, groupNameProblem, MAX_MESSAGE_GROUPS, type MessageGroup } from '../../../config/message-settings';
import { parseCallsign } from '../../../core';
import type { Translate } from '../../../foundation/locale/i18n-provider';
import { getLanguage, t } from '../../../foundation/locale/language';
import type { MessageKey } from '../../../i18n/catalog';
import { fieldProblem, findCommand, normalizeFieldValue, phoneOrNameKind } from '../../services/command-text';
import { matchesPattern } from '../../services/field-pattern';
import type { ServiceCommand, ServiceField, ServiceManifest } from '../../services/manifest';

/** Words of the catalog, or of a service's own description. */
type ChannelWords = { readonly key: MessageKey } | { readonly text: string };

/** One of the ways that a new message can take. */
export interface ComposeChannel {
  /** Gateways have the id of their service. */
  readonly id: string;
  readonly label: ChannelWords;
  /** What the recipient is called. */
  readonly recipientLabel: ChannelWords;
  readonly gateway?: Gateway;
}

interface Gateway {
  readonly manifest: ServiceManifest;
  /** Sends a message; its first field is the recipient. */
  readonly command: ServiceCommand;
  readonly field: ServiceField;
}

export const RADIO_CHANNEL: ComposeChannel = {
  id: 'radio',
  label: { key: 'compose.channel.radio' },
  recipientLabel: { key: 'compose.recipient.callsign' },
};

export const BULLETIN_CHANNEL: ComposeChannel = {
  id: 'bulletin',
  label: { key: 'compose.channel.bulletin' },
  recipientLabel: { key: 'compose.recipient.group' },
};

export const GROUP_CHANNEL: ComposeChannel = {
  id: 'group',
  label: { key: 'compose.channel.group' },
  recipientLabel: { key: 'compose.recipient.groupName' },
};

export function deriveChannels(services: readonly ServiceManifest[]): readonly ComposeChannel[] {
  const gateways = services.flatMap((manifest) => {
    const command = manifest.category === 'gateway' ? findCommand(manifest, 'send') : null;
    const field = command?.fields[0];
    if (!command || !field) return [];
    const { id, name } = manifest;
    return {
      id,
      label: { text: name.split(/\s+/)[0] || name },
      recipientLabel: { text: withinSentence(field.label) },
      gateway: { manifest, command, field },
    };
  });
  return [RADIO_CHANNEL, BULLETIN_CHANNEL, ...gateways];
}

function withinSentence(label: string): string {
  const language = getLanguage();
  // German nouns keep their capitals.
  return language === 'de' ? label : label.toLocaleLowerCase(language);
}

export function channelWords(words: ChannelWords, translate: Translate): string {
  return 'key' in words ? translate(words.key) : words.text;
}

// What was typed for a gateway

export function recipientLooksValid(channel: ComposeChannel, entry: string): boolean {
  const typed = entry.trim();
  const field = channel.gateway?.field;
  if (typed === '' || !field) return typed !== '';
  if (field.type === 'phoneOrName') return recipientProblem(channel, typed) === null;
  const tested = field.type === 'phone' ? typed.replace(/[^0-9+]/g, '') : typed;
  return field.pattern === undefined || matchesPattern(field.pattern, tested, { ignoreCase: true }) !== false;
}

/** Whether it is a name that the gateway knows for a number. */
export function recipientIsName({ gateway }: ComposeChannel, entry: string): boolean {
  return gateway?.field.type === 'phoneOrName' && phoneOrNameKind(entry.trim()) === 'name';
}

/** The address that is handed on. */
export function recipientFor(channel: ComposeChannel, entry: string): string {
  const field = channel.gateway?.field;
  if (field?.type !== 'phone' && field?.type !== 'phoneOrName') return entry.trim();
  const value = normalizeFieldValue(field, entry);
  // A gateway to the whole world takes a number without its plus for one of its own country.
  return field.type === 'phone' || recipientIsName(channel, entry) ? value : value.replace(/\D/g, '');
}

export function recipientProblem({ gateway }: ComposeChannel, entry: string): string | null {
  if (!gateway) return null;
  const { field } = gateway;
  if (field.type !== 'phoneOrName') return field.patternHelp ?? null;
  return fieldProblem(field, normalizeFieldValue(field, entry));
}

// What was typed for any channel

interface ComposeStation {
  readonly call: string;
  readonly groups: readonly MessageGroup[];
}

/** Whether a message can go there, and what is wrong with what was typed where it can't. */
interface RecipientVerdict {
  readonly valid: boolean;
  readonly problem: string | null;
}

const BULLETIN_GROUP = /^[A-Z0-9]{0,5}$/i;

export function judgeRecipient(channel: ComposeChannel, entry: string, station: ComposeStation): RecipientVerdict {
  const typed = entry.trim();
  const verdict = (valid: boolean, problem: string | null) => ({
    valid,
    problem: valid || typed === '' ? null : problem,
  });
  switch (channel.id) {
    case RADIO_CHANNEL.id:
      return verdict(parseCallsign(typed) !== null, t('compose.invalid.callsign'));
    case BULLETIN_CHANNEL.id:
      return verdict(BULLETIN_GROUP.test(typed), t('compose.invalid.group'));
    case GROUP_CHANNEL.id: {
      const problem = newGroupProblem(typed, station);
      return verdict(problem === null, problem && t(`messageGroups.problem.${problem}`, { count: MAX_MESSAGE_GROUPS }));
    }
    default:
      return verdict(recipientLooksValid(channel, typed), recipientProblem(channel, typed));
  }
}

/** Why a group of this name can be neither opened nor added. */
function newGroupProblem(name: string, { groups, call }: ComposeStation) {
  if (findGroup(groups, name)) return null;
  return groups.length >= MAX_MESSAGE_GROUPS ? 'full' : groupNameProblem(name, groups, call);
}
