/*
 * Draws the form that sends a file: pick it, choose a photo size, the addressee and the radio,
 * then send. The form appears only while there is a radio to send over; otherwise a note leads to
 * the radio page. The form's state comes in with the sending object, whose functions take the
 * presses and whose flags decide what is busy or disabled.
 */
import { useRouter } from 'expo-router';
import type { ReactNode } from 'react';
import { Text, TextInput, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { Channel } from '../../../links/channels/channel';
import { channelNameFor } from '../../../links/channels/channel-path';
import {
  ChipChoice,
  capitals,
  FieldHeading,
  formatBytes,
  makeStyles,
  ProblemText,
  SectionHeading,
  SmallButton,
  useShared,
  useTheme,
  WideButton,
} from '../../../ui';
import { aboutAirTime, linkLine } from '../airtime';
import { BoxedNote } from '../boxed-note';
import { MAX_FILE_BODY } from '../pacsat/pacsat-timing';
import type { ChannelLink } from '../transfers/channel-transfer';
import { ESTIMATE_EXTRA_BYTES, PhotoSizes } from './photo-size-rows';
import { RecipientChips } from './recipient-chips';
import type { FileSending } from './use-file-sending';
import type { PickedRadioFile } from './use-picked-file';

interface SendingProps {
  readonly sending: FileSending;
}

/** What file goes to whom, and over which radio. */
export function SendSection({ sending }: SendingProps) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  // The error stands below both branches, so it stays readable when the last radio goes away and
  // the form gives way to the note.
  const { error } = sending.picking;
  return (
    <>
      <SectionHeading label={t('files.send')} />
      <View style={shared.block}>{sending.channels.length === 0 ? <NoRadio /> : <Form sending={sending} />}</View>
      <ProblemText text={error} style={styles.error} />
    </>
  );
}

function NoRadio() {
  const { type } = useTheme();
  const t = useT();
  const router = useRouter();
  // An enabled link that is set to text adds a second line to the note, as it alone doesn't make a
  // radio for files.
  const hasTextLink = useEngineValue(({ config }) => config.channels.some(carriesTextOnly));
  return (
    <>
      <Text style={type.body}>{t('files.noChannel')}</Text>
      {hasTextLink && <Text style={type.body}>{t('files.textOnly')}</Text>}
      <SmallButton ownLine role="link" label={t('files.openRadio')} onPress={() => router.push('/radio')} />
    </>
  );
}

/**
 * Only the mode that belongs to the link's type counts: a network link with bleMode 'text' doesn't
 * match unless its tcpProtocol is 'text' too.
 */
function carriesTextOnly({ enabled, type, bleMode, tcpProtocol }: Channel): boolean {
  return enabled && ((type === 'ble' && bleMode === 'text') || (type === 'network' && tcpProtocol === 'text'));
}

function Form({ sending }: SendingProps) {
  const { type } = useTheme();
  const t = useT();
  // Just the channel list, from which channelNameFor finds the name for an id.
  const config = useEngineValue(({ config }) => config.channels);
  const { picking, channels, channelId, link, toAll } = sending;
  // Each kind of pick shows its own parts: a plain file the line, a photo still being shrunk the
  // size rows, a finished photo both. The line waits because the copy that will go out, and with
  // it the air time, isn't settled while shrinking.
  const { picked, reading } = picking;
  return (
    <>
      <Text style={type.secondary}>{t('files.sendHint')}</Text>
      <WideButton
        label={t(picked ? 'files.pickAnother' : 'files.pick')}
        busy={reading}
        disabled={sending.sending}
        onPress={picking.pick}
      />
      {picked && picked.kind !== 'shrinking' && <FileLine file={picked.file} link={link} />}
      {picked && picked.kind !== 'file' && <PhotoSizes photo={picked} link={link} onChoose={sending.choosePhotoSize} />}
      <Text style={type.caption}>{linkLine(t, link)}</Text>
      <Field label={t('files.to')}>
        <ChipChoice
          label={t('files.to')}
          value={toAll ? 'all' : 'one'}
          options={[
            { value: 'all', label: t('files.toEveryone') },
            { value: 'one', label: t('files.toOne') },
          ]}
          onChange={(value) => sending.setToAll(value === 'all')}
        />
        {!toAll && <Recipient sending={sending} />}
      </Field>
      <Field label={t('files.channel')}>
        <ChipChoice
          label={t('files.channel')}
          value={channelId ?? ''}
          options={channels.map(({ id }) => ({ value: id, label: channelNameFor(config, id) }))}
          onChange={sending.chooseChannel}
        />
      </Field>
      <BoxedNote text={t('files.qsy')} />
      <WideButton
        label={t('files.sendButton')}
        tone="main"
        busy={sending.sending}
        disabled={!sending.canSend}
        onPress={sending.send}
      />
    </>
  );
}

function Field({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  const styles = useStyles();
  return (
    <View>
      <FieldHeading strong label={label} />
      <View style={styles.field}>{children}</View>
    </View>
  );
}

interface FileLineProps {
  readonly file: PickedRadioFile;
  /**
   * Gives the speed for the time estimate and whether that speed was measured.
   */
  readonly link: ChannelLink;
}

function FileLine({ file: { name, bytes, onAir }, link }: FileLineProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // The limit is on the bytes that go on the air, so a large file that packs well passes. A body
  // of exactly MAX_FILE_BODY still fits, and useFileSending draws the line at the same place for
  // canSend; the two must agree, or the button and this text would contradict each other.
  if (onAir > MAX_FILE_BODY) return <Text style={shared.errorText}>{t('files.refused.tooBig')}</Text>;
  // The time counts ESTIMATE_EXTRA_BYTES on top of the body, while the sizes shown leave them out.
  const facts = {
    name,
    size: formatBytes(bytes.length),
    time: aboutAirTime(t, onAir + ESTIMATE_EXTRA_BYTES, link.bps, link.measured),
  };
  // Both sizes are named only when packing saves something: 1000 bytes that take 600 on the air
  // show both, 1000 that take 1000 show one.
  return (
    <Text style={type.bodyStrong}>
      {onAir < bytes.length
        ? t('files.pickedCompressed', { ...facts, sent: formatBytes(onAir) })
        : t('files.picked', facts)}
    </Text>
  );
}

/**
 * The text field and the chips write to the same setRecipient, so a pressed chip lands in the
 * field and can be edited there. The radio is passed on because the suggestions depend on who was
 * heard on it.
 */
function Recipient({ sending: { recipient, setRecipient, channelId } }: SendingProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  return (
    <>
      <TextInput
        value={recipient}
        {...capitals(setRecipient)}
        aria-label={t('files.to')}
        placeholder={t('files.toPlaceholder')}
        autoCorrect={false}
        style={shared.input}
      />
      <Text style={type.caption}>{t('files.toHint')}</Text>
      <RecipientChips channelId={channelId} recipient={recipient} onPick={setRecipient} />
    </>
  );
}

const useStyles = makeStyles(() => ({
  field: { gap: 8 },
  error: { marginHorizontal: 20, marginTop: 4, marginBottom: 6 },
}));
