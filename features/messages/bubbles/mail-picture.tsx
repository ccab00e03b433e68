/*
 * Draws the picture of a message as a thumbnail and opens its attachment page when pressed. The
 * image hook turns the blob into one of four states, and the switch gives each state its own view.
 * The views share one box, which takes the placeholder size until the picture has been measured.
 */
import { useRouter } from 'expo-router';
import { ActivityIndicator, Image, Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { makeStyles, mouseFirst, radius, Touchable, useTheme } from '../../../ui';
import { usePictureSize } from '../../threads/picture-size';
import { fitThumbnail, THUMBNAIL_PLACEHOLDER } from '../../threads/thumbnail';
import { useMailImage } from './use-mail-image';

/**
 * Upper limits handed to `fitThumbnail` for the width and height of the thumbnail.
 */
const LARGEST = { width: 240, height: 300 };

interface MailPictureProps {
  readonly messageId: string;
  readonly blob: string;
}

/** A picture in a message. A press shows it on the whole screen. */
export function MailPicture({ messageId, blob }: MailPictureProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  const router = useRouter();
  const [image, tryAgain] = useMailImage(blob);
  // Null stands in while there is no address to measure, so the hook still runs on every render,
  // as React requires, and the box stays at the placeholder size.
  const size = usePictureSize(image.kind === 'ready' ? image.uri : null);
  const box = size ? fitThumbnail(size.width, size.height, LARGEST.width, LARGEST.height) : THUMBNAIL_PLACEHOLDER;

  switch (image.kind) {
    case 'ready':
      return (
        <Touchable
          role="button"
          aria-label={t('attachment.picture.open')}
          onPress={() => router.push({ pathname: '/attachment/[id]', params: { id: messageId } })}
        >
          <Image source={{ uri: image.uri }} resizeMode="cover" style={[styles.box, box]} />
        </Touchable>
      );
    case 'loading':
      return (
        <View style={[styles.box, box]} role="img" aria-label={t('attachment.picture.loading')}>
          <ActivityIndicator color={colors.neutral600} />
        </View>
      );
    // Here the whole box is the button that asks for the image again. The `gone` view below takes
    // no press, so it offers no second try.
    case 'failed':
      return (
        <Touchable role="button" onPress={tryAgain} style={[styles.box, box]}>
          <Text style={styles.words}>
            {t(mouseFirst() ? 'attachment.picture.failed.mouse' : 'attachment.picture.failed')}
          </Text>
        </Touchable>
      );
    case 'gone':
      return (
        <View style={[styles.box, box]}>
          <Text style={styles.words}>{t('attachment.picture.gone')}</Text>
        </View>
      );
  }
}

const useStyles = makeStyles(({ colors, type }) => ({
  box: {
    alignItems: 'center',
    justifyContent: 'center',
    padding: 0,
    borderRadius: radius.control,
    backgroundColor: colors.surface,
    overflow: 'hidden',
  },
  words: { ...type.caption, padding: 12, textAlign: 'center' },
}));
