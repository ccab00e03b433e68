/*
 * Draws three small looping scenes that show the app at work: a message being delivered, a form
 * being answered and stations checking in to a net. The message scene counts its steps with a
 * timer in React state, while the other two give a shared clock and tracks to LoopingView. The
 * moments in those tracks are fractions of the loop, so changing a loop's length stretches its
 * whole scene. When a stage is not running, it shows its finished picture.
 */
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../i18n/catalog';
import { LoopingView } from '../../native/looping-view';
import type { LoopClock, Track } from '../../native/looping-view/api';
import { fonts, makeStyles, radius, useTheme } from '../../ui';
import { DeliveryPips } from '../delivery/delivery-pips';
import { deliveryStateLabel } from '../delivery/delivery-texts';
import { arriving, type StageProps, sceneClock } from './scene';

/** The message stays delivered for two of the steps. */
const DELIVERY = ['transmitted', 'digipeated', 'acked', 'acked'] as const;
/**
 * Four steps make a round of 5600 ms, of which the message is delivered for the last 2800.
 */
const DELIVERY_STEP_MS = 1400;

/** A message climbs through its delivery states. */
export function MessagesStage({ running }: StageProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const [step, setStep] = useState(0);
  useEffect(() => {
    // A stopped stage sets no timer. The step is kept while it rests, so it is set back to 0 on
    // the next start, or the message would begin halfway through.
    if (!running) return;
    setStep(0);
    // Works from the previous step, so the interval needn't be set up again on each change. After
    // the last one, (3 + 1) % 4 leads back to 0.
    const timer = setInterval(() => setStep((before) => (before + 1) % DELIVERY.length), DELIVERY_STEP_MS);
    return () => clearInterval(timer);
  }, [running]);
  // While stopped the left side is false, so the message shows as delivered whatever the step was.
  const state = (running && DELIVERY[step]) || 'acked';
  return (
    <View style={styles.scene}>
      <View style={[styles.bubble, styles.incoming]}>
        <Text style={type.callsign}>N1CALL-7</Text>
        <Text style={styles.words}>{t('onboarding.showcase.messageIn')}</Text>
      </View>
      <View style={[styles.bubble, styles.own]}>
        <Text style={styles.words}>{t('onboarding.showcase.messageOut')}</Text>
        <View style={styles.delivery}>
          <DeliveryPips state={state} />
          <Text style={type.caption}>{deliveryStateLabel(state, t)}</Text>
        </View>
      </View>
    </View>
  );
}

/**
 * The send button's scale over one loop. With 5200 ms it starts to shrink at 1040, is smallest at
 * 1248 and is back at 1560. It begins and ends at 1, so the loop restarts without a jump.
 */
const PRESS: Track = [
  [0, 1],
  [0.2, 1],
  [0.24, 0.94],
  [0.3, 1],
  [1, 1],
];

/** A form is sent to a service and answered. */
export function ServicesStage({ running }: StageProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Button and answer take the same clock, which keeps the order: the press is over at 0.3 and the
  // answer starts at 0.36. That is 1872 ms into the loop, and it is fully there 260 ms later.
  const clock = sceneClock(5200, running);
  return (
    <View style={styles.scene}>
      <View style={styles.form}>
        <Text style={type.sectionLabel}>{t('onboarding.showcase.serviceForm')}</Text>
        <View style={styles.chips}>
          <Text style={[styles.chip, styles.chipChosen]}>2 m</Text>
          <Text style={styles.chip}>70 cm</Text>
        </View>
        <LoopingView clock={clock} scale={PRESS} style={styles.send}>
          <Text style={styles.sendLabel}>{t('common.send')}</Text>
        </LoopingView>
      </View>
      <LoopingView clock={clock} {...arriving(0.36)} style={[styles.bubble, styles.incoming]}>
        <Text style={type.callsign}>REPEAT</Text>
        <Text style={styles.words}>146.940− T100.0 4mi NE</Text>
      </LoopingView>
    </View>
  );
}

/** Stations check in to a net, one after the other. */
export function NetsStage({ running }: StageProps) {
  const styles = useStyles();
  const { type } = useTheme();
  // The check-ins start at 600, 2100 and 3600 ms. The last is in place at 3900, well before the
  // scene fades at 0.93 of the loop, or 5580 ms; a later one would have to leave room for that.
  const clock = sceneClock(6000, running);
  return (
    <View style={styles.scene}>
      <Text style={[type.bodyStrong, styles.room]}>#APRSThursday</Text>
      <CheckIn call="N1CALL-7" text="onboarding.showcase.checkIn1" at={0.1} clock={clock} />
      <CheckIn call="N2CALL-9" text="onboarding.showcase.checkIn2" at={0.35} clock={clock} />
      <CheckIn call="N0CALL-5" text="onboarding.showcase.checkIn3" at={0.6} clock={clock} />
    </View>
  );
}

interface CheckInProps {
  readonly call: string;
  readonly text: MessageKey;
  /**
   * A fraction of the loop, not milliseconds. The row needs another 0.05 to come in and has to be
   * there by 0.9, the moment at which a stopped scene is shown.
   */
  readonly at: number;
  readonly clock: LoopClock;
}

function CheckIn({ call, text, at, clock }: CheckInProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // The callsign keeps its width and the text takes what is left, cut to one line, so rows stay
  // equally high in any language.
  return (
    <LoopingView clock={clock} {...arriving(at)} style={styles.checkIn}>
      <Text style={[type.callsign, styles.small]}>{call}</Text>
      <Text numberOfLines={1} style={[type.caption, styles.rest]}>
        {t(text)}
      </Text>
    </LoopingView>
  );
}

/**
 * The bubbles differ in side, colour and the one flattened corner, which points to whoever is
 * speaking.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  scene: { flex: 1, justifyContent: 'center', padding: 12 },
  bubble: { maxWidth: '92%', marginTop: 8, paddingHorizontal: 12, paddingVertical: 8, borderRadius: 14 },
  incoming: { alignSelf: 'flex-start', borderBottomLeftRadius: 4, backgroundColor: colors.surfaceRaised },
  own: { alignSelf: 'flex-end', borderBottomRightRadius: 4, backgroundColor: colors.brand200 },
  words: { ...type.message, fontSize: 12, lineHeight: 16 },
  delivery: { flexDirection: 'row', alignItems: 'center', gap: 8, marginTop: 5 },
  form: { gap: 8, padding: 10, borderRadius: radius.control, backgroundColor: colors.surfaceRaised },
  chips: { flexDirection: 'row', gap: 6 },
  chip: {
    ...type.caption,
    paddingHorizontal: 10,
    paddingVertical: 3,
    borderRadius: radius.pill,
    borderWidth: 1,
    borderColor: colors.border,
  },
  chipChosen: { borderColor: colors.brand500, backgroundColor: colors.brand500, color: colors.onBrand },
  send: { alignItems: 'center', paddingVertical: 8, borderRadius: radius.control, backgroundColor: colors.brand500 },
  sendLabel: { fontFamily: fonts.headingSemi, fontSize: 12, color: colors.onBrand },
  room: { marginBottom: 8 },
  checkIn: {
    flexDirection: 'row',
    alignItems: 'baseline',
    gap: 8,
    paddingVertical: 5,
    borderBottomWidth: 1,
    borderBottomColor: colors.dividerSoft,
  },
  small: { fontSize: 12 },
  rest: { flex: 1 },
}));
