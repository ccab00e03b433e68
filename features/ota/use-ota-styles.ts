/*
 * Builds the styles that the on-the-air screens share from the theme's colours, label case and
 * shadows. The scheme first decides the inks for the hero, then small groups of properties are set
 * up, and the returned entries spread these and add their own sizes and colours. Many entries hold
 * only a difference, such as a border or an ink, and have to come after their base entry in a
 * style list, because in React Native the later style wins.
 */
import type { TextStyle } from 'react-native';
import { look } from '../../native/look';
import { fonts, makeStyles, radius, space } from '../../ui';

/** Pages stay this narrow, so that figures remain near the words they belong to. */
const PAGE_WIDTH = 720;

/**
 * What the on-the-air screens look like. The hero heads a page with its most important figure: dark in the light
 * scheme, a raised panel with a brand border in the dark one, so what lies on it has inks of its own.
 */
export const useOtaStyles = makeStyles(({ scheme, labelCase, colors, stateColors, shadowSm, shadowMd }) => {
  // The same test picks the hero's background, border and divider, both inverse inks, the inverse
  // outline and the inverse bar track. They have to change together: a hero that turned light in
  // the light scheme would leave pale words on a pale ground.
  const isLight = scheme === 'light';
  // In the light scheme the hero's divider and the inverse outline are this same ink made
  // translucent: #f2efec is 242, 239, 236, used there at 0.16 and 0.3. Whoever changes the ink
  // here has to change those two as well.
  const inverseInk = isLight ? '#f2efec' : colors.text;
  // For the less important words on the hero. In the dark scheme it is the grey that labels and
  // meta lines have on ordinary cards, since the hero is then a raised panel like them.
  const inverseInkSoft = isLight ? '#bdb8b4' : colors.neutral700;
  // Has no font size: sectionLabel and statLabel each add their own. `as const` matters for the
  // groups below too, since without it a value such as 'row' would widen to string and no longer
  // fit the style types.
  const label = { fontFamily: fonts.body, color: colors.neutral700, textTransform: labelCase } as const;
  // React Native lays children out in a column unless told otherwise. With the row set here,
  // justifyContent centres from side to side and alignItems from top to bottom, so an icon and its
  // word stand centred next to each other.
  const centred = { flexDirection: 'row', alignItems: 'center', justifyContent: 'center' } as const;
  // Kept apart from the padding because cardFlush wants the surface without the room: its rows
  // reach the edges and bring their own padding, and its hidden overflow cuts them off at the
  // rounded corners.
  const raised = { backgroundColor: colors.surfaceRaised, borderRadius: radius.card, ...shadowSm } as const;
  // The 14 is also the side padding of a row, so words in a padded card and words in the rows of a
  // flush card begin at the same distance from the edge.
  const room = { padding: 14, gap: 10 } as const;
  // `satisfies` checks the group against TextStyle, so a misspelt property fails to compile, while
  // `as const` keeps the exact values. The size and colour come from primaryText and outlineText.
  const buttonLabel = { fontFamily: fonts.heading, textTransform: labelCase } as const satisfies TextStyle;

  // Some entries rely on others. cardQuiet clears boxShadow, shadowOpacity and elevation, so laid
  // over card it takes the shadow away in each of these forms. primary has no height until
  // primaryLarge or primarySmall gives it one. A segment's radius is smaller than its track's by
  // the track's padding of 3, so the corners run parallel: a track radius of 12 would give 9.
  // dangerArmed fills the button with the colour that dangerText has, so its words need
  // dangerArmedText to stay readable.
  return {
    screen: { flex: 1, backgroundColor: colors.bg },
    page: {
      width: '100%',
      maxWidth: PAGE_WIDTH,
      alignSelf: 'center',
      paddingHorizontal: 14,
      paddingBottom: space[6],
      gap: 12,
    },

    card: { ...raised, ...room },
    cardAttention: { borderWidth: 1.5, borderColor: colors.brand500, ...shadowMd },
    cardQuiet: {
      backgroundColor: colors.surface,
      borderWidth: 1,
      borderStyle: 'dashed',
      borderColor: colors.border,
      boxShadow: 'none',
      shadowOpacity: 0,
      elevation: 0,
    },
    cardSelected: { borderWidth: 1.5, borderColor: colors.brand500 },
    cardFlush: { ...raised, overflow: 'hidden' },
    row: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
      minHeight: 48,
      paddingHorizontal: 14,
      paddingVertical: 10,
    },
    divider: { height: 1, backgroundColor: colors.divider },
    statsRow: { flexDirection: 'row', gap: 8 },
    // Wide enough for its label: some words are twice as long as the others.
    statsCell: { flexGrow: 1, flexShrink: 1, minWidth: 0 },
    chipRow: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
    bottomBar: {
      gap: 10,
      paddingHorizontal: 14,
      paddingVertical: 10,
      backgroundColor: colors.surface,
      borderTopWidth: 1,
      borderTopColor: colors.divider,
    },

    hero: {
      padding: 16,
      gap: 12,
      borderRadius: radius.card,
      backgroundColor: isLight ? colors.neutral900 : colors.surfaceRaised,
      ...(isLight ? {} : { borderWidth: 1.5, borderColor: colors.brand500 }),
      ...shadowMd,
    },
    heroDivider: { height: 1, backgroundColor: isLight ? 'rgba(242,239,236,0.16)' : colors.divider },
    heroFigure: { fontFamily: fonts.monoSemi, fontSize: 40, color: inverseInk },
    heroUnit: { fontFamily: fonts.monoSemi, fontSize: 20, color: inverseInk },
    inverseInk: { color: inverseInk },
    inverseInkSoft: { color: inverseInkSoft },
    inverseOutline: {
      backgroundColor: 'transparent',
      borderColor: isLight ? 'rgba(242,239,236,0.3)' : colors.border,
    },

    sectionHead: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: 20 },
    sectionLabel: { ...label, fontSize: 11.5, letterSpacing: 0.8 },
    countPill: {
      ...centred,
      minWidth: 20,
      height: 18,
      paddingHorizontal: 5,
      borderRadius: radius.pill,
      backgroundColor: colors.brand500,
    },
    countPillText: { fontFamily: fonts.monoSemi, fontSize: 11, color: colors.onBrand },
    statMedium: { fontFamily: fonts.monoSemi, fontSize: 18, color: colors.text },
    statLarge: { fontFamily: fonts.monoSemi, fontSize: 22, color: colors.text },
    statLabel: { ...label, fontSize: 10.5, lineHeight: 14 },

    barTrack: { borderRadius: radius.pill, overflow: 'hidden', backgroundColor: colors.surfaceSunken },
    barTrackInverse: { backgroundColor: isLight ? '#444141' : colors.surfaceSunken },
    barGood: { backgroundColor: stateColors.delivered },
    barEnding: { backgroundColor: stateColors.failed },
    barBrand: { backgroundColor: colors.brand500 },

    chip: {
      ...centred,
      minHeight: 40,
      paddingHorizontal: 11,
      borderRadius: radius.pill,
      borderWidth: 1.5,
      borderColor: colors.border,
      backgroundColor: colors.surfaceRaised,
    },
    chipWrap: { flexShrink: 1, paddingVertical: 8, borderRadius: radius.card },
    chipInk: { backgroundColor: colors.text, borderColor: colors.text },
    chipBrand: { backgroundColor: colors.brand100, borderColor: colors.brand600 },
    chipText: { fontFamily: fonts.bodySemi, fontSize: 13, color: colors.text },
    chipInkText: { color: colors.bg },
    chipBrandText: { color: colors.brand700 },

    segments: {
      flexDirection: 'row',
      padding: 3,
      gap: 2,
      borderRadius: radius.control,
      backgroundColor: colors.surfaceSunken,
    },
    segment: {
      ...centred,
      flex: 1,
      minWidth: 0,
      minHeight: 40,
      gap: 6,
      paddingHorizontal: 8,
      borderRadius: radius.control - 3,
    },
    segmentCurrent: { backgroundColor: colors.surfaceRaised, ...shadowSm },
    segmentText: { flexShrink: 1, fontFamily: fonts.bodySemi, fontSize: 13.5, color: colors.neutral800 },
    segmentCurrentText: { color: colors.text },

    primary: {
      ...centred,
      gap: 8,
      paddingHorizontal: 16,
      borderRadius: radius.control,
      backgroundColor: colors.brand500,
    },
    primaryLarge: { minHeight: 50 },
    primarySmall: { minHeight: 44 },
    primaryText: { ...buttonLabel, fontSize: 15, color: colors.onBrand },
    primarySmallText: { fontSize: 13 },
    outline: {
      ...centred,
      gap: 8,
      minHeight: 46,
      paddingHorizontal: 14,
      borderRadius: radius.control,
      borderWidth: 1.5,
      borderColor: colors.border,
      backgroundColor: colors.surfaceRaised,
    },
    outlineText: { ...buttonLabel, flexShrink: 1, fontSize: 13, color: colors.text },
    outlinePressed: { backgroundColor: colors.pressed },
    danger: { borderColor: stateColors.failed },
    dangerText: { color: stateColors.failed },
    dangerArmed: { borderColor: stateColors.failed, backgroundColor: stateColors.failed },
    dangerArmedText: { color: '#ffffff' },
    disabled: { opacity: 0.45 },

    statusPill: {
      ...centred,
      flexShrink: 1,
      gap: 8,
      minHeight: 40,
      paddingHorizontal: 12,
      borderRadius: radius.control,
    },
    statusWorked: { backgroundColor: colors.fieldAddressee },
    statusWaiting: { backgroundColor: colors.fieldDest },
    statusAction: { backgroundColor: colors.brand200 },
    statusProblem: { backgroundColor: stateColors.failedSubtle },
    statusText: { flexShrink: 1, fontFamily: fonts.bodySemi, fontSize: 13, color: colors.text },

    callsign: { fontFamily: fonts.monoSemi, fontSize: 17, color: colors.text },
    callsignSmall: { fontFamily: fonts.monoSemi, fontSize: 14.5, color: colors.text },
    title: { fontFamily: fonts.bodySemi, fontSize: 15, color: colors.text },
    body: { fontFamily: fonts.body, fontSize: 14.5, ...look.lines(20), color: colors.text },
    meta: { fontFamily: fonts.body, fontSize: 12.5, ...look.lines(17), color: colors.neutral700 },
    metaStrong: { fontFamily: fonts.bodySemi, color: colors.text },
    mono: { fontFamily: fonts.mono, fontSize: 12, color: colors.neutral700 },
    figure: { fontFamily: fonts.monoSemi, fontSize: 13.5, color: colors.text },
    figureEnding: { color: stateColors.failed },
    link: { fontFamily: fonts.bodySemi, fontSize: 12.5, color: colors.brand700 },
    problem: { marginTop: 4, fontFamily: fonts.body, fontSize: 12.5, ...look.lines(17), color: stateColors.failed },
    said: { paddingHorizontal: 12, paddingVertical: 9, borderRadius: radius.control, backgroundColor: colors.surface },
    input: {
      minHeight: 44,
      paddingHorizontal: 12,
      borderRadius: radius.control,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      fontFamily: fonts.body,
      fontSize: 15,
      color: colors.text,
    },
  };
});
