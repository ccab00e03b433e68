/*
 * Offers up to three ways to pass on the diagnostics of one channel: a mail to support, a shared
 * file or a saved one. Each button goes through run, which disables all the buttons until the work
 * has ended and clears the previous result. The text is taken from the station for each action.
 * Sharing and saving may leave a line about the outcome, while sending goes on to the support
 * thread.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useStation } from '../../../engine/use-station';
import { HAS_BACK_END } from '../../../foundation/build-settings';
import { detached } from '../../../foundation/detached';
import { TEXT_KIND } from '../../../foundation/file-kinds';
import { useT } from '../../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../../foundation/time/timing';
import type { MessageKey } from '../../../i18n/catalog';
import type { Channel } from '../../../links/channels/channel';
import {
  canShareFile,
  GroupBody,
  onComputer,
  SettingsGroup,
  saveTextToFolder,
  shareTextFile,
  Touchable,
  useShared,
  useTheme,
} from '../../../ui';
import { diagnosticsKind, linkDiagnosticsFileName } from '../../support/support-file';
import { openSupportThread } from '../../support/support-thread';

/** Sends or hands on what the station has recorded about the channel, and about itself. */
export function LinkDiagnosticsSection({ channel }: { readonly channel: Channel }) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const { supportFiles } = useStation();
  const sendAppMail = useEngineValue((engine) => engine.sendAppMail);
  const openAppThread = useEngineValue((engine) => engine.openAppThread);
  const [busy, setBusy] = useState(false);
  const [result, setResult] = useState<string | null>(null);
  // Asked once, on the first render, with a file name made just for the question. Each action
  // later makes its own name from the time at which it runs.
  const [canShare] = useState(() => canShareFile(fileName(), TEXT_KIND));

  function fileName(): string {
    return linkDiagnosticsFileName(`support-${diagnosticsKind(channel.type)}`, timeOfDay());
  }

  // A function and not a text, so that the record is read when an action needs it. Saving passes
  // it on uncalled.
  const take = () => supportFiles.take(channel.id);

  async function send() {
    const name = fileName();
    const body = t('channel.diagnostics.messageBody', { channel: channel.name });
    // The thread opens only after the mail has gone through. If taking the text or sending it
    // fails, the error leaves this function before that step.
    await sendAppMail('support', body, { name, kind: 'support', text: await take() });
    openSupportThread({ openAppThread });
  }

  async function share() {
    const name = fileName();
    const dialogTitle = t('channel.diagnostics.shareTitle');
    const { error, downloaded } = await shareTextFile(await take(), name, { dialogTitle, kind: TEXT_KIND });
    // An error comes before anything else. A share that was no download sets null, so no line
    // appears for it.
    setResult(error ?? (downloaded ? t('channel.diagnostics.downloaded', { name }) : null));
  }

  async function save() {
    const saved = await saveTextToFolder(take, fileName(), TEXT_KIND);
    // Nothing to tell: run has already cleared the result of the action before.
    if (saved.canceled) return;
    const key = saved.downloaded ? 'channel.diagnostics.downloaded' : 'channel.diagnostics.saved';
    setResult(saved.error ?? t(key, { name: saved.fileName ?? '' }));
  }

  // The one way in for all three actions. The buttons are freed in finally, so a failure doesn't
  // leave them disabled, and the rejection itself passes on to detached under the given place.
  function run(place: string, work: () => Promise<void>) {
    setBusy(true);
    setResult(null);
    detached(
      place,
      work().finally(() => setBusy(false)),
    );
  }

  const button = (label: MessageKey, place: string, work: () => Promise<void>) => (
    <Touchable
      role="button"
      disabled={busy}
      onPress={() => run(place, work)}
      style={[shared.smallButton, busy && styles.busy]}
    >
      <Text style={shared.smallButtonText}>{t(label)}</Text>
    </Touchable>
  );

  return (
    <SettingsGroup
      title={t('channel.diagnostics')}
      info={{
        placement: 'channel.diagnostics',
        docs: 'connect-a-radio',
        text: t(HAS_BACK_END ? 'channel.diagnostics.help' : 'channel.diagnostics.help.alone'),
      }}
    >
      <GroupBody>
        <Text style={type.caption}>{t('channel.diagnostics.detail')}</Text>
        {result !== null && (
          <Text role="status" style={type.secondary}>
            {result}
          </Text>
        )}
        <View style={shared.chipRow}>
          {HAS_BACK_END && button('channel.diagnostics.send', 'channel.diagnostics.send', send)}
          {canShare && button('channel.diagnostics.share', 'channel.diagnostics.share', share)}
          {onComputer() && button('channel.diagnostics.save', 'channel.diagnostics.save', save)}
        </View>
      </GroupBody>
    </SettingsGroup>
  );
}

const styles = { busy: { opacity: 0.6 } } as const;
