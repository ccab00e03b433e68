/*
 * Looks up the picture named in the address in the live gallery and shows it zoomable; an unknown
 * id leaves the stage empty.
 */
import { useLocalSearchParams } from 'expo-router';
import { useT } from '../../../foundation/locale/i18n-provider';
import { PictureStage, routeParam, ZoomableImage } from '../../../ui';
import { useSstv } from '../use-sstv';

/** One picture that was received, as large as the screen. */
export function SstvViewScreen() {
  const t = useT();
  const id = routeParam(useLocalSearchParams().id);
  // Its size below takes `lines`, not `height`, because missing lines are not in the file.
  const picture = useSstv().pictures.find((one) => one.id === id);
  return (
    <PictureStage>
      {picture && (
        <ZoomableImage
          uri={picture.uri}
          size={{ width: picture.width, height: Math.max(1, picture.lines) }}
          label={t('sstv.picture.title')}
        />
      )}
    </PictureStage>
  );
}
