/*
 * A password input with a button over its right end that shows or hides what was typed. The caller
 * holds the value; only the visibility is kept here, and it starts hidden whenever the field is
 * mounted.
 */
import { useState } from 'react';
import { TextInput, View } from 'react-native';
import { useT } from '../../foundation/i18n-provider';
import { fonts, IconEye, IconEyeOff, makeStyles, Touchable, useShared } from '../../ui';

interface PasswordFieldProps {
  readonly value: string;
  readonly placeholder: string;
  readonly returnKeyType: 'go' | 'done';
  readonly onChange: (value: string) => void;
  readonly onSubmit: () => void;
}

export function PasswordField({ value, placeholder, returnKeyType, onChange, onSubmit }: PasswordFieldProps) {
  const styles = useStyles();
  const shared = useShared();
  const t = useT();
  const [shown, setShown] = useState(false);
  // Capitalizing and correcting are off because they would alter a password while it is typed.
  // With `submitBehavior` "submit" the field keeps its focus after submitting, so a wrong password
  // can be corrected at once.
  return (
    <View>
      <TextInput
        value={value}
        onChangeText={onChange}
        aria-label={placeholder}
        placeholder={placeholder}
        secureTextEntry={!shown}
        autoCapitalize="none"
        autoCorrect={false}
        autoComplete="current-password"
        returnKeyType={returnKeyType}
        submitBehavior="submit"
        onSubmitEditing={onSubmit}
        style={[shared.input, styles.input]}
      />
      <Touchable
        role="button"
        aria-label={t(shown ? 'account.password.hide' : 'account.password.show')}
        onPress={() => setShown(!shown)}
        style={styles.eye}
      >
        {shown ? <IconEyeOff /> : <IconEye />}
      </Touchable>
    </View>
  );
}

/**
 * Serves as the button's width and as the input's right padding, so long text ends before the icon
 * instead of running under it.
 */
const EYE_WIDTH = 44;

const useStyles = makeStyles(() => ({
  input: { paddingRight: EYE_WIDTH, fontFamily: fonts.body },
  eye: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    right: 0,
    width: EYE_WIDTH,
    alignItems: 'center',
    justifyContent: 'center',
  },
}));
