/*
 * Offers a session's text for sharing or copying, with room for the caller's own buttons around
 * these two. The transcript is fetched through a function at the moment of a press, so a running
 * session is exported with what it holds by then. A failed share leaves its message below the
 * buttons.
 */
import { type ReactNode, useState } from 'react';
import { View } from 'react-native';
import { detached } from '../../foundation/detached';
import { TEXT_KIND } from '../../foundation/file-kinds';
import { useT } from '../../foundation/locale/i18n-provider';
import { canShareFile, clipboardAvailable, ProblemText, SmallButton, shareTextFile, useCopied } from '../../ui';
import type { PacketTranscript } from '../packet-sessions/packet-session';
import { transcriptFileName, transcriptText } from '../packet-sessions/transcript-text';

const COPIED_MS = 1500;

interface ExportButtonsProps {
  /** Asked when a button is pressed, since a session may still go on. */
  readonly transcript: () => PacketTranscript;
  /** More buttons, before and after its own. */
  readonly before?: ReactNode;
  readonly after?: ReactNode;
}

/** The buttons of a session, among them those that hand out what was said in it. */
export function ExportButtons({ transcript, before, after }: ExportButtonsProps) {
  const t = useT();
  const [copied, copy] = useCopied(COPIED_MS);
  const [problem, setProblem] = useState<string | null>(null);
  // Worked out once per mount, with a fixed name and time, so that rendering never has to ask for
  // a transcript. It only decides whether the button reads share or save.
  const [shares] = useState(() => canShareFile(transcriptFileName('Q0CALL', 0), TEXT_KIND));

  async function share() {
    // Taken once, so that the text and the file name describe the same state of the session.
    const session = transcript();
    const { remote, startedAt } = session;
    const { error } = await shareTextFile(transcriptText(session), transcriptFileName(remote, startedAt), {
      kind: TEXT_KIND,
      dialogTitle: t('packetTerminal.shareTitle', { remote }),
    });
    // Also clears the message of an earlier attempt when this one reports no error.
    setProblem(error);
  }

  return (
    <View style={styles.area}>
      <View style={styles.buttons}>
        {before}
        <SmallButton
          label={t(shares ? 'packetTerminal.share' : 'common.save')}
          onPress={() => detached('packet.share', share())}
        />
        {clipboardAvailable() && (
          <SmallButton
            label={t(copied === null ? 'packetTerminal.copy' : 'packetTerminal.copied')}
            onPress={() => copy(transcriptText(transcript()))}
          />
        )}
        {after}
      </View>
      <ProblemText text={problem} />
    </View>
  );
}

const styles = { area: { gap: 6 }, buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 } } as const;
