/*
 * Builds the one table of styles that the settings components draw on, from the colours and type
 * of the theme. A few fragments, such as `card`, `row` and `button`, are spread into many entries,
 * so a change to one reaches every style built on it. `navRow` and `groupRow` differ by the card
 * alone, which lets the same row stand by itself or in a group. Entries for a state, such as
 * `chipActive` or `rowSelected`, hold only what changes and are laid over a base style.
 */
import { StyleSheet } from 'react-native';
import { look } from '../../native/look';
import { fonts, makeStyles, radius, space } from '../theme';

/** Pages of settings stay this narrow, so that a switch remains near the words it belongs to. */
const COLUMN_WIDTH = 720;

/** The styles that settings and radio pages share for what the kit has no component for. */
export const useShared = makeStyles(({ colors, stateColors, shadowSm, type }) => {
  // Fills a narrow window and stays centred in a wide one: at 1000 it takes 720 and leaves 140 on
  // each side. `as const` keeps words like 'center' as literal types, which the style types ask
  // for.
  const column = { width: '100%', maxWidth: COLUMN_WIDTH, alignSelf: 'center' } as const;
  // Its side margins come off the column, so a card is at most 720 − 28 = 692 wide. It brings no
  // padding; each entry adds its own.
  const card = {
    marginHorizontal: 14,
    marginBottom: 6,
    borderRadius: radius.card,
    backgroundColor: colors.surfaceRaised,
    ...shadowSm,
  };
  // Without a shadow and on the plainer `surface`, but with padding and gap included.
  // `beaconBlock` takes it as it is; `subBlock` widens the side margins from 14 to 18.
  const flatCard = {
    marginHorizontal: 14,
    marginBottom: 6,
    padding: 14,
    gap: 6,
    borderRadius: radius.card,
    backgroundColor: colors.surface,
  };
  // The margins after switches and choices in the settings rows count on this gap of 12; change
  // them together.
  const row = { flexDirection: 'row', alignItems: 'center', gap: 12 } as const;
  // Kept apart from `row`, because the page headers take the line but set their own padding. The
  // least height includes the padding: a row with the 32 high `leadingBox` comes to 32 + 22 = 54,
  // and one with lower content stays at 52.
  const rowRoom = { paddingHorizontal: 16, paddingVertical: 11, minHeight: 52 } as const;
  const button = { alignItems: 'center', justifyContent: 'center' } as const;
  // The look of small and mini buttons at rest. Their danger and primary styles replace both
  // colours and rely on the border width from here.
  const soft = { backgroundColor: colors.brand100, borderWidth: 1, borderColor: colors.brand200 };

  // Keys after a spread win, so `pageHeader` has a gap of 10 and not the 12 of `row`; moving a
  // spread to the end would undo that. `group` hides its overflow so that coloured rows follow its
  // round corners. The radius of `segment` is that of its track less the padding of 3, which keeps
  // the two curves parallel.
  return {
    screen: { flex: 1, backgroundColor: colors.bg },
    pageHeader: {
      ...row,
      ...column,
      flexWrap: 'wrap',
      gap: 10,
      paddingHorizontal: 18,
      paddingTop: 10,
      paddingBottom: 14,
      minHeight: 56,
    },
    /** Of a page that may stand beside its list. */
    paneHeader: {
      ...row,
      flexWrap: 'wrap',
      columnGap: 14,
      rowGap: 6,
      minHeight: 56,
      paddingHorizontal: 18,
      paddingVertical: 8,
    },
    column,
    list: { flex: 1 },
    listContent: { ...column, paddingBottom: space[6] },
    heading: { ...type.sectionLabel, marginHorizontal: 20, marginTop: 18, marginBottom: 8 },

    block: { ...card, padding: 16, gap: 10 },
    subBlock: { ...flatCard, marginHorizontal: 18 },
    beaconBlock: flatCard,
    errorBlock: {
      marginHorizontal: 14,
      marginBottom: 6,
      padding: 12,
      gap: 6,
      borderRadius: radius.control,
      backgroundColor: stateColors.failedSubtle,
      ...look.bar(stateColors.failed, 3),
    },
    errorText: { ...type.secondary, color: stateColors.failed },

    smallButton: {
      ...button,
      ...soft,
      maxWidth: '100%',
      minHeight: 36,
      paddingHorizontal: 14,
      paddingVertical: 4,
      borderRadius: radius.control,
    },
    smallButtonText: { ...type.buttonSmall, textAlign: 'center', color: colors.brand700 },
    wideButton: {
      ...button,
      minHeight: 44,
      paddingHorizontal: 16,
      paddingVertical: 6,
      borderRadius: radius.control,
      borderWidth: 1,
      borderColor: colors.text,
    },
    wideButtonText: { fontFamily: fonts.heading, fontSize: 12, textAlign: 'center', color: colors.text },
    miniButton: { ...button, ...soft, minHeight: 28, paddingHorizontal: 10, borderRadius: radius.chip + 2 },
    miniButtonText: { fontFamily: fonts.heading, fontSize: 10, letterSpacing: 0.2, color: colors.brand700 },
    input: {
      height: 42,
      paddingHorizontal: 12,
      borderRadius: radius.control,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      color: colors.text,
      fontFamily: fonts.mono,
      fontSize: 14,
    },

    transport: { ...card, padding: 16, gap: 10 },
    transportResting: { paddingVertical: 12 },
    inlineRow: { flexDirection: 'row', alignItems: 'center', gap: 8 },
    rowTrailing: { ...row },
    deviceRow: { ...card, ...row, ...rowRoom },
    deviceRowActive: { backgroundColor: colors.brand100 },
    likelyTag: {
      paddingHorizontal: 6,
      paddingVertical: 2,
      borderRadius: radius.pill,
      backgroundColor: colors.brand200,
    },
    likelyText: { fontFamily: fonts.monoSemi, fontSize: 8.5, color: colors.brand700 },
    chipRow: { maxWidth: '100%', flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
    chip: {
      ...button,
      minHeight: 32,
      paddingHorizontal: 14,
      borderRadius: radius.pill,
      borderWidth: 1,
      borderColor: colors.border,
    },
    chipActive: { backgroundColor: colors.brand500, borderColor: colors.brand500 },
    // A long word breaks only where the width is limited; the names of channels may be one.
    chipText: { maxWidth: '100%', fontFamily: fonts.bodySemi, fontSize: 12.5, color: colors.neutral700 },
    chipTextActive: { color: colors.onBrand },
    statusText: { fontFamily: fonts.monoSemi, fontSize: 10.5 },
    mono: type.mono,

    toggleRow: { ...card, ...row, ...rowRoom },
    navRow: { ...card, ...row, ...rowRoom },
    navRowAttention: { backgroundColor: colors.brand100, ...look.bar(colors.brand500, 3) },
    rowSelected: { backgroundColor: colors.brand200 },
    rowText: { flex: 1, minWidth: 0 },

    group: { ...card, overflow: 'hidden' },
    groupHeader: { paddingHorizontal: 16, paddingTop: 13, paddingBottom: 11, gap: 2 },
    groupTitleRow: { flexDirection: 'row', alignItems: 'center', gap: 6 },
    groupBody: { paddingHorizontal: 16, paddingVertical: 12, gap: 8 },
    // Lies on the edge of the next row, so that two coloured rows meet without a gap beside it.
    groupDivider: {
      height: StyleSheet.hairlineWidth,
      marginLeft: 16,
      marginBottom: -StyleSheet.hairlineWidth,
      zIndex: 1,
      backgroundColor: colors.divider,
    },
    groupRow: { ...row, ...rowRoom },
    groupRowAttention: { backgroundColor: colors.brand100 },

    segmented: {
      flexDirection: 'row',
      flexWrap: 'wrap',
      padding: 3,
      gap: 2,
      borderRadius: radius.control,
      backgroundColor: colors.surface,
    },
    segment: {
      ...button,
      flexShrink: 1,
      minWidth: 40,
      minHeight: 32,
      paddingHorizontal: 10,
      borderRadius: radius.control - 3,
    },
    segmentActive: { backgroundColor: colors.text },
    segmentText: { maxWidth: '100%', fontFamily: fonts.monoSemi, fontSize: 13, color: colors.neutral700 },
    segmentTextActive: { color: colors.bg },
    stacked: { alignItems: 'flex-start', gap: 8, paddingTop: 4 },
    stackedTrack: {
      maxWidth: '100%',
      flexDirection: 'row',
      flexWrap: 'wrap',
      padding: 3,
      gap: 2,
      borderRadius: radius.control,
      backgroundColor: colors.surface,
    },
    leadingBox: {
      ...button,
      width: 32,
      height: 32,
      borderRadius: radius.chip + 3,
      backgroundColor: colors.surface,
    },
  };
});
