/*
 * Checks the channel page for USB, Bluetooth, BLE and audio channels against devices that the
 * tests make up. Each test opens the page on one channel through openChannel, presses what an
 * operator would press, and then reads the stored configuration or the text on screen. The page
 * and the configuration are joined as in use, so a change made from outside through station.change
 * must show on the page too. The platform is a global that is set before each test and taken away
 * after it.
 */
import { act, cleanup, fireEvent, screen, within } from '@testing-library/react';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { ATTACHED } from '../../engine/window-engine';
import { type Channel, defaultChannel } from '../../links/channels/channel';
import type { BenshiRadioReading } from '../../links/radios/benshi-radio';
import type { UsbSerialDevice } from '../../native/link-modules/api';
import type { StationLink } from '../../seam/attach';
import { Published } from '../../seam/service';
import { ConnectionLost } from '../../seam/socket-end';
import { type ConfiguredStation, showConfigured } from '../../test/configured-station';
import { place } from '../../test/screen-router';
import { stillDevices } from '../../test/still-devices';
import { press } from '../../test/use-screen';
import { ChannelScreen } from './channel/channel-screen';
import type { AprsChange, RadioControl } from './radio-control';

beforeEach(() => {
  // On Linux the note about untried platforms stays away; the Mac test below sets its own value
  // before it renders.
  globalThis.__APRS_DESKTOP__ = { os: 'linux' };
});
afterEach(() => {
  globalThis.__APRS_DESKTOP__ = undefined;
});

async function openChannel(channel: Channel, devices: Partial<typeof stillDevices>): Promise<ConfiguredStation> {
  // The page finds its channel by this id, so it has to be in place before the render.
  place.params = { id: channel.id };
  const station = showConfigured(<ChannelScreen />, { channels: [channel] }, {}, devices);
  // Lets the device listings that start with the page settle before a test looks for rows.
  await act(async () => {});
  return station;
}

const stored = (station: ConfiguredStation) => station.config().channels[0]!;
const isChecked = (name: string | RegExp) => screen.getByRole('radio', { name }).getAttribute('aria-checked');

describe('USB', () => {
  // Both names are blank, so the "FTDI adapter" that the tests look for has to come from the ids.
  const cable = { deviceId: 1, vendorId: 0x0403, productId: 0x6001, productName: '', manufacturerName: '' };
  const kenwood = { deviceId: 2, vendorId: 0x2166, productId: 0x9023, productName: 'TH-D75', manufacturerName: '' };

  function plugIn(...devices: readonly UsbSerialDevice[]) {
    // The first request for access is refused and the second granted; once the queue is empty,
    // each further one is granted. A new queue is made for every plugIn, so tests don't use up
    // each other's answers.
    const answers = [false, true];
    const allowUsbDevice = async () => answers.shift() ?? true;
    return { linkDevices: { ...stillDevices.linkDevices, usbDevices: async () => devices, allowUsbDevice } };
  }

  test('a device is the channel’s once the system lets the app have it, and until it is pressed again', async () => {
    const station = await openChannel(defaultChannel('usb'), plugIn({ ...cable, hasPermission: false }));
    await press(/^FTDI adapter.*needs permission/);
    screen.getByText(/^Android did not grant access/);
    // A refusal must leave the configuration untouched, not store a device that can't be opened.
    expect(station.saves()).toBe(0);

    await press(/^FTDI adapter/);
    expect(screen.queryByText(/^Android did not grant access/)).toBeNull();
    expect(stored(station)).toMatchObject({ enabled: true, name: 'FTDI adapter', usbVendorId: 0x0403 });
    await press(/^FTDI adapter.*CHOSEN/);
    // Pressing the chosen device again switches the channel off but keeps the ids, so the channel
    // still knows its device.
    expect(stored(station)).toMatchObject({ enabled: false, usbVendorId: 0x0403 });
  });

  test('a port without USB goes by its name', async () => {
    // Ids of zero mark a port without USB here, so the path is all that can name it and find it
    // again.
    const port = { ...cable, deviceId: 2, vendorId: 0, productId: 0, port: '/dev/ttyAMA0', hasPermission: true };
    const station = await openChannel(defaultChannel('usb'), plugIn({ ...cable, hasPermission: true }, port));
    await press('/dev/ttyAMA0 TAP');
    expect(stored(station)).toMatchObject({
      enabled: true,
      name: '/dev/ttyAMA0',
      usbVendorId: 0,
      usbPort: '/dev/ttyAMA0',
    });
    await press(/^FTDI adapter.*TAP/);
    // The port name left from the earlier choice must be cleared, or the channel would hold the
    // ids of the cable together with the path of another port.
    expect(stored(station)).toMatchObject({ enabled: true, name: 'FTDI adapter', usbVendorId: 0x0403, usbPort: '' });
  });

  test('of two cables of one model the one that is pressed is the channel’s', async () => {
    // The twins share their ids and names and differ in deviceId and in where they are attached;
    // the latter is what gets stored as usbPort.
    const twin = (deviceId: number, at: string) => ({ ...cable, deviceId, at, hasPermission: true });
    const station = await openChannel(defaultChannel('usb'), plugIn(twin(1, 'COM3'), twin(2, 'COM5')));
    await press(/^FTDI adapter.*COM5 TAP/);
    expect(stored(station)).toMatchObject({ enabled: true, usbVendorId: 0x0403, usbPort: 'COM5' });
    screen.getByRole('button', { name: /COM5 CHOSEN/ });
    await press(/COM3 TAP/);
    expect(stored(station)).toMatchObject({ enabled: true, usbPort: 'COM3' });
    // Two cables with the right ids are attached, at COM3 and COM5, yet neither may stand in for
    // the one at COM7.
    await station.change({ channels: [{ ...stored(station), usbPort: 'COM7' }] });
    screen.getByText(/^FTDI adapter is selected but not attached/);
  });

  test('only a choice of DTR that differs from what the device needs is kept', async () => {
    const channel = defaultChannel('usb', { usbVendorId: 0x2166, usbProductId: 0x9023, usbName: 'TH-D75' });
    const station = await openChannel(channel, plugIn({ ...kenwood, hasPermission: true }));
    await press('Raise DTR', 'switch');
    // The key is made of the vendor and product ids in hexadecimal. The first press turns DTR off,
    // so for this device it was on without any entry.
    expect(station.config().usbDtrByDevice).toEqual({ '2166:9023': false });
    await press('Raise DTR', 'switch');
    // Back at what the device needs, the entry is removed and not stored as true.
    expect(station.config().usbDtrByDevice).toEqual({});
  });

  test('a channel whose device is unplugged says so, and one without a device doesn’t', async () => {
    const channel = defaultChannel('usb', { enabled: true });
    const station = await openChannel(channel, plugIn());
    // The channel is enabled but has no device yet, so there is nothing that could be missing.
    expect(screen.queryByText(/not attached/)).toBeNull();
    await station.change({ channels: [{ ...channel, usbVendorId: 0x2166, usbName: 'TH-D75' }] });
    screen.getByText(/^TH-D75 is selected but not attached\. It will connect/);
    await press('STOP USING IT');
    expect(stored(station).enabled).toBe(false);
  });
});

test('of the paired radios those that look like TNCs come first', async () => {
  // The likely radio is put second on purpose, so that the expected order can't come from the
  // listing itself. Its name has "tnc" in small letters, which must be enough.
  const radios = [
    { name: 'Headset', address: 'AA' },
    { name: 'My tnc', address: 'BB' },
  ];
  const pairedRadios = async () => ({ kind: 'listed', radios, bindLines: [] }) as const;
  const station = await openChannel(defaultChannel('bluetooth'), {
    linkDevices: { ...stillDevices.linkDevices, pairedRadios },
  });
  await press(/^No device chosen yet/);
  const sheet = within(screen.getByRole('radiogroup', { name: 'Paired devices' }));
  // The text of a row runs together without spaces: name, address, then the tag if there is one.
  expect(sheet.getAllByRole('radio').map(({ textContent }) => textContent)).toEqual([
    'My tncBBLIKELY TNC',
    'HeadsetAA',
  ]);
  await press(/^My tnc/, 'radio');
  expect(stored(station)).toMatchObject({ enabled: true, name: 'My tnc', btAddress: 'BB' });
});

test('on a Mac the pages name macOS, and say what nobody has tried there', async () => {
  globalThis.__APRS_DESKTOP__ = { os: 'macos' };
  const pairedRadios = async () => ({ kind: 'listed', radios: [], bindLines: [] }) as const;
  await openChannel(defaultChannel('bluetooth'), { linkDevices: { ...stillDevices.linkDevices, pairedRadios } });
  await press(/^No device chosen yet/);
  screen.getByText(/Pair the radio in macOS Bluetooth settings first/);
  // The first page has to go before the second is rendered, or queries would search both.
  cleanup();
  await openChannel(defaultChannel('ble'), {});
  screen.getByText('Nobody has tried this on macOS yet, so it may not work.');
});

test('APRS moves on the radio, and a radio that doesn’t take the change is shown as it is', async () => {
  // A null memory means that APRS uses the main channel, here 146,520,000 Hz, which the page
  // writes as 146.520.
  const onMain: BenshiRadioReading = {
    info: { vendorId: 1, productId: 2, firmware: '1.2.3', memoryCount: 30 },
    aprs: {
      memory: null,
      channel: null,
      active: { index: 0, name: 'CALL', frequencyHz: 146_520_000, otherFrequencyHz: 0 },
    },
  };
  // Memory numbers count from 1 and indexes from 0, so memory 7 has index 6. In the same way the
  // active channel with index 0 is shown as "Now 1 CALL".
  const memory = { number: 7, channel: { index: 6, name: 'APRS', frequencyHz: 144_390_000, otherFrequencyHz: 0 } };
  const onMemory = { ...onMain, aprs: { ...onMain.aprs, memory: 7, channel: memory.channel } };
  // The radio refuses the first move and takes the second. A third call would find no answer left.
  const answers: AprsChange[] = [{ kind: 'not-taken' }, { kind: 'taken', reading: onMemory }];
  const remembered: unknown[] = [];
  const radioControl: RadioControl = {
    radios: new Published({ 'ble-tnc': 1 }),
    read: async () => onMain,
    memories: async () => [memory],
    moveAprs: async () => answers.shift()!,
    remember: async (_, chosen) => void remembered.push(chosen),
  };
  await openChannel(defaultChannel('ble', { bleName: 'UV-PRO', bleAddress: 'AA' }), { radioControl });
  screen.getByText('APRS goes out on 146.520, which is not an APRS frequency.');

  await press('Change the APRS channel');
  await press(/^Main channel/, 'radio');
  // APRS is on the main channel already, so this press stores null without asking the radio to
  // move. Had it asked, the refusal meant for the next press would be used up.
  expect(remembered).toEqual([null]);
  await press('Change the APRS channel');
  await press(/^07APRS/, 'radio');
  screen.getByText('The radio did not take the change.');
  // After the refusal the page must still show the channel the radio reported, not the one that
  // was pressed.
  screen.getByText('Now 1 CALL · 146.520');
  await press('Change the APRS channel');
  await press(/^07APRS/, 'radio');
  screen.getByText('144.390 MHz');
  // The move that was taken clears both the refusal and the warning about the old frequency.
  expect(screen.queryByText(/did not take|not an APRS/)).toBeNull();
});

describe('the audio modem of a computer', () => {
  const card = { id: 'card-2', name: 'USB Sound' };

  // One card serves as both input and output, so a test has to look inside the right radio group
  // to tell the two rows apart.
  function withModem(hasModem = true) {
    const keyingPorts = async () => [{ port: '/dev/ttyUSB1', kind: 'usb', vendorId: 0x10c4, productId: 0xea60 }];
    const computerDevices = async () => ({ hasModem, inputs: [card], outputs: [card] });
    return { soundModem: { ...stillDevices.soundModem, computerDevices, keyingPorts } };
  }

  test('is set up only where there is one', async () => {
    await openChannel(defaultChannel('audio'), withModem(false));
    screen.getByText('The audio modem is not available on this computer.');
    expect(screen.queryByText('Listen through')).toBeNull();
  });

  test('is set up also where the station was away when the page was opened', async () => {
    // This link is shared by the whole module, so the test has to leave it attached again; the
    // cast is what lets it be set from here.
    const link = ATTACHED as Published<StationLink>;
    const { soundModem } = withModem();
    const computerDevices = async () => {
      // The listing fails for as long as the link is lost, so the page can't learn at first
      // whether there is a modem.
      if (link.get().kind === 'lost') throw new ConnectionLost();
      return soundModem.computerDevices();
    };
    link.set({ kind: 'lost', since: 0 });
    await openChannel(defaultChannel('audio'), { soundModem: { ...soundModem, computerDevices } });
    // Nothing is pressed: the return of the link alone must make the page ask again.
    await act(async () => link.set({ kind: 'attached' }));
    screen.getByText('Listen through');
  });

  test('knows a sound device again by its name, and stores another id only when told to', async () => {
    // The stored id card-1 is gone, but a card of the same name is attached as card-2. For card-9
    // neither the id nor the name matches, so it is shown as not connected.
    const known = { audioInputDeviceId: 'card-1', audioInputDeviceName: 'USB Sound' };
    const lost = { audioOutputDeviceId: 'card-9', audioOutputDeviceName: 'Old Sound' };
    const station = await openChannel(defaultChannel('audio', { ...known, ...lost }), withModem());
    const [input, output] = ['Listen through', 'Transmit through'].map((name) =>
      within(screen.getByRole('radiogroup', { name })),
    );
    expect(input!.getByRole('radio', { name: 'USB Sound', checked: true })).toBeTruthy();
    expect(output!.getByRole('radio', { name: 'Old Sound (not connected)', checked: true })).toBeTruthy();
    // Recognising the card by its name must not write to the configuration; only the press below
    // replaces card-1 with card-2.
    expect(station.saves()).toBe(0);
    await act(async () => fireEvent.click(input!.getByRole('radio', { name: 'USB Sound' })));
    expect(stored(station).audioInputDeviceId).toBe('card-2');
  });

  test('knows the port that keys the radio again by its USB ids, and tells when another channel has it', async () => {
    // The stored path ends in ttyUSB0 while the port is now ttyUSB1. The ids still agree, so that
    // row has to be the marked one.
    const keying = { audioPttVendorId: 0x10c4, audioPttProductId: 0xea60, audioPttPort: '/dev/ttyUSB0' };
    const channel = defaultChannel('audio', { enabled: true, audioPttMode: 'serial', ...keying });
    const station = await openChannel(channel, withModem());
    expect(isChecked('/dev/ttyUSB1')).toBe('true');
    expect(screen.queryByText(/same device a USB channel is using/)).toBeNull();
    // An enabled USB channel with the same ids wants the same adapter, and the warning must appear
    // on the audio page that is already open.
    const tnc = defaultChannel('usb', { enabled: true, usbVendorId: 0x10c4, usbProductId: 0xea60 });
    await station.change({ channels: [channel, tnc] });
    screen.getByText(/same device a USB channel is using/);
  });
});
