/*
 * Sets or changes the account's password. What is asked for depends on whether a password exists
 * and whether the user proved recently who they are; the desk runs the call and holds the
 * confirmation and the notes. If the server wants confirmation, the form makes way for it, then
 * the save is repeated with the password already typed.
 */
import { useState } from 'react';
import { Text } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useTheme } from '../../../ui';
import { errorNote, okNote } from './account-note';
import { AccountButton, AccountField, actionState } from './account-pieces';
import { passwordProblem } from './account-rules';
import { DeskGroup, type DeskProps } from './desk-group';
import { Reauth } from './reauth';

export function PasswordGroup({ desk }: DeskProps) {
  const { type } = useTheme();
  const t = useT();
  const { account, recentAuth, busy, run, page, note, reauthFor, askWho } = desk;
  const [editing, setEditing] = useState(false);
  const [current, setCurrent] = useState('');
  const [password, setPassword] = useState('');
  // With a recent proof neither flag is set and the new password is enough. Without one, an
  // account with a password gives the current one, and an account without goes through the
  // confirmation first.
  const needsCurrent = account.hasPassword && !recentAuth;
  const confirmsByEmail = !account.hasPassword && !recentAuth;

  // Both secrets are cleared, so nothing typed remains when the form is opened again.
  function stopEditing() {
    setEditing(false);
    setCurrent('');
    setPassword('');
  }

  function startEditing() {
    setEditing(true);
    note('password', null);
    // There is no current password to ask for, so confirmation comes before the new password is
    // typed.
    if (confirmsByEmail) askWho('password');
  }

  // `confirmed` is passed since `recentAuth` in this closure may still be false right after
  // confirming. Then an account with a password first sends 'old horse' along, and on the repeat
  // sends undefined instead.
  async function savePassword(confirmed = false) {
    const sendsCurrent = needsCurrent && !confirmed;
    const missing = sendsCurrent && current === '' ? t('account.problem.passwordEmpty') : null;
    // A problem with the new password is told before a missing current one.
    const problem = passwordProblem(password) ?? missing;
    if (problem !== null) return note('password', errorNote(problem));
    const answer = await run('password', () => page.client.setPassword(password, sendsCurrent ? current : undefined));
    if (answer?.status === 'ok') {
      stopEditing();
      note('password', okNote(t('account.password.saved')));
      // The account is fetched again because `hasPassword` may have changed, and the labels here
      // hang on it.
      await page.load();
    } else if (answer?.status === 'invalid') {
      note('password', errorNote(t('account.password.wrongCurrent')));
    } else {
      desk.refused('password', answer);
    }
  }

  function drawBody() {
    if (!editing) {
      const label = t(account.hasPassword ? 'account.password.change' : 'account.password.set');
      return <AccountButton label={label} disabled={busy !== null} onPress={startEditing} />;
    }
    // The typed passwords are state of the group, not of the fields, so they survive while the
    // confirmation is drawn instead. If none was typed yet, confirming saves nothing. An account
    // without a password stays in this branch until `recentAuth` is true, with a button to ask
    // again.
    if (reauthFor === 'password' || confirmsByEmail) {
      return (
        <>
          {confirmsByEmail && <Text style={type.caption}>{t('account.password.confirmByEmail')}</Text>}
          {reauthFor === 'password' ? (
            <Reauth
              desk={desk}
              onConfirmed={() => desk.confirmed(async () => (password === '' ? undefined : savePassword(true)))}
            />
          ) : (
            <AccountButton label={t('account.reauth.title')} onPress={() => askWho('password')} />
          )}
        </>
      );
    }
    return (
      <>
        {needsCurrent && (
          <AccountField
            label={t('account.password.current')}
            secureTextEntry
            value={current}
            onChangeText={setCurrent}
          />
        )}
        <AccountField
          label={t('account.password.new')}
          secureTextEntry
          autoComplete="new-password"
          value={password}
          onChangeText={setPassword}
          onSubmitEditing={() => void savePassword()}
        />
        <AccountButton
          tone="primary"
          label={t('account.password.save')}
          {...actionState(busy, 'password')}
          onPress={() => void savePassword()}
        />
        <AccountButton label={t('common.cancel')} disabled={busy !== null} onPress={stopEditing} />
      </>
    );
  }

  return (
    <DeskGroup
      desk={desk}
      title={t('account.section.password')}
      detail={t(account.hasPassword ? 'account.password.change.detail' : 'account.password.set.detail')}
      notes={['password']}
    >
      {drawBody()}
    </DeskGroup>
  );
}
