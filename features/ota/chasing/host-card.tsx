/*
 * Draws one host in a list as a card that can be pressed as a whole, with a smaller button for the
 * station page on top. Distances, time of day and time left for the position arrive as finished
 * words; the card adds the place name, the time bar and the state of the user's chase. That state
 * becomes either a status pill or, before any call, something that looks like the main button. The
 * visible texts let presses through to the large button beneath them.
 */
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { IconCheck, IconClock, IconSearch, makeStyles, radius, Touchable, useTheme } from '../../../ui';
import { useGridPlace } from '../../grid/grid-place';
import type { OtaHostRow } from '../bot/host-list';
import { OtaStatusPill, type OtaStatusPillProps, OtaTimeBar } from '../kit';
import { useOtaStyles } from '../use-ota-styles';
import type { OtaChase } from './chase-state';
import { ENDING_SOON_MINUTES, timeLeftShare } from './host-order';

interface OtaHostCardProps {
  readonly host: OtaHostRow;
  /**
   * Null when unknown, which removes both the figure and the bar. 0 keeps them.
   */
  readonly minutesLeft: number | null;
  /** How far away the host is and in which direction, in words. */
  readonly reach: string | null;
  /** What time of day it is there, in words. */
  readonly dayPart: string | null;
  /** How far the user's chase of this host has got; absent while there is none. */
  readonly chase?: OtaChase['status'];
  /** How long the host still waits for the user's position, in words. */
  readonly positionLeft: string | null;
  readonly selected?: boolean;
  /** Whether the name of the grid square may be looked up: every one is a question to an outside service. */
  readonly placed?: boolean;
  readonly onOpen: () => void;
  readonly onStation: () => void;
}

/** A host who is on the air. A press anywhere leads to the host. */
export function OtaHostCard(props: OtaHostCardProps) {
  // `props` stays whole because `useChaseStatus` reads `chase` and `positionLeft` from it.
  const { host, minutesLeft, reach, dayPart, selected = false, placed = true, onOpen, onStation } = props;
  const ota = useOtaStyles();
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  const { callsign, location, op } = host;
  // The check for null must come first, as JavaScript compares null like 0 and would call an
  // unknown time ending.
  const isEnding = minutesLeft !== null && minutesLeft < ENDING_SOON_MINUTES;
  // The grid of the op on the site goes before the one in the host row.
  const grid = op?.grid ?? host.grid;
  // The hook is called in either case; null is how a lookup is avoided. The card then falls back
  // to the op's country.
  const place = useGridPlace(placed ? grid : null);
  const whereabouts = [grid, place?.name ?? op?.country, dayPart].filter(Boolean).join(' · ');
  // Used twice, in the head and in the label for screen readers. That label has to gather all the
  // facts itself, since the texts are siblings of the button and not its content.
  const left = minutesLeft === null ? null : t('ota.chase.opLeft', { left: minutesLeft });
  const status = useChaseStatus(props);
  return (
    <View style={[ota.card, selected && ota.cardSelected]}>
      {/* Screen readers find nothing inside a button, so the one of the card lies under the one of the station. */}
      <Touchable
        role="button"
        aria-label={[callsign, left, location, whereabouts, reach, status.label].filter(Boolean).join(', ')}
        aria-current={selected || undefined}
        scaleTo={1}
        onPress={onOpen}
        style={({ pressed }) => [styles.under, pressed && ota.outlinePressed]}
      />
      <View pointerEvents="box-none" style={styles.head}>
        <View pointerEvents="none" style={styles.shrinks}>
          <Text numberOfLines={1} style={ota.callsign}>
            {callsign}
          </Text>
        </View>
        <Touchable
          role="button"
          aria-label={t('common.openStationPage', { callsign })}
          hitSlop={8}
          scaleTo={0.9}
          wash
          onPress={onStation}
          style={styles.station}
        >
          <IconSearch size={12} color={colors.brand700} />
        </Touchable>
        <View pointerEvents="none" style={styles.headEnd}>
          <Text numberOfLines={1} style={[ota.meta, styles.takesRoom]}>
            {op && t('ota.chase.opNumber', { n: op.opNumber })}
          </Text>
          {left !== null && <Text style={[ota.figure, isEnding && ota.figureEnding]}>{left}</Text>}
        </View>
      </View>
      <View pointerEvents="none" style={styles.body}>
        {minutesLeft !== null && <OtaTimeBar share={timeLeftShare(minutesLeft)} tone={isEnding ? 'ending' : 'good'} />}
        {location ? (
          <Text numberOfLines={2} style={ota.body}>
            {location}
          </Text>
        ) : null}
        {whereabouts !== '' && (
          <Text numberOfLines={2} style={ota.meta}>
            {whereabouts}
          </Text>
        )}
        <View style={styles.foot}>
          <OpFacts host={host} reach={reach} />
          {status.tone ? (
            <OtaStatusPill label={status.label} tone={status.tone} icon={status.icon} />
          ) : (
            <View style={[ota.primary, styles.chase]}>
              <Text style={[ota.primaryText, ota.primarySmallText]}>{status.label}</Text>
            </View>
          )}
        </View>
      </View>
    </View>
  );
}

/**
 * Fills the left of the card's foot with the reach and one line on the op. Either may be missing.
 */
function OpFacts({ host: { op }, reach }: Pick<OtaHostCardProps, 'host' | 'reach'>) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  // Null means the number isn't known and is left out, while 0 contacts is a fact worth showing.
  // Chasers are treated differently: 0 and unknown are both left out.
  const qsos = op?.qsos ?? null;
  const chasers = op?.chasers ?? 0;
  const facts = [
    qsos !== null && t('ota.card.qsos', { count: qsos }),
    chasers > 0 && t('ota.chase.opChasing', { count: chasers }),
  ].filter(Boolean);
  // "On the air" is the last resort for when there are neither numbers nor a reach, so the column
  // isn't empty. With a reach alone this is false and no second line is drawn.
  const last = facts.length > 0 ? facts.join(' · ') : reach === null && t('ota.chase.onTheAir');
  return (
    <View style={styles.takesRoom}>
      {reach !== null && (
        <Text numberOfLines={1} style={[ota.meta, ota.metaStrong]}>
          {reach}
        </Text>
      )}
      {last && (
        <Text numberOfLines={1} style={ota.meta}>
          {last}
        </Text>
      )}
    </View>
  );
}

/**
 * The presence of `tone` decides the look: with it the card draws a pill, without it the filled
 * shape of a button.
 */
interface ChaseStatus {
  readonly label: string;
  /** Absent while the user hasn't called the host. */
  readonly tone?: OtaStatusPillProps['tone'];
  readonly icon?: ReactNode;
}

/**
 * Turns the status of the chase into label, colour and icon. The same label ends up in the card's
 * spoken text, so both agree.
 */
function useChaseStatus({ chase, positionLeft }: Pick<OtaHostCardProps, 'chase' | 'positionLeft'>): ChaseStatus {
  const { stateColors } = useTheme();
  const t = useT();
  // Shared by the two states in which the user has done their part and waits for an answer.
  const waits = <IconClock size={15} color={stateColors.sent} />;
  switch (chase) {
    case 'worked':
      return {
        label: t('ota.card.worked'),
        tone: 'worked',
        icon: <IconCheck size={15} color={stateColors.delivered} />,
      };
    case 'pending-host':
      return { label: t('ota.card.waitingQsl'), tone: 'waiting', icon: waits };
    case 'called':
      return { label: t('ota.card.called'), tone: 'waiting', icon: waits };
    // With "3:00" as `positionLeft` the label includes that time; with null it just asks for the
    // position.
    case 'position-needed':
      return {
        label:
          positionLeft === null ? t('ota.card.sendPosition') : t('ota.card.sendPositionLeft', { left: positionLeft }),
        tone: 'action',
      };
    case 'refused':
      return { label: t('ota.card.refused'), tone: 'problem' };
    case 'lapsed':
      return { label: t('ota.card.callAgain'), tone: 'action' };
    // Also takes an absent chase and any status not named above. The label lies in a part that
    // ignores touches, so pressing it opens the host and sends nothing by itself.
    default:
      return { label: t('ota.card.chase') };
  }
}

/**
 * `under` stretches over the whole card. It is the first child, so later ones lie above it, and
 * they need `pointerEvents` of "none" or "box-none" to let a press reach it. A new button in the
 * body would get no presses while the body is set to "none".
 */
const useStyles = makeStyles(() => ({
  under: { ...StyleSheet.absoluteFill, borderRadius: radius.card },
  head: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  shrinks: { flexShrink: 1 },
  station: { width: 24, height: 24, alignItems: 'center', justifyContent: 'center', borderRadius: radius.pill },
  headEnd: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: 8 },
  takesRoom: { flex: 1, minWidth: 0 },
  body: { gap: 8 },
  foot: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  chase: { minHeight: 40 },
}));
