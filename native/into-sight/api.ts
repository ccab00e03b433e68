import type { Text } from 'react-native';

/** Scrolls a text that has just come up into sight, and no further. Made to be its `ref`. */
export type BringIntoSight = (text: Text | null) => void;
