/*
 * Puts the settings, link state and logs of one channel into lines of English text. channelBlock
 * fixes the order: settings first, then the link, then the logs, with a blank line between the
 * sections. The helpers hand back finished lines, and a part that does not apply adds no line at
 * all. No state is kept between channels, so whether a shared module log has been printed already
 * must be told by the caller.
 */
import type { LinkStatusRow } from '../../engine/app-engine';
import { type Channel, sendsTncConfig } from '../../links/channels/channel';
import { describeChannelPath } from '../../links/channels/channel-path';
import { carriesKissPort, kissPortFor } from '../../links/channels/kiss-port';
import { takesNoParameters } from '../../links/kinds/ble';
import {
  audioDeviceInEnglish,
  describeFx25InEnglish,
  describeModemModeInEnglish,
} from '../../links/sound/audio-channel';
import { foldRepeats } from './fold-repeats';
import { onOff } from './settings-report';

/** What the station has recorded about one channel. */
export interface ChannelDiagnostics {
  readonly channel: Channel;
  /** Null when the engine has built no link for it. */
  readonly link: LinkStatusRow | null;
  /** Oldest first, like the next one. */
  readonly linkLog: readonly string[];
  /**
   * Printed only for the types that hasModuleLog accepts; for others it is ignored.
   */
  readonly moduleLog: readonly string[];
}

/** The phone's modules keep one log for all channels that use them. */
export function hasModuleLog({ type }: Channel): boolean {
  return type === 'ble' || type === 'bluetooth' || type === 'usb';
}

/**
 * With moduleLogShownAbove the log that channels share is replaced by a pointer to the earlier
 * one. The empty strings are the blank lines between sections, so this list must not be filtered
 * for empty values the way linkLines does it.
 */
export function channelBlock(
  { channel, link, linkLog, moduleLog }: ChannelDiagnostics,
  moduleLogShownAbove: boolean,
): readonly string[] {
  const path = describeChannelPath(channel);
  return [
    `Channel: ${channel.name} (${onOff(channel.enabled)}), type ${channel.type}`,
    ...typeLines(channel),
    ...(channel.type === 'aprs-is' ? [] : [tncLine(channel)]),
    ...(carriesKissPort(channel) ? [`KISS port: ${kissPortFor(channel)}`] : []),
    ...(path === null ? [] : [`Path on this channel: ${path}`]),
    '',
    ...(link ? linkLines(link) : ['Link: none (the engine has not built one for this channel)']),
    '',
    ...logSection('Link log', linkLog, 'No packets or link changes have been recorded on this channel.'),
    ...(hasModuleLog(channel) ? ['', ...moduleLogSection(moduleLog, moduleLogShownAbove)] : []),
  ];
}

function moduleLogSection(log: readonly string[], shownAbove: boolean): readonly string[] {
  if (shownAbove) return ['Module log: shared with the channel above of the same type.'];
  return logSection('Module log', log, 'The module has recorded nothing.');
}

/**
 * The count is that of the log before folding: 500 equal lines are announced as "500 lines,
 * repeats folded" and followed by two, the line itself and the note on its repeats. An empty log
 * gives one line with the reason in place of a heading.
 */
export function logSection(title: string, log: readonly string[], empty: string): readonly string[] {
  if (log.length === 0) return [`${title}: ${empty}`];
  const folded = foldRepeats(log);
  const count = log.length === 1 ? '1 line' : `${log.length} lines`;
  return [`${title}, oldest first (${count}${folded.length < log.length ? ', repeats folded' : ''}):`, ...folded];
}

function typeLines(channel: Channel): readonly string[] {
  // There is no default case, so with strict checks the compiler reports a channel type that has
  // been added without its lines here. Texts that are empty read "none" instead of leaving a gap.
  switch (channel.type) {
    case 'aprs-is':
      return [
        `Server: ${channel.isHost || 'none'}:${channel.isPort}`,
        `Transmit: ${channel.isTransmit ? 'yes' : 'no (receive only)'}`,
        `Filter: ${channel.isFilter || 'none'}${channel.isRangeKm > 0 ? ` (range ${channel.isRangeKm} km)` : ''}`,
      ];
    case 'bluetooth':
      return [`Device: ${channel.btName || 'none'} at ${channel.btAddress || 'none'}`];
    case 'ble':
      return [
        `Device: ${channel.bleName || 'none'} at ${channel.bleAddress || 'none'}`,
        `Protocol: ${channel.bleMode}`,
      ];
    case 'usb': {
      const { usbName, usbVendorId, usbProductId, usbPort, usbBaud } = channel;
      // A vendor id above 0 wins over a port name. The port is named only without such an id, and
      // when both are missing the ids are printed as they are, 0 as 0x0000.
      const place = usbVendorId > 0 || usbPort === '' ? usbIds(usbVendorId, usbProductId) : `port ${usbPort}`;
      return [`Device: ${usbName || 'none'} (${place})`, `Baud: ${usbBaud}`];
    }
    case 'network':
      return [`Host: ${channel.tcpHost || 'none'}:${channel.tcpPort}`, `Protocol: ${channel.tcpProtocol}`];
    case 'audio':
      return [
        `Input source ${channel.audioInputSource}, output ${channel.audioOutput}, decode effort ${channel.audioDecodeEffort}`,
        `Modem: ${describeModemModeInEnglish(channel.audioModemMode)}`,
        `FX.25: ${describeFx25InEnglish(channel.audioFx25, channel.audioFx25CheckBytes)}`,
        `PTT: ${pttWords(channel)}`,
        soundDevices(channel),
      ];
  }
}

function usbIds(vendorId: number, productId: number): string {
  // Padded to the four digits in which USB ids are usually written: 1027 becomes 0x0403.
  const hex = (id: number) => `0x${id.toString(16).padStart(4, '0')}`;
  return `vendor ${hex(vendorId)}, product ${hex(productId)}`;
}

function pttWords(channel: Channel): string {
  const { audioPttMode, audioPttName, audioPttLine, audioPttCm108Pin: pin } = channel;
  // Every mode but cm108 is told by its name alone, or with the device and line once a device is
  // named.
  if (audioPttMode !== 'cm108')
    return audioPttName === '' ? audioPttMode : `${audioPttMode} via ${audioPttName} on ${audioPttLine}`;
  const { audioPttCm108VendorId: vendorId, audioPttCm108ProductId: productId, audioPttCm108Path: path } = channel;
  // Without a vendor id no particular card has been chosen, so only the pin can be told.
  if (vendorId <= 0) return `cm108 on GPIO${pin} of the card found by itself (automatic)`;
  const place = path === '' ? '' : `, at ${path}`;
  return `cm108 on GPIO${pin} of ${channel.audioPttCm108Name || 'none'} (${usbIds(vendorId, productId)}${place})`;
}

function soundDevices(channel: Channel): string {
  const { audioInputDeviceId: input, audioOutputDeviceId: output } = channel;
  // Only when neither side has a device id do the asked-for device types count. As soon as one
  // side has an id, the other reads "system default".
  if (input === '' && output === '') {
    const listen = audioDeviceInEnglish(channel.audioInputDeviceType);
    return `Devices asked for: listen through ${listen}, transmit through ${audioDeviceInEnglish(channel.audioOutputDeviceType)}`;
  }
  // A device whose name is empty is still told apart by its id.
  const device = (id: string, name: string) => (id === '' ? 'system default' : name || id);
  return `Sound devices: listening on ${device(input, channel.audioInputDeviceName)}, transmitting on ${device(output, channel.audioOutputDeviceName)}`;
}

function tncLine(channel: Channel): string {
  const { type, bleName, txDelay } = channel;
  const refuses = type === 'ble' && takesNoParameters(bleName);
  // The channel's own rule is asked first; what the BLE device refuses matters only where
  // parameters would be sent. KISS counts TXDELAY in steps of 10 ms, so 30 is printed as 300 ms.
  const sent = !sendsTncConfig(channel) ? 'not sent' : refuses ? 'not sent to this device' : 'sent';
  return `TNC parameters: ${sent}, transmit delay ${txDelay * 10} ms (KISS TXDELAY ${txDelay})`;
}

function linkLines(link: LinkStatusRow): readonly string[] {
  const { error, errorCode, loginName, serverName, canTransmit, framesOnOtherPorts, otherKissPort } = link;
  const { framesUndecoded, lastDecodeError, silenceMs, batteryMv } = link;
  // A line that does not apply is false, null or empty here and is dropped at the end. The byte
  // counts appear on links that only receive, and on others once bytes outside KISS frames have
  // come in. Battery and silence are compared with null, so a 0 is still printed: 0 ms of silence
  // reads "0 s ago", not "never".
  const lines = [
    `Link: ${link.state}`,
    error !== null && `Last error: ${error}${errorCode === null ? '' : ` [${errorCode}]`}`,
    loginName && `Logs in as: ${loginName}${serverName ? `, on ${serverName}` : ''}`,
    `Frames: ${link.framesReceived} received, ${link.framesSent} sent`,
    !canTransmit && 'Transmit: no (receive only: nothing is written to this link)',
    (!canTransmit || link.bytesNotKiss > 0) &&
      `Bytes: ${link.bytesReceived} received, ${link.bytesNotKiss} in no KISS frame (dropped)`,
    framesOnOtherPorts > 0 &&
      `Frames for other KISS ports (dropped): ${framesOnOtherPorts}${otherKissPort === null ? '' : `, mostly port ${otherKissPort}`}`,
    framesUndecoded > 0 &&
      `Frames that did not decode (dropped): ${framesUndecoded}${lastDecodeError === null ? '' : `, last: ${lastDecodeError}`}`,
    `Last frame received: ${silenceMs === null ? 'never' : `${Math.round(silenceMs / 1000)} s ago`}`,
    batteryMv !== null && `TNC battery: ${(batteryMv / 1000).toFixed(2)} V`,
    link.duplicateLogin &&
      'Duplicate login suspected: the server keeps accepting the login and cutting it off within seconds',
  ];
  // flatMap takes an empty array as nothing, which removes the lines that do not apply and leaves
  // strings only.
  return lines.flatMap((line) => line || []);
}
