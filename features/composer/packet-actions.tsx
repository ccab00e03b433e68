/*
 * Renders the buttons under a packet and carries out what they start. A packet without a stored
 * entry gets a save button, one with an entry gets rename and delete instead, and sending is
 * offered for both. Saving and renaming go through the name sheet, deleting through a
 * confirmation. The list work is asynchronous, so each press hands its promise to detached with a
 * label instead of waiting for it.
 */
import { useRouter } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackComposer } from '../../foundation/reports/analytics';
import { timeOfDay } from '../../foundation/time/timing';
import { confirmDialog, goBack, makeStyles, noticeDialog, Touchable, useShared, WideButton } from '../../ui';
import { NamePacketSheet } from './name-packet-sheet';
import { fieldsToSave, type PacketEdit } from './packet-edit';
import { packetHref } from './pages';
import { type PayloadType, TEMPLATE_LABEL } from './payload-form';
import { DEFAULT_REPEAT_MINUTES, MAX_SAVED_PACKETS, type SavedPacket } from './saved-packet';
import type { PacketChecks } from './use-packet-edit';
import { canSend, type PacketSender } from './use-packet-sender';
import { useSavedPackets } from './use-saved-packets';

interface PacketActionsProps {
  readonly saved: SavedPacket | undefined;
  readonly template: PayloadType;
  readonly edit: PacketEdit;
  readonly checks: PacketChecks;
  readonly sender: PacketSender;
}

/** Sends, saves, renames and deletes the packet. */
export function PacketActions({ saved, checks, sender, ...page }: PacketActionsProps) {
  // The rest object carries template and edit, which only the save button needs: renaming and
  // deleting work on the stored entry and don't touch what is being typed.
  const styles = useStyles();
  return (
    <View style={styles.actions}>
      <View style={styles.row}>
        <SendButton ready={canSend(checks)} {...sender} />
        {saved ? <RenameButton saved={saved} /> : <SaveButton checks={checks} {...page} />}
      </View>
      {saved && <DeleteButton id={saved.id} />}
    </View>
  );
}

function SendButton({ ready, sending, secondsToWait, send }: PacketSender & { readonly ready: boolean }) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  // Waiting disables and dims the button and puts the seconds in its label. A send in progress
  // disables it too, but leaves it undimmed and sets aria-busy.
  const isWaiting = secondsToWait > 0;
  return (
    <Touchable
      role="button"
      aria-busy={sending}
      disabled={!ready || sending || isWaiting}
      onPress={send}
      style={[shared.wideButton, styles.send, (!ready || isWaiting) && styles.faint]}
    >
      <Text style={[shared.wideButtonText, styles.sendText]}>
        {isWaiting ? t('composer.sendWait', { seconds: secondsToWait }) : t('composer.send')}
      </Text>
    </Touchable>
  );
}

function SaveButton({ template, edit, checks }: Pick<PacketActionsProps, 'template' | 'edit' | 'checks'>) {
  const t = useT();
  const router = useRouter();
  const callsign = useEngineValue(({ config }) => config.callsign);
  // A list of exactly MAX_SAVED_PACKETS already counts as full. The press then shows the notice
  // instead of asking for a name that couldn't be kept.
  const isFull = useEngineValue(({ config }) => config.savedPackets.length >= MAX_SAVED_PACKETS);
  const { add } = useSavedPackets();
  const [naming, setNaming] = useState(false);
  const tellFull = () => noticeDialog({ title: t('composer.saveFull', { max: MAX_SAVED_PACKETS }), body: '' });

  async function save(name: string) {
    // The sheet closes before add is awaited, so the name isn't submitted a second time while the
    // first save runs.
    setNaming(false);
    // The payload is built with the time of saving, not the time the page was opened. A source
    // that equals the callsign is stored as empty: with station N0CALL, a typed "n0call" becomes
    // ''.
    const fields = fieldsToSave(edit, callsign, timeOfDay());
    const id = await add({ ...fields, name, repeat: false, repeatMinutes: DEFAULT_REPEAT_MINUTES });
    // A null id is handled as a full list. The check before naming doesn't cover this, since it
    // looked at the list before the name was typed.
    if (id === null) return tellFull();
    trackComposer('saved', checks.decoded?.type ?? 'unknown');
    // Replacing the page, not pushing one, keeps the unsaved "new" page out of the way back, and
    // the editor now finds the packet by its id.
    router.replace(packetHref(id));
  }

  return (
    <>
      <WideButton label={t('composer.save')} onPress={() => (isFull ? tellFull() : setNaming(true))} />
      <NamePacketSheet
        visible={naming}
        mode="save"
        current=""
        fallback={t(TEMPLATE_LABEL[template])}
        onSave={(name) => detached('composer.save', save(name))}
        onClose={() => setNaming(false)}
      />
    </>
  );
}

function RenameButton({ saved: { id, name: current } }: { readonly saved: SavedPacket }) {
  const t = useT();
  const { change } = useSavedPackets();
  const [naming, setNaming] = useState(false);

  // Only the name is passed to change, so other edits on the page aren't stored by a rename.
  function rename(name: string) {
    setNaming(false);
    detached('composer.persist', change(id, { name }));
  }

  // The present name is its own fallback, so clearing the field and saving keeps it. Only a blank
  // present name falls through to the text for unnamed packets.
  return (
    <>
      <WideButton label={t('composer.rename')} onPress={() => setNaming(true)} />
      <NamePacketSheet
        visible={naming}
        mode="rename"
        current={current}
        fallback={current.trim() || t('composer.saved.unnamed')}
        onSave={rename}
        onClose={() => setNaming(false)}
      />
    </>
  );
}

function DeleteButton({ id }: { readonly id: string }) {
  const t = useT();
  const { remove } = useSavedPackets();

  // The order matters: nothing is removed before the confirmation, and the page is left only once
  // remove has finished. If remove fails, goBack isn't reached and the page stays open.
  async function askAndRemove() {
    const confirmed = await confirmDialog({
      title: t('composer.deleteConfirm'),
      body: '',
      confirmText: t('common.delete'),
      cancelText: t('common.cancel'),
      destructive: true,
    });
    if (!confirmed) return;
    trackComposer('deleted');
    await remove(id);
    goBack();
  }

  return (
    <WideButton
      tone="danger"
      label={t('composer.delete')}
      onPress={() => detached('composer.delete', askAndRemove())}
    />
  );
}

const useStyles = makeStyles(({ colors }) => ({
  actions: { gap: 10, marginHorizontal: 14, marginTop: 14 },
  row: { flexDirection: 'row', gap: 10 },
  send: { flex: 1, borderColor: colors.brand500, backgroundColor: colors.brand500 },
  sendText: { color: colors.onBrand },
  faint: { opacity: 0.45 },
}));
