/** The name of a packet log file, with the date in UTC. */
export function captureFileName(time: number, callsign: string, suffix = ''): string {
  const station = callsign.replace(/[^A-Za-z0-9-]/g, '');
  const date = new Date(time).toISOString().slice(0, 10);
  return `${['quilvane-packets', station, suffix, date].filter(Boolean).join('-')}.ndjson`;
}
