export interface Clipboard {
  available(): boolean;
  /** Whether the text was set. */
  setText(text: string): Promise<boolean>;
}
