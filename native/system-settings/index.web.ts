import type { SystemSettings } from './api';

const refuse = () => Promise.reject(new Error('a page cannot open the settings of its system'));

export const systemSettings: SystemSettings = { available: false, openLocation: refuse, openBluetooth: refuse };
