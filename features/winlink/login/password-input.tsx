import { TextInput, type TextInputProps } from 'react-native';
import { SecretInput } from '../../../ui';

/**
 * Browsers fill in a saved password together with the text field before it, as its user. That would be the search of the
 * list beside this page or below it, which then shows nothing.
 */
export function PasswordInput(field: TextInputProps) {
  return (
    <>
      <TextInput autoComplete="username" style={HIDDEN} />
      <SecretInput {...field} />
    </>
  );
}

const HIDDEN = { display: 'none' } as const;
