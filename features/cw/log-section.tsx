/*
 * Shows the log in a scrolling box, with buttons to share, copy and clear it below. The section
 * and its box each read the lines and the text being sent from useCw, so only the height is passed
 * down. The buttons appear once there is a line, and a failure to share is told beneath them.
 */
import { memo, useEffect, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { TEXT_KIND } from '../../foundation/file-kinds';
import { useT } from '../../foundation/locale/i18n-provider';
import { FollowingScroll } from '../../native/following-scroll';
import type { FollowingScrollHandle } from '../../native/following-scroll/api';
import {
  clipboardAvailable,
  confirmDialog,
  makeStyles,
  ProblemText,
  radius,
  SectionHeading,
  SmallButton,
  shareTextFile,
  useClock,
  useCopied,
  useDesktop,
  useMotion,
  useShared,
  useTheme,
} from '../../ui';
import { logAsText } from './cw-log';
import { LogLine } from './log-line';
import { useCw } from './use-cw';

const COPIED_MS = 2500;
/** So close to its end the log is taken to be read there. */
const NEAR_END = 48;

interface LogSectionProps {
  /** Of the box that the lines scroll in. */
  readonly height: number;
}

/** What was heard and sent, with the newest at the end. */
export function LogSection({ height }: LogSectionProps) {
  const shared = useShared();
  const t = useT();
  const { cw } = useStation();
  const { lines, sending } = useCw();
  const { dayClock } = useClock();
  const isComputer = useDesktop();
  // Why sharing failed. Problems with the modem aren't shown here.
  const [problem, setProblem] = useState<string | null>(null);
  const [copied, copy] = useCopied(COPIED_MS);
  // Changes when a text begins and again when it ends, but not with each character, so effects
  // that depend on it run only at those two moments.
  const sendingId = sending?.id;
  // biome-ignore lint/correctness/useExhaustiveDependencies: every text that is sent ends what was told before it
  useEffect(() => setProblem(null), [sendingId]);

  // A function, so that the text is put together when a button is pressed and not each time a
  // letter comes in. It uses the same clock as the lines on the screen.
  const asText = () => logAsText(lines, dayClock, { heard: t('cw.log.heard'), sent: t('cw.log.sent') });

  async function share() {
    const options = { kind: TEXT_KIND, dialogTitle: t('cw.log.shareTitle') };
    // Sets whatever error comes back, so a later attempt that returns none takes the old message
    // away.
    setProblem((await shareTextFile(asText(), 'CW log.txt', options)).error);
  }

  async function clear() {
    const agreed = await confirmDialog({
      title: t('cw.log.clear.title'),
      body: t(isComputer ? 'cw.log.clear.body.computer' : 'cw.log.clear.body'),
      confirmText: t('cw.log.clear'),
      cancelText: t('common.cancel'),
      destructive: true,
    });
    // The box need not be empty afterwards: the store keeps lines that are still live.
    if (agreed) await cw.clearCwLog();
  }

  return (
    <>
      <SectionHeading
        label={t('cw.log.heading')}
        info={{
          text: t(isComputer ? 'cw.log.keep.computer' : 'cw.log.keep'),
          placement: 'cw.log',
          docs: 'cw#the-log',
        }}
      />
      <View style={shared.block}>
        <LogBox height={height} />
        {lines.length > 0 && (
          <View style={shared.chipRow}>
            <SmallButton label={t('cw.log.share')} onPress={() => detached('cw.share', share())} />
            {clipboardAvailable() && (
              <SmallButton
                label={t(copied === null ? 'cw.log.copy' : 'cw.log.copied')}
                onPress={() => copy(asText())}
              />
            )}
            <SmallButton label={t('cw.log.clear')} onPress={() => detached('cw.clear', clear())} />
          </View>
        )}
        <ProblemText text={problem} />
      </View>
    </>
  );
}

/** Follows its newest line until somebody scrolls back. */
function LogBox({ height }: LogSectionProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { lines, sending } = useCw();
  // Handed to every line. The memo around the lines compares it by identity, so a new function on
  // each render would draw the whole log again.
  const { dayClock } = useClock();
  const box = useRef<FollowingScrollHandle>(null);
  const sendingId = sending?.id;
  // A new text brings the box back to its end, even if somebody had scrolled up. It hangs on the
  // id and not on the position, so a reader who scrolls back while the text goes out isn't pulled
  // down with every character. When the text ends the id is undefined and nothing moves.
  useEffect(() => {
    if (sendingId !== undefined) box.current?.followEnd();
  }, [sendingId]);
  return (
    <View style={[styles.box, { height }]}>
      <FollowingScroll
        ref={box}
        label={t('cw.log.heading')}
        smooth={useMotion()}
        nearEnd={NEAR_END}
        onFollowing={() => {}}
        contentStyle={styles.lines}
      >
        {lines.length === 0 && <Text style={type.secondary}>{t('cw.log.empty')}</Text>}
        {lines.map((line) => (
          <KeptLine
            key={line.id}
            line={line}
            clock={dayClock}
            sendingAt={line.id === sendingId ? sending?.position : undefined}
          />
        ))}
      </FollowingScroll>
    </View>
  );
}

/** A long log isn't drawn anew for each letter that comes in. */
const KeptLine = memo(LogLine);

const useStyles = makeStyles(({ colors }) => ({
  box: { overflow: 'hidden', borderRadius: radius.control, backgroundColor: colors.bg },
  lines: { padding: 12, gap: 10 },
}));
