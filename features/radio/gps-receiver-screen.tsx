/*
 * Lets the operator pick the port, line speed or gpsd address of the GPS receiver, and shows how
 * reception fares. The setting and status come down from one receiver snapshot, and no component
 * keeps a copy of the setting. Every change builds a complete new setting, goes through save to
 * the station, and is seen here once a new snapshot arrives. Local state covers just what the
 * snapshot can't tell: whether an address is being typed, whether the last pick was unsuitable,
 * and why a port failed.
 */
import { useRef, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useStation } from '../../engine/use-station';
import { desktopOsName, isDesktop } from '../../foundation/desktop';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { problemText } from '../../foundation/locale/problem-text';
import {
  ChipChoice,
  FieldHeading,
  GroupBody,
  makeStyles,
  onComputer,
  SettingsGroup,
  SettingsPage,
  SmallButton,
  Touchable,
  useShared,
  useTheme,
  useUnits,
} from '../../ui';
import { hasLineSpeed } from '../location/gps/gps-log';
import { gpsPortLabel, gpsPortName, isPortOf, settingForGpsd, settingForPort } from '../location/gps/gps-ports';
import {
  type DesktopGpsSetting,
  GPS_BAUDS,
  type GpsReceiverSnapshot,
  type GpsReceiverStatus,
} from '../location/gps/gps-setting';
import { gpsAccuracyDetail, gpsStatusLine } from '../location/gps/gps-wording';
import { GPSD_DEFAULT_PORT, parseGpsdAddress, parseGpsdPortId } from '../location/gps/gpsd-address';
import { useGpsReceiver } from '../location/gps/use-gps-receiver';
import { chooseWebSerialGps } from '../location/gps/web-serial-gps';
import { AddressFields, type TypedAddress } from './channel/address-fields';
import { DeviceIcon } from './device-parts';
import { useListing } from './use-listing';

/** Which GPS receiver the station listens to, and how it fares. */
export function GpsReceiverScreen() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // Without a snapshot there is nothing to set, so a sentence takes the place of the settings; its
  // wording depends on whether this is a computer.
  const receiver = useGpsReceiver();
  return (
    <SettingsPage title={t('gps.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        {receiver ? (
          <ReceiverSettings {...receiver} />
        ) : (
          <View style={shared.block}>
            <Text style={type.secondary}>{t(onComputer() ? 'gps.webUnsupported' : 'gps.desktopOnly')}</Text>
          </View>
        )}
      </ScrollView>
    </SettingsPage>
  );
}

/**
 * The speed can be set while no port is chosen, and for ports that have a line speed. For a gpsd
 * it is hidden but stays in the setting, so it is still there when a serial port is chosen again.
 */
function ReceiverSettings({ setting, status }: GpsReceiverSnapshot) {
  const { type } = useTheme();
  const t = useT();
  const { gps } = useStation();
  const save = (chosen: DesktopGpsSetting) => detached('gps.save', gps.choose(chosen));
  const help = isDesktop() ? t('gps.info', { os: desktopOsName() ?? '' }) : t('gps.info.web');
  return (
    <SettingsGroup title={t('gps.title')} info={{ placement: 'gps.receiver', text: help }}>
      <GroupBody>
        <Status status={status} />
      </GroupBody>
      <GroupBody>
        <PortChoice setting={setting} save={save} />
      </GroupBody>
      {(setting.port === null || hasLineSpeed(setting.port)) && (
        <GroupBody>
          <FieldHeading strong label={t('channel.usb.baud')} />
          <ChipChoice
            label={t('channel.usb.baud')}
            value={setting.baud}
            options={GPS_BAUDS.map((baud) => ({
              value: baud,
              label: baud === 'auto' ? t('gps.baud.auto') : String(baud),
            }))}
            onChange={(baud) => save({ ...setting, baud })}
          />
          <Text style={type.caption}>{t('gps.baud.detail')}</Text>
        </GroupBody>
      )}
    </SettingsGroup>
  );
}

function Status({ status }: { readonly status: GpsReceiverStatus }) {
  const { type, stateColors } = useTheme();
  const t = useT();
  const units = useUnits();
  const error = useError(status);
  // A kept error takes the place of the accuracy, so the two never compete for the one line of
  // detail.
  const detail = error === null ? gpsAccuracyDetail(status, t, units) : problemText(error);
  const isBroken = status.kind === 'unavailable' || status.kind === 'no-data';
  const color = isBroken ? stateColors.failed : status.kind === 'fix' ? stateColors.delivered : undefined;
  return (
    <View role="status" aria-live="polite" style={{ gap: 2 }}>
      <Text style={[type.bodyStrong, color !== undefined && { color }]}>{gpsStatusLine(status, t)}</Text>
      {detail !== null && <Text style={type.caption}>{detail}</Text>}
    </View>
  );
}

/** Why the port can't be opened. It stays while that is tried again, or the ports below would move under a finger. */
function useError(status: GpsReceiverStatus): string | null {
  // A ref is enough here: it changes only along with a status, and that has already caused the
  // render that reads it.
  const failed = useRef<Extract<GpsReceiverStatus, { kind: 'unavailable' }>>(null);
  // After COM3 was unavailable, connecting to COM3 keeps the reason, while connecting to COM7
  // clears it. So does any status other than these two, such as a fix.
  if (status.kind === 'unavailable') failed.current = status;
  else if (status.kind !== 'connecting' || status.port !== failed.current?.port) failed.current = null;
  return failed.current?.error ?? null;
}

interface PortChoiceProps {
  readonly setting: DesktopGpsSetting;
  readonly save: (setting: DesktopGpsSetting) => void;
}

function PortChoice({ setting, save }: PortChoiceProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { gps } = useStation();
  const { found, error, reread } = useListing(gps.listPorts);
  // Pressing the network row saves nothing and just opens the address fields; the earlier port
  // stays in use until a valid address is committed. Once a gpsd is saved, isNetwork keeps the
  // fields open by itself.
  const [isTypingAddress, setTypingAddress] = useState(false);
  const [isNotUsb, setNotUsb] = useState(false);
  const { port, baud } = setting;
  const ports = found ?? [];
  const isNetwork = parseGpsdPortId(port) !== null;
  // A saved port that is not in the listing gets a row of its own, so the choice stays visible.
  // With COM4 saved and COM3 and COM7 listed, COM4 is shown as missing. A gpsd is never listed and
  // must be left out here.
  const isMissing = port !== null && !isNetwork && !ports.some((choice) => isPortOf(setting, choice));
  // A failed listing counts as well; as long as both are null the first answer is still awaited,
  // and the page must not claim that there are no ports.
  const hasListed = found !== null || error !== null;
  // In a browser the hint about an empty list is left out once a port is saved; on the desktop it
  // shows even then.
  const isEmpty = hasListed && ports.length === 0 && !isNetwork && !isTypingAddress && (isDesktop() || port === null);

  // Address fields that were opened by hand have to be closed here, or they would stay below the
  // port that was just chosen.
  function choose(chosen: DesktopGpsSetting) {
    setTypingAddress(false);
    save(chosen);
  }

  async function pick() {
    const choice = await chooseWebSerialGps();
    // Set after each pick, whatever came of it, so that a suitable port or a cancelled pick takes
    // the earlier message away.
    setNotUsb(choice.kind === 'not-usb');
    if (choice.kind !== 'chosen') return;
    // The speed is carried over from the setting in use. The list is read afterwards, so that the
    // picked port can get a row of its own.
    save(settingForPort(choice.entry, baud));
    await reread();
  }

  return (
    <>
      <FieldHeading strong label={t('gps.port')} />
      <View role="radiogroup" aria-label={t('gps.port')} style={styles.ports}>
        <PortRow label={t('common.none')} selected={port === null} onPress={() => choose(settingForPort(null, baud))} />
        {ports.map((choice) => {
          // A press on the row in use closes the address fields without saving, so the same port
          // isn't chosen a second time.
          const isOwn = isPortOf(setting, choice);
          return (
            <PortRow
              key={choice.port}
              label={gpsPortLabel(choice)}
              selected={isOwn}
              onPress={() => (isOwn ? setTypingAddress(false) : choose(settingForPort(choice, baud)))}
            />
          );
        })}
        {isMissing && <PortRow label={t('gps.port.missing', { port: gpsPortName(port) })} selected />}
        {isDesktop() && (
          <PortRow label={t('gps.network')} selected={isNetwork} onPress={() => setTypingAddress(true)} />
        )}
      </View>
      {isDesktop() && (isNetwork || isTypingAddress) && <GpsdFields setting={setting} save={save} />}
      {isEmpty && <Text style={type.caption}>{t(isDesktop() ? 'gps.port.empty' : 'gps.port.emptyWeb')}</Text>}
      {isNotUsb && (
        <Text role="alert" style={type.caption}>
          {t('gps.port.notUsb')}
        </Text>
      )}
      <View style={styles.buttons}>
        {!isDesktop() && <SmallButton label={t('gps.chooseWeb')} onPress={() => detached('gps.choose', pick())} />}
        <SmallButton label={t('channel.rescan')} onPress={() => void reread()} />
      </View>
    </>
  );
}

interface PortRowProps {
  readonly label: string;
  readonly selected: boolean;
  /** Absent for a port that isn't there at the moment. */
  readonly onPress?: () => void;
}

/**
 * The label alone is the accessible name; whether the row is chosen is told by aria-checked, so
 * the words at its end are not read as part of the name. Without onPress the row is disabled but
 * can still be marked.
 */
function PortRow({ label, selected, onPress }: PortRowProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type, colors } = useTheme();
  const t = useT();
  return (
    <Touchable
      role="radio"
      aria-checked={selected}
      aria-label={label}
      disabled={!onPress}
      onPress={onPress}
      style={[styles.port, selected && shared.deviceRowActive]}
    >
      <DeviceIcon marked={selected} />
      <Text numberOfLines={2} style={[type.body, shared.rowText]}>
        {label}
      </Text>
      <Text style={[shared.statusText, { color: selected ? colors.brand700 : colors.neutral700 }]}>
        {t(selected ? 'channel.device.chosen' : 'channel.device.tap')}
      </Text>
    </Touchable>
  );
}

/**
 * Serves both a first address and a saved one. When the setting holds no gpsd, saved is null: the
 * host starts empty, the port starts at the default, and the field takes the focus.
 */
function GpsdFields({ setting, save }: PortChoiceProps) {
  const { type } = useTheme();
  const t = useT();
  const saved = parseGpsdPortId(setting.port);

  // Null comes back in every case, so an incomplete address raises no error here; it just isn't
  // saved.
  function commit({ host, port }: TypedAddress): null {
    const typed = parseGpsdAddress(host, port);
    // Saves only a real change. With shack.local:2948 saved, leaving a field untouched does
    // nothing, while port 3000 is saved. If nothing was saved before, the hosts differ already, so
    // saved.port is not reached with null.
    if (typed && (typed.host !== saved?.host || typed.port !== saved.port)) save(settingForGpsd(typed, setting.baud));
    return null;
  }

  return (
    <>
      <AddressFields
        stored={{ host: saved?.host ?? '', port: String(saved?.port ?? GPSD_DEFAULT_PORT) }}
        defaultPort={GPSD_DEFAULT_PORT}
        autoFocus={saved === null}
        onCommit={commit}
      />
      <Text style={type.caption}>{t('gps.network.detail')}</Text>
    </>
  );
}

/**
 * The negative margin of the list equals the padding of a row: the dividers reach 16 further out
 * on both sides while the text stays in line with the rest of the group.
 */
const useStyles = makeStyles(({ colors }) => ({
  ports: { marginHorizontal: -16 },
  port: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 48,
    paddingHorizontal: 16,
    paddingVertical: 8,
    borderTopWidth: 1,
    borderTopColor: colors.dividerSoft,
  },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
}));
