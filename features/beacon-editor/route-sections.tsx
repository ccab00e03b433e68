/*
 * Edits the beacon's digipeater path and the channels it is sent on. The path is typed as text but
 * stored as a list, and is saved even when the check finds issues, which are then listed under the
 * field. For the channels an empty `sendVia` stands for everywhere, so there is no separate flag
 * to keep in step.
 */
import { Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { beaconLinkChoices } from '../../links/channels/channel';
import { parseChannelPathText } from '../../links/channels/channel-path';
import { Chip, GoneChannels, GroupBody, hapticSelect, SettingsGroup, useShared, useTheme } from '../../ui';
import { isPrimaryBeacon } from '../beacon/beacon-profile';
import type { BeaconSectionProps } from '../beacon/beacon-writer';
import { checkPath } from '../composer/compose-packet';
import { IssueTexts } from '../composer/issue-texts';
import { StoredField } from './stored-field';

/**
 * Joins the hops for the field, so ['WIDE1-1', 'WIDE2-1'] reads 'WIDE1-1, WIDE2-1'. The parser has
 * to accept this separator, since text that was shown can be committed again.
 */
const HOPS_BETWEEN = ', ';

/** Which digipeaters the beacon asks to repeat it. */
export function PathSection({ profile, save }: BeaconSectionProps) {
  const t = useT();
  const label = t('beacon.section.path');
  // The sentence for the primary beacon is null for others, and the filter drops it before the
  // join so that no double space is left.
  const info = [
    t('beacon.path.info'),
    isPrimaryBeacon(profile) ? t('beacon.path.info.station') : null,
    t('beacon.path.info.channel'),
  ];
  return (
    <SettingsGroup
      title={label}
      info={{ placement: 'beacon.path', docs: 'beaconing', text: info.filter(Boolean).join(' ') }}
    >
      <GroupBody>
        <View>
          <StoredField
            upperCase
            aria-label={label}
            stored={profile.path.join(HOPS_BETWEEN)}
            placeholder={t('beacon.pathPlaceholder')}
            onCommit={(typed) => {
              // Returned in joined form after the save, so the field is handed the path as it was
              // understood and not as it was typed.
              const path = parseChannelPathText(typed);
              save({ path });
              return path.join(HOPS_BETWEEN);
            }}
          />
          <IssueTexts issues={checkPath(profile.path).issues} />
        </View>
      </GroupBody>
    </SettingsGroup>
  );
}

/** Which channels the beacon goes out on. */
export function SendViaSection({ profile, save }: BeaconSectionProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const channels = useEngineValue(({ config }) => config.channels);
  // May still name channels that are no longer configured. They have no chip below but keep the
  // list from being empty, so the chip for everywhere stays unchosen; `GoneChannels` gets the full
  // list for that reason.
  const { sendVia } = profile;
  const label = t('beacon.section.sendVia');

  // Adds the id or takes it out, working on the list that `save` hands in. From ['a'], a tap on b
  // gives ['a', 'b'], and taps on a and then b lead to ['b'] and []. Taking out the last one
  // therefore means everywhere again, not nowhere. `route` is set to 'all' along with it, as the
  // chip for everywhere does.
  function flip(id: string) {
    hapticSelect();
    save(({ sendVia: ids }) => ({
      route: 'all',
      sendVia: ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id],
    }));
  }

  return (
    <SettingsGroup title={label}>
      <GroupBody>
        <View role="group" aria-label={label} style={shared.chipRow}>
          <Chip
            role="checkbox"
            label={t('beacon.chip.everywhere')}
            chosen={sendVia.length === 0}
            onPress={() => save({ route: 'all', sendVia: [] })}
          />
          {beaconLinkChoices(channels).map((channel) => (
            <Chip
              key={channel.id}
              role="checkbox"
              label={channel.label}
              chosen={sendVia.includes(channel.id)}
              onPress={() => flip(channel.id)}
            />
          ))}
        </View>
        <GoneChannels named={sendVia} />
        <Text style={type.caption}>
          {t(sendVia.length === 0 ? 'beacon.sendVia.everywhere' : 'beacon.sendVia.named')}
        </Text>
      </GroupBody>
    </SettingsGroup>
  );
}
