import { Text, View } from 'react-native';
import { desktopOs, desktopOsName } from '../../foundation/desktop';
import { useT } from '../../foundation/locale/i18n-provider';
import { look } from '../../native/look';
import { IconRadio, makeStyles, radius, SmallButton, type SmallButtonProps, useShared, useTheme } from '../../ui';

/** Stands before the name of a device; marked while it is the one in use. */
export function DeviceIcon({ marked }: { readonly marked: boolean }) {
  const { colors } = useTheme();
  return <IconRadio size={20} color={marked ? colors.brand700 : colors.neutral600} />;
}

export function DeviceName({ name, detail }: { readonly name: string; readonly detail: string }) {
  const shared = useShared();
  const { type } = useTheme();
  return (
    <View style={shared.rowText}>
      <Text numberOfLines={1} style={type.bodyStrong}>
        {name}
      </Text>
      {detail !== '' && (
        <Text numberOfLines={1} style={shared.mono}>
          {detail}
        </Text>
      )}
    </View>
  );
}

/** Tells the devices that are probably meant from all the others that a machine has. */
export function LikelyTnc() {
  const shared = useShared();
  const t = useT();
  return (
    <View style={shared.likelyTag}>
      <Text style={shared.likelyText}>{t('channel.likelyTnc')}</Text>
    </View>
  );
}

export interface AdviceProps {
  readonly text: string;
  readonly button?: SmallButtonProps | null;
}

/** What is in the way, and the button that helps where there is one. */
export function Advice({ text, button }: AdviceProps) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View style={styles.advice}>
      <Text selectable style={type.secondary}>
        {text}
      </Text>
      {button && <SmallButton ownLine {...button} />}
    </View>
  );
}

/** A sentence in the place of settings that make no sense at the moment. */
export function TextBlock({ text }: { readonly text: string }) {
  const shared = useShared();
  const { type } = useTheme();
  return (
    <View style={shared.block}>
      <Text style={type.secondary}>{text}</Text>
    </View>
  );
}

/** What the page offers could be tried out on Linux alone so far. */
export function UntriedNote() {
  const t = useT();
  const os = desktopOsName();
  return os === null || os === 'Linux' ? null : <TextBlock text={t('channel.untried', { os })} />;
}

/** Stands where sound devices are chosen. */
export function SoundNotes() {
  const t = useT();
  return (
    <>
      <UntriedNote />
      {desktopOs() === 'macos' && <TextBlock text={t('audio.desktop.microphone')} />}
    </>
  );
}

/** Something that works against the operator, beside the setting that can change it. */
export function AccentNote({ text }: { readonly text: string }) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <Text role="status" style={[type.secondary, styles.accented]}>
      {text}
    </Text>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  advice: { gap: 12 },
  accented: {
    paddingVertical: 8,
    paddingHorizontal: 12,
    borderRadius: radius.chip,
    backgroundColor: colors.brand100,
    ...look.bar(colors.brand500, 3),
  },
}));
