/*
 * Shows one kept transcript read-only, with buttons to export or delete it. The transcript comes
 * in as a prop and is not changed here; deleting goes through the engine by id, after which the
 * parent is told to leave the page. Export gets the same fixed transcript on every press, since
 * nothing is added to it any more.
 */
import { Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { confirmDialog, makeStyles, SettingsPage, SmallButton, useClock, useShared } from '../../ui';
import type { PacketTranscript } from '../packet-sessions/packet-session';
import { ExportButtons } from './export-buttons';
import { Transcript } from './transcript-view';

interface KeptViewProps {
  readonly transcript: PacketTranscript;
  readonly onBack: () => void;
}

/** A session that has ended, as it was. */
export function KeptView({ transcript, onBack }: KeptViewProps) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const { dateTime } = useClock();
  const deleteTranscript = useEngineValue(({ packet }) => packet.deleteTranscript);
  const { id, remote, radio, startedAt, lines } = transcript;

  // The order matters: nothing is deleted before the user confirms, and the page is left only
  // after the deletion has finished. Should deleting fail with a rejection, onBack is not reached
  // and the page stays.
  async function remove() {
    const confirmed = await confirmDialog({
      title: t('packetTerminal.delete.title'),
      body: t('packetTerminal.delete.body', { remote }),
      confirmText: t('packetTerminal.delete'),
      cancelText: t('common.cancel'),
      destructive: true,
    });
    if (!confirmed) return;
    await deleteTranscript(id);
    onBack();
  }

  return (
    <SettingsPage title={remote} onBack={onBack}>
      <Text style={[shared.column, styles.caption]}>{`${dateTime(startedAt)} · ${radio}`}</Text>
      <Transcript remote={remote} lines={lines} />
      <View style={[shared.column, styles.foot]}>
        <ExportButtons
          transcript={() => transcript}
          after={
            <SmallButton
              tone="danger"
              label={t('packetTerminal.delete')}
              onPress={() => detached('packet.delete', remove())}
            />
          }
        />
      </View>
    </SettingsPage>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  caption: { ...type.secondary, paddingHorizontal: 18, paddingBottom: 8 },
  foot: { paddingHorizontal: 14, paddingVertical: 10, borderTopWidth: 1, borderTopColor: colors.dividerSoft },
}));
