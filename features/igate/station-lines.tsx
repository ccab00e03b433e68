/*
 * Edits a list of stations as free text and hands back only the lines that could be read. The
 * typed text is reviewed at each rendering, which feeds both the warning and the value to be
 * stored. The caller supplies the review and the wording of its reasons, so the same field serves
 * different kinds of lists.
 */
import { Text, TextInput, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../i18n/catalog';
import {
  capitals,
  endEditing,
  FieldHeading,
  makeStyles,
  useDraft,
  usePendingEdit,
  useShared,
  useTheme,
} from '../../ui';

interface StationLinesProps<Reason extends string> {
  readonly label: string;
  readonly detail: string;
  readonly placeholder: string;
  readonly stored: readonly string[];
  /** What is taken of the typed lines, in its written form, and what isn't. */
  readonly review: (lines: readonly string[]) => {
    readonly text: readonly string[];
    readonly rejected: readonly { readonly text: string; readonly reason: Reason }[];
  };
  /**
   * As a Record over Reason, it makes the compiler demand a text for each reason the review can
   * give.
   */
  readonly reasons: Readonly<Record<Reason, MessageKey>>;
  /** Says which lines aren't taken. */
  readonly rejectedKey: 'igate.roster.rejected' | 'digipeater.sources.rejected';
  readonly onCommit: (lines: readonly string[]) => void;
}

/** A list of stations, one on each line. What can't be read is named while it is typed, and dropped in the end. */
export function StationLines<Reason extends string>(props: StationLinesProps<Reason>) {
  const { label, detail, placeholder, stored, review, reasons, rejectedKey, onCommit } = props;
  const shared = useShared();
  const styles = useStyles();
  const { type: texts } = useTheme();
  const t = useT();
  const [text, type] = useDraft(stored.join('\n'));
  const { text: taken, rejected } = review(text.split('\n'));
  // Committing puts the accepted lines back into the field in their written form before storing
  // them. Rejected lines disappear at that moment, not while typing.
  const edit = usePendingEdit(() => {
    type(taken.join('\n'));
    onCommit(taken);
  });
  // Each rejected line is followed by its reason in brackets, and commas part them.
  const list = rejected.map((line) => `${line.text} (${t(reasons[line.reason])})`).join(', ');

  return (
    <View>
      <FieldHeading strong label={label} />
      <TextInput
        multiline
        aria-label={label}
        aria-invalid={rejected.length > 0}
        value={text}
        placeholder={placeholder}
        autoCorrect={false}
        spellCheck={false}
        style={[shared.input, styles.lines]}
        {...capitals((typed) => {
          type(typed);
          edit.edited();
        })}
        {...endEditing(edit.commit)}
      />
      <Text style={texts.caption}>{detail}</Text>
      {rejected.length > 0 && (
        <Text role="alert" style={styles.rejected}>
          {t(rejectedKey, { list })}
        </Text>
      )}
    </View>
  );
}

/**
 * Android centres text in a tall input unless it is told to begin at the top.
 */
const useStyles = makeStyles(({ stateColors, type }) => ({
  lines: { height: 108, paddingVertical: 10, marginBottom: 8, textAlignVertical: 'top' },
  rejected: { ...type.caption, color: stateColors.failed },
}));
