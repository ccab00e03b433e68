/*
 * Shows one line of status and below it either the progress of a running transmission or the two
 * buttons that begin something. Which of the two it is depends on `state.sending` alone. The bar
 * starts nothing itself: transmitting and making the sound are handed to the caller, and only
 * stopping goes straight to the station.
 */
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useStation } from '../../../engine/use-station';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  IconDownload,
  Meter,
  makeStyles,
  SmallButton,
  Touchable,
  useDesktop,
  useShared,
  useTheme,
  WideButton,
} from '../../../ui';
import type { SstvSending } from '../sstv-state';
import type { Sending } from './use-sending';

interface SendBarProps extends Sending {
  readonly onTransmit: () => void;
  readonly onSound: () => void;
}

/** Stands under the picture to send: how far it is, and what starts and stops it. */
export function SendBar({ onTransmit, onSound, ...sending }: SendBarProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type, colors } = useTheme();
  const t = useT();
  const { state, onAir, block } = sending;
  // Both buttons need a finished picture and no other one in the making. A `block` holds back only
  // the transmission; the sound can still be saved.
  const isReady = onAir !== null && !state.making;
  return (
    <View style={styles.bar}>
      <Text role="status" numberOfLines={1} style={[type.bodyStrong, block && !state.sending && styles.blocked]}>
        {useStatusLine(sending)}
      </Text>
      {state.sending ? (
        <Progress {...state.sending} />
      ) : (
        <View style={styles.buttons}>
          <Touchable
            role="button"
            disabled={!isReady}
            onPress={onSound}
            style={[shared.wideButton, styles.sound, !isReady && styles.disabled]}
          >
            <IconDownload size={16} color={colors.text} />
            <Text style={shared.wideButtonText}>{t('sstv.send.saveSound')}</Text>
          </Touchable>
          <View style={styles.transmit}>
            <WideButton
              tone="main"
              label={t('sstv.send.transmit')}
              disabled={!isReady || block !== null}
              onPress={onTransmit}
            />
          </View>
        </View>
      )}
    </View>
  );
}

/**
 * The first case that fits wins. A running transmission comes before a block, a block before the
 * result of the last transmission, and that result before the hint that there is no picture. The
 * mode and the duration show only when nothing else is to be said.
 */
function useStatusLine({ state, onAir, block, mode, duration }: Sending): string {
  const t = useT();
  const hasId = useEngineValue(({ config }) => config.sstvCwId);
  const { sending, last } = state;
  // Asked before the general case, which would go on telling of picture lines while the
  // identification is being sent.
  if (sending?.part === 'id') return t('sstv.send.sendingId');
  if (sending) {
    return t('sstv.send.sending', { mode: sending.mode, line: sending.linesSent, lines: sending.height });
  }
  if (block) return t('sstv.send.callsign.missing');
  if (last?.result === 'sent') return t('sstv.send.sent');
  if (last?.result === 'stopped') return t('sstv.send.stopped');
  if (!onAir) return t('sstv.send.empty');
  // `filter(Boolean)` drops what is empty or false, so no separator is left over: without a
  // duration and an identification, just the name of the mode remains.
  return [mode.name, duration, hasId && t('sstv.send.withId')].filter(Boolean).join(' · ');
}

function Progress({ via, linesSent, height }: SstvSending) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { sstv } = useStation();
  const isComputer = useDesktop();
  // The audio channel is named on either device; only for another way does it matter whether this
  // is a computer or a phone.
  const way = via === 'audio-channel' ? 'channel' : isComputer ? 'computer' : 'phone';
  // 124 of 496 lines give 25 percent. The divisor is at least 1, so a height of 0 gives 0 percent
  // where 0 / 0 would give NaN.
  const percent = Math.round((linesSent * 100) / Math.max(1, height));
  return (
    <>
      <Meter role="progressbar" percent={percent} />
      <View style={styles.way}>
        <Text style={[type.caption, shared.rowText]}>{t(`sstv.send.via.${way}`)}</Text>
        <SmallButton label={t('sstv.send.stop')} onPress={() => detached('sstv.stopSending', sstv.stopSending())} />
      </View>
    </>
  );
}

const useStyles = makeStyles(({ colors, stateColors }) => ({
  bar: {
    width: '100%',
    maxWidth: 720,
    alignSelf: 'center',
    gap: 10,
    paddingHorizontal: 18,
    paddingVertical: 12,
    borderTopWidth: 1,
    borderTopColor: colors.divider,
    backgroundColor: colors.bg,
  },
  blocked: { color: stateColors.failed },
  buttons: { flexDirection: 'row', gap: 10 },
  sound: { flex: 1, flexDirection: 'row', gap: 8 },
  disabled: { opacity: 0.45 },
  transmit: { flex: 1 },
  way: { flexDirection: 'row', alignItems: 'center', gap: 12 },
}));
