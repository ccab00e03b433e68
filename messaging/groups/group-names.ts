/** The bot that carries the groups: it passes on what one member writes to all others. */
export const GROUP_SERVER = 'ANSRVR';
export const GROUP_SERVER_THREAD = `service:${GROUP_SERVER}`;

export function isRoomGroupName(name: string): boolean {
  return /^[A-Z0-9]{2,20}$/i.test(name.trim());
}

let collator: Intl.Collator | null = null;

/** Orders names as readers of this language look for them. */
export function compareNames(a: string, b: string): number {
  collator ??= new Intl.Collator();
  return collator.compare(a, b);
}
