/*
 * Asks and tells through React Native's `Alert`. A question becomes a promise that the first of
 * its three callbacks settles: confirming gives true, cancelling or dismissing gives false, and a
 * later callback changes nothing.
 */
import { Alert } from 'react-native';
import type { SystemDialogs } from './api';

export const systemDialogs: SystemDialogs | null = {
  confirm: ({ title, body, cancelText, confirmText, destructive }) =>
    new Promise((resolve) => {
      Alert.alert(
        title,
        body,
        [
          { text: cancelText, style: 'cancel', onPress: () => resolve(false) },
          { text: confirmText, style: destructive ? 'destructive' : 'default', onPress: () => resolve(true) },
        ],
        { cancelable: true, onDismiss: () => resolve(false) },
      );
    }),
  notice: ({ title, body }) => Alert.alert(title, body),
};
