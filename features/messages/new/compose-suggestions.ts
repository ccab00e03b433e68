/*
 * Decides who is offered for a channel and which route a recipient or a suggestion leads to. These
 * are plain functions without state: callers pass in the settings and lists, so the same input
 * gives the same answer. Typed recipients go through writingPlace and picked ones through
 * suggestionPlace, and both must arrive at the same thread for the same person. That is why they
 * share threadHref, conversationRoute and the thread id helpers.
 */
import type { Href } from 'expo-router';
import type { AppConfig } from '../../../config/app-config';
import { findGroup, type MessageGroup } from '../../../config/message-settings';
import type { MessageKey } from '../../../i18n/catalog';
import { conversationRoute } from '../../../messaging/thread-routes';
import { groupThreadId, type Station, smsThreadId, type Thread } from '../../../storage';
import { BULLETIN_CHANNEL, type ComposeChannel, GROUP_CHANNEL, RADIO_CHANNEL, recipientFor } from './compose-channels';

type ComposeConfig = Pick<AppConfig, 'messageGroups' | 'groupStationSsids'>;

const WINLINK = 'wlnk';
const SMS = 'sms';

/** Where a message to a valid recipient is written. */
export function writingPlace(
  channel: ComposeChannel,
  entry: string,
  { messageGroups, groupStationSsids }: ComposeConfig,
  groupsOn: boolean,
): Href {
  const recipient = recipientFor(channel, entry);
  // Expects an entry that was already judged valid. The result depends on the channel: a thread
  // for radio, bulletins, groups and SMS, and the gateway's own form for the rest.
  switch (channel.id) {
    case RADIO_CHANNEL.id:
      // Whoever types the name of a group means the group, also while nobody listens for it here.
      return groupsOn && findGroup(messageGroups, recipient)
        ? threadHref(groupThreadId(recipient))
        : conversationRoute(recipient, groupStationSsids);
    case BULLETIN_CHANNEL.id:
      // An empty bulletin recipient becomes "bulletin:general", and "wx" becomes "bulletin:WX".
      return threadHref(`bulletin:${recipient.toUpperCase() || 'general'}`);
    case GROUP_CHANNEL.id:
      return threadHref(groupThreadId(recipient));
    case SMS:
      // Lower case makes "Home" and "home" the same thread, "sms:home".
      return threadHref(smsThreadId(recipient.toLowerCase()));
    default:
      return gatewayPlace(channel, { prefill: recipient });
  }
}

/** The gateway's own page. */
export function gatewayPlace({ id, gateway }: ComposeChannel, { prefill }: { readonly prefill?: string } = {}): Href {
  // This gateway has a page of its own, which takes the recipient as "to" and not as a command
  // with a prefill.
  if (id === WINLINK) {
    return { pathname: '/winlink', params: prefill === undefined ? {} : { to: prefill } } as Href;
  }
  // Without a prefill the page opens with no command chosen. With one, the first needs the second:
  // prefill "+15551234567" goes along with command "send".
  const form = prefill === undefined ? {} : { command: gateway?.command.id, prefill };
  return { pathname: '/service/[id]', params: { id, ...form } } as Href;
}

/** Somebody to write to, offered below the field. */
export type Suggestion =
  | { readonly kind: 'station'; readonly id: string; readonly station: Station }
  | { readonly kind: 'thread'; readonly id: string; readonly thread: Thread }
  | { readonly kind: 'group'; readonly id: string; readonly group: MessageGroup };

interface Suggestions {
  readonly heading: MessageKey;
  readonly rows: readonly Suggestion[];
}

interface ComposeSources {
  /** The last heard first. */
  readonly stations: readonly Station[];
  readonly threads: readonly Thread[];
  readonly groups: readonly MessageGroup[];
  /** The station's own, without an SSID. */
  readonly call: string;
}

const HEARD_AT_FIRST = 12;

/** Who is offered in a channel for what was typed; null in channels that know nobody. */
export function suggestionsFor({ id }: ComposeChannel, entry: string, sources: ComposeSources): Suggestions | null {
  const typed = entry.trim().toUpperCase();
  // Matches anywhere in the text and without regard to case, so "peer" finds N3PEER-9. A blank
  // entry matches every text, which shows the full list, but null never matches.
  const holds = (text: string | null) => text?.toUpperCase().includes(typed) === true;
  const ofThreads = (threads: readonly Thread[]): readonly Suggestion[] =>
    threads.map((thread) => ({ kind: 'thread', id: thread.id, thread }));
  switch (id) {
    case RADIO_CHANNEL.id: {
      // Comparing the beginning removes the own station under each of its SSIDs: call Q0OWN drops
      // Q0OWN-7.
      const others = sources.stations.filter(({ callsign }) => !callsign.startsWith(sources.call));
      // The limit applies before anything is typed. A search looks through all the others, so a
      // station beyond the first twelve can still be found.
      const offered = typed === '' ? others.slice(0, HEARD_AT_FIRST) : others.filter(({ callsign }) => holds(callsign));
      return {
        heading: 'compose.heardRecently',
        rows: offered.map((station) => ({ kind: 'station', id: station.callsign, station })),
      };
    }
    case BULLETIN_CHANNEL.id: {
      const boards = sources.threads.filter(({ kind, peer }) => kind === 'bulletin' && holds(peer));
      return { heading: 'compose.heardOnAir', rows: ofThreads(boards) };
    }
    case GROUP_CHANNEL.id:
      return {
        heading: 'compose.yourGroups',
        rows: sources.groups
          .filter(({ name }) => holds(name))
          .map((group) => ({ kind: 'group', id: group.name, group })),
      };
    case SMS: {
      // Either the number or the name may match, and a thread without a name is judged by its
      // number.
      const texting = sources.threads.filter(
        ({ kind, peer, displayName }) => kind === 'sms' && (holds(peer) || holds(displayName)),
      );
      return { heading: 'compose.alreadyTexting', rows: ofThreads(texting) };
    }
    default:
      return null;
  }
}

/** Where a suggestion leads. */
export function suggestionPlace(suggestion: Suggestion, groupStationSsids: boolean): Href {
  switch (suggestion.kind) {
    case 'station':
      return conversationRoute(suggestion.station.callsign, groupStationSsids);
    case 'group':
      return threadHref(groupThreadId(suggestion.group.name));
    // The thread's stored id is used as it stands, without building it again from the peer.
    case 'thread':
      return threadHref(suggestion.thread.id);
  }
}

function threadHref(id: string): Href {
  return { pathname: '/thread/[id]', params: { id } };
}
