/*
 * Asks which kind of radio there is, as a group of picture cards of which one can be chosen, and
 * shows a note on the choice below. The choice lives with the parent: a press calls onChoice, and
 * the new choice comes back as a prop. On a computer some of the texts are replaced by others.
 */
import { Text, View } from 'react-native';
import handheld from '../../assets/images/onboarding/radio-handheld.jpg';
import none from '../../assets/images/onboarding/radio-none.jpg';
import tnc from '../../assets/images/onboarding/radio-tnc.jpg';
import { useT } from '../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../i18n/catalog';
import { PackedPicture } from '../../native/packed-picture';
import { makeStyles, onComputer, radius, Touchable, useTheme } from '../../ui';
import { RADIO_CHOICES, type RadioChoice } from './answers';
import { StepBody, StepFrame, StepTitle } from './step-kit';

/**
 * Used for the picture and for its frame, so the two stay the same size.
 */
const PICTURE = 100;
/**
 * Looked up by the choice itself, so a new kind of radio needs an entry under its own name.
 */
const PICTURES = { handheld, tnc, none };

interface RadioStepProps {
  readonly choice: RadioChoice | null;
  readonly onChoice: (choice: RadioChoice) => void;
}

/**
 * Null means not answered yet: no card is marked and no note is shown.
 */
export function RadioStep({ choice, onChoice }: RadioStepProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // The live region is there even while it is empty, because screen readers announce changes
  // reliably only in a region that already exists.
  return (
    <StepFrame>
      <StepTitle>{t('onboarding.radio.title')}</StepTitle>
      <StepBody>{t('onboarding.radio.body')}</StepBody>
      <View role="radiogroup" aria-label={t('onboarding.radio.title')} style={styles.answers}>
        {RADIO_CHOICES.map((answer) => (
          <Answer key={answer} answer={answer} chosen={answer === choice} onPress={() => onChoice(answer)} />
        ))}
      </View>
      <View aria-live="polite">
        {choice && (
          <View style={styles.note}>
            <Text style={type.body}>{t(noteOf(choice))}</Text>
          </View>
        )}
      </View>
    </StepFrame>
  );
}

/** On a computer the page to connect it on opens by itself. */
function noteOf(choice: RadioChoice): MessageKey {
  // On a computer handheld and tnc share one note. Elsewhere the key is built from the choice, for
  // example 'onboarding.radio.tncNote', so the catalog needs a note for each.
  return onComputer() && choice !== 'none' ? 'onboarding.radio.note.computer' : `onboarding.radio.${choice}Note`;
}

interface AnswerProps {
  readonly answer: RadioChoice;
  readonly chosen: boolean;
  readonly onPress: () => void;
}

function Answer({ answer, chosen, onPress }: AnswerProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // True for the tnc card alone; the other cards keep their usual texts on a computer too.
  const isOnComputer = answer === 'tnc' && onComputer();
  const name = t(isOnComputer ? 'onboarding.radio.tnc.computer' : `onboarding.radio.${answer}`);
  const what = t(isOnComputer ? 'onboarding.radio.tncWhat.computer' : `onboarding.radio.${answer}What`);
  // The label joins name and description, so a screen reader reads the card as one option.
  return (
    <Touchable
      role="radio"
      aria-checked={chosen}
      aria-label={`${name}. ${what}`}
      scaleTo={0.98}
      onPress={onPress}
      style={[styles.answer, chosen && styles.chosen]}
    >
      <View style={styles.picture}>
        <PackedPicture source={PICTURES[answer]} size={PICTURE} />
      </View>
      <View style={styles.words}>
        <Text style={type.bodyStrong}>{name}</Text>
        <Text style={type.caption}>{what}</Text>
      </View>
    </Touchable>
  );
}

/**
 * An unchosen card has a transparent border of the same width, so choosing it colours the edge
 * without moving the content.
 */
const useStyles = makeStyles(({ colors, shadowSm }) => ({
  answers: { gap: 8 },
  answer: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    padding: 8,
    borderRadius: radius.card,
    borderWidth: 2,
    borderColor: 'transparent',
    backgroundColor: colors.surfaceRaised,
    ...shadowSm,
  },
  chosen: { borderColor: colors.brand500 },
  picture: { width: PICTURE, height: PICTURE, borderRadius: radius.control, overflow: 'hidden' },
  words: { flex: 1 },
  note: { marginTop: 12, padding: 13, borderRadius: radius.card, backgroundColor: colors.surfaceRaised, ...shadowSm },
}));
