import { createContext, useContext } from 'react';
import { type ImageStyle, StyleSheet, type TextStyle, type ViewStyle } from 'react-native';
import { getLanguage, labelCase } from '../foundation/locale/language';
import type { ThemeMode } from '../foundation/theme-mode';
import { look } from '../native/look';
import type { ShadowStyle } from '../native/look/api';

export type Scheme = 'light' | 'dark';
/** How labels show: also the text-transform of every style that shows one. */
type LabelCase = 'uppercase' | 'none';

export const lightColors = {
  /** The screen behind everything; text of a selected segment. */
  bg: '#edebe9',
  /** Recessed areas inside cards: tracks, inputs, secondary blocks. */
  surface: '#f7f5f4',
  /** Cards, groups, panels, rows. */
  surfaceRaised: '#ffffff',
  /** Wells such as meter tracks. */
  surfaceSunken: '#e3e0de',
  text: '#201e1d',
  /** The hairline between the rows of a settings group. */
  divider: 'rgba(32,30,29,0.13)',
  /** The dividers of panels and groups. */
  dividerSoft: 'rgba(32,30,29,0.06)',
  border: 'rgba(32,30,29,0.20)',
  /** The wash behind a pressed row. */
  pressed: '#efedeb',
  neutral100: '#f8f4f4',
  neutral200: '#eae7e7',
  neutral300: '#d7d3d3',
  neutral400: '#bab6b6',
  neutral500: '#9b9797',
  neutral600: '#7d7979',
  neutral700: '#605d5d',
  neutral800: '#444141',
  neutral900: '#2d2b2b',
  /** Small buttons and rows that ask for attention. */
  brand100: '#fcf3e6',
  brand200: '#f8e3c2',
  /** The accent. */
  brand500: '#d17d0c',
  brand600: '#ad6407',
  /** Text on `brand100`. */
  brand700: '#874d05',
  /** Text on `brand500`, dark in both schemes. */
  onBrand: '#201e1d',
  fieldSource: '#f8e3c2',
  fieldDest: '#e2ebf7',
  fieldPath: '#d9f0f0',
  fieldAddressee: '#e3f1e7',
  fieldMsgId: '#f1e4f2',
  mapPanel: 'rgba(253,252,251,0.96)',
  mapHalo: 'rgba(253,252,251,0.95)',
  /** The dimming behind sheets and dialogs. */
  scrim: 'rgba(32,30,29,0.35)',
};

export type ColorRoles = Readonly<typeof lightColors>;

export const darkColors: ColorRoles = {
  bg: '#131211',
  surface: '#1f1d1c',
  surfaceRaised: '#2a2827',
  surfaceSunken: '#0b0a0a',
  text: '#f2efec',
  divider: 'rgba(242,239,236,0.12)',
  dividerSoft: 'rgba(242,239,236,0.06)',
  border: 'rgba(242,239,236,0.18)',
  pressed: '#35322f',
  neutral100: '#201e1d',
  neutral200: '#292726',
  neutral300: '#383534',
  neutral400: '#4e4b49',
  neutral500: '#6d6967',
  neutral600: '#a09b98',
  neutral700: '#bdb8b4',
  neutral800: '#d6d1cd',
  neutral900: '#ebe7e3',
  brand100: '#2b1f0d',
  brand200: '#3f2d12',
  brand500: '#e08c1a',
  brand600: '#eda033',
  brand700: '#f5b455',
  onBrand: '#201e1d',
  fieldSource: '#3f2d12',
  fieldDest: '#1b2738',
  fieldPath: '#123030',
  fieldAddressee: '#16301f',
  fieldMsgId: '#2b1930',
  mapPanel: 'rgba(31,29,28,0.94)',
  mapHalo: 'rgba(19,18,17,0.92)',
  scrim: 'rgba(0,0,0,0.6)',
};

/** The delivery states of a message; a connected link borrows `delivered` and every error `failed`. */
export const lightStateColors = {
  queued: '#7d7979',
  sent: '#3d6fb8',
  repeated: '#0d8a8a',
  repeatedSubtle: '#d9f0f0',
  repeatedInk: '#0a5e5e',
  delivered: '#2c7a45',
  rejected: '#8f4a92',
  failed: '#b3260f',
  failedSubtle: '#fae3de',
};

export type StateColors = Readonly<typeof lightStateColors>;

export const darkStateColors: StateColors = {
  queued: '#9b9797',
  sent: '#6f9fe0',
  repeated: '#2bb5b5',
  repeatedSubtle: '#0f2e2e',
  repeatedInk: '#5fd4d4',
  delivered: '#4fb06d',
  rejected: '#c07fc3',
  failed: '#ef6a4d',
  failedSubtle: '#3a1a14',
};

/** How something was heard. */
const lightProvColors = { rf: '#201e1d', internet: '#7d7979' };

export type ProvColors = Readonly<typeof lightProvColors>;

const darkProvColors: ProvColors = { rf: '#f2efec', internet: '#a09b98' };

/** Steps 5 and 7 don't exist. */
export const space = { 1: 4, 2: 8, 3: 12, 4: 16, 6: 24, 8: 32 } as const;

export const radius = { none: 0, chip: 6, control: 11, card: 16, sheet: 22, pill: 999 } as const;

/** Each weight is a family of its own: a font weight beside one of these would draw it bold a second time. */
export const fonts = {
  heading: look.fontFamily('Archivo_800ExtraBold', 'sans'),
  headingSemi: look.fontFamily('Archivo_600SemiBold', 'sans'),
  body: look.fontFamily('Archivo_400Regular', 'sans'),
  bodySemi: look.fontFamily('Archivo_600SemiBold', 'sans'),
  mono: look.fontFamily('IBMPlexMono_400Regular', 'mono'),
  monoSemi: look.fontFamily('IBMPlexMono_600SemiBold', 'mono'),
} as const;

const LIGHT_SHADOW = '#2d2b2b';
const DARK_SHADOW = '#000000';

const lightShadowSm = look.shadow({ color: LIGHT_SHADOW, opacity: 0.07, blur: 3, down: 1, elevation: 1 });
const lightShadowMd = look.shadow({ color: LIGHT_SHADOW, opacity: 0.13, blur: 12, down: 4, elevation: 5 });
const lightShadowLg = look.shadow({ color: LIGHT_SHADOW, opacity: 0.2, blur: 26, down: 10, elevation: 14 });
const darkShadowSm = look.shadow({ color: DARK_SHADOW, opacity: 0.32, blur: 4, down: 1, elevation: 1 });
const darkShadowMd = look.shadow({ color: DARK_SHADOW, opacity: 0.46, blur: 14, down: 4, elevation: 5 });
const darkShadowLg = look.shadow({ color: DARK_SHADOW, opacity: 0.62, blur: 30, down: 12, elevation: 14 });

export function makeType(colors: ColorRoles, labels: LabelCase, ssidShade = 0.55) {
  return StyleSheet.create({
    screenTitle: { fontFamily: fonts.heading, fontSize: 26, letterSpacing: -0.4, color: colors.text },
    navTitle: { fontFamily: fonts.heading, fontSize: 18, color: colors.text },
    hero: { fontFamily: fonts.heading, fontSize: 28, lineHeight: 31, color: colors.text },
    sectionLabel: {
      fontFamily: fonts.body,
      fontSize: 11,
      letterSpacing: 1,
      color: colors.neutral600,
      textTransform: labels,
    },
    body: { fontFamily: fonts.body, fontSize: 14, ...look.lines(20), color: colors.text },
    bodyStrong: { fontFamily: fonts.bodySemi, fontSize: 14, ...look.lines(20), color: colors.text },
    message: { fontFamily: fonts.body, fontSize: 14.5, ...look.lines(20), color: colors.text },
    secondary: { fontFamily: fonts.body, fontSize: 12.5, ...look.lines(17), color: colors.neutral700 },
    caption: { fontFamily: fonts.body, fontSize: 11.5, ...look.lines(16), color: colors.neutral700 },
    callsign: { fontFamily: fonts.monoSemi, fontSize: 15, color: colors.text },
    callsignLarge: { fontFamily: fonts.monoSemi, fontSize: 16, color: colors.text },
    ssid: { fontFamily: fonts.mono, fontSize: 15, color: colors.text, opacity: ssidShade },
    mono: { fontFamily: fonts.mono, fontSize: 11, color: colors.neutral600 },
    monoStrong: { fontFamily: fonts.monoSemi, fontSize: 10, color: colors.neutral600 },
    /** Ages, times, counts: as small as the notes in `mono`, but somebody looks for them, perhaps in the sun. */
    data: { fontFamily: fonts.mono, fontSize: 11, color: colors.neutral700 },
    dataStrong: { fontFamily: fonts.monoSemi, fontSize: 10, color: colors.neutral700 },
    packet: { fontFamily: fonts.mono, fontSize: 11, ...look.lines(17), color: colors.text },
    button: { fontFamily: fonts.heading, fontSize: 15, color: '#ffffff' },
    buttonSmall: { fontFamily: fonts.heading, fontSize: 11, letterSpacing: 0.2 },
    tabLabel: { fontFamily: fonts.body, fontSize: 10, color: colors.neutral700 },
    tabLabelActive: { fontFamily: fonts.bodySemi, fontSize: 10, color: colors.brand600 },
  });
}

export interface Theme {
  readonly scheme: Scheme;
  readonly labelCase: LabelCase;
  /** For whoever has asked the system for more contrast. */
  readonly clear: boolean;
  readonly colors: ColorRoles;
  readonly stateColors: StateColors;
  readonly provColors: ProvColors;
  readonly shadowSm: ShadowStyle;
  readonly shadowMd: ShadowStyle;
  readonly shadowLg: ShadowStyle;
  readonly type: ReturnType<typeof makeType>;
}

type Palette = Omit<Theme, 'labelCase' | 'type'>;

const LIGHT: Palette = {
  scheme: 'light',
  clear: false,
  colors: lightColors,
  stateColors: lightStateColors,
  provColors: lightProvColors,
  shadowSm: lightShadowSm,
  shadowMd: lightShadowMd,
  shadowLg: lightShadowLg,
};

const DARK: Palette = {
  scheme: 'dark',
  clear: false,
  colors: darkColors,
  stateColors: darkStateColors,
  provColors: darkProvColors,
  shadowSm: darkShadowSm,
  shadowMd: darkShadowMd,
  shadowLg: darkShadowLg,
};

/** Each of these colours has 4.5 : 1 also on `brand200`, the fill of own messages. */
const CLEAR_LIGHT: Palette = {
  ...LIGHT,
  clear: true,
  colors: { ...lightColors, neutral500: '#6a6666', neutral600: '#6a6666', brand600: '#975806' },
  stateColors: {
    ...lightStateColors,
    queued: '#6a6666',
    sent: '#3967ab',
    repeated: '#0b7373',
    delivered: '#2a7542',
  },
};

const CLEAR_DARK: Palette = {
  ...DARK,
  clear: true,
  colors: { ...darkColors, neutral500: darkColors.neutral600 },
  stateColors: { ...darkStateColors, rejected: '#c181c4', failed: '#f07155' },
};

const CLEAR_SSID_SHADE = 0.63;

type ThemesByCase = Readonly<Record<LabelCase, Theme>>;

function inBothCases(palette: Palette): ThemesByCase {
  const withLabels = (labels: LabelCase): Theme => ({
    ...palette,
    labelCase: labels,
    type: makeType(palette.colors, labels, palette.clear ? CLEAR_SSID_SHADE : undefined),
  });
  return { uppercase: withLabels('uppercase'), none: withLabels('none') };
}

/** Every theme there is, beside those for more contrast. Styles are cached by these objects, so nobody may copy one. */
export const THEMES: Readonly<Record<Scheme, ThemesByCase>> = { light: inBothCases(LIGHT), dark: inBothCases(DARK) };

export const CLEAR_THEMES: typeof THEMES = { light: inBothCases(CLEAR_LIGHT), dark: inBothCases(CLEAR_DARK) };

export const ThemeContext = createContext<Theme>(THEMES.light.uppercase);

export function useTheme(): Theme {
  return useContext(ThemeContext);
}

/** The theme of a scheme that is like the one around it in everything else. */
export function useThemeOf(scheme: Scheme): Theme {
  const { clear, labelCase } = useTheme();
  return (clear ? CLEAR_THEMES : THEMES)[scheme][labelCase];
}

/** The theme of a scheme in the language of this moment, for what is drawn outside the screens. */
export function themeFor(scheme: Scheme): Theme {
  return THEMES[scheme][labelCase(getLanguage())];
}

export function resolveScheme(mode: ThemeMode, system: Scheme): Scheme {
  return mode === 'light' || mode === 'dark' ? mode : system;
}

type Styles<Names> = { [Name in keyof Names]: ViewStyle | TextStyle | ImageStyle };

/**
 * Styles that follow the theme. Call it once, where a module loads: it gives the hook that components call.
 *
 *     const useStyles = makeStyles((theme) => ({ card: { backgroundColor: theme.colors.surfaceRaised } }));
 */
export function makeStyles<Names extends Styles<Names>>(
  // biome-ignore lint/suspicious/noExplicitAny: the UI kit's own way to catch misspelt style names
  factory: (theme: Theme) => Names & Styles<any>,
): () => Names {
  const sheets = new Map<Theme, Names>();
  return () => {
    const theme = useTheme();
    let sheet = sheets.get(theme);
    if (!sheet) {
      sheet = StyleSheet.create(factory(theme));
      sheets.set(theme, sheet);
    }
    return sheet;
  };
}
