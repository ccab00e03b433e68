import { createContext, type ReactNode, useContext } from 'react';
import { type LayoutChangeEvent, type StyleProp, Text, View, type ViewStyle } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import type { OnboardingStep } from '../../foundation/reports/analytics';
import { appFacts } from '../../native/app-facts';
import { fonts, IconBack, makeStyles, radius, space, Touchable, useAnnounce, useTheme } from '../../ui';
import { stepCount } from './steps';

// What the pages of the first run are made of. A dark page stays dark in every theme.

export const DARK_BG = '#201e1d';
export const DARK_INK = '#f8e3c2';

/** Wider lines would be hard to read. */
export const COLUMN = 560;

/** One step back. Null on the first step, which has none before it. */
export const BackContext = createContext<(() => void) | null>(null);

interface StepFrameProps {
  readonly dark?: boolean;
  readonly children?: ReactNode;
  readonly style?: StyleProp<ViewStyle>;
  readonly onLayout?: (event: LayoutChangeEvent) => void;
}

export function StepFrame({ dark = false, children, style, onLayout }: StepFrameProps) {
  const styles = useStyles();
  return (
    <View style={[styles.frame, dark && styles.darkFrame, style]} onLayout={onLayout}>
      {children}
    </View>
  );
}

/** Above the title, how far along the questions are. */
export function StepCount({ step }: { readonly step: OnboardingStep }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  return (
    <Text style={[type.sectionLabel, styles.eyebrow]}>{t('onboarding.step', stepCount(step, appFacts.platform))}</Text>
  );
}

interface StepTextProps {
  readonly children: string;
}

export function StepTitle({ children }: StepTextProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const back = useContext(BackContext);
  // The button that leads from step to step keeps the focus, so nothing else tells a reader that the page has changed.
  useAnnounce(children);
  return (
    <View style={styles.title}>
      {back && (
        <Touchable role="button" aria-label={t('common.back')} hitSlop={14} scaleTo={0.9} onPress={back}>
          <IconBack size={22} />
        </Touchable>
      )}
      <Text role="heading" aria-level={1} style={[type.hero, styles.titleText]}>
        {children}
      </Text>
    </View>
  );
}

export function StepBody({ children }: StepTextProps) {
  const styles = useStyles();
  const { type } = useTheme();
  return <Text style={[type.body, styles.body]}>{children}</Text>;
}

interface StepButtonProps {
  readonly label: string;
  readonly onPress: () => void;
}

interface PrimaryButtonProps extends StepButtonProps {
  readonly disabled?: boolean;
  /** It leads on without what the step is about. */
  readonly quiet?: boolean;
}

export function PrimaryButton({ label, onPress, disabled = false, quiet = false }: PrimaryButtonProps) {
  const styles = useStyles();
  return (
    <Touchable
      role="button"
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.primary,
        quiet && styles.quiet,
        disabled && styles.disabled,
        pressed && !disabled && styles.pressed,
      ]}
    >
      <Text style={[styles.primaryLabel, quiet && styles.quietLabel, disabled && styles.disabledLabel]}>{label}</Text>
    </Touchable>
  );
}

/** For the few who need it: a line under the main button, on a dark page. */
export function TextAction({ label, onPress }: StepButtonProps) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <Touchable role="button" onPress={onPress} style={({ pressed }) => [styles.textAction, pressed && styles.pressed]}>
      <Text style={[type.caption, styles.textActionLabel]}>{label}</Text>
    </Touchable>
  );
}

interface PipsProps {
  readonly count: number;
  readonly index: number;
}

/** How far along the pages are. */
export function Pips({ count, index }: PipsProps) {
  const styles = useStyles();
  const t = useT();
  return (
    <View role="img" aria-label={t('onboarding.step', { n: index + 1, total: count })} style={styles.pips}>
      {Array.from({ length: count }, (_, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a pip is its place
        <View key={at} style={[styles.pip, at === index && styles.pipHere]} />
      ))}
    </View>
  );
}

const useStyles = makeStyles(({ colors, shadowSm }) => ({
  frame: {
    flexGrow: 1,
    width: '100%',
    maxWidth: COLUMN,
    alignSelf: 'center',
    paddingHorizontal: space[4],
    paddingTop: space[6],
    paddingBottom: space[4],
    backgroundColor: colors.bg,
  },
  darkFrame: { backgroundColor: DARK_BG },
  eyebrow: { marginBottom: space[3] },
  // On a page with wider content it stands where it does on the others.
  title: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space[3],
    width: '100%',
    maxWidth: COLUMN - 2 * space[4],
    alignSelf: 'center',
    marginBottom: space[3],
  },
  titleText: { flexShrink: 1 },
  body: { marginBottom: space[4] },
  primary: {
    alignItems: 'center',
    paddingVertical: 15,
    borderRadius: radius.control,
    borderWidth: 1,
    borderColor: 'transparent',
    backgroundColor: colors.brand500,
    ...shadowSm,
  },
  quiet: { borderColor: colors.border, backgroundColor: colors.bg },
  quietLabel: { color: colors.text },
  primaryLabel: { fontFamily: fonts.headingSemi, fontSize: 15, color: colors.onBrand },
  disabled: { backgroundColor: colors.neutral300 },
  disabledLabel: { color: colors.neutral700 },
  textAction: { alignSelf: 'center', paddingVertical: 12 },
  textActionLabel: { color: DARK_INK },
  pressed: { opacity: 0.72 },
  pips: { flexDirection: 'row', justifyContent: 'center', gap: 5, marginBottom: space[3] },
  pip: { width: 5, height: 5, borderRadius: 2.5, backgroundColor: colors.neutral400 },
  pipHere: { width: 16, backgroundColor: colors.brand500 },
}));
