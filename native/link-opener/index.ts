import { Linking } from 'react-native';
import type { LinkOpener } from './api';

export const linkOpener: LinkOpener = {
  open: async (address) => {
    await Linking.openURL(address);
  },
};
