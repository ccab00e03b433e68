import { ActivityIndicator, Text, TextInput, type TextInputProps, View } from 'react-native';
import { makeStyles, SecretInput, StatusBanner, Touchable, useShared, useTheme } from '../../../ui';
import type { AccountNote } from './account-note';

interface AccountNoteBannerProps {
  readonly note: AccountNote | null;
  readonly onClose: () => void;
}

export function AccountNoteBanner({ note, onClose }: AccountNoteBannerProps) {
  return note && <StatusBanner tone={note.tone} title={note.text} onClose={onClose} />;
}

interface AccountFieldProps extends TextInputProps {
  readonly label: string;
}

/** A field under its label. One for a secret hides what is typed. */
export function AccountField({ label, secureTextEntry = false, ...field }: AccountFieldProps) {
  const shared = useShared();
  const { colors, type } = useTheme();
  const input: TextInputProps = {
    'aria-label': label,
    autoCapitalize: 'none',
    autoCorrect: false,
    placeholderTextColor: colors.neutral600,
    submitBehavior: 'submit',
    ...field,
  };
  return (
    <View style={FIELD}>
      <Text style={type.caption}>{label}</Text>
      {secureTextEntry ? <SecretInput {...input} /> : <TextInput {...input} style={shared.input} />}
    </View>
  );
}

const FIELD = { gap: 4 } as const;

/** The codes of authenticator apps and e-mails, which look alike. */
export function CodeField(field: AccountFieldProps) {
  return <AccountField placeholder="123456" autoComplete="one-time-code" {...field} />;
}

interface AccountButtonProps {
  readonly label: string;
  /** "danger" for what can't be taken back. */
  readonly tone?: 'quiet' | 'primary' | 'danger';
  /** Its action is under way: a spinner stands in for the words. */
  readonly busy?: boolean;
  readonly disabled?: boolean;
  readonly onPress: () => void;
}

/** For the button of one action among those of which only one may be under way. */
export function actionState<Action extends string>(running: Action | null, action: Action) {
  return { busy: running === action, disabled: running !== null };
}

export function AccountButton({ label, tone = 'quiet', busy = false, disabled = false, onPress }: AccountButtonProps) {
  const styles = useStyles();
  const { colors, stateColors } = useTheme();
  const color = { quiet: colors.text, primary: colors.brand700, danger: stateColors.failed }[tone];
  return (
    <Touchable
      role="button"
      aria-label={label}
      aria-busy={busy}
      disabled={disabled}
      wash
      onPress={onPress}
      style={[styles.button, tone !== 'quiet' && { borderColor: color }, disabled && !busy && styles.disabled]}
    >
      {busy ? <ActivityIndicator size="small" color={color} /> : <Text style={[styles.label, { color }]}>{label}</Text>}
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  button: {
    minHeight: 44,
    paddingHorizontal: 16,
    paddingVertical: 10,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 11,
    borderWidth: 1,
    borderColor: colors.divider,
  },
  label: { ...type.bodyStrong, textAlign: 'center' },
  disabled: { opacity: 0.5 },
}));
