/*
 * Draws the page of one packet session and sends what the operator types. The session comes in
 * from the parent, and its status decides nearly everything here: a live one has an open field and
 * a disconnect button, an ended one has a locked field and the buttons to call again or close.
 * Lines and the unfinished pending text are drawn by the transcript, which shares a scroll handle
 * with this page so that sending can move it to the end. The text for export is built only when
 * the export buttons ask for it.
 */
import { useRef, useState } from 'react';
import { KeyboardAvoidingView, Text, TextInput, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../foundation/time/timing';
import type { FollowingScrollHandle } from '../../native/following-scroll/api';
import { keepEditing, makeStyles, mouseFirst, SettingsPage, SmallButton, useAnnounce, useShared } from '../../ui';
import type { PacketSession } from '../packet-sessions/packet-session';
import { packetSessionLive, packetStatus } from '../packet-sessions/session-status';
import { transcriptOf } from '../packet-sessions/transcripts';
import { ExportButtons } from './export-buttons';
import { Transcript } from './transcript-view';
import { useChannelName, useConnectedRadios, useDial } from './use-packet-terminal';

interface SessionViewProps {
  readonly session: PacketSession;
  readonly onOpenSession: (id: number) => void;
  readonly onBack: () => void;
}

/** A session with a mailbox, a node or another station: its lines, and the next one to send. */
export function SessionView({ session, onOpenSession, onBack }: SessionViewProps) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const nameOf = useChannelName();
  const radios = useConnectedRadios();
  // Calling again makes a new session, which the parent is told to open in place of this one.
  const dial = useDial(onOpenSession);
  const packet = useEngineValue((engine) => engine.packet);
  const scroll = useRef<FollowingScrollHandle>(null);
  const [text, setText] = useState('');
  const { id, remote, path, channelId, lines, pending } = session;
  const { key, values } = packetStatus(session);
  const status = t(key, values);
  // Governs the field, the send button and the choice of buttons below, so they change together
  // when the connection ends.
  const isLive = packetSessionLive(session);
  const last = lines.at(-1);
  useAnnounce(status);
  // Only a last line from the other station is handed on; the operator's own lines and notes give
  // null.
  useAnnounce(last?.from === 'them' ? last.text : null);

  // The field is emptied before the wait, so the next line can be typed while this one is on its
  // way. An empty line is sent too, as nothing here holds it back.
  async function send() {
    if (!isLive) return;
    setText('');
    scroll.current?.followEnd();
    // `text` is still the line as it was sent, while `typed` is what the field holds by now. If
    // 'LIST' fails after 'R 1' was typed, the field becomes 'LISTR 1', so neither is lost.
    if (!(await packet.send(id, text))) setText((typed) => text + typed);
  }

  // Leaves the page at once without waiting for the engine to close the session.
  function close() {
    detached('packet.close', packet.close(id));
    onBack();
  }

  return (
    <SettingsPage title={remote} onBack={onBack}>
      <Text style={[shared.column, styles.status]}>{status}</Text>
      <KeyboardAvoidingView behavior="padding" style={styles.talk}>
        <Transcript remote={remote} lines={lines} pending={pending} scroll={scroll} />
        <View style={[shared.column, styles.foot]}>
          <View style={shared.inlineRow}>
            <TextInput
              value={text}
              onChangeText={setText}
              aria-label={t('packetTerminal.input.placeholder')}
              placeholder={t('packetTerminal.input.placeholder')}
              editable={isLive}
              autoFocus={mouseFirst()}
              autoCapitalize="none"
              autoCorrect={false}
              returnKeyType="send"
              blurOnSubmit={false}
              // The page hears of no key that a text field takes.
              onKeyPress={({ nativeEvent: { key } }) => {
                // This `key` is the pressed key and hides the text key of the status above. Escape
                // leaves only from an empty field, so a half-typed line isn't thrown away.
                if (key === 'Escape' && text === '') onBack();
              }}
              onSubmitEditing={() => detached('packet.send', send())}
              style={[shared.input, styles.field]}
            />
            <View {...keepEditing}>
              <SmallButton
                label={t('packetTerminal.send')}
                disabled={!isLive}
                onPress={() => detached('packet.send', send())}
                style={styles.send}
              />
            </View>
          </View>
          <ExportButtons
            transcript={() => transcriptOf(session, nameOf(channelId), timeOfDay())}
            before={
              isLive ? (
                <SmallButton
                  label={t('packetTerminal.disconnect')}
                  onPress={() => detached('packet.disconnect', packet.disconnect(id))}
                />
              ) : (
                <>
                  <SmallButton
                    label={t('packetTerminal.again')}
                    disabled={!radios.includes(channelId)}
                    onPress={() => detached('packet.connect', dial({ remote, path: path.join(','), channelId }))}
                  />
                  <SmallButton label={t('packetTerminal.close')} onPress={close} />
                </>
              )
            }
          />
        </View>
      </KeyboardAvoidingView>
    </SettingsPage>
  );
}

/**
 * The zero `minHeight` of `talk` lets it become smaller than its content, so a long transcript
 * scrolls instead of pushing the field off the page.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  status: { ...type.secondary, paddingHorizontal: 18, paddingBottom: 8 },
  talk: { flex: 1, minHeight: 0 },
  foot: { gap: 10, paddingHorizontal: 14, paddingVertical: 10, borderTopWidth: 1, borderTopColor: colors.dividerSoft },
  field: { flex: 1, minWidth: 0 },
  send: { height: 42 },
}));
