/*
 * Puts a button with an eye over the right end of a text field and switches between hidden and
 * readable text. The field's properties come from the caller and win over the defaults here,
 * except that its style is added to the field's own.
 */
import { useState } from 'react';
import { TextInput, type TextInputProps, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { IconEye, IconEyeOff } from '../icons';
import { useShared } from '../settings/shared';
import { fonts, makeStyles } from '../theme';
import { Touchable } from '../touchable';

/** A field whose text is hidden until its eye is pressed. */
export function SecretInput(field: TextInputProps) {
  const styles = useStyles();
  const shared = useShared();
  const t = useT();
  // Lives with the component, so a field that is mounted again starts hidden.
  const [shown, setShown] = useState(false);
  return (
    <View>
      <TextInput
        aria-label={field.placeholder}
        secureTextEntry={!shown}
        autoCapitalize="none"
        autoCorrect={false}
        autoComplete="current-password"
        submitBehavior="submit"
        {...field}
        style={[shared.input, styles.input, field.style]}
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
 * Used twice: as the width of the button and as the field's right padding, so that long text ends
 * before the eye.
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
