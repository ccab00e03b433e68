/*
 * Shows content over the whole screen in the system's modal window, and holds back what has to
 * wait until such a window has gone.
 */
import { Modal, Platform, StyleSheet, View } from 'react-native';
import type { AfterClosing, OverlayComponent } from './api';

/**
 * The content's layer covers the backdrop but takes no touches itself, so those beside the content
 * reach the backdrop.
 */
export const Overlay: OverlayComponent = ({
  visible,
  transition,
  onRequestClose,
  label,
  role = 'dialog',
  backdrop,
  children,
}) => (
  <Modal visible={visible} transparent statusBarTranslucent animationType={transition} onRequestClose={onRequestClose}>
    {backdrop}
    <View
      aria-modal
      aria-label={label}
      role={role}
      accessible={false}
      onAccessibilityEscape={onRequestClose}
      pointerEvents="box-none"
      style={StyleSheet.absoluteFill}
    >
      {children}
    </View>
  </Modal>
);

const IOS_SLIDE_OUT_MS = 450;

/** iOS drops a dialog that is to appear while another window still slides out. */
export const afterClosing: AfterClosing = (action) => {
  if (Platform.OS === 'ios') setTimeout(action, IOS_SLIDE_OUT_MS);
  else action();
};
