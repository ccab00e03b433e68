/*
 * Hands addresses to React Native's Linking; opening and launching are the same here.
 */
import { Linking } from 'react-native';
import type { LinkOpener } from './api';

const open = async (address: string) => {
  await Linking.openURL(address);
};

export const linkOpener: LinkOpener = { open, launch: open };
