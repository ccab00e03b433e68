import type { AppConfig, ConfigPatch } from '../../config/app-config';
import type { LatLon } from '../../foundation/great-circle';
import { isPrimaryBeacon, withStationFixedAt } from '../beacon/beacon-profile';

/** What somebody may have to go on the air with, in the order in which it is offered. */
export const RADIO_CHOICES = ['handheld', 'tnc', 'none'] as const;
export type RadioChoice = (typeof RADIO_CHOICES)[number];

export interface StationSymbol {
  readonly table: string;
  readonly code: string;
}

/**
 * What the first run has been told so far. It is stored when the user has come to its end. A question that is null was
 * not asked, since this build can't do what it is about, and decides nothing.
 */
export interface OnboardingAnswers {
  readonly callsign: string;
  readonly symbol: StationSymbol;
  /** The user holds a licence, and the callsign. */
  readonly agreed: boolean;
  readonly beaconing: boolean;
  /** Where the station stands; null where its operator left that open. */
  readonly place: LatLon | null;
  readonly aprsIs: boolean;
  /** Brings in the messages of the last days. */
  readonly history: boolean | null;
  readonly usageData: boolean | null;
  /** Null until the user has said, which may be never. */
  readonly radio: RadioChoice | null;
}

/** Who hasn't said yet may still come with a Bluetooth radio. */
export function asksForNearbyDevices(radio: RadioChoice | null): boolean {
  return radio !== 'none';
}

export function radioChoiceLabel(radio: RadioChoice | null): RadioChoice | 'unanswered' {
  return radio ?? 'unanswered';
}

export function usageConsent({ usageData }: OnboardingAnswers): Pick<ConfigPatch, 'analyticsConsent'> {
  return usageData === null ? {} : { analyticsConsent: usageData ? 'granted' : 'denied' };
}

/** All that the first run decides, at once: a station that is half set up must not go on the air. */
export function finishPatch(
  answers: OnboardingAnswers,
  { beacons, channels }: Pick<AppConfig, 'beacons' | 'channels'>,
  now: number,
): ConfigPatch {
  const { callsign, symbol, beaconing, place, aprsIs } = answers;
  const look = { symbolTable: symbol.table, symbolCode: symbol.code };
  const dressed = beacons.map((beacon) => (isPrimaryBeacon(beacon) ? { ...beacon, ...look } : beacon));
  return {
    callsign: callsign.trim(),
    ...usageConsent(answers),
    onboardingCompleted: true,
    licenseAgreedAt: Math.floor(now / 1000),
    beaconing,
    beacons: place ? withStationFixedAt(dressed, place) : dressed,
    ...(!aprsIs && {
      channels: channels.map((channel) => (channel.type === 'aprs-is' ? { ...channel, enabled: false } : channel)),
    }),
  };
}
