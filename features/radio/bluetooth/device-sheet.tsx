/*
 * Draws the row with the device that a channel uses, and the sheet in which another one is picked.
 * The components keep no state of their own: the caller says what is visible, active or chosen,
 * and gets presses back through callbacks. The sheet's list is a radio group, so the options
 * inside it have the radio role and one style for the chosen row. A note with advice can take the
 * place of the options.
 */
import type { ReactNode } from 'react';
import { ScrollView, Text, useWindowDimensions, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { CloseButton, IconCheck, makeStyles, SectionHeading, Sheet, Touchable, useShared, useTheme } from '../../../ui';
import { Advice, type AdviceProps, DeviceIcon, DeviceName, LikelyTnc } from '../device-parts';

interface ChosenDeviceProps {
  /**
   * Null stands for no device yet: the row then shows a text in place of name and address, and its
   * button offers to choose instead of to change.
   */
  readonly device: { readonly name: string; readonly address: string } | null;
  /** The channel is on. */
  readonly active: boolean;
  readonly onPress: () => void;
}

/** The device that a channel uses, and the way to another one. */
export function ChosenDevice({ device, active, onPress }: ChosenDeviceProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  return (
    <>
      <SectionHeading label={t('channel.device.section')} />
      <Touchable role="button" onPress={onPress} style={[shared.deviceRow, active && shared.deviceRowActive]}>
        <DeviceIcon marked={active} />
        {device ? (
          <DeviceName name={device.name} detail={device.address} />
        ) : (
          <Text style={[type.secondary, shared.rowText]}>{t('channel.device.none')}</Text>
        )}
        <View style={shared.smallButton}>
          <Text style={shared.smallButtonText}>{t(device ? 'channel.device.change' : 'channel.device.choose')}</Text>
        </View>
      </Touchable>
    </>
  );
}

const TALLEST = 460;
const OF_WINDOW = 0.6;

interface DeviceSheetProps {
  readonly visible: boolean;
  readonly onClose: () => void;
  /**
   * Serves as the heading, as the label of the sheet and as the accessible name of the radio
   * group.
   */
  readonly title: string;
  /** After the title, in its line. */
  readonly action?: ReactNode;
  /** Has its full height from the start, so that it doesn't grow while devices are being found. */
  readonly filling?: boolean;
  readonly children?: ReactNode;
}

/** The devices to choose from. */
export function DeviceSheet({ visible, onClose, title, action, filling = false, children }: DeviceSheetProps) {
  const styles = useStyles();
  const { type } = useTheme();
  // The list gets 60 percent of the window's height, but no more than 460: a window 700 high gives
  // 420, while one 900 high would give 540 and is held at 460. It is worked out at each render, so
  // it follows a rotated or resized window.
  const height = Math.round(Math.min(TALLEST, useWindowDimensions().height * OF_WINDOW));
  return (
    <Sheet visible={visible} onClose={onClose} label={title}>
      <View style={styles.header}>
        <Text style={[type.bodyStrong, styles.title]}>{title}</Text>
        <View>{action}</View>
        <CloseButton onPress={onClose} />
      </View>
      <ScrollView
        role="radiogroup"
        aria-label={title}
        style={[styles.list, filling ? { height } : { maxHeight: height }]}
      >
        {children}
      </ScrollView>
    </Sheet>
  );
}

interface DeviceOptionProps {
  readonly name: string;
  readonly detail: string;
  /** It looks like a TNC. */
  readonly likely: boolean;
  readonly chosen: boolean;
  readonly onPress: () => void;
}

/**
 * Leaves role, press and check mark to SheetOption and fills in only what is particular to a
 * device. The icon is marked by the same flag as the row, so the two can't disagree.
 */
export function DeviceOption({ name, detail, likely, chosen, onPress }: DeviceOptionProps) {
  return (
    <SheetOption chosen={chosen} onPress={onPress}>
      <DeviceIcon marked={chosen} />
      <DeviceName name={name} detail={detail} />
      {likely && <LikelyTnc />}
    </SheetOption>
  );
}

interface SheetOptionProps {
  /**
   * Also goes into aria-checked, so that the choice isn't told by colour and icon alone.
   */
  readonly chosen: boolean;
  readonly onPress: () => void;
  readonly children: ReactNode;
}

/** One of the things to choose from, whatever it shows. */
export function SheetOption({ chosen, onPress, children }: SheetOptionProps) {
  const shared = useShared();
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Touchable
      role="radio"
      aria-checked={chosen}
      wash
      onPress={onPress}
      style={[styles.option, chosen && shared.deviceRowActive]}
    >
      {children}
      {chosen && <IconCheck size={16} color={colors.brand700} />}
    </Touchable>
  );
}

/** Stands in the sheet where there are no devices, and says what to do about it. */
export function DeviceSheetNote(advice: AdviceProps) {
  const styles = useStyles();
  return (
    <View style={styles.note}>
      <Advice {...advice} />
    </View>
  );
}

/**
 * A ScrollView grows into free space by default; flexGrow 0 keeps a short list as low as its
 * content, with the height given above as its limit. The title's flex 1 pushes the action and the
 * close button to the end of the header.
 */
const useStyles = makeStyles(({ colors }) => ({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 56,
    paddingHorizontal: 16,
    borderBottomWidth: 1,
    borderBottomColor: colors.dividerSoft,
  },
  title: { flex: 1 },
  list: { flexGrow: 0 },
  option: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 56,
    paddingHorizontal: 16,
    paddingVertical: 10,
    borderBottomWidth: 1,
    borderBottomColor: colors.dividerSoft,
  },
  note: { padding: 16 },
}));
