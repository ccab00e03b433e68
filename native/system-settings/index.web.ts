/*
 * Offers no settings page: `available` is false, and a call to open one rejects.
 */
import type { SystemSettings } from './api';

const refuse = () => Promise.reject(new Error('a page cannot open the settings of its system'));

export const systemSettings: SystemSettings = {
  available: false,
  openApp: refuse,
  openLocation: refuse,
  openBluetooth: refuse,
};
