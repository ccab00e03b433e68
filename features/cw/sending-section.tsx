/*
 * Composes a CW text from typing, macros and prosigns, and sends it with the speed, spacing, pitch
 * and hold of the config. The draft and the other station's call live in this component, while the
 * progress of a transmission comes from the station's shared state through useCw. That state
 * decides whether the send or the stop button is shown and whether the outgoing strip is drawn.
 * Each render derives from the draft whether it can be sent, which characters can't, and what to
 * ask for the estimated duration.
 */
import { useEffect, useState } from 'react';
import { Text, TextInput, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { silenceLabel } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import { problemText } from '../../foundation/locale/problem-text';
import { trackEvent } from '../../foundation/reports/analytics';
import { transmitCallsignBlock } from '../../links/guarded-hub';
import { hasSendable, unsendable } from '../../modem/morse-code';
import {
  capitals,
  FieldHeading,
  makeStyles,
  SectionHeading,
  useDesktop,
  useScreenFocused,
  useShared,
  useTheme,
  WideButton,
} from '../../ui';
import { useListing } from '../radio/use-listing';
import type { CwTiming } from './cw-service';
import { CW_PROSIGNS, effectiveSpacing, fillMacro } from './cw-settings';
import { OutgoingStrip } from './outgoing-strip';
import { joined, TextChips } from './text-chips';
import { useCw } from './use-cw';

/**
 * Pause in typing before the duration is asked for, so that not every letter causes a calculation.
 */
const ESTIMATE_AFTER_MS = 200;

interface SendingSectionProps {
  /** Whether the place where problems are told may be out of sight from here. */
  readonly isFarDown: boolean;
}

/** Sends what is typed, and what buttons put in. */
export function SendingSection({ isFarDown }: SendingSectionProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type, colors } = useTheme();
  const t = useT();
  const { cw } = useStation();
  const { sending, lines, problem } = useCw();
  const isComputer = useDesktop();
  const config = useEngineValue((engine) => engine.config);
  const [text, setText] = useState('');
  const [call, setCall] = useState('');

  const { cwWpm: wpm, cwSpacingWpm, cwPitchHz: pitchHz } = config;
  const trimmed = text.trim();
  const timing = { text: trimmed, wpm, spacingWpm: effectiveSpacing(wpm, cwSpacingWpm), pitchHz };
  const seconds = useSendSeconds(timing);
  const isBlocked = transmitCallsignBlock(config.callsign) !== null;
  const canSend = !isBlocked && hasSendable(trimmed);
  const strangers = unsendable(trimmed);
  // Only the latest sent line counts, so an old failure is no longer told once a newer text has
  // another result. With no sent line at all this is false.
  const hasFailed = lines.findLast(({ kind }) => kind === 'sent')?.result === 'failed';
  const calls = { mycall: config.callsign, call };

  // The blank at the end parts the addition from what follows: 'CQ' and 'K' become 'CQ K ', and
  // the next addition finds that blank and gets no second one. The updater form works on the
  // newest draft, even when two presses come close together.
  const append = (addition: string) => setText((before) => `${joined(before, addition)} `);

  async function send() {
    // The button is disabled on the same condition, but send keeps the rule itself as well.
    if (!canSend || sending) return;
    trackEvent('cw', 'send', (await cw.isAudioChannelRunning()) ? 'audio-channel' : 'phone');
    const { cwHold: hold, voxHoldDb: holdDb, cwDesktopOutputId: id, cwDesktopOutputName: name } = config;
    // The spread brings in the effective spacing, and the setting as it was stored then replaces
    // it, so the spread has to stand first.
    const request = { ...timing, spacingWpm: cwSpacingWpm, hold, holdDb };
    const isAccepted = await cw.sendCwText({ ...request, ...(isComputer && { outputDevice: { id, name } }) }).then(
      () => true,
      // Why stands in the state of the station.
      () => false,
    );
    // Clears the box only if it still holds what was sent. If CQ was sent and the box has become
    // CQ K by the time of the answer, CQ K stays. A refused text stays too and can be sent again.
    if (isAccepted) setText((now) => (now === text ? '' : now));
  }

  // A missing callsign outranks everything else, then comes a running transmission, and only then
  // the summary of speed and pitch.
  function status(): string {
    if (isBlocked) return t('sstv.send.callsign.missing');
    if (sending) return t('cw.send.sending');
    const { spacingWpm: spacing } = timing;
    const speed =
      spacing > 0
        ? t('cw.send.summarySpaced', { wpm, spacing, pitch: pitchHz })
        : t('cw.send.summary', { wpm, pitch: pitchHz });
    // 0 seconds means not known, so the duration is left out instead of being shown as nothing.
    return seconds > 0 ? `${speed} · ${silenceLabel(seconds * 1000)}` : speed;
  }

  return (
    <>
      <SendingHeading />
      <View style={shared.block}>
        <View>
          <FieldHeading strong label={t('cw.send.call')} />
          <TextInput
            {...capitals(setCall)}
            aria-label={t('cw.send.call')}
            autoCorrect={false}
            placeholder="N0CALL"
            placeholderTextColor={colors.neutral600}
            value={call}
            style={shared.input}
          />
        </View>
        {config.cwMacros.length > 0 && (
          <TextChips
            chips={config.cwMacros.map(({ id, label, text: macro }) => {
              // Filled on each render, so the chips follow the call field as it is typed. An empty
              // label falls back to the filled text.
              const filled = fillMacro(macro, calls);
              return { id, label: fillMacro(label, calls) || filled, hint: filled, onPress: () => append(filled) };
            })}
          />
        )}
        <TextInput
          {...capitals(setText)}
          multiline
          aria-label={t('cw.send.text.hint')}
          autoCorrect={false}
          placeholder={t('cw.send.text.hint')}
          placeholderTextColor={colors.neutral600}
          value={text}
          style={[shared.input, styles.text]}
        />
        <TextChips chips={CW_PROSIGNS.map((sign) => ({ id: sign, label: sign, onPress: () => append(sign) }))} />
        {strangers.length > 0 && (
          <Text role="status" style={shared.errorText}>
            {t('cw.send.unsendable', { chars: strangers.join(' ') })}
          </Text>
        )}
        {isFarDown && hasFailed && problem !== null && <Text style={shared.errorText}>{problemText(problem)}</Text>}
        {sending && <OutgoingStrip {...sending} />}
        <View style={styles.bar}>
          <Text role="status" numberOfLines={2} style={[type.caption, shared.rowText]}>
            {status()}
          </Text>
          <View style={styles.button}>
            {sending ? (
              <WideButton
                label={t('cw.send.stop')}
                onPress={() => detached('cw.stopSending', cw.stopSendingCwText())}
              />
            ) : (
              <WideButton
                tone="main"
                label={t('cw.send.send')}
                disabled={!canSend}
                onPress={() => detached('cw.send', send())}
              />
            )}
          </View>
        </View>
      </View>
    </>
  );
}

function SendingHeading() {
  const t = useT();
  const { cw } = useStation();
  const isComputer = useDesktop();
  const focused = useScreenFocused();
  const { found: hasChannel, reread } = useListing(cw.isAudioChannelRunning);
  // The audio channel may start or stop while another screen is open, so it is looked up again
  // whenever this one comes into focus.
  useEffect(() => {
    if (focused) void reread();
  }, [focused, reread]);
  // A running audio channel wins over the kind of device; without one, the device decides.
  const way = hasChannel ? 'channel' : isComputer ? 'computer' : 'phone';
  return (
    <SectionHeading
      label={t('cw.send.heading')}
      info={{ text: t(`cw.send.via.${way}`), placement: 'cw.send', docs: 'cw#sending' }}
    />
  );
}

/** How long a text takes; 0 until it is known. */
function useSendSeconds({ text, wpm, spacingWpm, pitchHz }: CwTiming): number {
  const { cw } = useStation();
  const [seconds, setSeconds] = useState(0);
  const isSendable = hasSendable(text);
  // The effect depends on the single values and not on the timing object, which is new on every
  // render and would restart the timer each time.
  useEffect(() => {
    // Nothing to send needs no question; an answer still on its way was already disowned by the
    // last cleanup.
    if (!isSendable) return setSeconds(0);
    let isWanted = true;
    // With letters at 0 ms and 150 ms, the first timer is cleared and one question goes out at 350
    // ms.
    const timer = setTimeout(() => {
      const answer = cw.cwSendSeconds({ text, wpm, spacingWpm, pitchHz }).catch(() => 0);
      // An answer for an older text is dropped. Until the new one arrives, the last duration stays
      // on the screen.
      void answer.then((found) => isWanted && setSeconds(found));
    }, ESTIMATE_AFTER_MS);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [cw, text, wpm, spacingWpm, pitchHz, isSendable]);
  return seconds;
}

const useStyles = makeStyles(() => ({
  text: { height: 92, paddingVertical: 10, lineHeight: 20, textAlignVertical: 'top' },
  bar: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  button: { minWidth: 104 },
}));
