/*
 * Draws one file of a conversation as a bubble with its name, way, time, size and status, and adds
 * a picture, a progress meter or an offer to answer where one applies. A file comes with a stored
 * record, a live transfer or both: name and size are taken from the record first, while the
 * outcome in `viaLine` is taken from the live transfer first. A press opens the stored file, or
 * the list of transfers as long as there is no record. While an offer waits for its answer the
 * bubble can't be pressed, because the offer brings its own buttons.
 */
import { useRouter } from 'expo-router';
import { Image, Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useStation } from '../../../engine/use-station';
import { detached } from '../../../foundation/detached';
import { type Translate, useT } from '../../../foundation/locale/i18n-provider';
import { noteApp } from '../../../foundation/logs/app-log';
import { channelNameFor } from '../../../links/channels/channel-path';
import { formatBytes, IconRadioFile, Meter, makeStyles, radius, useClock } from '../../../ui';
import { isViewablePicture } from '../../radio-files/file-names';
import { filePage, isSent, type RadioFileRecord, storedFile } from '../../radio-files/file-record';
import { openRadioFileOutside } from '../../radio-files/file-sharing';
import { ExpiredOffer, OfferButtons, type OfferProps, OfferWords, useLapsed } from '../../radio-files/offer-answer';
import type { RadioTransfer } from '../../radio-files/pacsat/radio-transfer';
import { percentDone } from '../../radio-files/transfer-row';
import { sentRecordLine, stateLine } from '../../radio-files/transfer-texts';
import { useFileAddress } from '../../radio-files/use-file-address';
import { useRadioFiles } from '../../radio-files/use-radio-files';
import { usePictureSize } from '../../threads/picture-size';
import { Bubble } from './bubble';
import { partnersOf, type ThreadFile } from './thread-files';

const PICTURE_WIDTH = 220;
const PICTURE_HEIGHT = 160;
const MOST_PICTURE_HEIGHT = 300;

/** A file among the messages of a conversation. */
export function ThreadFileCard({ file }: { readonly file: ThreadFile }) {
  const styles = useStyles();
  const t = useT();
  const { clock } = useClock();
  const open = useOpenFile(file.record);
  const channels = useEngineValue(({ config }) => config.channels);
  const { live, record, direction } = file;
  const transfer = live?.transfer ?? null;
  // Set only while an incoming transfer waits for an answer. It also turns the bubble from a
  // button into an article, so that the offer's buttons don't sit inside another button.
  const offer = transfer?.direction === 'in' && transfer.state === 'offered' ? transfer : null;
  const { name, size } = record ?? transfer ?? { name: '', size: 0 };
  const channelId = record?.channelId ?? live?.channelId ?? null;
  const via = viaLine(t, file, channelId === null ? null : channelNameFor(channels, channelId));
  const status = statusLine(t, file);
  const time = clock(timeOf(file));
  // As a constant check on a constant, this also tells TypeScript that `transfer` isn't null where
  // the meter is drawn.
  const isMoving = transfer !== null && MOVING.has(transfer.state);
  return (
    <Bubble
      side={direction}
      role={offer ? 'article' : 'button'}
      aria-label={[name, via, time, status].filter(Boolean).join(', ')}
      onPress={offer ? undefined : open}
    >
      {record && isViewablePicture(record.mimeType) && <Preview record={record} />}
      <View style={styles.name}>
        <View>
          <IconRadioFile />
        </View>
        <Text numberOfLines={2} style={styles.nameText}>
          {name}
        </Text>
      </View>
      <Text style={styles.note}>{`${via}  ${time}`}</Text>
      <Text style={styles.note}>{[formatBytes(size), status].filter(Boolean).join(' · ')}</Text>
      {isMoving && <Meter percent={percentDone(transfer)} />}
      {offer && live && <Offer offer={offer} channelId={live.channelId} />}
    </Bubble>
  );
}

/**
 * A paused transfer is among them, so its meter stays in view until it goes on or ends.
 */
const MOVING: ReadonlySet<RadioTransfer['state']> = new Set(['sending', 'receiving', 'paused']);

/**
 * A component of its own, so that its hooks run only for a file with an open offer. Once the offer
 * has lapsed, the words and buttons give way to the expired form.
 */
function Offer(offered: Omit<OfferProps, 'runtime'>) {
  const { runtime } = useRadioFiles();
  const props = { ...offered, runtime };
  const lapsed = useLapsed(props.offer);
  return (
    <View style={{ gap: 10, paddingVertical: 4 }}>
      {lapsed ? (
        <ExpiredOffer {...props} />
      ) : (
        <>
          <OfferWords {...props} />
          <OfferButtons {...props} />
        </>
      )}
    </View>
  );
}

function Preview({ record }: { readonly record: RadioFileRecord }) {
  const styles = useStyles();
  const address = useFileAddress(storedFile(record).id);
  const size = usePictureSize(address ?? null);
  if (!address) return null;
  // The height follows the picture's proportions at a width of 220: 800 × 600 gives 165, and 300 ×
  // 900 would give 660 but is held at 300. Until the size is known it is 160, and `Math.max` keeps
  // a width of 0 from dividing by zero.
  const height = size
    ? Math.min(MOST_PICTURE_HEIGHT, Math.round((PICTURE_WIDTH * size.height) / Math.max(1, size.width)))
    : PICTURE_HEIGHT;
  return <Image source={{ uri: address }} resizeMode="cover" style={[styles.picture, { height }]} />;
}

/** Opens the file here, in another app, or as long as it isn't stored, the list of all transfers. */
function useOpenFile(record: RadioFileRecord | null): () => void {
  const router = useRouter();
  const { radioFiles } = useStation();

  async function openOutside(stored: RadioFileRecord) {
    const result = await openRadioFileOutside(radioFiles, storedFile(stored));
    if (result === 'done' || result === 'canceled') return;
    noteApp('files', `could not open ${stored.name} from a conversation: ${result}`);
  }

  return () => {
    // A record without a page of its own has to be opened outside, so a null page is an answer
    // here and not a failure.
    const page = record ? filePage(record) : '/files';
    if (page) router.push(page);
    else if (record) detached('thread.fileOpen', openOutside(record));
  };
}

/**
 * This is the time shown, which can differ from `at`, the time that decides the place: a file
 * offered at 10 and received at 50 stands at 10 but shows 50.
 */
function timeOf({ record, at }: ThreadFile): number {
  if (!record) return at;
  return isSent(record) ? record.sentAt : record.receivedAt;
}

function viaLine(t: Translate, { direction, live, record }: ThreadFile, radio: string | null): string {
  const isReceived = direction === 'in' && record !== null;
  // The live state wins over the stored outcome, so a file counts as sent only when its transfer,
  // if still known, is done.
  const outcome = live?.transfer.state ?? (record && isSent(record) ? record.outcome : null);
  const key = isReceived
    ? 'files.thread.inByRadio'
    : direction === 'out' && outcome === 'done'
      ? 'files.thread.outByRadio'
      : 'files.thread.byRadio';
  // Each of the three keys needs a twin ending in `On` that names the channel, such as
  // `files.thread.inByRadioOn`.
  return radio === null ? t(key) : t(`${key}On`, { radio });
}

function statusLine(t: Translate, { direction, live, record }: ThreadFile): string | null {
  if (direction === 'in' && record) return null;
  if (!live) return record && isSent(record) ? sentRecordLine(t, record) : null;
  const { transfer } = live;
  // Past this line only a finished outgoing transfer is left. It is put into the shape of a sent
  // record, so that it reads the same with or without its live transfer.
  if (transfer.direction === 'in' || transfer.state !== 'done') return stateLine(t, live);
  const to = transfer.target.kind === 'all' ? null : (partnersOf(transfer)[0] ?? null);
  return sentRecordLine(t, { to, outcome: 'done', confirmed: transfer.completed });
}

/** Names of files are mostly one word, and a long one would make the bubble wider than the window. */
const BREAKS_ANYWHERE = { overflowWrap: 'anywhere' } as object;

const useStyles = makeStyles(({ type }) => ({
  picture: { width: PICTURE_WIDTH, maxWidth: '100%', borderRadius: radius.control },
  name: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  nameText: { ...type.bodyStrong, ...BREAKS_ANYWHERE, flexShrink: 1 },
  note: { ...type.caption, ...BREAKS_ANYWHERE },
}));
