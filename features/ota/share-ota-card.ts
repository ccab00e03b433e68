import type { RefObject } from 'react';
import type { View } from 'react-native';
import { unbuilt } from './unbuilt';

export interface OtaShareResult {
  readonly shared: boolean;
  /** For the user to read. */
  readonly error: string | null;
  /** Where the picture is, once there is one. */
  readonly uri: string | null;
}

/** In points; the picture has twice as many on each side. */
export const OTA_CARD_WIDTH = 600;
export const OTA_CARD_HEIGHT = 315;
export const OTA_CARD_SCALE = 2;

/** Makes a picture of the drawn card and hands it to the system's share sheet, or saves it where there is none. */
export const shareOtaCard: (card: RefObject<View | null>, fileName: string, title: string) => Promise<OtaShareResult> =
  unbuilt;
export const CARD_SHARING_AVAILABLE = true;
