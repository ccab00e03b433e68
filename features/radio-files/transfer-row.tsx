/*
 * Draws one transfer: its name, state, progress, time left and the buttons that fit its state.
 * What it shows is worked out from the given row on each render, and presses are passed on to the
 * runtime. The progress opens into a map of the pieces, which is fetched from the runtime and
 * asked for again as the transfer changes. While the runtime is null the row still shows, but its
 * buttons don't act on the transfer and the map stays away.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { type Translate, useT } from '../../foundation/locale/i18n-provider';
import { channelNameFor } from '../../links/channels/channel-path';
import {
  confirmDialog,
  formatBytes,
  IconChevron,
  Meter,
  makeStyles,
  SmallButton,
  Touchable,
  useNow,
  useShared,
  useTheme,
} from '../../ui';
import { aboutDuration, fileBytesPerSecond, linkLine } from './airtime';
import { BoxedNote } from './boxed-note';
import type { PieceCell } from './pacsat/piece-map';
import type { RadioTransfer } from './pacsat/radio-transfer';
import { PieceMap } from './piece-map-view';
import { isPausedForTraffic, nextStepKey, stateHint, stateLine } from './transfer-texts';
import type { ChannelTransfer } from './transfers/channel-transfer';
import type { RadioFilesControls } from './use-radio-files';

/** While the pieces of a burst are on the air, one after another turns into a sent one. */
const PIECES_EVERY_MS = 1000;

interface TransferRowProps {
  readonly row: ChannelTransfer;
  readonly runtime: RadioFilesControls | null;
}

/** A file on its way, or what became of it. */
export function TransferRow({ row, runtime }: TransferRowProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const channels = useEngineValue(({ config }) => config.channels);
  const { transfer, channelId } = row;
  // A transfer that is paused for traffic gets the box with its own button further down in place
  // of the hint, so the two never show together.
  const isBusy = isPausedForTraffic(row);
  const hint = isBusy ? null : stateHint(t, row);
  const left = timeLeft(t, transfer);
  return (
    <View style={shared.block}>
      <View>
        <Text numberOfLines={2} style={type.bodyStrong}>
          {transfer.name}
        </Text>
        <Text style={type.secondary}>{`${stateLine(t, row)} · ${channelNameFor(channels, channelId)}`}</Text>
        {hint !== null && <Text style={type.caption}>{hint}</Text>}
      </View>
      <Progress transfer={transfer} runtime={runtime} />
      {left !== null && <Text style={type.caption}>{left}</Text>}
      {transfer.direction === 'in' && transfer.resumed && <Text style={type.caption}>{t('files.resumed')}</Text>}
      {isBusy && (
        <BoxedNote text={t('files.busy')}>
          <SmallButton
            label={t('files.continueAnyway')}
            onPress={() => detached('files.keepSending', runtime?.keepSending(transfer.id))}
          />
        </BoxedNote>
      )}
      <Buttons transfer={transfer} runtime={runtime} />
    </View>
  );
}

interface TransferProps {
  readonly transfer: RadioTransfer;
  readonly runtime: RadioFilesControls | null;
}

/** How much of the file is through. A press shows which of its pieces are. */
function Progress({ transfer, runtime }: TransferProps) {
  // The pressable area lies beneath the meter and the texts instead of around them, so a screen
  // reader finds a button and a progress bar side by side, not one inside the other. The layers
  // above must let presses through. The texts are hidden from the reader because the meter's label
  // and the button's label already say the same.
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Pieces is mounted only while this is true, so a closed map asks the runtime for nothing.
  const [isOpen, setOpen] = useState(false);
  const percent = percentDone(transfer);
  const line = progressLine(t, transfer);
  const toggle = t(isOpen ? 'files.pieces.hide' : 'files.pieces.show');
  return (
    <>
      <View style={styles.progress}>
        <Touchable
          role="button"
          aria-label={toggle}
          aria-expanded={isOpen}
          scaleTo={1}
          wash
          onPress={() => setOpen(!isOpen)}
          style={styles.under}
        />
        <Meter role="progressbar" label={line} percent={percent} style={styles.bar} />
        <View pointerEvents="none" aria-hidden style={styles.facts}>
          <Text style={[type.caption, styles.line]}>{line}</Text>
          <Text style={[type.caption, styles.toggle]}>{toggle}</Text>
          <View style={{ transform: [{ rotate: isOpen ? '-90deg' : '90deg' }] }}>
            <IconChevron size={12} />
          </View>
        </View>
      </View>
      {isOpen && runtime && <Pieces transfer={transfer} runtime={runtime} />}
    </>
  );
}

function Pieces({ transfer, runtime }: TransferProps & { readonly runtime: RadioFilesControls }) {
  // Empty until the first answer, and until then nothing is drawn.
  const [cells, setCells] = useState<readonly PieceCell[]>([]);
  const { id, direction, state } = transfer;
  const now = useNow(state === 'sending', PIECES_EVERY_MS);
  // Whole steps, so that the effect below doesn't run for each small change of the clock: 5300 and
  // 5900 both give 5, 6000 gives 6 and asks again. In other states it stays null, and only a
  // change of the transfer or the runtime's function asks anew.
  const moment = state === 'sending' ? Math.floor(now / PIECES_EVERY_MS) : null;
  const { pieceMap } = runtime;
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked again whenever the answer may be another one
  useEffect(() => {
    // Belongs to this run of the effect. Answers may arrive out of order, and one that comes after
    // the cleanup is dropped; otherwise an older map could replace a newer one.
    let wanted = true;
    detached(
      'files.pieces',
      pieceMap(id).then((map) => wanted && setCells(map)),
    );
    return () => {
      wanted = false;
    };
  }, [id, transfer, moment, pieceMap]);
  return cells.length > 0 && <PieceMap cells={cells} sending={direction === 'out'} />;
}

/**
 * In these states the last button cancels the transfer, in any other it removes the row. A new
 * state that isn't finished has to be added here, or it would be offered for removal without the
 * question that cancel asks.
 */
const UNFINISHED: ReadonlySet<RadioTransfer['state']> = new Set([
  'offering',
  'sending',
  'receiving',
  'paused',
  'stalled',
]);

function Buttons({ transfer, runtime }: TransferProps) {
  const styles = useStyles();
  const t = useT();
  const { id, direction, state } = transfer;
  // One button serves both directions: going on means accept for an incoming file and resume for
  // an outgoing one. Without a key there is no such step and no button.
  const nextStep = nextStepKey(transfer);
  return (
    <View style={styles.buttons}>
      {state === 'sending' && (
        <SmallButton label={t('files.pause')} onPress={() => detached('files.pause', runtime?.pause(id))} />
      )}
      {nextStep && (
        <SmallButton
          label={t(nextStep)}
          onPress={() => detached('files.resume', direction === 'in' ? runtime?.accept(id) : runtime?.resume(id))}
        />
      )}
      {UNFINISHED.has(state) ? (
        <SmallButton label={t('files.cancel')} onPress={() => detached('files.cancel', cancel(t, transfer, runtime))} />
      ) : (
        <SmallButton label={t('files.remove')} onPress={() => detached('files.forget', runtime?.forget(id))} />
      )}
    </View>
  );
}

async function cancel(t: Translate, transfer: RadioTransfer, runtime: RadioFilesControls | null): Promise<void> {
  const { id, direction, totalBytes } = transfer;
  const isSending = direction === 'out';
  // An outgoing file of which nothing was sent is cancelled without asking, as the dialog opens
  // only when the first part is false. An incoming one always asks. The dialog counts confirmed
  // bytes, so it can say that 0 are done although some were sent.
  const isSure =
    (isSending && transfer.sentBytes === 0) ||
    (await confirmDialog({
      title: t('files.cancelConfirm.title'),
      body: isSending
        ? t('files.cancelConfirm.sending', { done: formatBytes(doneBytes(transfer)), total: formatBytes(totalBytes) })
        : t('files.cancelConfirm.receiving'),
      confirmText: t('files.cancelConfirm.confirm'),
      cancelText: t(isSending ? 'files.cancelConfirm.keepSending' : 'files.cancelConfirm.keepReceiving'),
      destructive: true,
    }));
  if (isSure) await runtime?.cancel(id);
}

/**
 * Outgoing bytes count once they are confirmed, not when they are sent, so the bar doesn't run
 * ahead of the receiver. The bar, the progress line, the time left and the cancel dialog all use
 * this number and so agree.
 */
function doneBytes(transfer: RadioTransfer): number {
  return transfer.direction === 'out' ? transfer.confirmedBytes : transfer.receivedBytes;
}

/** How full the bar of a transfer is. */
export function percentDone(transfer: RadioTransfer): number {
  const { totalBytes } = transfer;
  // A total of 0 gives 0, as the division would give NaN, and more bytes than the total still give
  // 100. 300 of 1200 bytes make 25; by rounding, 996 of 1000 already show as 100.
  return totalBytes === 0 ? 0 : Math.round(Math.min(1, doneBytes(transfer) / totalBytes) * 100);
}

function progressLine(t: Translate, transfer: RadioTransfer): string {
  const { totalBytes, compressed } = transfer;
  const resendBytes = transfer.direction === 'out' ? transfer.resendBytes : 0;
  // A part that doesn't apply is false and is filtered out before joining, so no separator is left
  // without a text.
  const parts = [
    t('files.progress', { done: formatBytes(doneBytes(transfer)), total: formatBytes(totalBytes) }),
    compressed && t('files.compressed'),
    resendBytes > 0 && t('files.resending', { size: formatBytes(resendBytes) }),
  ];
  return parts.filter(Boolean).join(' · ');
}

/** Null while nothing moves. */
function timeLeft(t: Translate, transfer: RadioTransfer): string | null {
  const { direction, state, totalBytes, linkBps, linkMeasured, bytesPerSecond } = transfer;
  // An outgoing transfer can be held while its state is still 'sending'; nothing moves then, and a
  // time would mislead.
  const moves = direction === 'out' ? state === 'sending' && transfer.held === null : state === 'receiving';
  // The transfer's own rate goes before the one worked out from the link. `??` keeps a rate of 0,
  // which the next line turns into no text instead of a division by zero.
  const rate = bytesPerSecond ?? fileBytesPerSecond(linkBps, linkMeasured);
  if (!moves || rate <= 0) return null;
  // Rounded up, so the last moments don't read as 0 seconds: with 1000 of 4000 bytes done at 90 a
  // second, 33.3 becomes 34. Bytes beyond the total count as nothing left.
  const seconds = Math.ceil(Math.max(0, totalBytes - doneBytes(transfer)) / rate);
  const link = linkLine(t, { bps: linkBps, measured: linkMeasured });
  return `${t('files.timeLeft', { time: aboutDuration(t, seconds) })} · ${link}`;
}

/**
 * `under` fills the box of the progress and reaches 6 beyond it on either side, so the pressable
 * area is wider than the bar. `bar` takes no pointer events, as a press on it has to reach that
 * area.
 */
const useStyles = makeStyles(({ colors }) => ({
  progress: { gap: 6, paddingVertical: 6 },
  bar: { pointerEvents: 'none' },
  under: { ...StyleSheet.absoluteFill, marginHorizontal: -6, borderRadius: 8 },
  facts: { flexDirection: 'row', alignItems: 'center', columnGap: 6 },
  line: { flex: 1 },
  toggle: { color: colors.brand700 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
}));
