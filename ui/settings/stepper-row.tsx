/*
 * Draws a title with a value between a minus and a plus button. It does no counting: the caller
 * passes the value as finished text, and works out the next one in `onLess` and `onMore`. It takes
 * the `groupRow` style, which has no card, so it needs a `SettingsGroup` around it.
 */
import { Text, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { useTightWindow } from '../screen-hooks';
import { useWordsRoom } from '../text/room-for-text';
import { makeStyles, useTheme } from '../theme';
import { Touchable } from '../touchable';
import { useShared } from './shared';

interface StepperRowProps {
  readonly title: string;
  readonly detail?: string;
  /** Stands between the buttons. */
  readonly value: string;
  // Absent at either end.
  readonly onLess?: () => void;
  readonly onMore?: () => void;
}

/** A row of a settings group whose value goes up and down by steps. */
export function StepperRow({ title, detail, value, onLess, onMore }: StepperRowProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  // The title goes into both labels as `what`, since a bare sign wouldn't tell a screen reader
  // which value it changes.
  const t = useT();
  return (
    <View style={[shared.groupRow, styles.row]}>
      <View style={useWordsRoom(70)}>
        <Text style={type.bodyStrong}>{title}</Text>
        {detail ? <Text style={type.caption}>{detail}</Text> : null}
      </View>
      <View style={[styles.steps, { columnGap: useTightWindow() ? 2 : 12 }]}>
        <Step sign="−" label={t('cw.settings.less', { what: title })} onPress={onLess} />
        <Text role="status" style={[type.bodyStrong, styles.value]}>
          {value}
        </Text>
        <Step sign="+" label={t('cw.settings.more', { what: title })} onPress={onMore} />
      </View>
    </View>
  );
}

interface StepProps {
  readonly sign: string;
  readonly label: string;
  /**
   * Not optional, so that a handler can be undefined but not forgotten. Undefined disables the
   * button and dims it.
   */
  readonly onPress: (() => void) | undefined;
}

function Step({ sign, label, onPress }: StepProps) {
  const shared = useShared();
  const styles = useStyles();
  return (
    <Touchable
      role="button"
      aria-label={label}
      disabled={!onPress}
      onPress={onPress}
      style={[shared.smallButton, styles.step, !onPress && styles.disabled]}
    >
      <Text style={[shared.smallButtonText, styles.sign]}>{sign}</Text>
    </Touchable>
  );
}

/**
 * The least width of `value` keeps the buttons in place while short values change. `step` clears
 * the side padding of `smallButton`: with 14 on each side and the borders, 36 would leave only 6
 * for the sign.
 */
const useStyles = makeStyles(() => ({
  row: { flexWrap: 'wrap', justifyContent: 'flex-end', rowGap: 8 },
  steps: { flexDirection: 'row', alignItems: 'center' },
  value: { minWidth: 58, textAlign: 'center' },
  step: { width: 36, flexShrink: 0, paddingHorizontal: 0 },
  sign: { fontSize: 17, lineHeight: 20 },
  disabled: { opacity: 0.45 },
}));
