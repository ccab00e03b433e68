export interface TextScale {
  /** How many times as large as usual the letters are that the device or the browser shows. */
  now(): number;
  /** The same for small letters, for which browsers can be told a least size. */
  ofSmallLetters(): number;
  watch(onChange: () => void): () => void;
  /** Whether letters keep their size where a text asks for that (`allowFontScaling`). */
  readonly sparesTexts: boolean;
}
