/*
 * Shows a sheet in which the user pages through the designs of a share card and presses a button
 * to share it. The chosen design and the busy state belong to the caller: a turned page or a
 * pressed dot only calls onSelect, and the new choice comes back through the props. The one state
 * kept here is the measured width, which the pager needs before it can be drawn.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { makeStyles, Pager, radius, Sheet, Touchable, useTheme } from '../../../ui';
import { OtaPrimaryButton } from '../kit';
import type { OtaCardDesign, OtaCardStyle } from './card-style';
import { OtaCardPreview } from './share-card';
import type { OtaCardContent } from './share-cards';

interface OtaShareSheetProps {
  readonly visible: boolean;
  readonly card: OtaCardContent;
  readonly style: OtaCardStyle;
  /**
   * Matched to the style's designs by id, so an equal design from a newly loaded style still
   * counts as chosen.
   */
  readonly selected: OtaCardDesign;
  readonly onSelect: (design: OtaCardDesign) => void;
  readonly onShare: () => void;
  readonly onClose: () => void;
  readonly busy: boolean;
}

/**
 * Side margin shared by the heading, the pages and the button. The preview's width subtracts it
 * twice, so page padding and preview must use the same value.
 */
const SIDE = 16;

/** Chooses what the card looks like, and shares it. */
export function OtaShareSheet(props: OtaShareSheetProps) {
  const { visible, onShare, onClose, busy } = props;
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Stays 0 until the first layout, and the designs are not drawn before that. At a measured 400,
  // each preview gets 400 - 2 * 16 = 368.
  const [width, setWidth] = useState(0);
  return (
    <Sheet visible={visible} onClose={onClose} label={t('ota.share.dialogTitle')}>
      <View style={styles.head}>
        <Text role="heading" aria-level={2} numberOfLines={1} style={type.bodyStrong}>
          {t('ota.share.dialogTitle')}
        </Text>
        <Text numberOfLines={2} style={type.caption}>
          {t('ota.share.pick')}
        </Text>
      </View>
      <View onLayout={({ nativeEvent }) => setWidth(Math.round(nativeEvent.layout.width))}>
        {width > 0 && <Designs {...props} width={width} />}
      </View>
      <OtaPrimaryButton
        label={t(busy ? 'ota.share.working' : 'ota.share.button')}
        disabled={busy}
        onPress={onShare}
        style={styles.button}
      />
    </Sheet>
  );
}

function Designs({ card, style, selected, onSelect, width }: OtaShareSheetProps & { readonly width: number }) {
  const styles = useStyles();
  const { designs } = style;
  // A chosen design that is not in this style gives -1, which becomes 0: the first page and the
  // first dot then show as chosen, without a call to onSelect.
  const index = Math.max(
    0,
    designs.findIndex(({ id }) => id === selected.id),
  );
  return (
    <>
      <Pager
        width={width}
        count={designs.length}
        index={index}
        onTurn={(page) => onSelect(designs[page]!)}
        draw={(page) => (
          <View style={styles.page}>
            <OtaCardPreview card={card} design={designs[page]!} style={style} width={width - 2 * SIDE} />
          </View>
        )}
      />
      <View role="radiogroup" style={styles.dots}>
        {designs.map((design, place) => (
          <Touchable
            key={design.id}
            role="radio"
            aria-checked={place === index}
            aria-label={design.name}
            hitSlop={6}
            onPress={() => onSelect(design)}
            style={styles.dotRoom}
          >
            <View style={[styles.dot, place === index && styles.chosen]} />
          </Touchable>
        ))}
      </View>
    </>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  head: { gap: 2, paddingHorizontal: SIDE, paddingTop: 12, paddingBottom: 12 },
  page: { paddingHorizontal: SIDE },
  dots: { flexDirection: 'row', justifyContent: 'center', marginTop: 7 },
  // Large enough for a mouse.
  dotRoom: { padding: 5 },
  dot: { width: 8, height: 8, borderRadius: radius.pill, backgroundColor: colors.neutral400 },
  chosen: { backgroundColor: colors.brand500 },
  button: { marginTop: 11, marginHorizontal: SIDE },
}));
