/*
 * Puts together the sending tab: the preview, the row of sources, the settings, and the bar that
 * transmits. What there is to send comes from `useSending`, which is spread into the parts, so
 * they all look at the same state. A source goes in through `choose` or `pick`, and the picture
 * made of it comes back as `state.preview`. The settings go another way, into the configuration.
 * Only what is open on the screen, the last note and the finished sound file are held here.
 */
import { useRouter } from 'expo-router';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Image, ScrollView, Text, TextInput, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useStation } from '../../../engine/use-station';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { problemText } from '../../../foundation/locale/problem-text';
import { timeOfDay } from '../../../foundation/time/timing';
import { canTakeSstvPhoto } from '../../../links/sound/sstv';
import {
  ActionSheet,
  GroupBody,
  IconCamera,
  IconCard,
  IconInbox,
  IconPen,
  IconPicture,
  makeStyles,
  NavRow,
  radius,
  SettingsGroup,
  Sheet,
  ToggleRow,
  Touchable,
  useDesktop,
  useShared,
  useTheme,
} from '../../../ui';
import { useScreenHeldOn } from '../../radio/sound/attendance';
import { BarButton } from '../bar-button';
import { PICTURE_GROUND, PICTURE_INK } from '../gallery/picture-tile';
import { canShare, shareFile, WAV } from '../gallery/share-file';
import { soundActions } from '../gallery/sound-actions';
import { type SstvPicture, soundName } from '../gallery/sstv-gallery';
import { SstvModePicker } from '../mode-picker';
import { SSTV_DEFAULT_ALBUM } from '../sstv-modes';
import { pictureComposer, SSTV_CARD_COLOURS } from './picture-composer';
import { SendBar } from './send-bar';
import { type Sending, useSending } from './use-sending';
import { useTypedLine } from './use-typed-line';

/** As many as the strip offers. */
const STRIP_PICTURES = 24;
/**
 * Holds for the input field and again for what is stored.
 */
const MAX_LINE = 40;

export interface SstvSendTabProps {
  readonly header: ReactNode;
  /** The newest one first. */
  readonly received: readonly SstvPicture[];
  /** The picture to send back to whoever sent it; null for none. */
  readonly startWith: string | null;
  /**
   * Called once the picture to send back is found. `startWith` should be null after that, as the
   * tab looks for it again after each render.
   */
  readonly onStarted: () => void;
}

/** Makes a picture of a photo, of one that was received, or of a plain card, and puts it on the air. */
export function SstvSendTab({ header, received, startWith, onStarted }: SstvSendTabProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const sending = useSending();
  const { state, choose } = sending;
  const [isStripOpen, setStripOpen] = useState(false);
  const [info, setInfo] = useState<string | null>(null);
  const [sound, setSound] = useState<string | null>(null);
  // Asked for only while something is being sent, not for as long as the tab is open.
  useScreenHeldOn('sstv-send', state.sending !== null);
  const takeReceived = ({ uri }: SstvPicture) => choose({ kind: 'received', uri });
  // Undefined when `startWith` is null, and also when no received picture has that id; then
  // nothing is started.
  const sentBack = received.find(({ id }) => id === startWith);
  // There is no list of dependencies, so this runs after every render, and `sentBack` alone
  // decides whether anything happens. `onStarted` comes before the choice so that the caller can
  // drop the id at once; while it stays, each further render would choose the same picture again
  // and undo any edit.
  useEffect(() => {
    if (!sentBack) return;
    onStarted();
    detached('sstv.sendBack', takeReceived(sentBack));
  });

  // What went wrong stands under everything else, where the bar with the buttons would hide it.
  const scroll = useRef<ScrollView>(null);
  // A plain yes or no, so the effect runs when the first message appears and not when one message
  // replaces another. Clearing `info` before a new action lets the next note scroll into view
  // again, provided no problem is standing there.
  const hasNews = info !== null || state.problem !== null;
  useEffect(() => {
    if (hasNews) scroll.current?.scrollToEnd();
  }, [hasNews]);

  // The old note goes first, since it speaks of an earlier sound. A file opens the sheet with what
  // can be done with it; null keeps the sheet closed.
  async function makeSound() {
    setInfo(null);
    setSound(await sending.makeSound());
  }

  return (
    <View style={shared.list}>
      <ScrollView
        ref={scroll}
        style={shared.list}
        contentContainerStyle={shared.listContent}
        keyboardShouldPersistTaps="handled"
      >
        {header}
        <PreviewBox {...sending} />
        <SourceRow {...sending} isStripOpen={isStripOpen} onStrip={setStripOpen} />
        {isStripOpen && (
          <ReceivedStrip
            pictures={received.slice(0, STRIP_PICTURES)}
            onPick={(picture) => {
              // The strip closes at once and does not wait for the picture to be made.
              setStripOpen(false);
              detached('sstv.useReceived', takeReceived(picture));
            }}
          />
        )}
        {state.source?.kind === 'card' && !isStripOpen && <CardColours chosen={state.cardColour} />}
        <PictureSettings {...sending} />
        {info !== null && (
          <Text role="status" style={[type.caption, styles.note]}>
            {info}
          </Text>
        )}
        {state.problem !== null && (
          <Text role="alert" style={[shared.errorText, styles.note]}>
            {problemText(state.problem)}
          </Text>
        )}
      </ScrollView>
      <SendBar
        {...sending}
        onTransmit={() => {
          // A note about a saved sound would otherwise stay under the settings during the
          // transmission.
          setInfo(null);
          detached('sstv.transmit', sending.transmit());
        }}
        onSound={() => detached('sstv.sound', makeSound())}
      />
      <SoundSheet {...sending} sound={sound} onClose={() => setSound(null)} onSaved={setInfo} />
    </View>
  );
}

/**
 * The box takes its shape from the mode and not from the picture, so it has its place before there
 * is one: 640 by 496 gives about 1.29. A preview that still has the shape of another mode is
 * fitted in whole and not cut.
 */
function PreviewBox({ state: { preview, making, sending }, mode }: Sending) {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  // An old preview can still be showing while its successor is being made. Editing waits until
  // that is done, and until nothing is being sent.
  const canEdit = preview !== null && !making && !sending;
  return (
    <View style={styles.preview}>
      <Touchable
        role="button"
        aria-label={t('sstv.edit.title')}
        disabled={!canEdit}
        scaleTo={1}
        onPress={() => router.push('/sstv-edit')}
        style={[styles.ground, { aspectRatio: mode.width / mode.height }]}
      >
        {preview === null ? (
          <>
            <IconPicture size={30} color={PICTURE_INK} />
            <Text style={styles.ink}>{t('sstv.send.empty')}</Text>
          </>
        ) : (
          <Image source={{ uri: preview }} resizeMode="contain" fadeDuration={0} style={styles.picture} />
        )}
        {canEdit && (
          <View style={styles.badge}>
            <IconPen size={14} color="#ffffff" />
            <Text style={styles.badgeText}>{t('sstv.send.edit')}</Text>
          </View>
        )}
      </Touchable>
    </View>
  );
}

interface SourceRowProps extends Sending {
  readonly isStripOpen: boolean;
  readonly onStrip: (open: boolean) => void;
}

/**
 * Photos, camera and card lead straight to a source. The button for received pictures only opens
 * or closes the strip, and the source stays as it was until a picture is picked there.
 */
function SourceRow({ state: { source, sending }, pick, choose, isStripOpen, onStrip }: SourceRowProps) {
  const styles = useStyles();
  const t = useT();
  // The open strip takes the selection over, so that two buttons are never marked together. A
  // picture from the camera has the kind 'photo' as well, which is why the camera button has no
  // selection of its own.
  const isFrom = (kind: 'photo' | 'card') => source?.kind === kind && !isStripOpen;
  // The source cannot be changed under a running transmission.
  const common = { disabled: sending !== null };
  // Gives back a handler for a button: it closes the strip first and then lets `run` go on by
  // itself, with `place` as the name it is known by to `detached`.
  const closing = (place: string, run: () => Promise<void>) => () => {
    onStrip(false);
    detached(place, run());
  };
  return (
    <View style={styles.sources}>
      <BarButton
        {...common}
        icon={IconPicture}
        label={t('sstv.send.source.photos')}
        selected={isFrom('photo')}
        onPress={closing('sstv.pickPhotos', () => pick('photos'))}
      />
      {canTakeSstvPhoto() && (
        <BarButton
          {...common}
          icon={IconCamera}
          label={t('sstv.send.source.camera')}
          onPress={closing('sstv.pickCamera', () => pick('camera'))}
        />
      )}
      <BarButton
        {...common}
        icon={IconInbox}
        label={t('sstv.send.source.received')}
        selected={source?.kind === 'received' || isStripOpen}
        onPress={() => onStrip(!isStripOpen)}
      />
      <BarButton
        {...common}
        icon={IconCard}
        label={t('sstv.send.source.card')}
        selected={isFrom('card')}
        onPress={closing('sstv.card', () => choose({ kind: 'card', uri: '' }))}
      />
    </View>
  );
}

interface ReceivedStripProps {
  readonly pictures: readonly SstvPicture[];
  readonly onPick: (picture: SstvPicture) => void;
}

function ReceivedStrip({ pictures, onPick }: ReceivedStripProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // The strip can be opened with nothing received yet, and then says so instead of leaving an
  // empty row.
  if (pictures.length === 0) {
    return <Text style={[type.secondary, styles.note]}>{t('sstv.send.received.none')}</Text>;
  }
  return (
    <ScrollView horizontal style={styles.strip} contentContainerStyle={styles.stripContent}>
      {pictures.map((picture) => (
        <Touchable key={picture.id} role="button" aria-label={picture.mode} onPress={() => onPick(picture)}>
          <Image source={{ uri: picture.uri }} resizeMode="cover" style={styles.thumbnail} />
        </Touchable>
      ))}
    </ScrollView>
  );
}

/**
 * A tap changes only the colour held by the composer. The picture is made again by whoever follows
 * the look, not from here. The colours serve as keys, so no two of them may be the same.
 */
function CardColours({ chosen }: { readonly chosen: number }) {
  const styles = useStyles();
  const t = useT();
  // The colour is a number and loses its leading zeros as text: 0x00ff00 becomes 'ff00', and the
  // padding makes '00ff00' of it again.
  return (
    <View role="radiogroup" aria-label={t('sstv.send.cardColours')} style={styles.swatches}>
      {SSTV_CARD_COLOURS.map((colour, i) => (
        <Touchable
          key={colour}
          role="radio"
          aria-checked={colour === chosen}
          aria-label={t('sstv.send.cardColour', { number: i + 1 })}
          onPress={() => pictureComposer.setCardColour(colour)}
          style={[styles.swatch, colour === chosen && styles.chosen]}
        >
          <View style={[styles.colour, { backgroundColor: `#${colour.toString(16).padStart(6, '0')}` }]} />
        </Touchable>
      ))}
    </View>
  );
}

/** What stands on the picture, and the mode that it goes out in. */
function PictureSettings({ mode, callsign, block, duration }: Sending) {
  // Everything set here goes into the configuration and none of it straight to the picture
  // composer. With a `block` the switch for the callsign is disabled, and the row says what is
  // missing in place of the callsign.
  const shared = useShared();
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  const { text, shows } = useEngineValue(({ config }) => ({
    text: config.sstvSendText,
    shows: config.sstvSendCallsign,
  }));
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  // The field stops at 40 characters by itself. The cut is made again here, so that a longer line
  // from elsewhere, say 45, is stored as its first 40.
  const [line, setLine] = useTypedLine(text, (typed) =>
    detached('sstv.sendText', updateConfig({ sstvSendText: typed.slice(0, MAX_LINE) })),
  );
  const [isModeOpen, setModeOpen] = useState(false);

  // Called for a mode and not for a family, as the picker keeps an opened family to itself. So the
  // sheet stays open while somebody looks through the families.
  function chooseMode(sstvSendMode: string) {
    setModeOpen(false);
    detached('sstv.sendMode', updateConfig({ sstvSendMode }));
  }

  return (
    <>
      <SettingsGroup>
        <NavRow
          title={t('sstv.mode.heading')}
          status={[mode.name, duration].filter(Boolean).join(' · ')}
          onPress={() => setModeOpen(true)}
        />
        <ToggleRow
          title={t('sstv.send.callsign')}
          detail={block ? t('sstv.send.callsign.missing') : callsign}
          tone={block ? 'warning' : 'normal'}
          disabled={block !== null}
          value={shows}
          onChange={(sstvSendCallsign) => detached('sstv.sendCallsign', updateConfig({ sstvSendCallsign }))}
        />
        <GroupBody>
          <Text style={type.bodyStrong}>{t('sstv.send.text')}</Text>
          <TextInput
            aria-label={t('sstv.send.text')}
            maxLength={MAX_LINE}
            placeholder={t('sstv.send.text.hint')}
            placeholderTextColor={colors.neutral600}
            value={line}
            onChangeText={setLine}
            style={shared.input}
          />
        </GroupBody>
      </SettingsGroup>
      <Sheet visible={isModeOpen} onClose={() => setModeOpen(false)} label={t('sstv.mode.heading')}>
        <View style={styles.modes}>
          <Text style={type.navTitle}>{t('sstv.mode.heading')}</Text>
          <SstvModePicker auto={false} value={mode.name} onChange={chooseMode} />
        </View>
      </Sheet>
    </>
  );
}

interface SoundSheetProps extends Sending {
  /** The address of the sound file; null while there is none. */
  readonly sound: string | null;
  readonly onClose: () => void;
  /**
   * Gets the finished sentence for the operator, also when saving has failed.
   */
  readonly onSaved: (info: string) => void;
}

/** What can be done with the sound of a picture instead of sending it. */
function SoundSheet({ sound, onClose, onSaved, mode, duration }: SoundSheetProps) {
  const t = useT();
  const { sstv } = useStation();
  const isComputer = useDesktop();
  const folder = SSTV_DEFAULT_ALBUM;

  // There are three ends to this. Where the file needs sharing and that is possible, it is shared
  // and no note is left. Any other result but 'saved' is told as a failure, including
  // 'needs-share' on a device that cannot share. Only 'saved' names the folder.
  async function save(file: string) {
    // The time in the name is that of saving, not of making the sound, so saving the same sound
    // again later can give another name.
    const name = soundName(mode.name, timeOfDay());
    const result = await sstv.saveSoundFile(file, name);
    if (result === 'needs-share' && canShare(WAV)) await shareFile(file, name, WAV);
    else if (result !== 'saved') onSaved(t('sstv.recording.saveFailed'));
    else onSaved(t(isComputer ? 'sstv.recording.savedTo.computer' : 'sstv.recording.savedTo', { folder }));
  }

  return (
    <ActionSheet
      visible={sound !== null}
      onClose={onClose}
      title={t('sstv.send.sound.title')}
      subtitle={[mode.name, duration].filter(Boolean).join(' · ')}
      actions={soundActions(t, isComputer, {
        // The sheet is visible only while `sound` is not null, so there is a file when one of its
        // actions is pressed.
        save: () => detached('sstv.saveSound', save(sound!)),
        share: () => detached('sstv.shareSound', shareFile(sound!, soundName(mode.name, timeOfDay()), WAV)),
      })}
    />
  );
}

/**
 * Each swatch has a border, transparent until it is chosen. Choosing one changes just the colour
 * of the border, so the row does not shift.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  note: { marginHorizontal: 20, marginVertical: 8 },
  preview: { paddingHorizontal: 14, paddingTop: 12 },
  ground: {
    width: '100%',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    borderRadius: radius.control,
    overflow: 'hidden',
    backgroundColor: PICTURE_GROUND,
  },
  picture: { width: '100%', height: '100%' },
  ink: { ...type.body, color: PICTURE_INK },
  badge: {
    position: 'absolute',
    right: 10,
    bottom: 10,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: 12,
    paddingVertical: 6,
    borderRadius: radius.pill,
    backgroundColor: 'rgba(0,0,0,0.6)',
  },
  badgeText: { ...type.buttonSmall, color: '#ffffff' },
  sources: { flexDirection: 'row', gap: 6, paddingHorizontal: 14, paddingVertical: 10 },
  strip: { flexGrow: 0 },
  stripContent: { gap: 8, paddingHorizontal: 18, paddingBottom: 12 },
  thumbnail: { width: 80, height: 64, borderRadius: radius.chip, backgroundColor: PICTURE_GROUND },
  swatches: { flexDirection: 'row', gap: 12, paddingHorizontal: 18, paddingBottom: 12 },
  swatch: { padding: 3, borderRadius: radius.pill, borderWidth: 2, borderColor: 'transparent' },
  chosen: { borderColor: colors.text },
  colour: { width: 32, height: 32, borderRadius: radius.pill },
  modes: { gap: 14, padding: 18 },
}));
