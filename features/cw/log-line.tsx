/*
 * Draws one entry of the log as a caption and its text, with the part that hasn't gone out dimmed.
 * How far a text has got comes from outside while it is being sent, and from the line itself
 * afterwards.
 */
import { Text, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { fonts, makeStyles, useTheme } from '../../ui';
import type { CwLogLine } from './cw-log';

interface LogLineProps {
  readonly line: CwLogLine;
  readonly clock: (time: number) => string;
  /** How many of its characters have gone out, while it is being sent. */
  readonly sendingAt?: number;
}

/** An over that was heard, or a text that was sent. */
export function LogLine({ line, clock, sendingAt }: LogLineProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { kind, text, live, wpm, pitchHz, result } = line;
  const isSent = kind === 'sent';
  // A heard line has neither number, so its whole text counts as done. A text of 12 characters
  // stopped at 5 shows 7 dimmed, and 0 is a valid position that dims them all.
  const sentUpTo = sendingAt ?? line.sentUpTo ?? text.length;
  // Details that don't apply become false and are filtered out before joining, so no separator is
  // left over.
  const caption = [
    clock(line.at),
    t(isSent ? 'cw.log.sent' : 'cw.log.heard'),
    wpm !== undefined && t('cw.settings.wpm', { wpm }),
    pitchHz !== undefined && t('cw.settings.hz', { hz: pitchHz }),
    result === 'stopped' && t('cw.log.stopped'),
    result === 'failed' && t('cw.log.failed'),
  ];
  return (
    <View>
      <Text style={type.caption}>{caption.filter(Boolean).join(' · ')}</Text>
      <Text selectable style={[styles.text, isSent && styles.sent]}>
        <Text>{text.slice(0, sentUpTo)}</Text>
        <Text style={styles.dim}>{text.slice(sentUpTo)}</Text>
        {live && !isSent && <Text style={styles.dim}>{' ▍'}</Text>}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  text: { fontFamily: fonts.mono, fontSize: 14, lineHeight: 20, color: colors.text },
  sent: { color: colors.brand700 },
  dim: { color: colors.neutral700 },
}));
