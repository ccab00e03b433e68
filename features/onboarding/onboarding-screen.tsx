/*
 * Draws the current step of the first run, with a footer whose main button leads on. The step, the
 * answers and the moves between steps come from useOnboarding; a step gets its answers as props
 * and hands changes back through answer. The screen itself keeps one thing, whether the text being
 * typed as a position is a place, because that decides what the button says and whether an earlier
 * place survives. The button, the Enter key and the identity step's field go on through the same
 * goOn, so that decision is not bypassed.
 */
import { router } from 'expo-router';
import { type KeyboardEvent, useState } from 'react';
import { ScrollView, Text, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { backgroundLink } from '../../engine/background/background-link';
import { useT } from '../../foundation/locale/i18n-provider';
import type { OnboardingStep } from '../../foundation/reports/analytics';
import { fonts, makeStyles, space } from '../../ui';
import { asksForNearbyDevices } from './answers';
import { BatteryStep } from './battery-step';
import { HowItWorksStep } from './how-it-works-step';
import { IdentityStep } from './identity-step';
import { InternetStep } from './internet-step';
import { LostSettings } from './lost-settings';
import { PermissionsStep } from './permissions-step';
import { PositionStep } from './position-step';
import { RadioStep } from './radio-step';
import { ShowcaseStep } from './showcase-step';
import { BackContext, COLUMN, DARK_BG, Pips, PrimaryButton, TextAction } from './step-kit';
import { actionLabel } from './steps';
import { type Onboarding, useOnboarding } from './use-onboarding';
import { WelcomeStep } from './welcome-step';

/** These tell something. The steps after them ask, and count themselves. */
const INTRO: readonly OnboardingStep[] = ['welcome', 'how', 'showcase', 'radio'];

/** The first run: what the app is for, then what the station needs to go on the air. */
export function OnboardingScreen() {
  const styles = useStyles();
  const t = useT();
  const insets = useSafeAreaInsets();
  // A window exactly as wide as the column still counts as a phone, and its page is not centred.
  const isPhone = useWindowDimensions().width <= COLUMN;
  const onboarding = useOnboarding();
  const { step, index, isLast, answers, answer, preview, mayGoOn, goNext, stepBack } = onboarding;
  const isIntro = INTRO.includes(step);
  // What is being typed counts before the place that was found earlier.
  const [isPlaceTyped, setPlaceTyped] = useState<boolean | null>(null);
  // Null falls back to the stored answer, while false wins over it. With a place stored and
  // 'Athens' typed over it, isPlaceTyped is false and the step counts as open; an || here would
  // bring the old place back.
  const isLeftOpen = step === 'position' && !(isPlaceTyped ?? answers.place !== null);
  // Compared with true, so an unknown state is treated as not exempt.
  const label = actionLabel(step, isLast, backgroundLink.isIgnoringBatteryOptimizations() === true);

  function goOn() {
    // Without this the place found before the field was typed over would stay in the answers and
    // be saved.
    if (isLeftOpen) answer({ place: null });
    // A field that is shown again has forgotten what was typed.
    setPlaceTyped(null);
    goNext();
  }

  /** Boxes and switches leave Enter to the page. What a step has opened over it is none of its business. */
  function onKeyDown({ key, repeat, currentTarget, target }: KeyboardEvent<Element>) {
    // A held key would otherwise run through several steps. React also passes on events from
    // overlays that are drawn elsewhere in the page, so the target must really lie inside this
    // element.
    if (key === 'Enter' && !repeat && currentTarget.contains(target as Element)) goOn();
  }

  // The key on the ScrollView mounts each step afresh, so it starts at the top and without the
  // local state of the one before. Back is null on the first step, where there is nothing to
  // return to. onKeyDown is passed through a cast because the props of View don't declare it.
  return (
    <View style={[styles.screen, step === 'welcome' && styles.dark, { paddingTop: insets.top }]}>
      {preview && <Text style={styles.preview}>PREVIEW · nothing is saved and nothing is reported</Text>}
      {!preview && <LostSettings />}
      <View style={[styles.page, !isPhone && styles.centred]} {...({ onKeyDown } as object)}>
        <BackContext value={index > 0 ? stepBack : null}>
          <ScrollView key={step} keyboardShouldPersistTaps="handled" contentContainerStyle={styles.content}>
            <Step {...onboarding} goNext={goOn} onPlaceTyped={setPlaceTyped} />
          </ScrollView>
        </BackContext>
        <View style={styles.footer}>
          {isIntro && <Pips count={INTRO.length} index={index} />}
          <PrimaryButton
            label={t(isLeftOpen ? 'onboarding.position.later' : label)}
            quiet={isLeftOpen}
            disabled={!mayGoOn}
            onPress={goOn}
          />
          {step === 'welcome' && !preview && (
            <TextAction label={t('onboarding.backup')} onPress={() => router.push('/onboarding/backup')} />
          )}
        </View>
      </View>
    </View>
  );
}

/**
 * Takes the hook's whole result, but the screen sets goNext after the spread, so goNext in here is
 * the screen's goOn and not the hook's own.
 */
interface StepProps extends Onboarding {
  /** Null once the place is an answer. */
  readonly onPlaceTyped: (isPlace: boolean | null) => void;
}

/**
 * There is no default case: a new step that is not added here would leave the page empty above the
 * footer.
 */
function Step({ step, answers, answer, goNext, onPlaceTyped }: StepProps) {
  switch (step) {
    case 'welcome':
      return <WelcomeStep />;
    case 'how':
      return <HowItWorksStep />;
    case 'showcase':
      return <ShowcaseStep />;
    case 'radio':
      // Hands over just the field that changed; the other answers stay as they are.
      return <RadioStep choice={answers.radio} onChoice={(radio) => answer({ radio })} />;
    case 'identity':
      return (
        <IdentityStep
          {...answers}
          onCallsign={(callsign) => answer({ callsign })}
          onSymbol={(symbol) => answer({ symbol })}
          onAgreed={(agreed) => answer({ agreed })}
          onBeaconing={(beaconing) => answer({ beaconing })}
          onEnter={goNext}
        />
      );
    case 'position':
      return (
        <PositionStep
          place={answers.place}
          onPlace={(place) => {
            // The picked place becomes the answer, and null then lets that answer decide again.
            // Without the reset, an earlier false from typing would keep the step open despite the
            // pick.
            answer({ place });
            onPlaceTyped(null);
          }}
          onTyped={(found) => onPlaceTyped(found !== null)}
        />
      );
    case 'internet':
      return (
        <InternetStep
          {...answers}
          onAprsIs={(aprsIs) => answer({ aprsIs })}
          onHistory={(history) => answer({ history })}
        />
      );
    case 'permissions':
      // The radio answer from the earlier step decides whether nearby devices are mentioned, so a
      // changed answer shows here after going back and forth.
      return (
        <PermissionsStep
          {...answers}
          nearby={asksForNearbyDevices(answers.radio)}
          onUsageData={(usageData) => answer({ usageData })}
        />
      );
    case 'battery':
      return <BatteryStep />;
  }
}

/**
 * In the screen's style list dark comes after screen, so its background wins on the welcome step.
 */
const useStyles = makeStyles(({ colors }) => ({
  screen: { flex: 1, backgroundColor: colors.bg },
  dark: { backgroundColor: DARK_BG },
  preview: {
    paddingVertical: 5,
    textAlign: 'center',
    fontFamily: fonts.monoSemi,
    fontSize: 10,
    color: colors.onBrand,
    backgroundColor: colors.brand500,
  },
  page: { flex: 1 },
  // In a large window the button stays near what it belongs to.
  centred: { maxHeight: 680, marginVertical: 'auto' },
  content: { flexGrow: 1 },
  footer: {
    width: '100%',
    maxWidth: COLUMN,
    alignSelf: 'center',
    paddingHorizontal: space[4],
    paddingTop: space[2],
    paddingBottom: space[4],
  },
}));
