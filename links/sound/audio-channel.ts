import { t, translate } from '../../foundation/locale/language';
import { type UsbIds, usbAddress } from '../streams/usb-devices';

// The platform's own numbers for input sources, output streams and device types: stored as they are.
export const AUDIO_SOURCES = { voiceRecognition: 6, unprocessed: 9, mic: 1, camcorder: 5 } as const;
export const AUDIO_OUTPUTS = { voiceCall: 0, music: 3, alarm: 4 } as const;
export const AUDIO_DEVICE_SYSTEM_DEFAULT = 0;
export const AUDIO_DEVICE_TYPES = {
  builtinEarpiece: 1,
  builtinSpeaker: 2,
  wiredHeadset: 3,
  wiredHeadphones: 4,
  lineAnalog: 5,
  lineDigital: 6,
  bluetoothSco: 7,
  bluetoothA2dp: 8,
  usbDevice: 11,
  usbAccessory: 12,
  dock: 13,
  builtinMic: 15,
  auxLine: 19,
  usbHeadset: 22,
} as const;

/** In the order in which they are offered. */
export const AUDIO_SOURCE_OPTIONS = [
  audioOption(AUDIO_SOURCES.voiceRecognition, 'audio.source.voiceRecognition'),
  audioOption(AUDIO_SOURCES.unprocessed, 'audio.source.unprocessed'),
  audioOption(AUDIO_SOURCES.mic, 'audio.source.mic'),
  audioOption(AUDIO_SOURCES.camcorder, 'audio.source.camcorder'),
] as const;

export const AUDIO_OUTPUT_OPTIONS = [
  audioOption(AUDIO_OUTPUTS.voiceCall, 'audio.output.voiceCall'),
  audioOption(AUDIO_OUTPUTS.music, 'audio.output.music'),
  audioOption(AUDIO_OUTPUTS.alarm, 'audio.output.alarm'),
] as const;

function audioOption<Key extends string>(value: number, labelKey: Key) {
  return { value, labelKey, detailKey: `${labelKey}.detail` as const };
}

export const AUDIO_MODEM_MODES = ['vhf1200', 'hf300'] as const;
export type AudioModemMode = (typeof AUDIO_MODEM_MODES)[number];
export const DEFAULT_AUDIO_MODEM_MODE: AudioModemMode = 'vhf1200';

export const AUDIO_DECODE_EFFORTS = ['balanced', 'maximum'] as const;
export type AudioDecodeEffort = (typeof AUDIO_DECODE_EFFORTS)[number];
export const DEFAULT_AUDIO_DECODE_EFFORT: AudioDecodeEffort = 'balanced';

/** Check bytes added to a packet: more of them correct more errors and take longer to send. */
export const FX25_STRENGTHS = [16, 32, 64] as const;
export const DEFAULT_FX25_CHECK_BYTES = 32;

export type PttMode = 'vox' | 'serial' | 'cm108';
export type PttLine = 'rts' | 'dtr';
export const DEFAULT_PTT_LINE: PttLine = 'rts';
export const CM108_PINS = [1, 2, 3, 4] as const;
export const DEFAULT_CM108_PIN = 3;
export const CM108_NEEDS_UPDATE =
  'This version of the app cannot key a radio through a CM108 sound card. Install the latest version to use CM108 PTT.';

// Which device the last transmission went through; a positive route is a device type.
export const TRANSMIT_ROUTE_QUIET = -2;
export const TRANSMIT_ROUTE_NOT_YET = -1;
export const TRANSMIT_ROUTE_UNREPORTED = 0;

const ON_FREQUENCY_HZ = 15;
const SIGNAL_METER_SCALE = 3;

/** The mode the modem really runs: HF needs its feature flag, whatever is stored. */
export function effectiveModemMode(stored: string, hfAllowed: boolean): AudioModemMode {
  return hfAllowed && stored === 'hf300' ? 'hf300' : 'vhf1200';
}

/** KISS slot time in units of 10 ms: at 300 baud a busy channel takes longer to notice. */
export function modemSlotTime(mode: string): number {
  return mode === 'hf300' ? 20 : 10;
}

export function fx25CheckBytesFor(on: boolean, strength: number): number {
  return on ? strength : 0;
}

export function normalizeFx25Strength(value: unknown): number {
  return FX25_STRENGTHS.find((strength) => strength === value) ?? DEFAULT_FX25_CHECK_BYTES;
}

export function normalizePttMode(value: unknown): PttMode {
  return value === 'serial' || value === 'cm108' ? value : 'vox';
}

export function normalizeCm108Pin(value: unknown): number {
  return CM108_PINS.find((pin) => pin === value) ?? DEFAULT_CM108_PIN;
}

/** A running modem that doesn't report its check bytes is one that can't send FX.25. */
export function fx25SendUnsupported(
  on: boolean,
  stats: { readonly running: boolean; readonly fx25CheckBytes?: number } | null,
): boolean {
  return on && stats?.running === true && stats.fx25CheckBytes === undefined;
}

export function transmitRoute(stats: {
  readonly running: boolean;
  readonly burstsSent?: number;
  readonly outputRoute: number;
}): number {
  if (!stats.running || stats.burstsSent === undefined) return TRANSMIT_ROUTE_QUIET;
  if (stats.burstsSent === 0) return TRANSMIT_ROUTE_NOT_YET;
  return stats.outputRoute > 0 ? stats.outputRoute : TRANSMIT_ROUTE_UNREPORTED;
}

const PHONE_OWN_DEVICES: ReadonlySet<number> = new Set([
  AUDIO_DEVICE_TYPES.builtinMic,
  AUDIO_DEVICE_TYPES.builtinSpeaker,
  AUDIO_DEVICE_TYPES.builtinEarpiece,
]);

/** The sound went to the phone itself, although something else was asked for. */
export function isSuspectRoute(reported: number, requested: number): boolean {
  return PHONE_OWN_DEVICES.has(reported) && reported !== requested;
}

export function signalMeterFraction(level: number): number {
  return Number.isFinite(level) && level > 0 ? Math.min(1, level * SIGNAL_METER_SCALE) : 0;
}

const DEVICE_LABELS = new Map(
  (
    [
      [AUDIO_DEVICE_TYPES.builtinEarpiece, 'audio.device.earpiece'],
      [AUDIO_DEVICE_TYPES.builtinSpeaker, 'audio.device.phoneSpeaker'],
      [AUDIO_DEVICE_TYPES.wiredHeadset, 'audio.device.headsetSocket'],
      [AUDIO_DEVICE_TYPES.wiredHeadphones, 'audio.device.headphoneSocket'],
      [AUDIO_DEVICE_TYPES.lineAnalog, 'audio.device.lineIn'],
      [AUDIO_DEVICE_TYPES.lineDigital, 'audio.device.digitalLine'],
      [AUDIO_DEVICE_TYPES.bluetoothSco, 'audio.device.btHeadset'],
      [AUDIO_DEVICE_TYPES.bluetoothA2dp, 'audio.device.btAudio'],
      [AUDIO_DEVICE_TYPES.usbDevice, 'audio.device.usbAudio'],
      [AUDIO_DEVICE_TYPES.usbAccessory, 'audio.device.usbAccessory'],
      [AUDIO_DEVICE_TYPES.dock, 'audio.device.dock'],
      [AUDIO_DEVICE_TYPES.builtinMic, 'audio.device.phoneMic'],
      [AUDIO_DEVICE_TYPES.auxLine, 'audio.device.aux'],
      [AUDIO_DEVICE_TYPES.usbHeadset, 'audio.device.usbHeadset'],
    ] as const
  ).map(([type, key]) => [type as number, key] as const),
);

interface AudioDeviceKind {
  /** One of AUDIO_DEVICE_TYPES, or a number the platform added since. */
  readonly type: number;
  readonly productName?: string;
}

export function describeAudioDevice(device: AudioDeviceKind): string {
  const label = t(DEVICE_LABELS.get(device.type) ?? 'audio.device.unknown');
  const name = productNameOf(device);
  return name === '' || name === label ? label : t('audio.device.named', { label, name });
}

/** For the support file, which is read by people who may not read the user's language. */
export function audioDeviceInEnglish(type: number): string {
  if (type === AUDIO_DEVICE_SYSTEM_DEFAULT) return 'Automatic';
  const key = DEVICE_LABELS.get(type);
  return key === undefined ? `type ${type}` : `${translate('en', key)} (type ${type})`;
}

/** The likeliest ways to a radio first. */
const PREFERRED_DEVICES: readonly number[] = [
  AUDIO_DEVICE_TYPES.usbHeadset,
  AUDIO_DEVICE_TYPES.usbDevice,
  AUDIO_DEVICE_TYPES.usbAccessory,
  AUDIO_DEVICE_TYPES.wiredHeadset,
  AUDIO_DEVICE_TYPES.wiredHeadphones,
  AUDIO_DEVICE_TYPES.lineAnalog,
  AUDIO_DEVICE_TYPES.auxLine,
  AUDIO_DEVICE_TYPES.dock,
];

/** One device of each type, since the type is what the platform lets an app choose; a named one where there is one. */
export function rankAudioDevices<Device extends AudioDeviceKind>(devices: readonly Device[]): Device[] {
  const kept = new Map<number, Device>();
  for (const device of devices) {
    const earlier = kept.get(device.type);
    if (earlier === undefined || productNameOf(earlier) === '') kept.set(device.type, device);
  }
  return [...kept.values()].sort((one, other) => preferenceOf(one) - preferenceOf(other));
}

function preferenceOf(device: AudioDeviceKind): number {
  const place = PREFERRED_DEVICES.indexOf(device.type);
  return place === -1 ? PREFERRED_DEVICES.length : place;
}

function productNameOf(device: AudioDeviceKind): string {
  return (device.productName ?? '').trim();
}

/** How to turn the dial of an SSB radio, or null when nothing was measured. */
export function describeTuning(offsetHz: number | null | undefined): string | null {
  if (typeof offsetHz !== 'number' || !Number.isFinite(offsetHz)) return null;
  const size = Math.abs(offsetHz);
  if (size < ON_FREQUENCY_HZ) return t('audio.hf.tuning.on');
  return t(offsetHz > 0 ? 'audio.hf.tuning.high' : 'audio.hf.tuning.low', { hz: Math.round(size / 5) * 5 });
}

export function describeCorruption(corrupted: number, repaired = 0, fx25Corrected = 0): string | null {
  const parts: string[] = [];
  if (corrupted > 0) parts.push(t('audio.corrupted', { count: corrupted }));
  if (repaired > 0) parts.push(t('audio.repaired', { count: repaired }));
  if (fx25Corrected > 0) parts.push(t('audio.fx25Corrected', { count: fx25Corrected }));
  return parts.length === 0 ? null : parts.join(' · ');
}

export function describeDecodeHealth(decoded: number, corrupted: number, repaired = 0, fx25Corrected = 0): string {
  if (decoded === 0) {
    return corrupted === 0 ? t('audio.health.nothing') : t('audio.health.allCorrupt', { count: corrupted });
  }
  const main = corrupted > decoded ? 'audio.health.mostlyCorrupt' : 'audio.health.ok';
  let text = t(main, { decoded, corrupt: corrupted });
  if (repaired > 0) text += t('audio.health.repaired', { count: repaired });
  if (fx25Corrected > 0) text += t('audio.health.fx25Corrected', { count: fx25Corrected });
  return text;
}

const MODES_IN_ENGLISH: Readonly<Record<AudioModemMode, string>> = {
  vhf1200: 'VHF 1200 (1200 baud, 1200/2200 Hz)',
  hf300: 'HF 300 (300 baud, 1600/1800 Hz)',
};

export function describeModemModeInEnglish(stored: string, hfAllowed?: boolean): string {
  const storedMode = effectiveModemMode(stored, true);
  if (hfAllowed === undefined) {
    const condition = storedMode === 'hf300' ? ', run as VHF 1200 while the hf-packet flag is off' : '';
    return MODES_IN_ENGLISH[storedMode] + condition;
  }
  const running = effectiveModemMode(stored, hfAllowed);
  if (running === storedMode) return MODES_IN_ENGLISH[running];
  return `${MODES_IN_ENGLISH[storedMode]} stored, running ${MODES_IN_ENGLISH[running]}: HF packet is off for this install`;
}

export function describeFx25InEnglish(on: boolean, strength: number): string {
  return on
    ? `on, sends with ${strength} check bytes; receives it always`
    : `off, sends plain AX.25 (${strength} check bytes when on); receives it always`;
}

export function describePttLine(line: string): string {
  return line === 'rts' ? 'RTS' : 'DTR';
}

export function cm108DeviceLabel(device: UsbIds & { readonly name: string }): string {
  return `${device.name.trim() || 'USB sound card'} (${usbAddress(device)})`;
}

export function chosenCm108Device<Device extends UsbIds & { readonly path: string }>(
  listed: readonly Device[],
  vendorId: number,
  productId: number,
  path: string,
): Device | null {
  if (vendorId <= 0) return null;
  const alike = listed.filter((device) => device.vendorId === vendorId && device.productId === productId);
  return alike.find((device) => device.path === path) ?? alike[0] ?? null;
}

/** One USB device can't key the radio and be the TNC of another channel as well. */
export function pttConflictsWithUsbTnc(
  pttVendorId: number,
  pttProductId: number,
  usbEnabled: boolean,
  usbVendorId: number,
  usbProductId: number,
): boolean {
  return usbEnabled && pttVendorId > 0 && pttVendorId === usbVendorId && pttProductId === usbProductId;
}

export function chosenSoundDevice<Device extends { readonly id: string; readonly name: string }>(
  listed: readonly Device[],
  id: string,
  name: string,
): Device | null {
  if (id === '') return null;
  const named = name === '' ? undefined : listed.find((device) => device.name === name);
  // Linux gives the id of a card that is gone to the next one, which may be somebody's headset.
  const isSameCard = (device: Device) => name === '' || cardName(device.name) === cardName(name);
  return listed.find((device) => device.id === id && isSameCard(device)) ?? named ?? null;
}

/** Without the name of its part, which may be that of the screen on it. */
function cardName(name: string): string {
  return name.split(', ')[0]!;
}

/** A serial port of the computer as the host lists it, as far as choosing one to key the radio needs it. */
interface ListedSerialPort {
  readonly port: string;
  readonly kind: string;
  readonly vendorId?: number;
  readonly productId?: number;
}

interface PttPortChoice extends UsbIds {
  readonly port: string;
}

/** What to remember of a port: a USB adapter is known again by its ids when the system names its port anew. */
export function pttChoiceFor(listed: ListedSerialPort): PttPortChoice {
  const { port, kind, vendorId = 0, productId = 0 } = listed;
  return kind === 'usb' && vendorId > 0 ? { vendorId, productId, port } : { vendorId: 0, productId: 0, port };
}

export function chosenPttPort<Port extends ListedSerialPort>(
  listed: readonly Port[],
  vendorId: number,
  productId: number,
  port: string,
): Port | null {
  if (vendorId <= 0) return (port !== '' && listed.find((entry) => entry.port === port)) || null;
  const alike = listed.filter((entry) => entry.vendorId === vendorId && entry.productId === productId);
  return alike.find((entry) => entry.port === port) ?? alike[0] ?? null;
}
