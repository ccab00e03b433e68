export interface PreferredLocale {
  /** A language tag, "de-AT". */
  readonly tag: string;
  /** The region whose habits hold, "AT"; null where the platform doesn't say. */
  readonly region: string | null;
}

export interface LocaleFacts {
  /** In the user's order of preference. */
  preferredLocales(): readonly PreferredLocale[];
  /** Tells the page which language it speaks, for screen readers and hyphenation; nothing elsewhere. */
  setPageLanguage(tag: string): void;
}
