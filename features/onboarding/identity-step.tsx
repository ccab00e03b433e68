/*
 * Asks for what identifies the station: the callsign, the symbol, the word that the user holds a
 * licence, and whether to beacon. The answers belong to the parent. Each change goes up through a
 * callback and comes back as a prop, and the only state kept here is whether the symbol picker is
 * open. Enter in the callsign field leads on once the licence box is ticked, and until then moves
 * the focus to that box.
 */
import { useRef, useState } from 'react';
import { Text, TextInput, View } from 'react-native';
import { looksLikeCallsign, stationCallsignProblem, stationCallsignProblemKey } from '../../core';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  capitals,
  fonts,
  makeStyles,
  mouseFirst,
  radius,
  SymbolGlyph,
  SymbolPicker,
  symbolLabel,
  Touchable,
  useTheme,
} from '../../ui';
import type { OnboardingAnswers, StationSymbol } from './answers';
import { Check } from './choices';
import { StepBody, StepCount, StepFrame, StepTitle } from './step-kit';

interface IdentityStepProps extends Pick<OnboardingAnswers, 'callsign' | 'symbol' | 'agreed' | 'beaconing'> {
  /** In capitals, as it was typed so far. */
  readonly onCallsign: (callsign: string) => void;
  /**
   * Table and code are replaced together, since a code alone doesn't settle the picture: the same
   * one means different symbols in different tables.
   */
  readonly onSymbol: (symbol: StationSymbol) => void;
  /**
   * Like onBeaconing, it gets the opposite of what was rendered last.
   */
  readonly onAgreed: (agreed: boolean) => void;
  readonly onBeaconing: (beaconing: boolean) => void;
  /** Enter was pressed with everything said that has to be. */
  readonly onEnter: () => void;
}

export function IdentityStep(props: IdentityStepProps) {
  const { callsign, symbol, agreed, beaconing, onCallsign, onSymbol, onAgreed, onBeaconing, onEnter } = props;
  // The licence box, to which Enter leads from the callsign while it isn't ticked. Otherwise the
  // key would seem to do nothing.
  const license = useRef<View>(null);
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  return (
    <StepFrame>
      <StepCount step="identity" />
      <StepTitle>{t('onboarding.identity.title')}</StepTitle>
      <StepBody>{t('onboarding.identity.body')}</StepBody>

      <Text style={[type.sectionLabel, styles.firstLabel]}>{t('onboarding.identity.callsign')}</Text>
      <CallsignField
        value={callsign}
        onChange={onCallsign}
        onEnter={() => (agreed ? onEnter() : license.current?.focus())}
      />
      <Text style={[type.caption, styles.hint]}>{t('onboarding.identity.ssidHint')}</Text>

      <Text style={[type.sectionLabel, styles.symbolLabel]}>{t('onboarding.identity.symbol')}</Text>
      <SymbolRow symbol={symbol} onSymbol={onSymbol} />

      <Text style={[type.sectionLabel, styles.label]}>{t('onboarding.identity.license')}</Text>
      <Check ref={license} checked={agreed} label={t('onboarding.identity.agree')} onPress={() => onAgreed(!agreed)} />

      <Text style={[type.sectionLabel, styles.label]}>{t('onboarding.identity.beaconing')}</Text>
      <Check checked={beaconing} label={t('onboarding.identity.beaconOn')} onPress={() => onBeaconing(!beaconing)} />
      <Text style={[type.caption, styles.hint]}>{t('onboarding.identity.beaconHint')}</Text>
    </StepFrame>
  );
}

interface CallsignFieldProps {
  readonly value: string;
  readonly onChange: (callsign: string) => void;
  /**
   * Called at each submit, whatever the field holds: what happens next is for the parent to
   * decide.
   */
  readonly onEnter: () => void;
}

/**
 * The view with aria-live stays mounted while the texts in it come and go. Screen readers tend to
 * announce only what changes within a region they know already, so it must not be rendered
 * together with its first message.
 */
function CallsignField({ value, onChange, onEnter }: CallsignFieldProps) {
  const styles = useStyles();
  const { type, colors, stateColors } = useTheme();
  const t = useT();
  // The message key of what is wrong with the callsign, or null. It decides the border's colour,
  // aria-invalid and the text below the field together, so that these can't disagree.
  const problem = stationCallsignProblemKey(stationCallsignProblem(value));
  // A remark and not an error: the callsign breaks no rule but doesn't look like an amateur's, so
  // the field isn't marked as invalid. A problem takes precedence, which leaves one text at most,
  // and a field that is empty or holds only spaces gets no remark.
  const unusual = !problem && value.trim() !== '' && !looksLikeCallsign(value);
  return (
    <>
      <TextInput
        value={value}
        {...capitals(onChange)}
        onSubmitEditing={onEnter}
        returnKeyType="next"
        placeholder="N0CALL-13"
        placeholderTextColor={colors.neutral600}
        aria-label={t('onboarding.identity.callsignA11y')}
        aria-invalid={problem !== null}
        autoCorrect={false}
        spellCheck={false}
        autoComplete="off"
        autoFocus={mouseFirst()}
        style={[styles.field, problem && { borderColor: stateColors.failed }]}
      />
      <View aria-live="polite">
        {problem && <Text style={[type.caption, styles.hint, { color: stateColors.failed }]}>{t(problem)}</Text>}
        {unusual && <Text style={[type.caption, styles.hint]}>{t('onboarding.identity.notCallsign')}</Text>}
      </View>
    </>
  );
}

/**
 * Only onClose puts the picker away here; onPick just hands on the choice. Of what was picked,
 * table and code alone are taken, so that nothing else gets into the answers.
 */
function SymbolRow({ symbol, onSymbol }: Pick<IdentityStepProps, 'symbol' | 'onSymbol'>) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const [picking, setPicking] = useState(false);
  return (
    <>
      <Touchable role="button" scaleTo={1} wash onPress={() => setPicking(true)} style={styles.symbolRow}>
        <View style={styles.symbol}>
          <SymbolGlyph table={symbol.table} code={symbol.code} size={22} />
        </View>
        <View style={styles.rest}>
          <Text style={type.bodyStrong}>{symbolLabel(symbol.table, symbol.code)}</Text>
          <Text style={type.caption}>{t('onboarding.identity.symbolHint')}</Text>
        </View>
      </Touchable>
      <SymbolPicker
        visible={picking}
        selected={symbol}
        onClose={() => setPicking(false)}
        onPick={({ table, code }) => onSymbol({ table, code })}
      />
    </>
  );
}

/**
 * In symbolRow the margin of -8 makes up for the padding of 8: the glyph stays in line with the
 * rest of the page while the area to press reaches further out. The same padding is why
 * symbolLabel needs less room below than the other labels.
 */
const useStyles = makeStyles(({ colors }) => ({
  firstLabel: { marginBottom: 8 },
  label: { marginTop: 16, marginBottom: 8 },
  symbolLabel: { marginTop: 16, marginBottom: 2 },
  hint: { marginTop: 8 },
  field: {
    height: 56,
    paddingHorizontal: 14,
    borderRadius: radius.control,
    borderWidth: 1.5,
    borderColor: colors.brand500,
    backgroundColor: colors.surfaceRaised,
    fontFamily: fonts.monoSemi,
    fontSize: 20,
    letterSpacing: 1,
    color: colors.text,
  },
  symbolRow: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    marginHorizontal: -8,
    padding: 8,
    borderBottomWidth: 1,
    borderBottomColor: colors.dividerSoft,
  },
  symbol: {
    width: 34,
    height: 34,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.chip,
    backgroundColor: colors.surfaceRaised,
  },
  rest: { flex: 1 },
}));
