import type { TextStyle, ViewStyle } from 'react-native';

/** A shadow as the theme names it: light comes from above, so it never moves sideways. */
interface Shadow {
  readonly color: string;
  readonly opacity: number;
  readonly blur: number;
  readonly down: number;
  /** Android draws shadows by height alone. */
  readonly elevation: number;
}

export type ShadowStyle = Pick<
  ViewStyle,
  'boxShadow' | 'elevation' | 'shadowColor' | 'shadowOffset' | 'shadowOpacity' | 'shadowRadius'
>;

/** The colours of what lies around the screens: the window behind them, scroll bars, the keyboard focus. */
export interface WindowLook {
  readonly scheme: 'light' | 'dark';
  readonly background: string;
  readonly accent: string;
  readonly muted: string;
  /** The example text in an empty field. */
  readonly placeholder: string;
  /** Laid over what the mouse points at. */
  readonly hover: string;
}

export interface Look {
  shadow(shadow: Shadow): ShadowStyle;
  /** A coloured bar along the left edge of a card, cut by its round corners. */
  bar(color: string, width: number): ViewStyle;
  /** The name to give to a text style for one of the app's own faces. */
  fontFamily(face: string, kind: 'sans' | 'mono'): string;
  /** Lines of this height. Where a browser was told to set small letters larger, they grow with them. */
  lines(height: number): Pick<TextStyle, 'lineHeight'>;
  /** A box that asks its row for the width of the longest word in it. */
  readonly wholeWords: ViewStyle;
  /** For what is drawn with backgrounds alone: where the system sets the colours of pages, it would be gone. */
  readonly ownColors: ViewStyle;
  dressWindow(look: WindowLook): Promise<void>;
}

export function barImage(color: string, width: number): string {
  return `linear-gradient(to right, ${color} ${width}px, transparent ${width}px)`;
}
