/*
 * Shows a chase as a card with a title, a ladder of steps, what the bot or the host said, and
 * links to the op. The host object supplies the chase and the position facts; chaseSteps turns
 * them into step states, and those states choose the marks, colours and times of the ladder. The
 * card is empty for an idle chase, and that is when WorkedBefore can show a contact from an
 * earlier op. Both look up the user's own record of ops by callsign for the link into it.
 */
import { useRouter } from 'expo-router';
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../../i18n/catalog';
import { look } from '../../../native/look';
import { fonts, IconCheck, IconX, makeStyles, radius, useClock, useTheme } from '../../../ui';
import { deliveryStateLabel } from '../../delivery/delivery-texts';
import { sameStation } from '../bot/calls';
import type { OtaChasedOp } from '../bot/history';
import { OtaCard, OtaOutlineButton, OtaSectionLabel } from '../kit';
import { useOtaOps } from '../record/use-ota-ops';
import { SiteButton } from '../site/site-button';
import { useOtaStyles } from '../use-ota-styles';
import { CallTracker } from './call-section';
import { type ChaseStep, chaseSteps, hasEnded } from './chase-position';
import { callWords, isCallLost, type OtaChase } from './chase-state';
import type { Host } from './use-host';

/**
 * The Record type demands a title for each status except idle, so a new status in OtaChase does
 * not compile until it has one here. Idle needs none, as the card returns before looking it up.
 */
const TITLES: Readonly<Record<Exclude<OtaChase['status'], 'idle'>, MessageKey>> = {
  called: 'otaHost.chase.called',
  'position-needed': 'otaHost.chase.positionNeeded',
  'pending-host': 'otaHost.chase.pendingHost',
  worked: 'otaHost.chase.worked',
  refused: 'otaHost.chase.refused',
  lapsed: 'otaHost.chase.lapsed',
};

/** How far the user's call to the host has got. */
export function ChaseCard({ host }: { readonly host: Host }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const { stateColors } = useTheme();
  const t = useT();
  const { callsign, chase, position } = host;
  // Relies on the ops being listed newest first. It is undefined when no op with this host has
  // been recorded, and OpLinks then leaves its button out.
  const op = useChasedOps(callsign)[0];
  // Besides hiding the card, this narrows the status, so that TITLES can be indexed without an
  // idle entry.
  if (chase.status === 'idle') return null;
  const steps = chaseSteps(chase, position);
  // True only while the status is "called". As soon as the bot has answered, the title follows the
  // chase again, even if the delivery state of the call is still failed.
  const isLost = isCallLost(chase);
  return (
    <>
      <OtaSectionLabel text={t('otaHost.chaseTitle')} />
      <OtaCard>
        <Text
          role="status"
          style={[
            ota.title,
            chase.status === 'worked' && styles.worked,
            (isLost || hasEnded(chase)) && styles.failedText,
          ]}
        >
          {isLost ? deliveryStateLabel(chase.call?.state, t) : t(TITLES[chase.status], { callsign })}
        </Text>
        {chase.status === 'refused' && chase.refusalText !== null && (
          <Said who={t('otaHost.botSays')} text={chase.refusalText} edge={stateColors.failed} />
        )}
        <View>
          {steps.map((step, index) => (
            <LadderStep
              key={step.key}
              title={t(`otaHost.step.${step.key}`, { callsign })}
              state={step.state}
              next={steps[index + 1]?.state ?? null}
            >
              {step.key === 'called' && <CalledWords chase={chase} />}
              <StepTime step={step} />
              {step.key === 'called' && <CallTracker call={host.talk.lastCall} now={host.now} />}
            </LadderStep>
          ))}
        </View>
        {chase.qslMessage !== null && (
          <Said who={t('otaHost.says', { callsign })} text={chase.qslMessage} edge={stateColors.repeated} />
        )}
        <OpLinks url={chase.opUrl} op={op} />
      </OtaCard>
    </>
  );
}

/** In place of the chase, when the host was worked on an earlier op. */
export function WorkedBefore({ host: { callsign, chase, now } }: { readonly host: Host }) {
  const ota = useOtaStyles();
  const t = useT();
  // Takes the newest op that ended in a contact, skipping newer ones that did not. ChaseCard
  // instead takes the newest op whatever its outcome.
  const op = useChasedOps(callsign).find(({ outcome }) => outcome === 'worked');
  // deriveChase sets `previous` only on idle chases, so this card and ChaseCard do not show
  // together for one host.
  if (!chase.previous) return null;
  const { workedAt, opUrl } = chase.previous;
  return (
    <OtaCard tone="quiet">
      <Text style={ota.title}>{t('otaHost.workedBefore', { callsign })}</Text>
      <Text style={ota.meta}>{t('otaHost.workedBefore.detail', { age: relativeAgePhrase(workedAt, now) })}</Text>
      <OpLinks url={opUrl} op={op} />
    </OtaCard>
  );
}

/** The ops on which the user chased this host, the newest first. */
function useChasedOps(callsign: string): readonly OtaChasedOp[] {
  // The one-or-none array filters and narrows in one step: inside the true branch the op is known
  // to be a chased one. A plain filter with this combined test might not carry that type to the
  // result.
  return useOtaOps().ops.flatMap((op) => (op.role === 'chased' && sameStation(op.host, callsign) ? [op] : []));
}

function OpLinks({ url, op }: { readonly url: string | null; readonly op: OtaChasedOp | undefined }) {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  // Either link can stand alone; only when both are missing is the row dropped, so that no empty
  // gap is left in the card.
  if (url === null && !op) return null;
  return (
    <View style={styles.links}>
      {url !== null && <SiteButton url={url} />}
      {op && (
        <OtaOutlineButton
          label={t('otaHost.link.viewInOps')}
          style={styles.grows}
          onPress={() => router.push({ pathname: '/ota-ops/[key]', params: { key: op.key } })}
        />
      )}
    </View>
  );
}

/**
 * The edge colour tells the speakers apart: the card passes the failed colour for the bot's
 * refusal and the repeated colour for the host's own words. The text is selectable so that it can
 * be copied.
 */
function Said({ who, text, edge }: { readonly who: string; readonly text: string; readonly edge: string }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  return (
    <View style={[ota.said, styles.said, look.bar(edge, 3)]}>
      <Text style={styles.who}>{who}</Text>
      <Text selectable style={ota.body}>
        {text}
      </Text>
    </View>
  );
}

function CalledWords({ chase: { call } }: { readonly chase: OtaChase }) {
  const ota = useOtaStyles();
  const t = useT();
  // callWords gives an empty string for a call without words, and then no empty pair of quotes is
  // shown.
  const message = call && callWords(call);
  return message ? <Text style={ota.body}>{t('otaHost.quoted', { message })}</Text> : null;
}

function StepTime({ step: { state, at } }: { readonly step: ChaseStep }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const { clock } = useClock();
  // Failure is tested before the time, so a failed step says "not received" whatever else it
  // holds.
  if (state === 'failed') return <Text style={[ota.meta, styles.failedText]}>{t('otaHost.step.notReceived')}</Text>;
  // A pending position step carries the time of the bot's request, so it shows that time. The
  // waiting text is left for pending steps without a time, such as the QSL after registration. A
  // done step may also lack a time, when the bot confirmed without a known report, and then shows
  // nothing.
  if (at !== null) return <Text style={ota.meta}>{clock(at)}</Text>;
  return state === 'pending' ? <Text style={ota.meta}>{t('otaHost.step.waiting')}</Text> : null;
}

/**
 * The state of the step below is passed in because the line between two marks depends on both of
 * them.
 */
interface LadderStepProps {
  readonly title: string;
  readonly state: ChaseStep['state'];
  /** Of the step below; null for the last one. */
  readonly next: ChaseStep['state'] | null;
  readonly children: ReactNode;
}

/**
 * The line takes a colour only when this step is done: the open colour if the next one is pending,
 * otherwise the done colour. After any other state it keeps the plain divider colour. With the
 * states done, pending, idle, the first line is open and the second is plain. The last step has no
 * line and no room below it.
 */
function LadderStep({ title, state, next, children }: LadderStepProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const { colors, stateColors } = useTheme();
  return (
    <View style={styles.step}>
      <View aria-hidden style={styles.rail}>
        <View style={[styles.mark, styles[state]]}>
          {state === 'done' && <IconCheck size={14} color={colors.surfaceRaised} strokeWidth={3} />}
          {state === 'failed' && <IconX size={13} color={stateColors.failed} strokeWidth={3} />}
        </View>
        {next !== null && (
          <View style={[styles.line, state === 'done' && (next === 'pending' ? styles.lineOpen : styles.lineDone)]} />
        )}
      </View>
      <View style={[styles.stepBody, next !== null && styles.stepRoom]}>
        <Text style={[ota.title, styles.stepTitle, styles[`${state}Text`]]}>{title}</Text>
        {children}
      </View>
    </View>
  );
}

/**
 * The names idle, pending, done and failed, and the same with "Text" added, are looked up from a
 * step's state, so they must match ChaseStep. The title's line height equals the mark's height of
 * 26, which keeps the first line of a title level with its mark. The line stretches by flex to
 * fill the rail, so the padding in stepRoom also lengthens it down to the next mark.
 */
const useStyles = makeStyles(({ colors, stateColors }) => ({
  worked: { color: stateColors.repeatedInk },
  links: { flexDirection: 'row', gap: 10 },
  grows: { flex: 1 },
  said: { gap: 3 },
  who: { fontFamily: fonts.monoSemi, fontSize: 10, letterSpacing: 0.6, color: colors.neutral700 },

  step: { flexDirection: 'row', gap: 12 },
  rail: { alignItems: 'center' },
  mark: {
    width: 26,
    height: 26,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2.5,
    borderRadius: radius.pill,
  },
  idle: { backgroundColor: colors.surfaceRaised, borderColor: colors.neutral300 },
  pending: { backgroundColor: colors.fieldDest, borderColor: stateColors.sent },
  done: { backgroundColor: stateColors.delivered, borderColor: stateColors.delivered },
  failed: { backgroundColor: stateColors.failedSubtle, borderColor: stateColors.failed },
  line: { flex: 1, width: 2, backgroundColor: colors.divider },
  lineOpen: { backgroundColor: stateColors.sent },
  lineDone: { backgroundColor: stateColors.delivered },
  stepBody: { flex: 1, minWidth: 0, gap: 1 },
  stepRoom: { paddingBottom: 12 },
  stepTitle: { lineHeight: 26 },
  idleText: { color: colors.neutral700 },
  pendingText: { color: stateColors.sent },
  doneText: { color: colors.text },
  failedText: { color: stateColors.failed },
}));
