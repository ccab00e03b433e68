/** What the platform knows about this copy of the app. */
export interface AppFacts {
  /** The desktop host runs what a page runs; `desktopInfo` tells them apart. */
  readonly platform: 'android' | 'ios' | 'web';
  readonly appVersion: string | null;
  readonly buildNumber: string | null;
  /** "android 35", "linux 6.8.0"; null on a page, which has only its user agent to say. */
  readonly osVersion: string | null;
  /** Empty outside a browser. */
  readonly userAgent: string;
  /** The size of the whole screen in the platform's layout units; null without one. */
  screen(): { readonly width: number; readonly height: number } | null;
  /** What the app store noted about the link that led to this install. Fails where no store does that. */
  installReferrer(): Promise<string>;
  /** Where an app store runs the app to try it out, in the words of the platform; null anywhere else. */
  storeTest(): string | null;
}
