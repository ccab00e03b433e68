/*
 * Draws the account page as whichever phase `useAccountPage` currently holds. The hook is called
 * once and its result handed down, so the banner and the phase below it work on the same page
 * object. A phase moves on by calling `go` with the next one, and the sign-in steps report through
 * `setNote`, whose note the banner shows above them in whatever phase the page is.
 */
import { ActivityIndicator, ScrollView, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { GroupBody, SettingsGroup, SettingsPage, space, useShared, useTheme } from '../../../ui';
import { CheckEmail } from '../sign-in/check-email';
import { SignedOut } from '../sign-in/signed-out';
import { TotpStep } from '../sign-in/totp-step';
import { AccountButton, AccountNoteBanner } from './account-pieces';
import { SignedIn } from './signed-in';
import { type AccountPage, useAccountPage } from './use-account-page';

/** Signs this device in to the user's account, and looks after the account itself. */
export function AccountScreen() {
  const shared = useShared();
  const t = useT();
  const page = useAccountPage();
  return (
    <SettingsPage title={t('account.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        <AccountNoteBanner note={page.note} onClose={() => page.setNote(null)} />
        <Phase page={page} />
        <View style={{ height: space[8] }} />
      </ScrollView>
    </SettingsPage>
  );
}

/**
 * The switch needs no default: each kind returns its own view, and its case narrows `phase`, so
 * `message`, `account` and `recentAuth` are read only where they exist.
 */
function Phase({ page }: { readonly page: AccountPage }) {
  const { colors } = useTheme();
  const t = useT();
  const { client, phase, go, setNote } = page;
  switch (phase.kind) {
    case 'loading':
      return <ActivityIndicator color={colors.brand500} style={{ marginVertical: space[8] }} />;
    case 'unavailable':
      return (
        <SettingsGroup title={t('account.loadFailed')} detail={phase.message}>
          <GroupBody>
            <AccountButton label={t('common.tryAgain')} onPress={page.tryAgain} />
          </GroupBody>
        </SettingsGroup>
      );
    case 'signed-out':
      return <SignedOut client={client} go={go} onNote={setNote} />;
    case 'check-email':
      return <CheckEmail client={client} step={phase} go={go} onNote={setNote} />;
    case 'totp': {
      // Giving up the second step replaces the whole phase, so the user starts again from the
      // first form.
      const cancel = () => go({ kind: 'signed-out' });
      return <TotpStep client={client} step={phase} onPhase={go} onNote={setNote} onCancel={cancel} />;
    }
    case 'signed-in':
      return <SignedIn page={page} account={phase.account} recentAuth={phase.recentAuth} />;
  }
}
