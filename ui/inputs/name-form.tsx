/*
 * Lays out a title, a caption, one text field, optional extra content and a row of buttons at the
 * right. It holds no text and saves nothing: the owner passes the field's properties and the
 * buttons' handlers, and keeps what is typed. Each button's tone picks its colours from the styles
 * at the end, on top of the shared shape for small buttons.
 */
import type { ReactNode } from 'react';
import { Text, TextInput, type TextInputProps, View } from 'react-native';
import { useShared } from '../settings/shared';
import { makeStyles, useTheme } from '../theme';
import { Touchable } from '../touchable';

interface NameFormProps {
  readonly title: string;
  readonly caption: string;
  /**
   * Spread after the form's own properties, so whatever is given here wins. A `style` replaces the
   * form's style as a whole instead of adding to it, and an `aria-label` takes the place of the
   * title.
   */
  readonly field: TextInputProps;
  /** Between the field and the buttons. */
  readonly children?: ReactNode;
  readonly buttons: readonly NameButton[];
}

interface NameButton {
  /**
   * Also the React key of the button, so no two buttons of one form may share it.
   */
  readonly label: string;
  /**
   * Names two styles, one for the button and one for its text: `main` uses `main` and `mainText`.
   * A new tone needs both entries in `useStyles`.
   */
  readonly tone?: 'normal' | 'main' | 'danger';
  readonly disabled?: boolean;
  readonly onPress: () => void;
}

/** What a sheet holds that gives something a name. */
export function NameForm({ title, caption, field, children, buttons }: NameFormProps) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  return (
    <View style={styles.form}>
      <Text style={type.navTitle}>{title}</Text>
      <Text style={type.secondary}>{caption}</Text>
      <TextInput
        aria-label={title}
        autoFocus
        autoCorrect={false}
        returnKeyType="done"
        style={[shared.input, styles.field]}
        {...field}
      />
      {children}
      <View style={styles.buttons}>
        {buttons.map(({ label, tone = 'normal', disabled, onPress }) => (
          <Touchable
            key={label}
            role="button"
            disabled={disabled}
            onPress={onPress}
            style={[shared.smallButton, styles[tone], disabled && styles.disabled]}
          >
            <Text style={[shared.smallButtonText, styles[`${tone}Text`]]}>{label}</Text>
          </Touchable>
        ))}
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  form: { gap: 10, paddingHorizontal: 18, paddingTop: 14 },
  field: { ...type.body, fontSize: 15 },
  buttons: { flexDirection: 'row', justifyContent: 'flex-end', gap: 8, marginTop: 6 },
  disabled: { opacity: 0.4 },
  normal: { backgroundColor: colors.surface, borderColor: colors.border },
  normalText: { color: colors.neutral700 },
  danger: { backgroundColor: colors.surface, borderColor: colors.border },
  dangerText: { color: stateColors.failed },
  main: { backgroundColor: colors.brand500, borderColor: colors.brand500 },
  mainText: { color: colors.onBrand },
}));
