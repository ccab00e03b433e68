/*
 * Lets the user send a support file into the conversation with the support, and shows how far that
 * has got. The hook's state goes from idle to sending once the user confirms, then to sent, and
 * after five seconds back to idle. SupportFileButton draws that state, and other components can
 * use the hook with a look of their own.
 */
import { useEffect, useState } from 'react';
import { Text } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../foundation/time/timing';
import { confirmDialog, makeStyles, Touchable } from '../../ui';
import { linkDiagnosticsFileName } from './support-file';

const SAYS_SENT_MS = 5000;

export interface SupportFileSender {
  readonly state: 'idle' | 'sending' | 'sent';
  /** Asks first. True when the file is in the conversation with the support. */
  send(): Promise<boolean>;
}

export function useSupportFileSender(): SupportFileSender {
  const t = useT();
  const { supportFiles } = useStation();
  const sendAppMail = useEngineValue((engine) => engine.sendAppMail);
  const [state, setState] = useState<SupportFileSender['state']>('idle');

  useEffect(() => {
    if (state !== 'sent') return;
    const timer = setTimeout(() => setState('idle'), SAYS_SENT_MS);
    // Also runs when the component goes away, so the timer doesn't outlive it.
    return () => clearTimeout(timer);
  }, [state]);

  async function send(): Promise<boolean> {
    // False means that nothing was sent by this call, because a sending is under way or the user
    // declined; a failure is thrown instead.
    if (state === 'sending') return false;
    const isWanted = await confirmDialog({
      title: t('thread.support.file.confirmTitle'),
      body: t('thread.support.file.detail'),
      confirmText: t('common.send'),
      cancelText: t('common.cancel'),
    });
    if (!isWanted) return false;
    setState('sending');
    try {
      const name = linkDiagnosticsFileName('support', timeOfDay());
      const text = await supportFiles.take(null);
      // Awaited before the state changes, so "sent" isn't shown for a mail that failed.
      await sendAppMail('support', t('thread.support.file.body'), { name, kind: 'support', text });
      setState('sent');
      return true;
    } catch (error) {
      // Without this the state would stay at sending, with the button disabled and further calls
      // turned away. The error goes on to the caller.
      setState('idle');
      throw error;
    }
  }

  return { state, send };
}

/** Sends the support file from within the conversation with the support. */
export function SupportFileButton() {
  const styles = useStyles();
  const t = useT();
  const { state, send } = useSupportFileSender();
  // The notice takes the button's place, so the file can't be sent again from here until the state
  // is back to idle.
  if (state === 'sent') {
    return (
      <Text role="status" style={styles.sent}>
        {t('thread.support.file.sent')}
      </Text>
    );
  }
  const isSending = state === 'sending';
  return (
    <Touchable
      role="button"
      disabled={isSending}
      hitSlop={8}
      onPress={() => detached('support.file.send', send())}
      style={[styles.button, isSending && styles.sending]}
    >
      <Text style={styles.link}>{t(isSending ? 'thread.support.file.sending' : 'thread.support.file.send')}</Text>
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  sent: type.caption,
  button: { alignSelf: 'flex-start' },
  sending: { opacity: 0.6 },
  link: { ...type.secondary, color: colors.brand700, textDecorationLine: 'underline' },
}));
