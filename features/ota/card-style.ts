/*
 * Describes the data of a share card style: texts shared by the whole style and a list of designs,
 * each with its own art, which is absent, bundled under a known key, or at a URL.
 */
import { unbuilt } from './unbuilt';

/** The designs of share cards. New ones come from our web site. */
export interface OtaCardStyle {
  readonly schemaVersion: 1;
  readonly designs: readonly OtaCardDesign[];
  readonly footer: string;
  readonly tagline: string;
  readonly activity: string;
  readonly activityUrl: string;
}

export interface OtaCardDesign {
  readonly id: string;
  readonly name: string;
  readonly art: OtaCardArt;
  readonly ground: string;
  readonly ink: string;
  readonly accent: string;
}

export type OtaCardArt =
  | { readonly kind: 'none' }
  | { readonly kind: 'bundled'; readonly key: OtaArtKey }
  | { readonly kind: 'url'; readonly url: string };

export const OTA_ART_KEYS = [
  'antenna',
  'scene-summit',
  'scene-park',
  'scene-mobile',
  'scene-rooftop',
  'scene-backyard',
  'scene-winter',
] as const;
/**
 * Derived from the array, so a key added there joins this union too. Without `as const` this would
 * widen to plain string.
 */
export type OtaArtKey = (typeof OTA_ART_KEYS)[number];

export const parseCardStyle: (text: string) => OtaCardStyle | null = unbuilt;
export const designById: (style: OtaCardStyle, id: string | null) => OtaCardDesign = unbuilt;
