/*
 * Lets the user pick the size at which a photo is sent, and shows for each size its bytes and
 * estimated time on the air. While the copies are still being made, a spinner takes the place of
 * the choices. The choice itself is held by the parent: a press reports the size through onChoose,
 * and the row is marked when the photo comes back with it as chosen.
 */
import { ActivityIndicator, Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { FieldHeading, formatBytes, makeStyles, radius, Touchable, useShared, useTheme } from '../../../ui';
import { airTime } from '../airtime';
import { MAX_FILE_BODY } from '../pacsat/pacsat-timing';
import type { ChannelLink } from '../transfers/channel-transfer';
import type { PhotoSize } from '../transfers/radio-files-state';
import type { Picked, SizedPhoto } from './use-picked-file';

/** What comes with a file: its header, and the frames that ask for it. */
export const ESTIMATE_EXTRA_BYTES = 220;

interface PhotoSizesProps {
  /**
   * Plain files are shut out by the type, so what is not shrinking has its sizes ready.
   */
  readonly photo: Exclude<Picked, { readonly kind: 'file' }>;
  readonly link: ChannelLink;
  readonly onChoose: (size: PhotoSize) => void;
}

/** How large a photo goes out, and what that costs in time. */
export function PhotoSizes({ photo, link, onChoose }: PhotoSizesProps) {
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  return (
    <View>
      <FieldHeading strong label={t('files.size.label')} />
      {photo.kind === 'shrinking' ? (
        <View role="status" style={styles.making}>
          <ActivityIndicator size="small" color={colors.neutral600} />
          <Text style={type.secondary}>{t('files.size.making')}</Text>
        </View>
      ) : (
        <View role="radiogroup" aria-label={t('files.size.label')} style={styles.sizes}>
          {photo.sizes.map((choice) => (
            <SizeRow
              key={choice.size}
              choice={choice}
              chosen={choice.size === photo.chosen}
              link={link}
              onPress={() => onChoose(choice.size)}
            />
          ))}
        </View>
      )}
    </View>
  );
}

interface SizeRowProps {
  readonly choice: SizedPhoto;
  readonly chosen: boolean;
  readonly link: ChannelLink;
  readonly onPress: () => void;
}

function SizeRow({ choice: { size, file, width, height }, chosen, link, onPress }: SizeRowProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // The limit applies to the file's own bytes on the air, without the extra that is added for the
  // estimate.
  const isTooBig = file.onAir > MAX_FILE_BODY;
  // A copy of 10,000 bytes is timed as 10,220, while the row still shows its size as 10,000.
  // Whether the speed was measured is passed on too, as an assumed one makes a weaker estimate.
  const time = airTime(t, file.onAir + ESTIMATE_EXTRA_BYTES, link.bps, link.measured);
  // The pixels are left out when the width is 0, and a size over the limit shows an error in place
  // of its bytes and time.
  return (
    <Touchable
      role="radio"
      aria-checked={chosen}
      scaleTo={1}
      onPress={onPress}
      wash={!chosen}
      style={[styles.size, chosen && styles.chosen]}
    >
      <View style={styles.sizeName}>
        <Text style={type.bodyStrong}>{t(`files.size.${size}`)}</Text>
        {width > 0 && <Text style={type.caption}>{t('files.size.pixels', { width, height })}</Text>}
      </View>
      {isTooBig ? (
        <Text style={shared.errorText}>{t('files.size.tooBig')}</Text>
      ) : (
        <Text style={type.secondary}>{`${formatBytes(file.onAir)} · ${time}`}</Text>
      )}
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  making: { flexDirection: 'row', alignItems: 'center', gap: 10, minHeight: 32 },
  sizes: { gap: 6 },
  size: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: 12,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderRadius: radius.control,
    borderWidth: 1,
    borderColor: colors.border,
  },
  chosen: { borderColor: colors.brand500, backgroundColor: colors.brand100 },
  sizeName: { flexGrow: 1 },
}));
