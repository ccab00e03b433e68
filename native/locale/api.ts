export interface LocaleFacts {
  /** Language tags such as "de-AT", in the user's order of preference. */
  preferredLanguages(): readonly string[];
  /** The region whose habits and laws hold here, "AT"; null where the platform doesn't say. */
  region(): string | null;
  /** Tells the page which language it speaks, for screen readers and hyphenation; nothing elsewhere. */
  setPageLanguage(tag: string): void;
}
