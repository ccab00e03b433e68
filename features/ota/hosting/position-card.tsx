/*
 * Shows one position report in two places: a card with the full story and a bar with the short
 * one. Both read the same host.position, so they agree on the time left, the sending state and the
 * note. The wording, the send button and the note are small shared components, and a press calls
 * position.send. Nothing is timed or stored here; the countdown moves when the host brings new
 * values.
 */
import { Text, View } from 'react-native';
import { countdown, relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { fonts, InfoTip, makeStyles } from '../../../ui';
import { ToneText } from '../../cloud/remote-station/holder-line';
import { hasEnded } from '../chasing/chase-position';
import type { Host } from '../chasing/use-host';
import { OtaCard, OtaPrimaryButton } from '../kit';
import { useOtaStyles } from '../use-ota-styles';
import type { PositionReport } from './use-position-report';

/** The position report that the bot waits for: why, how long, and what came of it. */
export function PositionCard({ host }: { readonly host: Host }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const { callsign, chase, position, now } = host;
  // The card goes once the contact is worked or the chase has ended, even if the report was never
  // sent. Until then it stays, also after the bot has accepted the report.
  if (position.askedAt === null || chase.status === 'worked' || hasEnded(chase)) return null;
  const askedAt = (
    <Text style={ota.meta}>{t('otaHost.position.askedAt', { age: relativeAgePhrase(position.askedAt, now) })}</Text>
  );
  if (position.isDone) {
    // Acceptance outranks whatever is known of the transmission: a report that was repeated on the
    // air still reads as accepted once the chase is confirmed. The state is part of the
    // translation keys, so a new one needs both a title and a detail text.
    const isAccepted = chase.chasingConfirmedAt !== null;
    const state = isAccepted ? 'accepted' : position.proof?.repeated ? 'digipeated' : 'sent';
    return (
      <OtaCard style={styles.done}>
        <Text role="status" style={ota.title}>
          {t(`otaHost.position.${state}`)}
        </Text>
        <Text style={ota.meta}>{t(`otaHost.position.${state}.detail`, { callsign })}</Text>
        {!isAccepted && (
          <>
            <SendButton position={position} />
            <Note position={position} />
          </>
        )}
        {askedAt}
      </OtaCard>
    );
  }
  // Running out of time changes the wording and the border but takes nothing away: at 0 ms left
  // the report can still be sent.
  return (
    <OtaCard tone="attention" style={position.leftMs === 0 && styles.late}>
      <Text role="alert" style={ota.title}>
        <Wanted position={position} />
      </Text>
      <Text style={ota.meta}>
        {position.leftMs > 0 ? t('otaHost.position.wanted.detail', { callsign }) : t('otaHost.position.late.detail')}
      </Text>
      {position.beaconProblem !== null && <Text style={ota.problem}>{position.beaconProblem}</Text>}
      <View style={styles.row}>
        <SendButton position={position} />
        <InfoTip label={t('otaHost.position.ownBeacon.label')} placement="ota-host-position">
          {t('otaHost.position.ownBeacon')}
        </InfoTip>
      </View>
      <Note position={position} />
      {askedAt}
    </OtaCard>
  );
}

/** The same under the page, so that it isn't overlooked. */
export function PositionBar({ host: { chase, position } }: { readonly host: Host }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  // Stricter than the card: the bar shows only while the chase itself stands at position-needed,
  // so the card can remain on the page after the bar has gone.
  if (position.askedAt === null || chase.status !== 'position-needed') return null;
  // A sent report leaves the bar up with the button to send again. The seconds are rounded up, so
  // 12,400 ms reads 13 and the last millisecond still reads 1, never 0.
  return (
    <View style={ota.bottomBar}>
      <View style={styles.bar}>
        <Text style={styles.barTitle}>
          {position.isDone ? t('otaHost.pinned.sent') : <Wanted position={position} />}
        </Text>
        {!position.isDone && position.beaconProblem !== null && (
          <Text style={ota.problem}>{position.beaconProblem}</Text>
        )}
        <SendButton position={position} />
        {position.isDone && position.repeatMs > 0 && (
          <Text style={ota.meta}>{t('otaHost.pinned.dedupe', { seconds: Math.ceil(position.repeatMs / 1000) })}</Text>
        )}
        <Note position={position} />
      </View>
    </View>
  );
}

interface PositionProps {
  readonly position: PositionReport;
}

/**
 * Gives bare text and not an element of its own, so it has to stand inside a Text, whose style it
 * takes on.
 */
function Wanted({ position: { leftMs } }: PositionProps) {
  const t = useT();
  return leftMs > 0 ? t('otaHost.position.wanted', { countdown: countdown(leftMs) }) : t('otaHost.position.asked');
}

/**
 * Sending is checked before done, so a second sending also shows as under way. Only a sending in
 * progress disables the button; a finished report can go out again.
 */
function SendButton({ position: { isDone, isSending, send } }: PositionProps) {
  const styles = useStyles();
  const t = useT();
  return (
    <OtaPrimaryButton
      size="small"
      label={t(isSending ? 'otaHost.sending' : isDone ? 'otaHost.position.sendAgain' : 'otaHost.position.send')}
      disabled={isSending}
      style={styles.grows}
      onPress={send}
    />
  );
}

/**
 * The alert role has the note read out when it appears. Only a bad tone gets the problem style;
 * the others look like plain meta text.
 */
function Note({ position: { note } }: PositionProps) {
  const ota = useOtaStyles();
  if (!note) return null;
  return (
    <View role="alert">
      <ToneText said={note} style={note.tone === 'bad' ? ota.problem : ota.meta} />
    </View>
  );
}

/**
 * The bar fills a narrow screen and stops at 692 on a wide one, where alignSelf keeps it in the
 * middle.
 */
const useStyles = makeStyles(({ colors, stateColors }) => ({
  done: { backgroundColor: stateColors.repeatedSubtle },
  late: { borderColor: stateColors.failed },
  row: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  grows: { flexGrow: 1 },
  bar: { width: '100%', maxWidth: 692, alignSelf: 'center', gap: 8 },
  barTitle: { fontFamily: fonts.heading, fontSize: 14, color: colors.text },
}));
