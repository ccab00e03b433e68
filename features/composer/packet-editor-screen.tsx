/*
 * Chooses what to show for the packet named by the route and lays out its editor. The route gives
 * an id, a template and a logged packet; the id is either a stored packet's or the marker for a
 * new one. Inside the editor, one edit object feeds the checks, both feed the sender, and the
 * sections below receive these results and report changes through one change function.
 */
import { useLocalSearchParams } from 'expo-router';
import { useEffect, useRef } from 'react';
import { KeyboardAvoidingView, ScrollView, Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import { GroupBody, routeParam, SettingsGroup, SettingsPage, useShared, useTheme } from '../../ui';
import { LastSent } from './last-sent';
import { PacketActions } from './packet-actions';
import { templateNamed } from './packet-edit';
import { PacketPreview } from './packet-preview';
import { AddressSection, ChannelsSection, PayloadSection } from './packet-sections';
import { NEW_PACKET } from './pages';
import type { PayloadType } from './payload-form';
import { RepeatSection } from './repeat-section';
import type { SavedPacket } from './saved-packet';
import { useOwnPosition, usePacketChecks, usePacketEdit } from './use-packet-edit';
import { usePacketSender } from './use-packet-sender';

/** One packet, written by hand: a new one or one that was kept. */
export function PacketEditorScreen() {
  const t = useT();
  const params = useLocalSearchParams();
  const id = routeParam(params.id);
  const template = templateNamed(routeParam(params.template));
  const loggedId = routeParam(params.packet);
  const ready = useEngineValue((engine) => engine.ready);
  // The packet is looked up on each engine update, so it turns undefined here when it is deleted
  // and takes its new name after a rename.
  const saved = useEngineValue(({ config }) => config.savedPackets.find((packet) => packet.id === id));
  // Until the engine is ready only the titled page shows. Without this, a stored packet could be
  // reported as gone before the list is there.
  if (!ready) return <SettingsPage title={t('composer.title')} />;
  // The key ties the editor's state to the id: opening another packet mounts a fresh editor
  // instead of keeping the text of the previous one.
  if (id !== NEW_PACKET) return saved ? <PacketEditor key={id} saved={saved} /> : <NoPacket />;
  // Template and logged id together form the key, such as "message 7", so a change of either
  // starts a new edit. An unknown template name has already become 'custom'.
  return <PacketEditor key={`${template} ${loggedId}`} template={template} loggedId={loggedId} />;
}

function NoPacket() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  return (
    <SettingsPage title={t('composer.title')}>
      <View style={shared.listContent}>
        <SettingsGroup>
          <GroupBody>
            <Text style={type.secondary}>{t('composer.gone')}</Text>
          </GroupBody>
        </SettingsGroup>
      </View>
    </SettingsPage>
  );
}

interface PacketEditorProps {
  readonly saved?: SavedPacket;
  /** What a new packet starts as. */
  readonly template?: PayloadType;
  /** The packet of the log that a new one starts from. */
  readonly loggedId?: string;
}

function PacketEditor({ saved, template = 'custom', loggedId = '' }: PacketEditorProps) {
  const shared = useShared();
  const t = useT();
  const ownPosition = useOwnPosition();
  // These three calls build on one another: the checks read the current edit, and the sender needs
  // both.
  const page = usePacketEdit(saved, { template, loggedId }, ownPosition);
  const checks = usePacketChecks(page.edit);
  const sender = usePacketSender(page, checks);
  const { result } = sender;
  const scroll = useRef<ScrollView>(null);
  // What became of the packet pushes the buttons down that were just pressed.
  useEffect(() => {
    // An effect runs after the render is committed, so the result block is already in the list
    // when it scrolls. An empty result leaves the position alone.
    if (result) scroll.current?.scrollToEnd();
  }, [result]);
  const { edit, change } = page;
  // The title comes from the stored entry, not from the edit. A name of only spaces counts as
  // unnamed.
  const title = saved ? saved.name.trim() || t('composer.saved.unnamed') : t('composer.newTitle');
  return (
    <SettingsPage title={title}>
      <KeyboardAvoidingView behavior="padding" style={shared.list}>
        <ScrollView
          ref={scroll}
          style={shared.list}
          contentContainerStyle={shared.listContent}
          keyboardShouldPersistTaps="handled"
        >
          <AddressSection edit={edit} change={change} checks={checks} />
          <PayloadSection edit={edit} change={change} checks={checks} ownPosition={ownPosition} />
          <PacketPreview checks={checks} />
          <ChannelsSection edit={edit} change={change} />
          <RepeatSection saved={saved} edit={edit} />
          {result && <LastSent result={result} />}
          <PacketActions saved={saved} template={template} edit={edit} checks={checks} sender={sender} />
        </ScrollView>
      </KeyboardAvoidingView>
    </SettingsPage>
  );
}
