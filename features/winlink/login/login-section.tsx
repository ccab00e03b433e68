/*
 * Puts together the part of the Winlink page about the login. An open check takes the place of the
 * login's state and the form for the saved password; a command held back, the last reply and the
 * logout follow below as they apply. The login comes ready from the desk's state, and the parts
 * here only choose what to show and pass commands on to the desk.
 */
import { Text, View } from 'react-native';
import { minutesLeft, relativeAgePhrase } from '../../../foundation/locale/format-time';
import { type Translate, useT } from '../../../foundation/locale/i18n-provider';
import { makeStyles, PanelDivider, SectionHeading, useShared, useTheme } from '../../../ui';
import { SendStatus } from '../../delivery/send-status';
import { CommandButton } from '../../services/command-button';
import { BUTTON_ROW, SmallButton } from '../small-button';
import type { DeskProps } from '../use-winlink-desk';
import type { WinlinkLogin } from '../winlink-state';
import { isSentAgain } from './held-back';
import { LoginCheck } from './login-check';
import { SavedPasswordForm } from './saved-password-form';

/** Whether Winlink knows the user, and what it wants to know from them. */
export function LoginSection({ desk }: DeskProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // The clock comes from the desk, so the minutes left and the age of the last reply are reckoned
  // from the same moment.
  const { commands, state, now } = desk;
  const { login, lastReply } = state;
  return (
    <>
      <SectionHeading
        label={t('winlink.login.heading')}
        info={{ text: t('winlink.login.info'), placement: 'winlink-login', docs: 'aprs-services#winlink' }}
      />
      <View style={shared.block}>
        {login.kind === 'challenged' ? (
          <LoginCheck key={`${login.challenge}:${login.at}`} desk={desk} login={login} />
        ) : (
          <>
            <LoginCard login={login} now={now} />
            <PanelDivider />
            <SavedPasswordForm desk={desk} />
          </>
        )}
        <HeldBack desk={desk} />
        {lastReply && (
          <>
            <PanelDivider />
            <View>
              <Text style={type.caption}>{t('winlink.lastReply', { age: relativeAgePhrase(lastReply.at, now) })}</Text>
              <Text selectable style={type.packet}>
                {lastReply.text}
              </Text>
            </View>
          </>
        )}
        {login.kind === 'in' && (
          <>
            <PanelDivider />
            <View style={BUTTON_ROW}>
              <SmallButton
                label={t('winlink.login.logout')}
                sending={commands.sending === 'logout'}
                disabled={desk.isClosed || desk.isAwaited('B')}
                onPress={() => commands.send('logout')}
              />
            </View>
          </>
        )}
        <SendStatus message={desk.sent('B')} label="B" isClosed={desk.isClosed} />
      </View>
    </>
  );
}

interface LoginCardProps {
  readonly login: WinlinkLogin;
  readonly now: number;
}

function LoginCard({ login, now }: LoginCardProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Doubles as the name of a style below. Null means that the state is neither good nor bad, and
  // leaves out the dot.
  const look = login.kind === 'in' ? 'good' : login.kind === 'locked' || login.kind === 'no-account' ? 'bad' : null;
  return (
    <View>
      <Text style={type.bodyStrong}>
        {look && <Text style={styles[look]}>● </Text>}
        <Text>{titleOf(login, now, t)}</Text>
      </Text>
      {'line' in login && (
        <Text selectable style={type.packet}>
          {login.line}
        </Text>
      )}
    </View>
  );
}

/**
 * Texts are looked up by the kind of login, so a new kind needs either a text of its name or a
 * case of its own.
 */
function titleOf(login: WinlinkLogin, now: number, t: Translate): string {
  switch (login.kind) {
    case 'in':
    case 'locked':
      // Both end at a set time. Greeted for two hours and looked at after 30 minutes, the login
      // has 90 minutes left. LoginTalk reports another kind once that time is reached.
      return t(`winlink.login.${login.kind}`, { left: minutesLeft(login.until - now) });
    // The kind has a hyphen that the text's key doesn't have, so the default wouldn't find it.
    case 'no-account':
      return t('winlink.login.noAccount', { callsign: login.callsign });
    // The key winlink.login.challenged is a group with a title and a detail, not a text by itself
    // as the default expects.
    case 'challenged':
      return t('winlink.login.challenged.title');
    default:
      return t(`winlink.login.${login.kind}`);
  }
}

/** A command that the login check held back, and that the station leaves to the user. */
function HeldBack({ desk: { state, run, commands, draftOpen } }: DeskProps) {
  const { type } = useTheme();
  const t = useT();
  const { login } = state;
  // As long as there is a job the button stays away, since a mail in progress takes care of its
  // own steps.
  if (login.kind !== 'in' || !login.resend || run.job) return null;
  // The same question that LoginKeeper asks before it sends the command by itself. Both have to
  // use this one function: if they differed, a command could go out twice, or be left to nobody.
  if (isSentAgain(login.resend, login.at, run.idleSince)) return null;
  const { text } = login.resend;
  return (
    <>
      <PanelDivider />
      <Text style={type.bodyStrong}>{t('winlink.login.resend.title', { command: text })}</Text>
      <CommandButton
        label={t('winlink.login.resend.button')}
        sending={commands.sending === 'resend'}
        disabled={commands.sending !== null || draftOpen}
        onPress={() => commands.sendText(text, { as: 'resend' })}
      />
    </>
  );
}

/**
 * The names are the values of look in LoginCard and have to change together with them.
 */
const useStyles = makeStyles(({ stateColors }) => ({
  good: { color: stateColors.delivered },
  bad: { color: stateColors.failed },
}));
