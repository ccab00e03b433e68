/*
 * Shows the card of the newest spot, the form for the next one and, while an activation is under
 * way, its spots with the button that ends it. The caller holds the form: an edit leaves through
 * onChange as a whole new SpotForm and comes back as `form`. spotOf turns that into what the
 * gateway reads, which feeds the button label, the preview and the transmission, while the fields
 * go on showing what was typed. `sending` is shared by form and activation, so a QRT under way
 * holds up a spot and the other way round.
 */
import type { ReactNode } from 'react';
import { Text, TextInput, type TextInputProps, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../../i18n/catalog';
import {
  ChipField,
  capitals,
  fonts,
  makeStyles,
  ProblemText,
  SectionHeading,
  useClock,
  useShared,
  useTheme,
} from '../../../ui';
import { CommandPreview } from '../../delivery/command-preview';
import { CommandButton } from '../../services/command-button';
import { SpotCard } from './spot-card';
import { exampleOf, formProblem, qrtOf, relationTo, spotOf } from './spot-form';
import { ACTIVATION_MAX_MS, type SpotActivation, type SpotEntry } from './spots';
import { modesFor, normalizeFrequency, programLabel, type SpotForm, type SpotProgramId, serviceFor } from './spotting';
import { type SpotNews, type SpotSending, useSpotText } from './use-spots';

/**
 * The label of the reference field and the caption about the account, by programme. WWFF and SIOTA
 * share both texts.
 */
const TEXTS: Readonly<Record<SpotProgramId, { readonly reference: MessageKey; readonly account: MessageKey }>> = {
  POTA: { reference: 'spots.park', account: 'spots.needs.pota' },
  SOTA: { reference: 'spots.summit', account: 'spots.needs.sota' },
  WWFF: { reference: 'spots.reference', account: 'spots.needs.pnp' },
  SIOTA: { reference: 'spots.reference', account: 'spots.needs.pnp' },
};

/**
 * Keyed by what relationTo returns, so a new relation needs a label before this compiles. After a
 * spot on 14.285 in SSB, the same form gives `again`; 14.290 gives `moved`, and so does a change
 * of mode alone.
 */
const SPOT_LABELS = {
  first: 'spots.spot',
  again: 'spots.spotAgain',
  moved: 'spots.spotNewFrequency',
} as const satisfies Record<ReturnType<typeof relationTo>, MessageKey>;

interface SpotFormViewProps {
  readonly news: SpotNews;
  readonly form: SpotForm;
  /**
   * Gets the complete form, not just the field that changed.
   */
  readonly onChange: (form: SpotForm) => void;
  readonly sending: SpotSending;
  /** Where the programme is chosen. */
  readonly programs: ReactNode;
}

/** The spot to send, between what has become of the last one and the activation that it belongs to. */
export function SpotFormView({ news, form, onChange, sending, programs }: SpotFormViewProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { clock } = useClock();
  // Null until the station is configured; the caption about the account then uses a general
  // wording in place of the callsign.
  const who = useEngineValue(({ configured, identity }) => (configured ? identity.call : null));
  const textOf = useSpotText();
  const { activation, now, waitMs } = news;
  // Taking the last one relies on the order, oldest first. Without spots it is undefined and no
  // card shows; the card also goes once the spot is three hours old, the span of
  // ACTIVATION_MAX_MS.
  const newest = news.spots.at(-1);
  const { program, mode } = form;
  // A frequency that can't be read stays in here as typed, trimmed. The preview may therefore show
  // a half-finished entry; what keeps it from being sent is formProblem in onSpot.
  const spot = spotOf(form);
  // Null while the entry can't be read. The caption below the field appears only when this reading
  // differs from the trimmed entry, so that the user sees what will go out before pressing.
  const frequency = normalizeFrequency(form.frequency);
  const texts = TEXTS[program];
  // Decides on the test button and its note; programmes of the other gateway get neither.
  const canTest = serviceFor(program) === 'apspot';
  // One switch for test, spot and QRT alike, since they share the busy state and the wait between
  // spots. The wait is rounded up for display: 12,400 ms reads as 13 seconds, and it never reads 0
  // while the buttons are still off.
  const isOff = sending.busy !== null || waitMs > 0;
  // Starts from the `form` of this render. Fields that change together must go in one patch: of
  // two calls in a row, the second would start from the old form and undo the first.
  const change = (patch: Partial<SpotForm>) => onChange({ ...form, ...patch });
  // For the reference and the frequency, the two entries that formProblem checks. A problem shown
  // for the old text would be out of date after the edit; mode and comment can't cause one, so
  // they use `change`.
  const changeChecked = (patch: Partial<SpotForm>) => {
    change(patch);
    sending.setSpotProblem(null);
  };

  // The action does double duty: it sets the `test` flag and is handed to transmit, where `busy`
  // tells which button shows that it is sending.
  function onSpot(action: 'spot' | 'test') {
    // Gets the raw form because formProblem normalizes it itself. It returns the first problem
    // only, the reference before the frequency.
    const problem = formProblem(form);
    // Sends the normalized `spot`, the same one that the preview shows, and not the typed `form`.
    if (problem === null) sending.transmit({ ...spot, test: action === 'test' }, action);
    else sending.setSpotProblem(problem);
  }

  return (
    <>
      {newest && now - newest.at < ACTIVATION_MAX_MS && <SpotCard spot={newest} now={now} clock={clock} />}
      <View style={[shared.block, styles.form]}>
        {programs}
        <Text style={type.caption}>{t(texts.account, { callsign: who ?? t('commandPreview.yourCallsign') })}</Text>
        <Field
          label={t(texts.reference)}
          value={form.reference}
          placeholder={exampleOf(program)}
          maxLength={12}
          {...capitals((reference) => changeChecked({ reference }))}
        />
        <View style={styles.field}>
          <Field
            label={t('spots.frequency')}
            value={form.frequency}
            placeholder="14.285"
            inputMode="decimal"
            maxLength={10}
            onChangeText={(typed) => changeChecked({ frequency: typed })}
          />
          {frequency !== null && frequency !== form.frequency.trim() && (
            <Text style={type.caption}>{t('spots.frequencyRead', { mhz: frequency })}</Text>
          )}
        </View>
        <View style={styles.field}>
          <ChipField
            label={t('spots.mode')}
            value={mode}
            options={modesFor(program).map((value) => ({
              value,
              label: value === 'DATA' ? t('spots.modeData') : value,
            }))}
            onChange={(chosen) => change({ mode: chosen })}
          />
          {/^FT[48]$/.test(mode) && <Text style={type.caption}>{t('spots.digitalNote', { mode })}</Text>}
        </View>
        <Field
          words
          label={t('spots.comment')}
          value={form.comment}
          placeholder={`CQ ${programLabel(program)}`}
          maxLength={24}
          onChangeText={(comment) => change({ comment })}
        />
        {program === 'SOTA' && (
          <View style={styles.field}>
            <Field
              label={t('spots.spotAs')}
              value={form.spotAs}
              placeholder="N0CALL/P"
              maxLength={12}
              {...capitals((spotAs) => change({ spotAs }))}
            />
            <Text style={type.caption}>{t('spots.spotAsHelp')}</Text>
          </View>
        )}
        <View style={styles.buttons}>
          {canTest && (
            <CommandButton
              label={t('spots.test')}
              sending={sending.busy === 'test'}
              disabled={isOff}
              onPress={() => onSpot('test')}
            />
          )}
          <CommandButton
            tone="main"
            label={t(SPOT_LABELS[relationTo(activation, spot)])}
            sending={sending.busy === 'spot'}
            disabled={isOff}
            style={styles.main}
            onPress={() => onSpot('spot')}
          />
        </View>
        <CommandPreview {...textOf(spot)} />
        {canTest && <Text style={type.caption}>{t('spots.testNote')}</Text>}
        {waitMs > 0 && <Text style={type.caption}>{t('spots.wait', { seconds: Math.ceil(waitMs / 1000) })}</Text>}
        <ProblemText text={sending.spotProblem} />
      </View>
      {activation && <Activation activation={activation} isOff={isOff} sending={sending} />}
    </>
  );
}

interface FieldProps extends TextInputProps {
  readonly label: string;
  /** For words rather than for what is read letter by letter. */
  readonly words?: boolean;
}

/**
 * The remaining props are spread after the defaults, so a caller's own `autoCorrect` or `style`
 * would win, and a `style` would replace the whole array. The label is also the accessible name of
 * the input.
 */
function Field({ label, words = false, ...input }: FieldProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View style={styles.field}>
      <Text style={type.bodyStrong}>{label}</Text>
      <TextInput aria-label={label} autoCorrect={false} style={[shared.input, words && styles.words]} {...input} />
    </View>
  );
}

interface ActivationProps {
  readonly activation: SpotActivation;
  /**
   * Comes from the form, so that the QRT keeps to the same wait as a spot.
   */
  readonly isOff: boolean;
  readonly sending: SpotSending;
}

/** The spots of the stay at this place, and its end. */
function Activation({ activation, isOff, sending }: ActivationProps) {
  // Lists the newest spot first; toReversed makes a copy, which leaves the shared readonly array
  // in its order.
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const textOf = useSpotText();
  // Made from the latest spot of the activation with an empty comment, not from the form. Edits
  // under way above therefore don't change it, and it is sent without formProblem, as its
  // reference and frequency come from a spot that was sent before.
  const qrt = qrtOf(activation);
  return (
    <>
      <SectionHeading label={t('spots.activationHeading')} />
      <View style={shared.block}>
        <View style={styles.place}>
          <Text style={type.callsignLarge}>{activation.reference}</Text>
          <Text style={type.caption}>{programLabel(activation.program)}</Text>
        </View>
        {activation.spots.toReversed().map((spot) => (
          <SentSpot key={spot.id} spot={spot} />
        ))}
        <CommandButton
          tone="danger"
          label={t('spots.qrt')}
          sending={sending.busy === 'qrt'}
          disabled={isOff}
          onPress={() => sending.transmit(qrt, 'qrt')}
        />
        <CommandPreview {...textOf(qrt)} />
        <Text style={type.caption}>{t('spots.qrtNote')}</Text>
      </View>
    </>
  );
}

/**
 * Shows the time, the frequency with its mode, and the outcome. It doesn't look at `qrt` or
 * `test`, so such spots are told apart by their outcome at most.
 */
function SentSpot({ spot: { at, frequency, mode, outcome } }: { readonly spot: SpotEntry }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { clock } = useClock();
  return (
    <View style={styles.sent}>
      <Text style={type.data}>{clock(at)}</Text>
      <Text style={styles.frequency}>
        {frequency} {mode}
      </Text>
      <Text style={type.caption}>{t(`spots.outcome.${outcome}`)}</Text>
    </View>
  );
}

/**
 * `frequency` takes the free width of a row, which keeps the outcomes at the right edge; `main`
 * does the same for the spot button beside the test button.
 */
const useStyles = makeStyles(({ colors }) => ({
  form: { gap: 14 },
  field: { gap: 6 },
  words: { fontFamily: fonts.body },
  buttons: { flexDirection: 'row', gap: 10 },
  main: { flex: 1 },
  place: { flexDirection: 'row', alignItems: 'baseline', gap: 10 },
  sent: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  frequency: { flex: 1, fontFamily: fonts.monoSemi, fontSize: 13, color: colors.text },
}));
