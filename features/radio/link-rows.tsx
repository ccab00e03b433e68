/*
 * Draws the rows for links: one kind for a configured channel, one for a link that has no channel.
 * Both derive their colour, state word and explanations from the link's health, so that the parts
 * of a row agree. A channel row also has a switch, and a button beneath its content that opens the
 * channel's page. Both kinds hand their own hints to LinkFacts as children, which puts them below
 * the counters and readings that they share.
 */
import { type ReactNode, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import type { LinkStatusRow } from '../../engine/app-engine';
import { useEngineValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { silenceLabel } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import { problemText } from '../../foundation/locale/problem-text';
import { type Channel, describeChannel } from '../../links/channels/channel';
import { channelNameFor } from '../../links/channels/channel-path';
import { kissPortHint } from '../../links/channels/kiss-port';
import { useSnapshot } from '../../seam/use-snapshot';
import {
  IconChevron,
  IconGlobe,
  IconRadio,
  makeStyles,
  onComputer,
  ProblemText,
  radius,
  TapSwitch,
  type Theme,
  Touchable,
  useShared,
  useTheme,
  useWordsRoom,
} from '../../ui';
import { ChannelBeaconButton, ReconnectButton } from './link-buttons';
import { AudioLevelMeter, TncBatteryLine } from './link-readings';
import { discardText, isUp, linkCounters, linkHealth, linkStateWord, speaksNoKiss } from './link-state';

interface ChannelRowProps {
  readonly channel: Channel;
  /**
   * Undefined while the channel has no link; the row then leaves out the facts and buttons and
   * takes the neutral colour.
   */
  readonly link: LinkStatusRow | undefined;
  /** What keeps the channel from working. */
  readonly problem: string | null;
  /** The channel's page stands beside the list. */
  readonly selected?: boolean;
  /**
   * The row keeps no switch state of its own: it passes the wanted value on and goes on showing
   * channel.enabled.
   */
  readonly onToggle: (on: boolean) => void;
  readonly onPress: () => void;
}

/** A configured channel, whether or not it has a link. */
export function ChannelRow({ channel, link, problem, selected = false, onToggle, onPress }: ChannelRowProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  // This tells of pairing for the whole station, not for this channel; useStateWord narrows it
  // down.
  const isPairing = useSnapshot(useStation().linkDevices.pairing);
  const { name, enabled } = channel;
  const color = useLinkColor(link);
  const word = useStateWord(channel, link, problem, isPairing);
  // A channel that was switched off but still has a link isn't resting, so its facts stay in view
  // until the link is gone. A resting row puts the description beside the name, any other row
  // below it.
  const isResting = !enabled && !link && problem === null;
  const isQuiet = link !== undefined && linkHealth(link) === 'quiet';
  // A problem takes the place of the description, on screen and in the spoken label. It also locks
  // the switch while the channel is off, so a channel with a problem can be switched off but not
  // on.
  const description = problem ?? describeChannel(channel);
  // useWordsRoom is a hook called from within the markup, so the views that use it must not become
  // conditional.
  return (
    <View
      style={[
        shared.transport,
        isResting && shared.transportResting,
        isQuiet && styles.quiet,
        selected && shared.rowSelected,
      ]}
    >
      {/* Screen readers find nothing inside a button, so the one that opens the page lies under the row's other ones. */}
      <Touchable
        role="button"
        aria-label={[name, word, description].filter(Boolean).join(', ')}
        aria-current={selected ? 'page' : undefined}
        scaleTo={1}
        onPress={onPress}
        wash
        style={styles.under}
      />
      <View pointerEvents="box-none" style={[shared.inlineRow, styles.head]}>
        <View pointerEvents="none" style={[styles.title, useWordsRoom(110)]}>
          <LinkIcon isInternet={channel.type === 'aprs-is'} color={color} />
          <View style={[styles.words, useWordsRoom(70)]}>
            <Text numberOfLines={1} style={type.bodyStrong}>
              {name}
            </Text>
            {isResting && (
              <Text numberOfLines={2} style={type.caption}>
                {description}
              </Text>
            )}
          </View>
          {word && <Text style={[shared.statusText, { color }]}>{word}</Text>}
        </View>
        <TapSwitch value={enabled} disabled={problem !== null && !enabled} onChange={onToggle} label={name} />
        <View pointerEvents="none">
          <IconChevron />
        </View>
      </View>
      {!isResting && (
        <Text numberOfLines={1} style={[type.caption, styles.untouched]}>
          {description}
        </Text>
      )}
      {link && <ChannelLink channel={channel} link={link} />}
    </View>
  );
}

/**
 * The word at the right of a channel row; null shows none.
 */
function useStateWord(
  { type, enabled }: Channel,
  link: LinkStatusRow | undefined,
  problem: string | null,
  isPairing: boolean,
): string | null {
  const t = useT();
  // Without a link, an enabled channel is taken to be connecting, unless a problem already
  // explains why it can't.
  if (!link) return enabled && problem === null ? t('transport.state.connecting') : null;
  // Pairing goes before the link's own word, but just for enabled BLE channels, as the flag
  // doesn't say which device is being paired.
  return isPairing && type === 'ble' && enabled ? t('transport.state.pairing') : linkStateWord(link);
}

/**
 * The part of a channel row that needs a link: the facts with the hints that fit this channel,
 * then the buttons.
 */
function ChannelLink({ channel, link }: { readonly channel: Channel; readonly link: LinkStatusRow }) {
  const t = useT();
  const { type } = useTheme();
  const shared = useShared();
  const styles = useStyles();
  const channels = useEngineValue(({ config }) => config.channels);
  // Kept here and not in the beacon button, which goes away when the link drops or may not
  // transmit; the text outlasts it.
  const [beaconProblem, setBeaconProblem] = useState<string | null>(null);
  // A quiet link counts as up, so it can still send beacons.
  const up = isUp(link);
  const hungUp = !up && link.errorCode === 'ERR_HUNG_UP';
  // The last error is left out where the line about the hang-up already explains the state, and
  // where the link is stale.
  const error = !hungUp && linkHealth(link) !== 'stale' ? link.error : null;
  // A port hint takes precedence over the general hint that the device doesn't speak KISS, so the
  // two never show together.
  const port = kissPortHint(channel, link, channels);
  return (
    <>
      <LinkFacts link={link}>
        {hungUp && <Text style={shared.errorText}>{t('transport.ble.hungUp')}</Text>}
        {error ? (
          <Text numberOfLines={3} style={type.caption}>
            {t('transport.lastError', { error: problemText(error) })}
          </Text>
        ) : null}
        {port !== null && <Text style={type.caption}>{t('channel.kissPort.hint', { port })}</Text>}
        {port === null && speaksNoKiss(link) && <Text style={type.caption}>{t('transport.neverHeard.tnc')}</Text>}
      </LinkFacts>
      <View pointerEvents="box-none" style={[shared.inlineRow, styles.wraps]}>
        <ReconnectButton linkId={link.id} />
        {up && link.canTransmit && <ChannelBeaconButton channelId={channel.id} onProblem={setBeaconProblem} />}
      </View>
      <ProblemText text={beaconProblem} />
    </>
  );
}

/** A link that belongs to no channel, such as a recording that is being played. */
export function TransportRow({ link }: { readonly link: LinkStatusRow }) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const color = useLinkColor(link);
  const name = useEngineValue(({ config }) => channelNameFor(config.channels, link.id));
  const { id, kind, framesReceived } = link;
  const health = linkHealth(link);
  // Matters for audio links that are up and have received no frame yet. A quiet link gets its
  // explanation from LinkFacts instead.
  const neverHeardAudio = onComputer() ? 'transport.neverHeard.audio.computer' : 'transport.neverHeard.audio';
  // A replayed recording gets the globe, in line with radioSide, which doesn't count it among the
  // radios either.
  return (
    <View style={[shared.transport, health === 'quiet' && styles.quiet]}>
      <View style={shared.inlineRow}>
        <LinkIcon isInternet={kind === 'aprs-is' || kind === 'replay'} color={color} />
        <Text numberOfLines={1} style={[type.bodyStrong, styles.name]}>
          {name}
        </Text>
        <Text style={[shared.statusText, { color }]}>{linkStateWord(link)}</Text>
      </View>
      <LinkFacts link={link}>
        {health === 'up' && framesReceived === 0 && (
          <Text style={type.caption}>{t(kind === 'audio' ? neverHeardAudio : 'transport.neverHeard.tnc')}</Text>
        )}
      </LinkFacts>
      <View style={shared.inlineRow}>
        <ReconnectButton linkId={id} />
      </View>
    </View>
  );
}

/** What every link tells: its counters and readings, and what they mean where that isn't plain. */
function LinkFacts({ link, children }: { readonly link: LinkStatusRow; readonly children?: ReactNode }) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Quiet implies that silenceMs is a number above 600,000, so the fallback to 0 below merely
  // satisfies the type.
  const isQuiet = linkHealth(link) === 'quiet';
  // This is the key of a text and not the text itself, so it still has to go through t.
  const discarded = discardText(link);
  // Nothing in here takes presses, so in a channel row a tap on the facts reaches the button
  // beneath.
  return (
    <View pointerEvents="none" style={styles.facts}>
      <Text style={shared.mono}>{linkCounters(link)}</Text>
      <TncBatteryLine link={link} />
      {link.kind === 'audio' && <AudioLevelMeter />}
      {isQuiet && (
        <Text style={type.caption}>{t('transport.quiet.explain', { age: silenceLabel(link.silenceMs ?? 0) })}</Text>
      )}
      {discarded && <Text style={shared.errorText}>{t(discarded)}</Text>}
      {children}
    </View>
  );
}

function LinkIcon({ isInternet, color }: { readonly isInternet: boolean; readonly color: string }) {
  return isInternet ? <IconGlobe size={16} color={color} /> : <IconRadio size={16} color={color} />;
}

function useLinkColor(link: LinkStatusRow | undefined): string {
  return linkColor(useTheme(), link);
}

/**
 * Apart from the hook so that the choice is a plain function of theme and link.
 */
function linkColor({ colors, stateColors }: Theme, link: LinkStatusRow | undefined): string {
  if (!link) return colors.neutral600;
  // There is no default: under strict checks, a new kind of health without a case here fails to
  // compile.
  switch (linkHealth(link)) {
    case 'quiet':
      return colors.brand700;
    case 'up':
      return stateColors.delivered;
    case 'stale':
      return colors.neutral600;
    case 'down':
      // Down also covers links that are still connecting or reconnecting; just the error state
      // gets the colour of failure.
      return link.state === 'error' ? stateColors.failed : colors.neutral600;
  }
}

/**
 * The style named under stretches the page's button over the whole row, and untouched lets presses
 * on the description through to it.
 */
const useStyles = makeStyles(({ colors }) => ({
  under: { ...StyleSheet.absoluteFill, borderRadius: radius.card },
  quiet: { backgroundColor: colors.brand100 },
  wraps: { flexWrap: 'wrap' },
  // As wide as in the other rows, so that their switches stand in one column.
  head: { flexWrap: 'wrap', justifyContent: 'flex-end', columnGap: 12 },
  title: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8 },
  // Beside a long name the description would be cut off.
  words: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: 6 },
  name: { flex: 1, minWidth: 0 },
  untouched: { pointerEvents: 'none' },
  facts: { gap: 6 },
}));
