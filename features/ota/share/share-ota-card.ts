import type { RefObject } from 'react';
import type { View } from 'react-native';
import { PNG_KIND } from '../../../foundation/file-kinds';
import { t } from '../../../foundation/locale/language';
import { drawnPictures } from '../../../native/drawn-picture';
import { outsideFiles } from '../../../native/outside-files';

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
const OTA_CARD_SCALE = 2;

const PIXELS = { width: OTA_CARD_WIDTH * OTA_CARD_SCALE, height: OTA_CARD_HEIGHT * OTA_CARD_SCALE };

/** Makes a picture of the drawn card and hands it to another app, or to the downloads where there is none. */
export async function shareOtaCard(
  card: RefObject<View | null>,
  fileName: string,
  title: string,
): Promise<OtaShareResult> {
  const failed = (error: string, uri: string | null = null) => ({ shared: false, error, uri });
  if (!drawnPictures.canDraw()) return failed(t('ota.share.error.oldBuild'));
  if (!card.current) return failed(t('ota.share.error.notOnPage'));
  let uri: string | null = null;
  let goesWrong = t('ota.share.error.notDrawn');
  try {
    const picture = await drawnPictures.draw(card.current, PIXELS);
    goesWrong = t('ota.share.error.notSaved');
    const file = await outsideFiles.writeForSharing(fileName, picture);
    uri = file.uri;
    goesWrong = t('ota.share.error.notHanded');
    const outcome = await file.share(PNG_KIND, title);
    if (outcome === 'nowhere') return failed(t('ota.share.error.nowhere'), uri);
    return { shared: outcome !== 'dismissed', error: null, uri };
  } catch (error) {
    return failed((error instanceof Error && error.message) || goesWrong, uri);
  }
}
