/*
 * Draws the share card at a fixed 600 by 315 points and offers it in two wrappings. OtaCardHost
 * lays it out at full size off the screen for the picture, and OtaCardPreview shrinks the same
 * component to a given width. As both draw OtaShareCard from the same props, the user sees what
 * will be shared. Colours come from the design, the fixed texts from the style and the rest from
 * the card content.
 */
import type { Ref } from 'react';
import { Image, StyleSheet, type TextProps, View } from 'react-native';
import mark from '../../../assets/images/brand-mark.png';
import { FixedText, fonts } from '../../../ui';
import { artSource } from './card-art';
import type { OtaCardDesign, OtaCardStyle } from './card-style';
import type { OtaCardContent } from './share-cards';
import { OTA_CARD_HEIGHT, OTA_CARD_WIDTH } from './share-ota-card';

interface OtaShareCardProps {
  readonly card: OtaCardContent;
  readonly design: OtaCardDesign;
  readonly style: OtaCardStyle;
  /** What a picture is taken of. */
  readonly ref?: Ref<View>;
}

/**
 * The most figures that still get the wide gap of 30; from five on the gap is 20, to fit them into
 * one row.
 */
const MANY_FIGURES = 4;

/** An op as a picture to be shown around. It looks the same on every device, whatever the theme and the text size. */
export function OtaShareCard({ card, design, style, ref }: OtaShareCardProps) {
  const { ink, accent, ground } = design;
  // Null for a design without art, which gets Rings in its accent colour.
  const art = artSource(design);
  const { callsign, comment, figures } = card;
  // The line height follows from the size: 75 gives 79.5, rounded to 80, and 48 gives 51. A
  // comment gets a second line only when there are no figures, because the body has no height for
  // both.
  const size = callsignSize(callsign);
  return (
    <View ref={ref} collapsable={false} style={[styles.card, { backgroundColor: ground }]}>
      {art ? <Image source={art} resizeMode="stretch" style={styles.art} /> : <Rings color={accent} />}
      <View style={styles.body}>
        <View style={styles.head}>
          <View style={[styles.band, { backgroundColor: accent }]} />
          <CardText style={[styles.headline, { color: accent }]}>
            {[style.activity, card.headline, card.place].filter(Boolean).join(' · ')}
          </CardText>
        </View>
        <CardText style={[styles.callsign, { color: ink, fontSize: size, lineHeight: Math.round(size * 1.06) }]}>
          {callsign}
        </CardText>
        {comment !== null && (
          <CardText numberOfLines={figures.length > 0 ? 1 : 2} style={[styles.comment, { color: ink }]}>
            {comment}
          </CardText>
        )}
        {figures.length > 0 && (
          <View style={[styles.figures, { gap: figures.length > MANY_FIGURES ? 20 : 30 }]}>
            {figures.map(({ label, value }) => (
              <View key={label} style={styles.shrinks}>
                <CardText style={[styles.value, { color: accent }]}>{value}</CardText>
                <CardText style={[styles.label, { color: ink }]}>{label}</CardText>
              </View>
            ))}
          </View>
        )}
      </View>
      <View style={styles.foot}>
        <View style={[styles.rule, { backgroundColor: accent }]} />
        <View style={styles.footRow}>
          <Image source={mark} resizeMode="contain" style={styles.mark} />
          <CardText style={[styles.tagline, { color: ink }]}>{style.tagline}</CardText>
          <CardText style={[styles.address, { color: accent }]}>
            {[style.footer, style.activityUrl]
              .filter(Boolean)
              .map((address) => `· ${address}`)
              .join(' ')}
          </CardText>
        </View>
      </View>
    </View>
  );
}

/**
 * Steps the size down so that long callsigns fit on the single line: up to 6 characters get 75, 7
 * to 9 get 62, longer ones 48. A slash and what follows it count too, so a callsign of eight
 * characters in all is set at 62.
 */
function callsignSize(callsign: string): number {
  if (callsign.length <= 6) return 75;
  return callsign.length <= 9 ? 62 : 48;
}

/**
 * One line unless the caller says otherwise: the default stands before the spread, so the comment
 * can ask for two. The style is taken out of the props to be merged after the shared shadow, which
 * keeps text readable over a picture.
 */
function CardText({ style, ...text }: TextProps) {
  return <FixedText numberOfLines={1} {...text} style={[styles.text, style]} />;
}

/**
 * Bigger rings are fainter: the opacities run 0.34, 0.27, 0.20 and 0.13 from the smallest to the
 * largest.
 */
const RINGS = [130, 200, 270, 340].map((radius, index) => ({ radius, opacity: 0.34 - 0.07 * index }));

/** Waves that come from the corner. */
function Rings({ color }: { readonly color: string }) {
  // Each ring is a square of twice its radius, pushed 0.55 of the radius past the right and bottom
  // edges, so its centre lies 0.45 of the radius inside the card. For radius 200 the offset is
  // -110 and the centre is 90 from both edges. The centres therefore move inwards as the rings
  // grow, and the card's hidden overflow cuts off what sticks out.
  return (
    <View pointerEvents="none" style={StyleSheet.absoluteFill}>
      {RINGS.map(({ radius, opacity }) => (
        <View
          key={radius}
          style={{
            position: 'absolute',
            right: -0.55 * radius,
            bottom: -0.55 * radius,
            width: 2 * radius,
            height: 2 * radius,
            borderRadius: radius,
            borderWidth: 2,
            borderColor: color,
            opacity,
          }}
        />
      ))}
    </View>
  );
}

/** Keeps a card laid out at its full size where nobody sees it, to take the picture of. */
export function OtaCardHost(props: OtaShareCardProps) {
  // Moved far off the screen rather than left unrendered, because a picture needs a view that is
  // mounted and laid out. The ref travels with the props to the card itself, not to this wrapper.
  // The wrapper is hidden from screen readers, which would otherwise read the card out.
  return (
    <View
      pointerEvents="none"
      collapsable={false}
      aria-hidden
      importantForAccessibility="no-hide-descendants"
      style={styles.host}
    >
      <OtaShareCard {...props} />
    </View>
  );
}

/** The very card, only smaller. */
export function OtaCardPreview({ width, ...card }: Omit<OtaShareCardProps, 'ref'> & { readonly width: number }) {
  // A width of 300 gives a scale of 0.5 and a height of 157.5, rounded to 158. A transform doesn't
  // change the space a view takes in the layout, so the outer view sets the small size and clips.
  // Scaling from the top left keeps the shrunken card in that box; from the centre it would be
  // shifted.
  const scale = width / OTA_CARD_WIDTH;
  return (
    <View
      aria-hidden
      importantForAccessibility="no-hide-descendants"
      style={{ width, height: Math.round(OTA_CARD_HEIGHT * scale), overflow: 'hidden' }}
    >
      <View style={[styles.scaled, { transform: [{ scale }] }]}>
        <OtaShareCard {...card} />
      </View>
    </View>
  );
}

/**
 * The heights depend on one another. The foot takes 2 + 12 + 22 = 36 above its margin of 30, which
 * is why the body stops 66 from the bottom and has 219 to fill. The tallest body with figures
 * needs 20 + 88 + 33 + 64 = 205; a second comment line of 26 would make it 231 and run into the
 * foot. Check these sums when changing a font size or margin.
 */
const styles = StyleSheet.create({
  card: { width: OTA_CARD_WIDTH, height: OTA_CARD_HEIGHT, overflow: 'hidden' },
  art: { position: 'absolute', top: 0, left: 0, width: OTA_CARD_WIDTH, height: OTA_CARD_HEIGHT },
  text: { textShadowColor: 'rgba(0,0,0,0.75)', textShadowOffset: { width: 0, height: 2 }, textShadowRadius: 12 },
  body: { position: 'absolute', top: 30, left: 30, right: 30, bottom: 66 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 9 },
  band: { width: 5, height: 20 },
  headline: { flexShrink: 1, fontFamily: fonts.monoSemi, fontSize: 16, lineHeight: 20, letterSpacing: 2.2 },
  callsign: { marginTop: 8, fontFamily: fonts.heading, letterSpacing: -1 },
  comment: { marginTop: 7, opacity: 0.92, fontFamily: fonts.body, fontSize: 20, lineHeight: 26 },
  figures: { flexDirection: 'row', marginTop: 13 },
  shrinks: { flexShrink: 1 },
  value: { fontFamily: fonts.heading, fontSize: 34, lineHeight: 36, letterSpacing: -0.5 },
  label: { marginTop: 2, opacity: 0.7, fontFamily: fonts.monoSemi, fontSize: 11, lineHeight: 13, letterSpacing: 2 },
  foot: { position: 'absolute', left: 30, right: 30, bottom: 30 },
  rule: { height: 2, opacity: 0.55 },
  footRow: { flexDirection: 'row', alignItems: 'center', gap: 9, height: 22, marginTop: 12 },
  mark: { width: 28, height: 22 },
  tagline: { flexShrink: 1, fontFamily: fonts.monoSemi, fontSize: 14, lineHeight: 18, letterSpacing: 2 },
  address: { flexShrink: 1, fontFamily: fonts.monoSemi, fontSize: 14, lineHeight: 18, letterSpacing: 0.6 },
  host: { position: 'absolute', left: -10_000, top: -10_000, width: OTA_CARD_WIDTH, height: OTA_CARD_HEIGHT },
  scaled: { width: OTA_CARD_WIDTH, height: OTA_CARD_HEIGHT, transformOrigin: 'top left' },
});
