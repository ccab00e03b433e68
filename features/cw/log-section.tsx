import { memo, useCallback, useEffect, useRef, useState } from 'react';
import { type NativeScrollEvent, type NativeSyntheticEvent, ScrollView, Text, View } from 'react-native';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { TEXT_KIND } from '../../foundation/file-kinds';
import { useT } from '../../foundation/i18n-provider';
import {
  clipboardAvailable,
  confirmDialog,
  makeStyles,
  motionOn,
  radius,
  SectionHeading,
  SmallButton,
  shareTextFile,
  useClock,
  useCopied,
  useDesktop,
  useShared,
  useTheme,
} from '../../ui';
import { logAsText } from './cw-log';
import { LogLine } from './log-line';
import { useCw } from './use-cw';

const COPIED_MS = 2500;
/** So close to its end the log is taken to be read there. */
const END_WITHIN = 48;

export interface LogSectionProps {
  /** Of the box that the lines scroll in. */
  readonly height: number;
}

/** What was heard and sent, with the newest at the end. */
export function LogSection({ height }: LogSectionProps) {
  const shared = useShared();
  const t = useT();
  const { cw } = useStation();
  const { lines, sending } = useCw();
  const { clock } = useClock();
  const isComputer = useDesktop();
  const [problem, setProblem] = useState<string | null>(null);
  const [copied, copy] = useCopied(COPIED_MS);
  const sendingId = sending?.id;
  // biome-ignore lint/correctness/useExhaustiveDependencies: every text that is sent ends what was told before it
  useEffect(() => setProblem(null), [sendingId]);

  const asText = () => logAsText(lines, clock, { heard: t('cw.log.heard'), sent: t('cw.log.sent') });

  async function share() {
    const options = { kind: TEXT_KIND, dialogTitle: t('cw.log.shareTitle') };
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
        {problem !== null && (
          <Text role="alert" style={shared.errorText}>
            {problem}
          </Text>
        )}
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
  const { clock } = useClock();
  const box = useRef<ScrollView>(null);
  const isFollowing = useRef(true);
  const lastOffset = useRef(0);

  const follow = useCallback(() => {
    if (!isFollowing.current) return;
    requestAnimationFrame(() => box.current?.scrollToEnd({ animated: motionOn() }));
  }, []);
  const sendingId = sending?.id;
  useEffect(() => {
    if (sendingId === undefined) return;
    isFollowing.current = true;
    follow();
  }, [sendingId, follow]);

  function noteScroll({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) {
    const { contentOffset, layoutMeasurement, contentSize } = nativeEvent;
    const isAtEnd = contentSize.height - layoutMeasurement.height - contentOffset.y <= END_WITHIN;
    // On its own way to the end the box passes places further up, but never goes back.
    if (isAtEnd || contentOffset.y < lastOffset.current) isFollowing.current = isAtEnd;
    lastOffset.current = contentOffset.y;
  }

  return (
    <ScrollView
      ref={box}
      nestedScrollEnabled
      role="log"
      aria-label={t('cw.log.heading')}
      tabIndex={0}
      scrollEventThrottle={50}
      onScroll={noteScroll}
      onContentSizeChange={follow}
      style={[styles.box, { height }]}
      contentContainerStyle={styles.lines}
    >
      {lines.length === 0 && <Text style={type.secondary}>{t('cw.log.empty')}</Text>}
      {lines.map((line) => (
        <KeptLine
          key={line.id}
          line={line}
          clock={clock}
          sendingAt={line.id === sendingId ? sending?.position : undefined}
        />
      ))}
    </ScrollView>
  );
}

/** A long log isn't drawn anew for each letter that comes in. */
const KeptLine = memo(LogLine);

const useStyles = makeStyles(({ colors }) => ({
  box: { flexGrow: 0, borderRadius: radius.control, backgroundColor: colors.surface },
  lines: { padding: 12, gap: 10 },
}));
