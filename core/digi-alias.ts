const DIGI_ALIAS = /^(?:WIDE|TRACE|TEMP|RELAY|ECHO|GATE)[0-9]?$/;

/** True for a name in a path that any digipeater may answer to. Expects the base call in upper case. */
export function isDigiAlias(baseCall: string): boolean {
  return DIGI_ALIAS.test(baseCall);
}
