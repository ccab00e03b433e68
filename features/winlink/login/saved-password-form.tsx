/*
 * Lets the user save, change or forget the password that the station logs in with. What is shown
 * follows from the run: a notice while a typed password awaits its outcome, the saved state with
 * its buttons, or the input field. Saving and forgetting go through the service, and the run then
 * tells the result.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { makeStyles, useTheme } from '../../../ui';
import { BUTTON_ROW, SmallButton } from '../small-button';
import type { DeskProps } from '../use-winlink-desk';
import { PasswordInput } from './password-input';

/** Nobody's whole password, but what Winlink asks for. */
const TOO_SHORT = 3;

/** With a saved password the station answers the login check by itself. */
export function SavedPasswordForm({ desk: { run, service } }: DeskProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const [changingPassword, setChangingPassword] = useState(false);
  const [typed, setTyped] = useState('');
  // Counts whole characters, not UTF-16 units, so one emoji is one. Three characters are too few,
  // four are enough.
  const isLongEnough = [...typed].length > TOO_SHORT;

  // Also empties the field, so that a cancelled password isn't there when the form is opened
  // again.
  function end() {
    setChangingPassword(false);
    setTyped('');
  }

  function save() {
    // The keyboard's own key gets here even while the button is disabled.
    if (!isLongEnough) return;
    detached('winlink.savePassword', service.savePassword(typed));
    end();
  }

  // Goes first because a saved password may exist at the same time, and the one awaiting its
  // outcome would replace it. It stands after the hooks, which have to run in every render.
  if (run.savePending) return <Text style={type.secondary}>{t('winlink.login.savePending')}</Text>;
  if (run.password !== 'none' && !changingPassword) {
    const isRefused = run.password === 'refused';
    return (
      <>
        <Text style={isRefused ? styles.problem : type.secondary}>
          {t(isRefused ? 'winlink.login.savedRefusedIdle' : 'winlink.login.saved')}
        </Text>
        <View style={BUTTON_ROW}>
          <SmallButton label={t('winlink.login.change')} onPress={() => setChangingPassword(true)} />
          <SmallButton
            label={t('winlink.login.forget')}
            onPress={() => detached('winlink.forgetPassword', service.forgetPassword())}
          />
        </View>
      </>
    );
  }
  // Reached with no password saved or while changing one; only the latter has something to go back
  // to, hence the cancel button.
  return (
    <>
      <Text style={type.secondary}>
        {t(run.password === 'none' ? 'winlink.login.notSaved' : 'winlink.login.changeTitle')}
      </Text>
      <PasswordInput
        value={typed}
        placeholder={t('winlink.login.wholePassword')}
        returnKeyType="done"
        onChangeText={setTyped}
        onSubmitEditing={save}
      />
      {typed !== '' && !isLongEnough && <Text style={type.caption}>{t('winlink.login.tooShortToSave')}</Text>}
      <View style={BUTTON_ROW}>
        <SmallButton label={t('winlink.login.save')} disabled={!isLongEnough} onPress={save} />
        {changingPassword && <SmallButton label={t('winlink.login.cancel')} onPress={end} />}
      </View>
    </>
  );
}

const useStyles = makeStyles(({ stateColors, type }) => ({
  problem: { ...type.secondary, color: stateColors.failed },
}));
