import type { SettingsStore } from '../../storage';

export interface SocialLink {
  readonly name: string;
  /** May contain "{version}". */
  readonly url: string;
}

/** A list of addresses that the back-end may change without a new version of the app. */
export interface LinkList {
  load(): Promise<void>;
  isStale(now: number): boolean;
  /** True when a new list was adopted. */
  update(now: number): Promise<boolean>;
}

export interface SocialLinks extends LinkList {
  readonly links: readonly SocialLink[];
}

export interface LinkListsFeature {
  readonly defaultSocialLinks: readonly SocialLink[];
  socialLinks(settings: SettingsStore): SocialLinks;
  stationLookups(settings: SettingsStore): LinkList;
  forumLinks(settings: SettingsStore): LinkList;
}
