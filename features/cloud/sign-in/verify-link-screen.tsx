/*
 * Signs this device in with the token from the route, then shows what came of it. Once the engine
 * is ready, an effect sends the token to the account client, and signInOutcome turns the answer
 * into a phase and a note. The first answer and TotpStep both hand their phase to finish, which
 * opens the second step, goes to the account page or shows a failure. On screen a failure outranks
 * the second step, and the spinner stands while neither is set.
 */
import { type Href, router, useLocalSearchParams } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { ActivityIndicator, ScrollView, Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../../foundation/time/timing';
import { GroupBody, makeStyles, routeParam, SettingsGroup, SettingsPage, useShared, useTheme } from '../../../ui';
import type { AccountNote } from '../account/account-note';
import { AccountButton, AccountNoteBanner } from '../account/account-pieces';
import { type AccountPhase, looksNewlyCreated, type TotpPhase } from '../account/account-rules';
import { useAccountClient } from '../account/use-account-client';
import { signInOutcome } from './sign-in-outcome';
import { TotpStep } from './totp-step';

/** Opened by an e-mailed link, which signs this device in. */
export function VerifyLinkScreen() {
  const token = routeParam(useLocalSearchParams().token);
  // The key makes another token mount a new LinkCheck. Without it isSent would still be true from
  // the first link, and the second would not be verified.
  return <LinkCheck key={token} token={token} />;
}

function LinkCheck({ token }: { readonly token: string }) {
  const shared = useShared();
  const t = useT();
  const client = useAccountClient();
  const ready = useEngineValue((engine) => engine.ready);
  const [totp, setTotp] = useState<TotpPhase | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  const [note, setNote] = useState<AccountNote | null>(null);
  /** A link works once. */
  const isSent = useRef(false);
  // Turns false on unmount, so that a late answer neither sets state nor pulls the user away from
  // where they have gone since.
  const isOpen = useRef(true);
  useEffect(
    () => () => {
      isOpen.current = false;
    },
    [],
  );

  function finish(phase: AccountPhase, reason: AccountNote | null) {
    if (phase.kind === 'totp') {
      setTotp(phase);
      setNote(reason);
    } else if (phase.kind === 'signed-in') {
      toAccount();
    } else {
      // Ends the second step as well, since TotpStep reports here too. Without a note the text
      // says that the sign-in has expired, whereas verify falls back to an invalid link.
      setTotp(null);
      setFailure(reason?.text ?? t('account.result.expired'));
    }
  }

  async function verify() {
    const answer = await client.verifyToken(token);
    if (!isOpen.current) return;
    const created = answer.status === 'signed-in' && looksNewlyCreated(answer.account, timeOfDay());
    const { phase, note: reason } = signInOutcome(answer, 'link', { method: 'link', created });
    // An outcome without a phase leaves nothing to go on with, so its note becomes the failure.
    if (phase) finish(phase, reason);
    else setFailure(reason?.text ?? t('account.result.invalidLink'));
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: the link is checked once, as soon as the station can
  useEffect(() => {
    if (!ready || isSent.current) return;
    if (token === '') return setFailure(t('account.link.missing'));
    // Set before the request goes out: a change of client would run the effect again while the
    // first answer is still awaited.
    isSent.current = true;
    detached('account.verifyLink', verify());
  }, [ready, token, client]);

  return (
    <SettingsPage title={t('account.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        <AccountNoteBanner note={note} onClose={() => setNote(null)} />
        {failure !== null ? (
          <SettingsGroup title={t('account.link.failed')} detail={failure}>
            <GroupBody>
              <AccountButton tone="primary" label={t('account.link.toAccount')} onPress={toAccount} />
            </GroupBody>
          </SettingsGroup>
        ) : totp ? (
          <TotpStep client={client} step={totp} onPhase={finish} onNote={setNote} onCancel={toAccount} />
        ) : (
          <Checking />
        )}
      </ScrollView>
    </SettingsPage>
  );
}

function toAccount(): void {
  // Replaces the screen instead of pushing, so that going back doesn't lead to a link already
  // used.
  router.replace('/settings/account' as Href);
}

function Checking() {
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  return (
    <View style={styles.checking}>
      <ActivityIndicator color={colors.brand500} />
      <Text style={type.secondary}>{t('account.link.checking')}</Text>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  checking: { alignItems: 'center', gap: 12, paddingVertical: 32 },
}));
