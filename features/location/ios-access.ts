import type { IosLocationAccess } from '../../engine/features/location';

export function iosLocationAccess(inForeground: boolean, inBackground: boolean): IosLocationAccess {
  if (inBackground) return 'always';
  return inForeground ? 'while-using' : 'not-allowed';
}

/** Whether a locked phone ends a beaconing that is meant to go on. */
export function needsAlwaysLocation({
  platform,
  beaconing,
  backgroundRunning,
  access,
}: {
  readonly platform: string;
  readonly beaconing: boolean;
  readonly backgroundRunning: boolean;
  readonly access: IosLocationAccess | null;
}): boolean {
  return platform === 'ios' && beaconing && backgroundRunning && access === 'while-using';
}

/** For people who help, in the words that iOS has for it. */
export function describeIosLocation(access: IosLocationAccess): string {
  switch (access) {
    case 'always':
      return 'Always';
    case 'while-using':
      return 'While Using the App (a locked phone stops the beacon)';
    case 'not-allowed':
      return 'not allowed';
  }
}
