import { beforeEach, expect, test } from 'vitest';
import { setExperimentConsent } from '../foundation/reports/experiments';
import { defaultChannel } from '../links/channels/channel';
import { DEFAULT_CONFIG } from './app-config';
import {
  configFields,
  configSnapshot,
  confirmConfigSent,
  experimentFields,
  forgetConfigSnapshot,
} from './report-fields';

beforeEach(() => forgetConfigSnapshot());

test('the settings go out once, and again when one of them has changed', () => {
  setExperimentConsent('denied');
  expect(configFields(DEFAULT_CONFIG)).toEqual({});
  setExperimentConsent('granted');
  expect(configFields(DEFAULT_CONFIG)).toHaveProperty('config.theme', 'system');
  expect(configFields(DEFAULT_CONFIG)).toHaveProperty('config');
  confirmConfigSent();
  expect(configFields({ ...DEFAULT_CONFIG, callsign: 'Q0ABC' })).toEqual({});
  expect(configFields({ ...DEFAULT_CONFIG, haptics: false })).toHaveProperty('config.haptics', false);
  expect(experimentFields(DEFAULT_CONFIG)).toEqual({});
});

test('they tell of choices and counts, and name no station', () => {
  const usb = { enabled: true, usbVendorId: 0x403, usbProductId: 0x6001 };
  const snapshot = configSnapshot({
    ...DEFAULT_CONFIG,
    navOrder: DEFAULT_CONFIG.navOrder.toReversed(),
    channels: [defaultChannel('aprs-is', { isTransmit: false }), defaultChannel('usb', usb), defaultChannel('network')],
  });
  expect(snapshot).toMatchObject({
    navOrderCustomised: true,
    hasRadio: true,
    channels: [
      { kind: 'aprs-is', enabled: false, transmit: false },
      { kind: 'usb', enabled: true, transmit: true, usbId: '0403:6001' },
      { kind: 'network', enabled: false, transmit: true },
    ],
  });
  expect(configSnapshot(DEFAULT_CONFIG)).toMatchObject({ navOrderCustomised: false, hasRadio: false });
});
