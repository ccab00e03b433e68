/** The page in which the app runs, as its site serves it. */
export interface ServedPage {
  /** The addresses of its scripts, in their order. */
  scripts(): readonly string[];
  /** The document that the site serves now at one of its own addresses. Fails on any other answer. */
  fetchDocument(address: string): Promise<string>;
  /** Something that was typed stands in a field, where a reload would lose it. */
  holdsTypedText(): boolean;
  /** Texts that stay with the tab over reloads. False where it keeps none. */
  recall(name: string): string | null;
  remember(name: string, text: string): boolean;
  reload(): void;
}
