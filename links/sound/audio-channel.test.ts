/*
 * Checks the pure functions that turn sound devices, modem readings and stored choices into
 * labels, advice and selections. Inputs are plain objects and numbers, so no modem or sound
 * hardware is needed. Most cases sit on a boundary: a blank name, a threshold, a missing reading
 * or a device that has moved.
 */
import { expect, test } from 'vitest';
import {
  audioDeviceInEnglish,
  chosenCm108Device,
  chosenPttPort,
  cm108DeviceLabel,
  describeAudioDevice,
  describeCorruption,
  describeDecodeHealth,
  describeModemModeInEnglish,
  describeTuning,
  isSuspectRoute,
  rankAudioDevices,
  AUDIO_DEVICE_TYPES as TYPES,
  transmitRoute,
} from './audio-channel';

test('of each type of sound device one is offered, a named one if possible, likely ways to a radio first', () => {
  // The blank USB headset gives way to AIOC, but Other can't replace a name already kept.
  // Bluetooth is not among the preferred types, so it sorts last although it was listed first.
  const devices = [
    { type: TYPES.bluetoothSco, productName: 'Car' },
    { type: TYPES.usbHeadset, productName: ' ' },
    { type: TYPES.dock },
    { type: TYPES.usbHeadset, productName: 'AIOC' },
    { type: TYPES.usbHeadset, productName: 'Other' },
  ];
  expect(rankAudioDevices(devices).map(describeAudioDevice)).toEqual([
    'USB headset (AIOC)',
    'Dock',
    'Bluetooth headset (Car)',
  ]);
  expect([0, TYPES.usbDevice, 99].map(audioDeviceInEnglish)).toEqual(['Automatic', 'USB audio (type 11)', 'type 99']);
});

test('readings of the modem become advice', () => {
  // Below 15 Hz counts as on frequency; beyond that the size is rounded to steps of 5, so 17 gives
  // 15, while 23 and 22.5 both give 25.
  expect([14.9, 17, -23, 22.5, Number.NaN].map(describeTuning)).toEqual([
    'Last packet heard on frequency.',
    'Last packet heard 15 Hz high.',
    'Last packet heard 25 Hz low.',
    'Last packet heard 25 Hz high.',
    null,
  ]);
  expect(describeDecodeHealth(0, 1)).toBe(
    '1 packet arrived corrupted. The signal is getting through — try lowering the radio’s volume.',
  );
  expect(describeDecodeHealth(3, 5, 1, 2)).toBe(
    '3 decoded, 5 corrupted. More failures than successes usually means the input level is too high.' +
      ' 1 of those arrived damaged and was repaired. 2 were corrected by FX.25.',
  );
  expect([describeCorruption(0), describeCorruption(2, 0, 1)]).toEqual([null, '2 corrupted · 1 corrected by FX.25']);
});

test('tells where the sound went', () => {
  // A stopped modem is quiet whatever it sent before, and so is a running one that reports no
  // burst count. Zero bursts means not yet; after a burst, route 0 means unreported.
  const routes = [
    { running: false, burstsSent: 3, outputRoute: 2 },
    { running: true, outputRoute: 2 },
    { running: true, burstsSent: 0, outputRoute: 0 },
    { running: true, burstsSent: 3, outputRoute: 0 },
    { running: true, burstsSent: 3, outputRoute: 22 },
  ];
  expect(routes.map(transmitRoute)).toEqual([-2, -2, -1, 0, 22]);
  // Only the phone's own devices are suspect, and only when not asked for: 2 is its speaker, 3 a
  // wired headset, 0 no report.
  const asked: [reported: number, requested: number][] = [
    [2, 2],
    [2, 3],
    [3, 11],
    [0, 11],
  ];
  expect(asked.map(([reported, requested]) => isSuspectRoute(reported, requested))).toEqual([
    false,
    true,
    false,
    false,
  ]);
});

test('HF needs its flag, and the support file says so', () => {
  expect(describeModemModeInEnglish('hf300', false)).toBe(
    'HF 300 (300 baud, 1600/1800 Hz) stored, running VHF 1200 (1200 baud, 1200/2200 Hz): HF packet is off for this install',
  );
  // Without the second argument the flag's state is unknown, so the text gives the condition
  // instead of the running mode.
  expect(describeModemModeInEnglish('hf300')).toContain(', run as VHF 1200 while the hf-packet flag is off');
});

test('a keying device is known again when it comes back at another place', () => {
  const cards = [
    { vendorId: 0x0d8c, productId: 0x12, name: ' ', path: '/dev/a' },
    { vendorId: 0x0d8c, productId: 0x12, name: 'AIOC', path: '/dev/b' },
  ];
  expect(cards.map(cm108DeviceLabel)).toEqual(['USB sound card (0d8c:0012)', 'AIOC (0d8c:0012)']);
  // Both cards share their ids, so the path decides; when it is gone, the first card alike is
  // taken.
  const chosen = ['/dev/b', '/dev/gone'].map((path) => chosenCm108Device(cards, 0x0d8c, 0x12, path)?.path);
  expect(chosen).toEqual(['/dev/b', '/dev/a']);
  const ports = [
    { port: 'COM3', kind: 'usb', vendorId: 1, productId: 2 },
    { port: 'COM1', kind: 'serial' },
  ];
  expect(chosenPttPort(ports, 1, 2, 'COM9')?.port).toBe('COM3');
  // Vendor id 0 means there are no USB ids to go by, so only the port name can match, and an empty
  // name selects nothing.
  expect(chosenPttPort(ports, 0, 0, 'COM1')?.port).toBe('COM1');
  expect(chosenPttPort(ports, 0, 0, '')).toBeNull();
});
