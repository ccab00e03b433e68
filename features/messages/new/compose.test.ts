/*
 * Checks the rules behind the compose screen without rendering it: which services become channels,
 * how entries are judged, where they lead and which stations are offered. The gateways are made up
 * by a small builder, and the channels derived from them feed the tables further down. Each table
 * row is a test of its own, numbered in its title by %#.
 */
import { expect, test } from 'vitest';
import { DEFAULT_MESSAGE_GROUPS, MAX_MESSAGE_GROUPS, type MessageGroup } from '../../../config/message-settings';
import type { ServiceField, ServiceManifest } from '../../services/manifest';
import {
  BULLETIN_CHANNEL,
  type ComposeChannel,
  deriveChannels,
  GROUP_CHANNEL,
  judgeRecipient,
  RADIO_CHANNEL,
} from './compose-channels';
import { suggestionsFor, writingPlace } from './compose-suggestions';

/**
 * Builds a manifest with a single send command. Passing null leaves that command without fields,
 * so it has nobody to send to; an object overrides parts of a plain text field.
 */
function gateway(id: string, field: Partial<ServiceField> | null): ServiceManifest {
  const fields: ServiceField[] = field ? [{ name: 'to', label: 'Phone Number', type: 'text', ...field }] : [];
  return {
    id,
    name: `${id.toUpperCase()} gateway`,
    callsign: id.toUpperCase(),
    category: 'gateway',
    description: '',
    status: 'verified',
    commands: [{ id: 'send', label: 'Send', description: '', template: '{to}', fields }],
  };
}

/**
 * The four differ on purpose: a pattern with help text, no field at all, a pattern without help
 * text, and a bare text field.
 */
const SERVICES = [
  gateway('sms', { type: 'phoneOrName', maxLength: 10, pattern: '[+]?[0-9]{10,12}', patternHelp: 'Ten digits' }),
  gateway('radiogram', null),
  gateway('whatsapp', { type: 'phone', pattern: '[+]?[0-9]{7,15}' }),
  gateway('wlnk', {}),
];
/**
 * The first two places are radio and bulletin. The radiogram service yields no channel, so
 * WhatsApp follows SMS directly, and a change in that order would shift these names.
 */
const [, , SMS, WHATSAPP, WINLINK] = deriveChannels(SERVICES) as ComposeChannel[];

test('a gateway is a channel when it can send to somebody', () => {
  // Groups are absent here because the screen inserts them itself, depending on a feature flag.
  const channels = deriveChannels(SERVICES);
  expect(channels.map(({ id }) => id)).toEqual(['radio', 'bulletin', 'sms', 'whatsapp', 'wlnk']);
  expect(SMS).toMatchObject({ label: { text: 'SMS' }, recipientLabel: { text: 'phone number' } });
});

/**
 * As many groups as are allowed, named G0, G1 and so on. A new name must then be refused, while G3
 * passes because it is already there.
 */
const FULL = Array.from(
  { length: MAX_MESSAGE_GROUPS },
  (_, i): MessageGroup => ({
    ...DEFAULT_MESSAGE_GROUPS[0]!,
    name: `G${i}`,
  }),
);

// Columns are channel, entry, validity, the expected problem and, where it matters, the groups. A
// null problem demands that none is reported, also for invalid entries: an empty radio field and
// WhatsApp's "12" are refused without words. The SMS number is longer than its field's maxLength
// of 10 as typed, but has exactly ten digits once the punctuation is gone.
test.each<[ComposeChannel, string, boolean, RegExp | null, (readonly MessageGroup[])?]>([
  [RADIO_CHANNEL, '', false, null],
  [RADIO_CHANNEL, ' N0CALL-9 ', true, null],
  [RADIO_CHANNEL, 'N0CALL-123', false, /callsign/],
  [BULLETIN_CHANNEL, '', true, null],
  [BULLETIN_CHANNEL, 'SIXSIX', false, /up to 5/],
  [GROUP_CHANNEL, '', false, null],
  [GROUP_CHANNEL, 'CLUB', true, null],
  [GROUP_CHANNEL, 'Q0OWN', false, /own callsign/],
  [GROUP_CHANNEL, 'BLNX', false, /bulletin/],
  [GROUP_CHANNEL, 'CLUB', false, /up to 20/, FULL],
  [GROUP_CHANNEL, 'G3', true, null, FULL],
  [SMS!, '(555) 123-4567', true, null],
  [SMS!, 'Home', true, null],
  [SMS!, '123', false, /Ten digits/],
  [WHATSAPP!, '+1 555 123 4567', true, null],
  [WHATSAPP!, '12', false, null],
])(
  'what was typed is judged by its channel (%#)',
  (channel, entry, valid, problem, groups = DEFAULT_MESSAGE_GROUPS) => {
    const verdict = judgeRecipient(channel, entry, { call: 'Q0OWN', groups });
    expect(verdict.valid).toBe(valid);
    if (problem) expect(verdict.problem).toMatch(problem);
    else expect(verdict.problem).toBeNull();
  },
);

const thread = (id: string) => ({ pathname: '/thread/[id]', params: { id } });

// QST is typed on the radio channel but leads to a group thread, since it is among the default
// groups. The WhatsApp row leaves out the pathname, which toMatchObject permits.
test.each<[ComposeChannel, string, unknown]>([
  [RADIO_CHANNEL, 'N0CALL-9', { pathname: '/thread/[id]', params: { id: 'direct:N0CALL', to: 'N0CALL-9' } }],
  [RADIO_CHANNEL, 'QST', thread('group:QST')],
  [BULLETIN_CHANNEL, '', thread('bulletin:general')],
  [BULLETIN_CHANNEL, 'WX', thread('bulletin:WX')],
  [GROUP_CHANNEL, 'CLUB', thread('group:CLUB')],
  [SMS!, '(555) 123-4567', thread('sms:5551234567')],
  [SMS!, 'Home', thread('sms:home')],
  [WHATSAPP!, '+1 555 123 4567', { params: { id: 'whatsapp', command: 'send', prefill: '+15551234567' } }],
  [WINLINK!, 'n0call', { pathname: '/winlink', params: { to: 'n0call' } }],
])('a message is written where its channel keeps it (%#)', (channel, entry, place) => {
  // With groupStationSsids on, N0CALL-9 lands in the thread of N0CALL and keeps its full callsign
  // in "to".
  const config = { messageGroups: DEFAULT_MESSAGE_GROUPS, groupStationSsids: true };
  expect(writingPlace(channel, entry, config, true)).toMatchObject(place as object);
});

test('stations are offered without the operator’s own, a dozen until something is typed', () => {
  // One own station and twenty others. They carry just a callsign, the only property that the
  // radio case reads, hence the cast.
  const heard = ['Q0OWN-7', ...Array.from({ length: 20 }, (_, i) => `N${i}PEER-9`)].map((callsign) => ({ callsign }));
  const offered = (entry: string) =>
    suggestionsFor(RADIO_CHANNEL, entry, { stations: heard as never, threads: [], groups: [], call: 'Q0OWN' })?.rows;
  expect(offered('')).toHaveLength(12);
  expect(offered('peer')).toHaveLength(20);
  // The own station is the only one containing "q0", so nothing remains once it is left out.
  expect(offered('q0')).toHaveLength(0);
});
