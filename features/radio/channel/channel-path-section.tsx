/*
 * Lets the operator choose which path a channel sends with, and says in a sentence what that
 * choice leads to. The outer component decides whether the section appears at all; the inner one
 * shows the choice, the field for a custom path with its issues, and a note on beacons that are
 * too frequent for HF. All of it is derived from the stored channel and the station's
 * configuration, so a change shows once update has stored it.
 */
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useFeatureFlag } from '../../../foundation/remote/feature-flags';
import {
  CHANNEL_PATH_MODES,
  channelHasPath,
  fastBeaconsOnHf,
  HF_BEACON_MIN_SECONDS,
  parseChannelPathText,
} from '../../../links/channels/channel-path';
import { ChipChoice, CommitTextInput, GroupBody, SettingsGroup, useShared, useTheme } from '../../../ui';
import { beaconName, stationPath } from '../../beacon/beacon-profile';
import { checkPath } from '../../composer/compose-packet';
import { IssueTexts } from '../../composer/issue-texts';
import { useBleReceiveOnly } from '../bluetooth/ble-receive-only';
import { AccentNote } from '../device-parts';
import type { ChannelEditorProps } from './channel-editor';

/** The digipeaters that a radio asks to repeat what the station sends. */
export function ChannelPathSection(props: ChannelEditorProps) {
  const { channel } = props;
  // Called before the returns and for each type of channel, because React needs the same hooks in
  // the same order at every render.
  const onlyListens = useBleReceiveOnly(channel);
  if (!channelHasPath(channel)) return null;
  // A channel that doesn't transmit has no use for a path, so the section is left out instead of
  // being shown without effect.
  if (channel.type === 'network' && !channel.isTransmit) return null;
  if (channel.type === 'ble' && onlyListens) return null;
  return <ChannelPath {...props} />;
}

function ChannelPath({ channel, update }: ChannelEditorProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const hfAllowed = useFeatureFlag('hf-packet');
  const path = useEngineValue(({ config }) => stationPath(config));
  // Holds the names of the beacons for the note below; an empty list means no note.
  const tooOften = useEngineValue(({ config }) => fastBeaconsOnHf(channel, config.beacons, hfAllowed).map(beaconName));
  const { pathMode, customPath } = channel;
  const label = t('channel.path');

  function effect(): string {
    if (pathMode === 'station') {
      return path.length === 0
        ? t('channel.path.station.detailEmpty')
        : t('channel.path.station.detail', { path: path.join(', ') });
    }
    // A custom path without hops sends none, so it gets the same sentence as the mode "none".
    const sendsNone = pathMode === 'none' || customPath.length === 0;
    return t(sendsNone ? 'channel.path.none.detail' : 'channel.path.custom.detail');
  }

  function savePath(text: string) {
    const hops = parseChannelPathText(text);
    // Compares the hops after parsing, so that another way of typing the same path saves nothing:
    // "wide1-1  wide2-1," over a stored WIDE1-1, WIDE2-1 is no change. Issues don't hold the save
    // back, as they are worked out from the stored path and shown under the field.
    if (hops.join() !== customPath.join()) update({ customPath: hops });
  }

  return (
    <SettingsGroup title={label} info={{ placement: 'channel.path', docs: 'beaconing', text: t('channel.path.info') }}>
      <GroupBody>
        <ChipChoice
          label={label}
          value={pathMode}
          options={CHANNEL_PATH_MODES.map((value) => ({ value, label: t(`channel.path.${value}`) }))}
          onChange={(mode) => update({ pathMode: mode })}
        />
        {pathMode === 'custom' && (
          <View>
            <CommitTextInput
              aria-label={label}
              stored={customPath.join(', ')}
              placeholder={t('channel.path.placeholder')}
              autoCapitalize="characters"
              autoCorrect={false}
              style={shared.input}
              onCommit={savePath}
            />
            <IssueTexts issues={checkPath(customPath).issues} />
          </View>
        )}
        <Text style={type.caption}>{effect()}</Text>
        {tooOften.length > 0 && (
          <AccentNote
            text={t('channel.path.hfFast', { minutes: HF_BEACON_MIN_SECONDS / 60, beacons: tooOften.join(', ') })}
          />
        )}
      </GroupBody>
    </SettingsGroup>
  );
}
